#include "develop/render/RenderSteps.h"

#include "develop/corrections/RegionRects.h"
#include "filters/geometry/Crop.h"

RECT GrowPart(const RECT& part, SIZE whole, int reach) {
  const bool isInside = part.left >= 0 && part.top >= 0 && part.right <= whole.cx && part.bottom <= whole.cy;
  if (!isInside || reach < 1) return part;
  constexpr int kStep = 8;  // noise reduction halves pictures three times, from their lower left corner on
  const int below = std::max(whole.cy - part.bottom - reach, 0) / kStep * kStep;
  return {std::max(part.left - reach, 0) / kStep * kStep, std::max(part.top - reach, 0),
          std::min(part.right + reach, whole.cx), whole.cy - below};
}

CDIBHandle KeepFlags(CDIBHandle result, const CDIBHandle& source) {
  if (result) result->AddFlags(source->GetFlags());
  return result;
}

CDIBHandle CutOut(const CDIBHandle& image, const RECT& rect) {
  CCropParams crop({.m_rcCrop = rect});
  return KeepFlags(CCrop().Run(image, &crop), image);
}

CDIBHandle CutOut(const CDIBHandle& image, const RECT& place, const RECT& wanted) {
  return !image || place == wanted ? image : CutOut(image, MakeRectRelative(place, wanted));
}
