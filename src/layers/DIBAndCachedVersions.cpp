/*
 * Derives versions of one image when they are first asked for and keeps them until SetDIB brings
 * another. Fast requests for a 16-bit image go to a reduced copy with a cache of scaled images of
 * its own, so the two depths never mix. Even the getters change members, so callers have to hold a
 * lock around each call.
 */
#include "layers/DIBAndCachedVersions.h"

#include <algorithm>

#include "filters/geometry/Crop.h"
#include "foundation/FeatureTable.h"
#include "imaging/conversion/ConvertDIB.h"
#include "imaging/core/DIBMasks.h"
#include "imaging/scaling/ResampleDIB.h"
#include "imaging/scaling/TargetSizes.h"

void CDIBAndCachedVersions::SetDIB(const CDIBHandle& dib) {
  *this = {};
  m_dib = dib;
}

CDIBHandle CDIBAndCachedVersions::GetDIB(bool fast) {
  if (!fast || !m_dib || !m_dib->Is16BitPerChannel()) return m_dib;
  if (!m_reducedVersion)
    m_reducedVersion = ConvertDIBToFormat(m_dib, IsFeatureEnabled(kFilterAlpha) ? kFormat32 : kFormat24);
  return m_reducedVersion;
}

CDIBHandle CDIBAndCachedVersions::GetScaledDIB(SIZE size, bool fast) {
  const CDIBHandle base = GetDIB(fast);
  // A side of 0 or less becomes 1: 300 x 0 is made as 300 x 1.
  size = {std::max<LONG>(size.cx, 1), std::max<LONG>(size.cy, 1)};
  if (!base || base->GetSize() == size) return base;
  // Without a reduced version GetDIB gives m_dib itself, and then fast requests share the first
  // cache.
  auto& scaled = base == m_dib ? m_scaled : m_scaledReduced;
  if (!scaled) {
    constexpr size_t kKept = 2;
    scaled.emplace(base, kKept);
    scaled->highQuality = true;
  }
  // If the cache can't deliver, the image is resampled directly and that result isn't kept.
  if (CDIBHandle dib = scaled->GetScaledImage(size, fast)) return dib;
  return ResampleDIBAsSeen(base, size);
}

CDIBHandle CDIBAndCachedVersions::GetScaledCroppedDIB(SIZE size, const RECT& part, bool fast) {
  CDIBHandle scaled = GetScaledDIB(size, fast);
  if (!scaled || scaled->GetRect() == part) return scaled;
  CCropParams params({.m_rcCrop = part});
  return CCrop().Run(scaled, &params);
}

CDIBHandle CDIBAndCachedVersions::GetThumbnail(int longSide) {
  if (m_dib && !m_thumbnail) {
    const SIZE size = ComputeTargetSize(m_dib->GetSize(), {0, longSide}, kTargetLongerSide, true);
    m_thumbnail =
        ResampleDIB(m_dib, {std::max<LONG>(size.cx, 1), std::max<LONG>(size.cy, 1)}, kResizeNearest);
  }
  return m_thumbnail;
}

bool CDIBAndCachedVersions::IsTranslucent() {
  if (!m_isTranslucent) m_isTranslucent = m_dib && m_dib->HasAlpha() && !IsAlphaOpaque(m_dib);
  return *m_isTranslucent;
}
