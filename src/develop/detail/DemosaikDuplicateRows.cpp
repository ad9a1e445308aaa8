/*
 * Interpolates the colours of a Bayer mosaic in place. Run shrinks an image whose rows repeat to
 * one row per group, has that interpolated and spreads the rows out again; with a factor of 1 it
 * works on the image itself. Up to 160 rows go through DemosaicBayer in one piece, taller images
 * through DemosaicBands, where two threads share the image and a strip, copied and interpolated
 * beforehand, fills in the rows around the seam. A step that fails or is stopped answers false,
 * and the steps after it are left out.
 */
#include "develop/detail/DemosaikDuplicateRows.h"

#include <atomic>
#include <bit>
#include <cstring>

#include "develop/detail/BayerRules.h"
#include "filters/framework/ImageFilter.h"
#include "imaging/core/DIBFactory.h"
#include "imaging/core/ParallelRows.h"

namespace {

constexpr int kOneBand = 160;  // pictures of so many rows aren't split

void CopyRow(const CDIB& source, int from, const CDIB& target, int to) {
  std::memcpy(target.GetRow(to), source.GetRow(from), size_t{8} * source.GetWidth());
}

}  // namespace

bool CDemosaikDuplicateRows::Run(const CDIBHandle& image, const CDemosaikParams& params) {
  if (!PlanBayerPasses(params)) return false;
  // The X factor tells how often a row is stored; 0 and negative values count as 1.
  const int factor = std::max(params.m_nDecimationX, 1);
  CDIBHandle work = image;
  if (factor > 1) {
    DIBShape shape = image->GetShape();
    // Rounds down, so that y * factor in DecimateRows stays inside the source: 1003 rows at a
    // factor of 2 give 501, the last of them read from row 1000.
    shape.height /= factor;
    work = shape.height > 0 ? NewDIB(shape) : CDIBHandle();
    if (!work) return false;
    DecimateRows(*image, *work, factor);
  }
  bool done = work->GetHeight() <= kOneBand ? DemosaicBayer(*work, params) : DemosaicBands(work, params);
  if (done && factor > 1) DuplicateRows(*work, *image, factor);
  return done;
}

// The rows that neither band interpolates lie at the end of the first and at the start of the second one.
bool CDemosaikDuplicateRows::DemosaicBands(const CDIBHandle& image, const CDemosaikParams& params) {
  // Both roundings keep the strip in step with the pattern: half is even, and odd makes the
  // strip's first row even. 1001 rows give half 500, odd 1 and seam 501, so the strip takes rows
  // 484 to 517.
  const int height = image->GetHeight(), half = height / 2 & ~1, odd = (height - half - 16) % 2;
  const int seam = height - half;
  // Has to come before the bands, which overwrite the samples that the strip copies.
  CDIBHandle strip = DemosaicStrip(image, params, seam - 16 - odd, seam + 17);
  if (!strip) return false;

  std::atomic<int32_t> goesOn = 1;
  CDemosaikParams upper = params, lower = params;
  upper.m_nFirstRow = half, upper.m_nEndRow = height;
  lower.m_nFirstRow = 0, lower.m_nEndRow = half - 1;
  lower.m_pfnProgress = CImageFilter::ContinueFlagCallback, lower.m_pProgressContext = &goesOn;
  // The first one is the caller's, who reports.
  bool finished = ParallelRows({.count = 2, .threads = 2}, [&](int band, int) {
    struct Stop {
      std::atomic<int32_t>& goesOn;
      bool done = false;
      // Runs on an exception as well, so the lower band ends at its next look at the flag instead
      // of working on for nothing.
      ~Stop() {
        if (!done) goesOn = 0;
      }
    } stop{goesOn};
    stop.done = DemosaicBayer(*image, band == 0 ? upper : lower);
  });
  if (!finished || !goesOn) return false;
  // Drops eight rows at either end of the strip, where neighbours were missing. For 1000 rows,
  // strip rows 8 to 24 go to rows 492 to 508.
  for (int y = 8; y < 25 + odd; ++y) CopyRow(*strip, y, *image, seam - 16 - odd + y);
  return true;
}

