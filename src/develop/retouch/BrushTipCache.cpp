#include "develop/retouch/BrushTipCache.h"

#include <cmath>

#include "filters/blur/GaussianBlur.h"
#include "imaging/core/DIBFactory.h"
#include "imaging/core/ParallelRows.h"
#include "imaging/core/Pixels.h"

namespace {

// White where the whole pixels of the distance from the middle are fewer than the radius.
bool FillDisc(const CDIB& tip, int radius) {
  const int size = tip.GetWidth(), centre = size / 2;
  return WithPixels<Grey8, Grey16>(tip, [&]<class Pixel>() {
    return ParallelRows(LoopOver(tip), [&](int y, int) {
      Pixel* row = PixelRow<Pixel>(tip, y);
      const float up = static_cast<float>(y - centre) * static_cast<float>(y - centre);
      for (int x = 0; x < size; ++x) {
        const auto across = static_cast<float>(x - centre);
        const bool isInside = static_cast<int>(std::sqrt(across * across + up)) < radius;
        row[x].grey = isInside ? kFull<Pixel> : 0;
      }
    });
  });
}

}  // namespace

CDIBHandle CBrushTipCache::GetBrushTip(int diameter, int feather, int bits) {
  if (m_tip && m_diameter == diameter && m_feather == feather && m_tip->GetBitCount() == bits) return m_tip;
  const int64_t size = diameter + int64_t{2} * feather;
  if (size < 1 || size > INT32_MAX || (bits != 8 && bits != 16)) return {};
  const int side = static_cast<int>(size);
  CDIBHandle tip = NewDIB(MakeShape(bits == 8 ? kFormatGrey8 : kFormatGrey16, {side, side}));
  if (!tip || !FillDisc(*tip, diameter / 2)) return {};
  if (feather > 0) {
    CGaussianBlurParams blur({.m_fRadius = static_cast<float>(feather), .m_bIntegerRadius = true});
    tip = CGaussianBlur().Run(tip, &blur);
    if (!tip) return {};
  }
  m_tip = tip, m_diameter = diameter, m_feather = feather;
  return tip;
}
