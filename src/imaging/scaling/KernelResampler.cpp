/*
 * Resamples an image in two passes, with each thread doing a strip of columns over the full
 * height. For a row of the output, a thread first filters across the groups of source rows it
 * still lacks, into a ring of buffers, and then weighs those groups down into its part of the row.
 * The weights for going down are shared and only read, while those for going across belong to the
 * strip. The first strip alone reports progress, and a refusal there stops the others through the
 * shared flag.
 */
#include "imaging/scaling/KernelResampler.h"

#include <algorithm>
#include <atomic>
#include <cmath>

#include "filters/geometry/Resample.h"
#include "imaging/conversion/ConvertDIB.h"
#include "imaging/core/ParallelRows.h"
#include "imaging/scaling/RowFilter.h"

namespace {

struct KernelChoice {
  ResampleKernel kernel;
  double support;
};

KernelChoice ChooseKernel(int method, int width, int height) {
  // The method's number is the index, so the order here must match that of the constants.
  static constexpr KernelChoice kKernels[] = {
      {BoxKernel, 0.5},     {TriangleKernel, 1}, {HermiteKernel, 1}, {QuadraticKernel, 1.5},
      {BSplineKernel, 2.0}, {Lanczos3Kernel, 3}, {MitchellKernel, 2}};
  bool known = method >= kResampleBox && method <= kResampleMitchell;
  KernelChoice choice = kKernels[known ? method : kResampleLanczos3];
  // An output smaller than the kernel's support takes the box: with Lanczos3 that is a width or
  // height below 3.
  return width < choice.support || height < choice.support ? kKernels[kResampleBox] : choice;
}

struct Job {
  const CDIB& source;
  const CDIB& output;
  bool singlePrecision;
  ResampledLine across;
  const ContributionTable& down;
  Progress progress;
  // Set by the one thread that reports, and looked at by all of them before each row.
  std::atomic<bool> stopped = false;
};

// Some source rows that may be read on behind their ends. Where other memory follows they are copies, and the
// last row of the image stands in for those behind it.
class SourceRows {
 public:
  SourceRows(const CDIB& source, int count)
      : m_source(source),
        m_rowBytes(RowBytes(source.GetWidth(), source.GetBitCount())),
        m_memoryEnd(source.GetRow(source.GetHeight() - 1) + source.GetStride()),
        m_rows(count),
        m_copies(count) {}

  // The pointers hold only until the next call, which uses the same list and copies again.
  const uint8_t* const* Get(int first) {
    for (size_t i = 0; i < m_rows.size(); ++i) {
      m_rows[i] = m_source.GetRow(std::min(first + static_cast<int>(i), m_source.GetHeight() - 1));
      // A row is read in place only if enough of the image's memory follows it; rows of a striped
      // image are copied in any case.
      if (!m_source.IsStriped() && m_memoryEnd - m_rows[i] >= m_rowBytes + RowFilter::kReadsOn) continue;
      m_copies[i].resize(m_rowBytes + RowFilter::kReadsOn);
      std::copy_n(m_rows[i], m_rowBytes, m_copies[i].data());
      m_rows[i] = m_copies[i].data();
    }
    return m_rows.data();
  }

 private:
  const CDIB& m_source;
  int64_t m_rowBytes;
  const uint8_t* m_memoryEnd;
  std::vector<const uint8_t*> m_rows;
  std::vector<std::vector<uint8_t>> m_copies;
};

// The groups that have been filtered across and are still of use, the newest in the place of the oldest.
class FilteredGroups {
 public:
  FilteredGroups(const ContributionTable& down, const RowFilter& filter) : m_bytes(filter.GetGroupBytes()) {
    const int atOnce = filter.GetGroupsAtOnce();
    int newest = 0;
    for (int y = 0; y < down.GetLength(); ++y) {
      auto [first, last] = down.GetRange(y);
      // Groups are made `atOnce` at a time, so the newest may lie beyond the last one needed. With
      // two at once, a row that needs groups 2 to 4 has 5 made as well and takes four places; with
      // three, group 5 would overwrite group 2.
      newest = std::max(newest, last / RowFilter::kGroup / atOnce * atOnce + atOnce - 1);
      m_count = std::max(m_count, newest - first / RowFilter::kGroup + 1);
    }
    m_memory.resize(m_count * m_bytes);
  }
  uint8_t* operator[](int group) { return &m_memory[group % m_count * m_bytes]; }

