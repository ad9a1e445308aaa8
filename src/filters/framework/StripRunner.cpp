/*
 * Spreads one run of a filter over several threads, in one of two ways. A filter that can compute
 * a range of rows writes bands into one shared output; another gets overlapping views of the
 * source, and its results are joined without the overlaps. Both ways end in RunJobs, where the
 * calling thread does the last job with this filter object and the workers make their own. One job
 * without a result makes the whole run fail.
 */
#include "filters/framework/StripRunner.h"

#include <algorithm>
#include <atomic>
#include <cstring>

#include "filters/FilterTable.h"
#include "filters/framework/ImageFilter.h"
#include "foundation/system/DebugOutput.h"
#include "imaging/core/DIBFactory.h"
#include "imaging/core/ParallelRows.h"

namespace {

constexpr int kLeastHeight = 20;
constexpr double kLeastShare = 0.2;  // of the height, which has to remain outside the overlaps

// A strip's own rows in memory order, and those that its view of the picture begins and ends with.
struct Strip {
  // Both ends are exclusive and count in the whole picture, so row y of the picture is row y -
  // viewFirst of the view.
  int first, end;
  int viewFirst, viewEnd;
};

// The workers' strips, and last the caller's, which takes what remains.
std::vector<Strip> CutIntoStrips(int height, int count, int overlap) {
  std::vector<Strip> strips;
  // With 103 rows, 4 strips and an overlap of 10, the strips are 0-25, 25-50, 50-75 and 75-103,
  // and the second one's view is 15-60. With fewer rows than strips this is 0, and the last strip
  // takes everything.
  int rows = height / count;
  for (int i = 0; i < count; ++i) {
    int first = i * rows, end = i == count - 1 ? height : first + rows;
    if (first < end)
      strips.push_back({first, end, std::max(0, first - overlap), std::min(height, end + overlap)});
  }
  return strips;
}

CDIBHandle MakeView(const CDIBHandle& image, const Strip& strip) {
  DIBShape shape = image->GetShape();
  shape.height = strip.viewEnd - strip.viewFirst;
  auto offset = static_cast<size_t>(image->GetStride()) * strip.viewFirst;
  return CDIBFactory::GetInstance()->GetViewDIB(shape, image, offset);
}

// Needs a result in every job, so it runs only after RunJobs has succeeded. A result must be as
// large as its view; a filter that changes the size gets an empty handle.
CDIBHandle JoinStrips(const std::vector<Strip>& strips, const std::vector<FilterStripJob>& jobs) {
  DIBShape shape = jobs.back().m_dibResult->GetShape();
  shape.width = jobs.back().m_dibSource->GetWidth();
  for (const FilterStripJob& job : jobs) {
    shape.height = job.m_dibSource->GetHeight();
    if (!job.m_dibResult->HasShape(shape)) return {};
  }
  shape.height = strips.back().end;
  CDIBHandle output = NewDIB(shape);
  auto length = static_cast<size_t>(RowBytes(shape.width, shape.bits));
  auto copyStrip = [&](int i, int) {
    for (int y = strips[i].first; y < strips[i].end; ++y)
      std::memcpy(output->GetRow(y), jobs[i].m_dibResult->GetRow(y - strips[i].viewFirst), length);
  };
  return output && ParallelRows(static_cast<int>(strips.size()), copyStrip) ? output : CDIBHandle();
}

}  // namespace

CDIBHandle CImageFilter::RunOnThreads(const CDIBHandle& source, const CFilterParams* params) {
  int height = source->GetHeight(), threads = GetThreadCount();
  int overlap = std::max(0, GetStripOverlap(height, params));
  // At a height of 100 an overlap of 41 leaves 18 rows, less than the 20 required, and the picture
  // is done whole.
  bool isTooLow = height < kLeastHeight || height - 2.0 * overlap < kLeastShare * height;
  if (!params->m_bAllowThreads || !SupportsThreads() || threads < 2 || isTooLow)
    return RunWhole(source, params);
  if (SupportsRowRange()) {
    // A caller that wants a band has the others made elsewhere.
    bool isBand = params->m_dibOutput && (params->m_nFirstRow != 0 || params->m_nEndRow != 0);
    return isBand ? ProcessSource(source, params) : RunBands(source, params, threads);
  }
  return source->IsStriped() ? ProcessSource(source, params) : RunStrips(source, params, threads, overlap);
}