CDIBHandle CDemosaikDuplicateRows::DemosaicStrip(const CDIBHandle& image, const CDemosaikParams& params,
                                                 int firstRow, int endRow) {
  DIBShape shape = image->GetShape();
  shape.height = endRow - firstRow;
  CDIBHandle strip = NewDIB(shape);
  if (!strip) return {};
  for (int y = firstRow; y < endRow; ++y) CopyRow(*image, y, *strip, y - firstRow);
  CDemosaikParams own = params;
  own.m_nFirstRow = 0, own.m_nEndRow = shape.height;
  // The strip reports nothing; otherwise the caller would see the shares run through twice.
  own.m_pfnProgress = nullptr;
  // The strip's first row is the pattern's first one no longer.
  own.m_nCFAPattern = std::rotr(static_cast<uint32_t>(params.m_nCFAPattern), 4 * (firstRow % 8));
  return DemosaicBayer(*strip, own) ? strip : CDIBHandle();
}

// Medians of what earlier pixels have become already.
template <int size>
bool CDemosaikDuplicateRows::MedianFilter(BayerPasses& passes, int base) {
  // The window itself reaches 1 or 2 pixels out. Differences nearer to the edge than the margin
  // stay unfiltered, and RebuildFromDifferences, which begins at 4, uses them as they are.
  constexpr int kMargin = size + 2;
  return passes.ForPixels(base, {kMargin, kMargin, kMargin, kMargin}, [&](int y, int x) {
    int red[size * size], blue[size * size];
    for (int i = 0; i < size; ++i) {
      const ColorDifferences* row = &passes.DifferencesAt(y + i - size / 2, x - size / 2);
      for (int k = 0; k < size; ++k) red[i * size + k] = row[k].red, blue[i * size + k] = row[k].blue;
    }
    ColorDifferences& own = passes.DifferencesAt(y, x);
    bayer::TakeMedian(red, own.red);
    bayer::TakeMedian(blue, own.blue);
  });
}

bool CDemosaikDuplicateRows::RebuildFromDifferences(BayerPasses& passes, int base) {
  return passes.ForPixels(base, {4, 4, 4, 4}, [&](int y, int x) {
    uint16_t* words = passes.WordsAt(y, x);
    auto [red, green, blue] =
        bayer::Rebuild(words[1], passes.DifferencesAt(y, x).red, passes.DifferencesAt(y, x).blue);
    words[0] = red, words[1] = green, words[2] = blue;
  });
}

bool CDemosaikDuplicateRows::DemosaicBayer(const CDIB& image, const CDemosaikParams& params) {
  auto plan = PlanBayerPasses(params);
  if (!plan) return false;
  // Six passes for the quick plan and eleven otherwise, each worth height steps, so the base given
  // to each pass must rise by height. Row 250 of the second pass over 1000 rows is step 1250.
  const int height = image.GetHeight(), total = (plan->quick ? 6 : 11) * height;
  const Progress progress = params;
  BayerPasses passes(image, params, BayerPasses::SecondGreen::kIsGreen,
                     [&](int base, int row, int) { return progress.ReportShare(base + row, total); });
  if (!passes.ApplyColorBalance(0) || !passes.InterpolateGreen(height) ||
      !passes.InterpolateRedAtBlueBlueAtRed(2 * height) || !passes.InterpolateRedAndBlueAtGreen(3 * height))
    return false;
  if (plan->quick) return passes.InterpolateBorder(4 * height, 3) && passes.UndoColorBalance(5 * height);
  // Red and blue are interpolated anew because EnhanceGreen has changed the green that their first
  // values were built on.
  return passes.EnhanceGreen(4 * height) && passes.InterpolateRedAtBlueBlueAtRed(5 * height) &&
         passes.InterpolateRedAndBlueAtGreen(6 * height) &&
         (plan->medianSize == 3 ? MedianFilter<3>(passes, 7 * height)
                                : MedianFilter<5>(passes, 7 * height)) &&
         RebuildFromDifferences(passes, 8 * height) && passes.InterpolateBorder(9 * height, 3) &&
         passes.UndoColorBalance(10 * height);
}

void CDemosaikDuplicateRows::DecimateRows(const CDIB& source, const CDIB& target, int factor) {
  for (int y = 0; y < target.GetHeight(); ++y) CopyRow(source, y * factor, target, y);
}

// A last group that isn't complete keeps its samples.
void CDemosaikDuplicateRows::DuplicateRows(const CDIB& source, const CDIB& target, int factor) {
  for (int y = 0; y < source.GetHeight() * factor; ++y) CopyRow(source, y / factor, target, y);
}