 private:
  size_t m_bytes;
  int m_count = 1;
  std::vector<uint8_t> m_memory;
};

// Each thread has columns of its own, so that no row is filtered twice and its few rows stay in the cache.
void ResampleColumns(Job& job, int firstColumn, int endColumn, bool reports) {
  ContributionTable across(job.across, firstColumn, endColumn);
  auto filter = MakeRowFilter({job.source.GetPixelFormat(), job.singlePrecision, across, job.down});
  const int atOnce = filter->GetGroupsAtOnce();
  SourceRows source(job.source, atOnce * RowFilter::kGroup);
  FilteredGroups filtered(job.down, *filter);
  std::vector<uint8_t*> made(atOnce);
  std::vector<const uint8_t*> groups;
  int next = 0, height = job.output.GetHeight();
  for (int y = 0; y < height && !job.stopped; ++y) {
    auto [first, last] = job.down.GetRange(y);
    // `next` only rises, also past groups that no row needs, so the ring is filled in order and no
    // group is made twice.
    for (; next <= last / RowFilter::kGroup; next += atOnce) {
      for (int i = 0; i < atOnce; ++i) made[i] = filtered[next + i];
      filter->Across(source.Get(next * RowFilter::kGroup), made.data());
    }
    groups.clear();
    for (int i = first / RowFilter::kGroup; i <= last / RowFilter::kGroup; ++i) groups.push_back(filtered[i]);
    filter->Down(y, groups.data(), job.output.GetRow(y) + firstColumn * job.output.GetBytesPerPixel());
    if (reports && !job.progress.ReportRise(y, height, PerCents::kWholeEnds)) job.stopped = true;
  }
}

void MakePaletteGrey(const CDIB& dib) {
  for (int i = 0; i < dib.GetNumColors(); ++i) {
    auto level = static_cast<uint8_t>(i);
    dib.GetPalette()[i] = {level, level, level, 0};
  }
}

}  // namespace

bool ResampleWithKernel(const CDIBHandle& source, const CDIB& output, const CResampleParams& params) {
  int bits = source->GetBitCount();
  // Indices can't be averaged, so colours are made first. The converted copy has 24 bits, and the
  // second call passes this branch by.
  if (output.GetBitCount() == 24 && bits <= 16) {
    CDIBHandle colors = ConvertDIBToFormat(source, kFormat24);
    return colors && ResampleWithKernel(colors, output, params);
  }
  DIBPixelFormat format = source->GetPixelFormat();
  if (bits < 8 || bits != output.GetBitCount()) return false;
  if (format == kFormat555 || output.GetPixelFormat() == kFormat555) return false;
  DWORD layout = source->GetInfoHeader()->biCompression;
  if (bits != 32 && layout != 0 && layout != kCompressionGrey16 && layout != kCompressionWide) return false;

  // The bytes are mixed as levels, so each index of the output must stand for its own grey.
  if (bits == 8) MakePaletteGrey(output);
  int width = output.GetWidth(), height = output.GetHeight();
  auto [kernel, support] = ChooseKernel(params.method, width, height);
  ContributionTable down({height, source->GetHeight(), kernel, support});
  Job job = {.source = *source,
             .output = output,
             .singlePrecision = params.allowSimd64,
             .across = {width, source->GetWidth(), kernel, support},
             .down = down,
             .progress = params};
  int64_t pixels = std::max(int64_t{source->GetWidth()} * source->GetHeight(), int64_t{width} * height);
  // No more threads than columns, or some strips would be empty.
  int threads = std::min(ThreadsForPixels(pixels), width);
  bool done = ParallelRows({.count = threads, .threads = threads}, [&](int part, int) {
    // Neighbouring strips share their bounds, so none overlap and no column is left out: 10
    // columns for 3 threads begin at 0, 3 and 6.
    ResampleColumns(job, static_cast<int>(int64_t{width} * part / threads),
                    static_cast<int>(int64_t{width} * (part + 1) / threads), part == 0);
  });
  return done && !job.stopped;
}