CDIBHandle CImageFilter::RunStrips(const CDIBHandle& source, const CFilterParams* params, int threads,
                                   int overlap) {
  std::vector<Strip> strips = CutIntoStrips(source->GetHeight(), threads, overlap);
  std::vector<FilterStripJob> jobs;
  ParamsOfStrips clones;
  for (const Strip& strip : strips) {
    jobs.push_back({.m_dibSource = MakeView(source, strip)});
    clones.push_back(params->Clone());
  }
  return RunJobs(jobs, clones) ? JoinStrips(strips, jobs) : CDIBHandle();
}

// The jobs' own results only tell success here, since the pixels are already in the shared output.
CDIBHandle CImageFilter::RunBands(const CDIBHandle& source, const CFilterParams* params, int threads) {
  CDIBHandle output = MakeOutput(source, params, true);
  if (!output) return {};
  ParamsOfStrips bands;
  auto addBand = [&](int first, int end) {
    bands.push_back(params->Clone());
    bands.back()->m_dibOutput = output;
    bands.back()->m_nFirstRow = first, bands.back()->m_nEndRow = end;
  };
  // Rounding up keeps the bands from outnumbering the threads: 100 rows on 4 threads give 0-26,
  // 26-52, 52-74 and, for the caller, 74-100.
  int height = output->GetHeight(), rows = height / threads + 1, callers = height - rows;
  for (int first = 0; first < callers; first += rows) addBand(first, std::min(first + rows, callers));
  addBand(callers, height);
  std::vector<FilterStripJob> jobs(bands.size(), {.m_dibSource = source});
  return RunJobs(jobs, bands) ? output : CDIBHandle();
}

// The last job is the caller's, whose filter and callback it keeps.
bool CImageFilter::RunJobs(std::vector<FilterStripJob>& jobs, const ParamsOfStrips& params) {
  // The workers' parameters keep a pointer to this local flag, so they can't be used for another
  // run after the return.
  std::atomic<int32_t> goesOn = 1;
  for (size_t i = 0; i < jobs.size(); ++i) {
    jobs[i].m_pParams = params[i].get();
    jobs[i].m_nFilterID = GetFilterID();
    if (i == jobs.size() - 1) break;
    params[i]->m_pfnProgress = ContinueFlagCallback;
    params[i]->m_pProgressContext = &goesOn;
  }
  int count = static_cast<int>(jobs.size());
  // Row 0 of a loop is the caller's.
  ParallelRows({.count = count, .threads = count}, [&](int row, int) {
    // With 4 jobs, row 0 is job 3, and rows 1 to 3 are jobs 0 to 2.
    FilterStripJob& job = row == 0 ? jobs.back() : jobs[row - 1];
    try {
      if (!job.m_dibSource) {
        // There was no memory for the strip.
      } else if (row == 0) {
        job.m_dibResult = ProcessSource(job.m_dibSource, job.m_pParams);
      } else if (goesOn) {
        StripThreadProc(&job);
      }
    } catch (...) {
      // The result stays empty, so an exception counts as a failure like any other.
      DebugPrintException(u"CImageFilter::RunJobs");
    }
    // Workers that haven't begun skip their job, and running ones read the flag through their
    // progress callback.
    if (!job.m_dibResult) goesOn = 0;
  });
  return std::all_of(jobs.begin(), jobs.end(), [](auto& job) { return !job.m_dibResult.IsNull(); });
}

// The answer is always 0; the outcome is in m_dibResult, which stays empty for an unknown filter
// or refused parameters.
DWORD CImageFilter::StripThreadProc(FilterStripJob* job) {
  if (!job->m_dibSource || !job->m_pParams) return 0;
  std::unique_ptr<CImageFilter> filter = MakeFilter(job->m_nFilterID);
  if (filter && filter->AcceptsParams(job->m_pParams))
    job->m_dibResult = filter->ProcessSource(job->m_dibSource, job->m_pParams);
  return 0;
}

// The context has to be the flag from RunJobs. A worker's progress is dropped, so the application
// hears only of the caller's job.
int32_t CImageFilter::ContinueFlagCallback(void* context, int32_t /*done*/, int32_t /*total*/) {
  return *static_cast<std::atomic<int32_t>*>(context);
}
