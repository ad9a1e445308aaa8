#include "develop/render/LocalLight.h"

#include <algorithm>
#include <cmath>

std::optional<LocalLight> LocalLight::Create(const CDIBHandle& minimum, const CDIBHandle& maximum,
                                             const RECT& region, const Curve& brightening,
                                             const Curve& darkening, bool is16Bit) {
  if (!minimum || !maximum || minimum->GetBitCount() != 8 || maximum->GetBitCount() != 8) return {};
  const int width = std::min(minimum->GetWidth(), maximum->GetWidth()),
            height = std::min(minimum->GetHeight(), maximum->GetHeight());
  if (region.right - region.left > width || region.bottom - region.top > height) return {};
  LocalLight light;
  light.m_minimum = minimum, light.m_maximum = maximum;
  if (region.right > width) light.m_corner.x = region.left;
  if (region.bottom > height) light.m_corner.y = region.top;
  light.m_curves = MakeLocalCurveTable(brightening, is16Bit);
  // Long before these limits every pixel is at an end of its range.
  std::ranges::transform(darkening, light.m_darkening.begin(), [](double gain) {
    return std::isnan(gain) ? 0 : static_cast<float>(std::clamp(gain, -1000.0, 1000.0));
  });
  return light;
}
