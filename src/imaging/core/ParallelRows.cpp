#include "imaging/core/ParallelRows.h"

#include <algorithm>
#include <atomic>
#include <thread>
#include <vector>

#include "imaging/core/DIB.h"

#ifdef _OPENMP
#include <omp.h>
#endif

namespace {

// Measured on 8 cores: below this, starting the threads costs more than they save.
constexpr int64_t kPixelsPerThread = 64 * 1024;

// What a thread has to do goes in blocks, so that others can help when the machine holds it up.
constexpr int kBlocksPerShare = 32;
struct alignas(64) Share {
  std::atomic<int> taken = 1;  // the first block is its owner's in any case
};

#ifndef _OPENMP
thread_local int t_thread = 0;
#endif

// Runs work(thread) on so many threads, the caller's being number 0.
template <class Work>
void OnThreads(int threads, const Work& work) {
#ifdef _OPENMP
#pragma omp parallel num_threads(threads)
  work(omp_get_thread_num(), omp_get_num_threads());
#else
  // Plain threads, so that the thread sanitizer sees every step.
  std::vector<std::thread> others;
  for (int i = 1; i < threads; ++i) {
    others.emplace_back([&work, i, threads] {
      t_thread = i;
      work(i, threads);
    });
  }
  work(0, threads);
  for (auto& other : others) other.join();
#endif
}

}  // namespace

int GetOmpThreadNum() {
#ifdef _OPENMP
  return omp_get_thread_num();
#else
  return t_thread;
#endif
}

int GetOmpMaxThreads() {
#ifdef _OPENMP
  return omp_get_max_threads();
#else
  return std::max(1, static_cast<int>(std::thread::hardware_concurrency()));
#endif
}

int ThreadsForPixels(int64_t pixels) {
  return static_cast<int>(std::clamp<int64_t>(pixels / kPixelsPerThread, 1, GetOmpMaxThreads()));
}

RowLoop LoopOver(const CDIB& image) {
  return {.count = image.GetHeight(),
          .threads = ThreadsForPixels(int64_t{image.GetWidth()} * image.GetHeight())};
}

bool ParallelRows(const RowLoop& loop, const std::function<void(int row, int thread)>& body) {
  std::atomic<bool> stopped = false;
  std::atomic<int> finished = 0;
  int threads = std::min(loop.threads > 0 ? loop.threads : GetOmpMaxThreads(), std::max(loop.count, 1));
  std::vector<Share> shares(threads);

  auto runRows = [&](int first, int end, int thread) {
    for (int row = first; row < end && !stopped.load(std::memory_order_relaxed); ++row) {
      body(row, thread);
      if (!loop.report) continue;  // a count that all threads share costs more than a short row
      int done = finished.fetch_add(1, std::memory_order_relaxed) + 1;
      if (thread == 0 && !loop.report(row, done)) stopped = true;
    }
  };
  auto work = [&](int thread, int started) {
    const int blockRows = std::max(1, loop.count / (started * kBlocksPerShare));
    auto startOf = [&](int share) { return static_cast<int>(int64_t{loop.count} * share / started); };
    try {
      // The own share first, then what the others have left.
      for (int i = 0; i < started; ++i) {
        int share = (thread + i) % started, first = startOf(share), end = startOf(share + 1);
        int block = i == 0 ? 0 : shares[share].taken++;
        for (; block < (end - first + blockRows - 1) / blockRows; block = shares[share].taken++)
          runRows(first + block * blockRows, std::min(first + (block + 1) * blockRows, end), thread);
      }
    } catch (...) {
      stopped = true;  // nothing may leave a parallel region
    }
  };
  if (threads == 1) {
    work(0, 1);
  } else {
    OnThreads(threads, work);
  }
  return !stopped;
}
