/*
 * Chooses the interpolation for a mosaic by its pattern, its decimation and the rows that are
 * asked for, and runs it in the image's own memory. The caller gets the same image back, or an
 * empty handle when the format doesn't fit or the work fails or is stopped; by then the pixels may
 * already have changed.
 */
#include "develop/detail/Demosaik.h"

#include <cstring>

#include "develop/detail/BayerTileRows.h"
#include "develop/detail/BayerTiles.h"
#include "develop/detail/CFAPattern.h"
#include "develop/detail/DemosaikDuplicateRows.h"
#include "develop/detail/Lmmse.h"
#include "foundation/system/DeltaTimer.h"
#include "imaging/core/DIBFactory.h"
#include "imaging/core/ParallelRows.h"

CDIBHandle CDemosaik::Process(const CDIBHandle& source, const CFilterParams* params) {
  DeltaTimer timer(u"CDemosaik::Run");
  const CDemosaikParams& own = Own(params);
  if (source->GetPixelFormat() != kFormat64) return {};
  bool hasCopies = own.m_nDecimationX > 1 || own.m_nDecimationY > 1;
  // The 6 x 6 pattern is tested first, so its decimation isn't looked at.
  bool done = own.m_nCFAPattern == kCFA6x6 ? DemosaicWithBackend(source, own)
              : hasCopies                  ? CDemosaikDuplicateRows().Run(source, own)
                                           : DemosaicBayer(*source, own);
  return done ? source : CDIBHandle();
}

bool CDemosaik::DemosaicBayer(const CDIB& image, const CDemosaikParams& params) {
  auto plan = PlanBayerPasses(params);
  if (!plan) return false;
  // The tiles take no range of rows, so anything less than the whole image goes to RunBayerPasses,
  // as do codes other than the four of two by two.
  bool isWhole = params.m_nFirstRow <= 0 && params.m_nEndRow >= image.GetHeight();
  if (isWhole && IsTwoByTwo(params.m_nCFAPattern)) return DemosaicInTiles(image, params, *plan);
  return RunBayerPasses(image, params, *plan);
}

bool CDemosaik::DemosaicWithBackend(const CDIBHandle& image, const CDemosaikParams& params) {
  if (image->GetFlags() & kFlagDemosaiced) return true;
  const ColorBalance balance = ComputeBalanceFactors(params);
  const int first = std::clamp(params.m_nFirstRow, 0, image->GetHeight());
  // The lower limit is first, so the count can't be negative: rows 10 to 0 become 10 to 10, which
  // is none.
  const int end = std::clamp(params.m_nEndRow, first, image->GetHeight());
  // Neither reports: the interpolation between them does.
  auto apply = [&](const std::array<float, 4>& factors, bool fourthIsGreen) {
    RowLoop rows = LoopOver(*image);
    rows.count = end - first;
    return params.m_nParam8 == 0 || ParallelRows(rows, [&](int y, int) {
             auto* pixels = reinterpret_cast<uint16_t*>(image->GetRow(first + y));
             BalanceRow(pixels, image->GetWidth(), factors.data(), fourthIsGreen);
           });
  };
  if (!apply(balance.factors, false)) return false;

  // CFAImage computes addresses from the width alone, so the rows must follow each other without a
  // gap. If that took a copy, the result is copied back below.
  CDIBHandle whole = MakeDIBContiguous(image);
  if (!whole) return false;
  CFAImage mosaic = {whole->GetHeight(), whole->GetWidth(), reinterpret_cast<uint16_t*>(whole->GetBits()),
                     kCFA6x6};
  if (!lmmse_interpolate_bands(mosaic, params)) return false;
  for (int y = 0; whole->GetBits() != image->GetBits() && y < image->GetHeight(); ++y)
    std::memcpy(image->GetRow(y), whole->GetRow(y), size_t{8} * image->GetWidth());
  // The balance is undone only now, since the interpolation has to compare the colours in balanced
  // form.
  return apply(balance.inverse, true);
}
