#include "imaging/core/ParallelRows.h"

#include <algorithm>
#include <atomic>
#include <vector>

#include "foundation/system/DebugOutput.h"
#include "imaging/core/DIB.h"
#include "platform/threads/ThreadPool.h"

namespace {

// Measured on 8 cores: below this, waking the threads costs more than they save.
constexpr int64_t kPixelsPerThread = 32 * 1024;

// What a thread has to do goes in blocks, so that others can do it when the thread is late or held up.
constexpr int kBlocksPerShare = 32;
struct alignas(64) Share {
  std::atomic<int> taken = 0;
};

}  // namespace

int GetOmpThreadNum() { return platform::GetWorkerNumber(); }

int GetOmpMaxThreads() { return platform::GetMaxWorkers(); }

int ThreadsForPixels(int64_t pixels) {
  return static_cast<int>(std::clamp<int64_t>(pixels / kPixelsPerThread, 1, GetOmpMaxThreads()));
}

RowLoop LoopOver(const CDIB& image) {
  return {.count = image.GetHeight(),
          .threads = ThreadsForPixels(int64_t{image.GetWidth()} * image.GetHeight())};
}

RowLoop LoopOver(const CDIB& image, const Progress& progress) {
  return ReportInOrder(LoopOver(image), progress, [progress, height = image.GetHeight()](int row, int) {
    return progress.ReportRise(row, height, PerCents::kWhole);
  });
}

RowLoop ReportInOrder(RowLoop loop, const Progress& progress,
                      std::function<bool(int row, int finished)> report) {
  if (progress.callback) loop.threads = 1, loop.report = std::move(report);
  return loop;
}

bool ParallelRows(const RowLoop& loop, const std::function<void(int row, int thread)>& body) {
  std::atomic<bool> stopped = false;
  std::atomic<int> finished = 0;
  auto runRows = [&](int first, int end, int thread) {
    for (int row = first; row < end && !stopped.load(std::memory_order_relaxed); ++row) {
      body(row, thread);
      if (!loop.report) continue;  // a count that all threads share costs more than a short row
      int done = finished.fetch_add(1, std::memory_order_relaxed) + 1;
      if (thread == 0 && !loop.report(row, done)) stopped = true;
    }
  };

  const int most = std::min(GetOmpMaxThreads(), std::max(loop.count, 1));
  const int threads = loop.threads > 0 ? std::min(loop.threads, most) : most;
  const int blockRows = std::max(1, loop.count / (threads * kBlocksPerShare));
  std::vector<Share> shares(threads);
  shares[0].taken = 1;  // the first block is the caller's in any case
  auto startOf = [&](int share) { return static_cast<int>(int64_t{loop.count} * share / threads); };
  auto work = [&](int thread) {
    try {
      // The own share first, the same in every loop, then what the others have left.
      for (int i = 0; i < threads; ++i) {
        int share = (platform::GetWorkerHome() + i) % threads, first = startOf(share),
            end = startOf(share + 1);
        int block = thread == 0 && share == 0 ? 0 : shares[share].taken++;
        for (; block < (end - first + blockRows - 1) / blockRows; block = shares[share].taken++)
          runRows(first + block * blockRows, std::min(first + (block + 1) * blockRows, end), thread);
      }
    } catch (...) {
      DebugPrintException(u"ParallelRows");
      stopped = true;
    }
  };
  platform::ShareWork(threads, std::ref(work));
  return !stopped;
}
