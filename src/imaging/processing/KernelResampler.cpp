#include "imaging/processing/KernelResampler.h"

#include <algorithm>
#include <atomic>
#include <cmath>

#include "imaging/core/ConvertDIB.h"
#include "imaging/core/ParallelRows.h"
#include "imaging/processing/Resample.h"
#include "imaging/processing/RowFilter.h"

namespace {

struct KernelChoice {
  ResampleKernel kernel;
  double support;
};

KernelChoice ChooseKernel(int method, int width, int height) {
  static constexpr KernelChoice kKernels[] = {
      {BoxKernel, 0.5},     {TriangleKernel, 1}, {HermiteKernel, 1}, {QuadraticKernel, 1.5},
      {BSplineKernel, 2.0}, {Lanczos3Kernel, 3}, {MitchellKernel, 2}};
  bool known = method >= kResampleBox && method <= kResampleMitchell;
  KernelChoice choice = kKernels[known ? method : kResampleLanczos3];
  return width < choice.support || height < choice.support ? kKernels[kResampleBox] : choice;
}

// Per cents of this run's share of the caller's work.
class ShareOfProgress {
 public:
  explicit ShareOfProgress(const CFilterParams& params)
      : m_progress{params.m_pfnProgress, params.m_pProgressContext},
        m_base(static_cast<int>(params.m_dProgressStart * 100)),
        m_span(static_cast<int>(params.m_dProgressEnd * 100) - m_base) {}

  // False when the work is to stop.
  bool Report(int done, int total) const {
    auto percent = [total](int64_t part) { return (part * 100 + total / 2) / total; };
    if (percent(done) == percent(done - 1)) return true;
    auto share = static_cast<int>(std::lrint(static_cast<double>(done) / total * m_span));
    return m_progress.Report(m_base + share, 100);
  }

 private:
  Progress m_progress;
  int m_base, m_span;
};

struct Job {
  const CDIB& source;
  const CDIB& output;
  const ContributionTable& down;
  const RowFilter& filter;
  const ShareOfProgress& progress;
  std::atomic<bool> stopped = false;
};

// The rows that have been filtered across and are still of use, the newest in the place of the oldest.
class FilteredRows {
 public:
  FilteredRows(const ContributionTable& down, int rowBytes) : m_rowBytes(rowBytes) {
    int last = 0, needed = 0;
    for (int y = 0; y < down.GetLength(); ++y) {
      auto [low, high] = std::minmax_element(down[y].begin(), down[y].end(),
                                             [](auto& a, auto& b) { return a.pixel < b.pixel; });
      last = std::max(last, high->pixel);
      needed = std::max(needed, last - low->pixel);
    }
    m_count = needed + RowFilter::kMaxRows;
    m_memory.resize(static_cast<size_t>(m_count) * m_rowBytes);
  }
  uint8_t* operator[](int row) { return &m_memory[static_cast<size_t>(row % m_count) * m_rowBytes]; }

 private:
  int m_rowBytes, m_count;
  std::vector<uint8_t> m_memory;
};

// Each thread has columns of its own, so that no row is filtered twice and its few rows stay in the cache.
void ResampleColumns(Job& job, Columns columns, bool reports) {
  int height = job.output.GetHeight(), sourceHeight = job.source.GetHeight();
  FilteredRows filtered(job.down, (columns.GetCount() + 8) * job.filter.GetFilteredBytes());
  std::vector<const uint8_t*> rows;
  int next = 0;  // the first row that hasn't been filtered across
  for (int y = 0; y < height && !job.stopped; ++y) {
    ContributionList list = job.down[y];
    rows.clear();
    for (const Contribution& entry : list) {
      while (next <= entry.pixel) {
        const uint8_t* from[RowFilter::kMaxRows];
        uint8_t* to[RowFilter::kMaxRows];
        int count = std::min(RowFilter::kMaxRows, sourceHeight - next);
        for (int i = 0; i < count; ++i, ++next) from[i] = job.source.GetRow(next), to[i] = filtered[next];
        job.filter.Across(from, count, columns, to);
      }
      rows.push_back(filtered[entry.pixel]);
    }
    uint8_t* target = job.output.GetRow(y) + columns.first * job.output.GetBytesPerPixel();
    job.filter.Down(list, rows.data(), columns.GetCount(), target);
    if (reports && !job.progress.Report(y + 1, height)) job.stopped = true;
  }
}

void MakePaletteGrey(const CDIB& dib) {
  for (int i = 0; i < dib.GetNumColors(); ++i) {
    auto level = static_cast<BYTE>(i);
    dib.GetPalette()[i] = {level, level, level, 0};
  }
}

}  // namespace

bool ResampleWithKernel(const CDIBHandle& source, const CDIBHandle& output, const CResampleParams& params) {
  int bits = source->GetBitCount();
  if (output->GetBitCount() == 24 && bits <= 16) {
    CDIBHandle colors = ConvertDIBToFormat(source, kFormat24);
    return colors && ResampleWithKernel(colors, output, params);
  }
  DIBPixelFormat format = source->GetPixelFormat();
  if (bits < 8 || bits != output->GetBitCount()) return false;
  if (format == kFormat555 || output->GetPixelFormat() == kFormat555) return false;
  DWORD layout = source->GetInfoHeader()->biCompression;
  if (bits != 32 && layout != 0 && layout != kCompressionGrey16 && layout != kCompressionWide) return false;

  if (bits == 8) MakePaletteGrey(*output);
  int width = output->GetWidth(), height = output->GetHeight();
  auto [kernel, support] = ChooseKernel(params.method, width, height);
  ContributionTable across(width, source->GetWidth(), kernel, support);
  ContributionTable down(height, source->GetHeight(), kernel, support);
  auto filter = MakePlainRowFilter({.format = format, .singlePrecision = params.allowSimd64}, across);

  ShareOfProgress progress(params);
  Job job{*source, *output, down, *filter, progress};
  int64_t pixels = std::max(int64_t{source->GetWidth()} * source->GetHeight(), int64_t{width} * height);
  int threads = std::min(ThreadsForPixels(pixels), width);
  bool done = ParallelRows({.count = threads, .threads = threads}, [&](int part, int) {
    Columns columns = {width * part / threads, width * (part + 1) / threads};
    ResampleColumns(job, columns, part == 0);
  });
  return done && !job.stopped;
}
