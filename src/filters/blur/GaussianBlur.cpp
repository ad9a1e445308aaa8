#include "filters/blur/GaussianBlur.h"

#include <algorithm>
#include <cmath>

#include "filters/blur/TentBlur.h"
#include "foundation/FeatureTable.h"
#include "imaging/conversion/ConvertDIB.h"

namespace {

// Wider than any picture: what lies beyond would only keep each line busy.
constexpr float kLargestRadius = 10000;

}  // namespace

bool CGaussianBlur::Render(const CDIB& source, const CDIB& output, const CGaussianBlurParams& params) {
  float radius = params.m_fRadius;
  if (!std::isfinite(radius) || radius < 0) return false;
  return BlurWithTent(source, output,
                      {.radius = std::min(radius, kLargestRadius),
                       .wholeWeights = params.m_bIntegerRadius,
                       .renormalizeEdges = params.m_bRenormalizeEdges,
                       .roundGreys = params.m_bRoundGreys},
                      params);
}

CDIBHandle CGaussianBlur::ConvertToSupportedFormat(const CDIBHandle& source, const CFilterParams* params) {
  // The alpha channel is blurred by itself then, so 8 bits for each colour will do.
  if (source->GetPixelFormat() == kFormat32 && IsFeatureEnabled(kFilterAlpha))
    return ConvertDIBToFormat(source, kFormat24);
  return CImageFilter::ConvertToSupportedFormat(source, params);
}
