// An image of a layer, together with what the renderer asks of it again and again. Serves one thread at a
// time.
#pragma once

#include <optional>

#include "imaging/core/DIBHandle.h"
#include "imaging/drawing/ScaledImageCache.h"

class CDIBAndCachedVersions {
 public:
  // A new image, without any version of the old one.
  void SetDIB(const CDIBHandle& dib);

  // Empty handles stand for what isn't there or can't be made. A fast request takes 8 bits per channel where
  // the image has 16, and may lose its alpha.
  CDIBHandle GetDIB(bool fast);
  CDIBHandle GetScaledDIB(SIZE size, bool fast);
  // The rectangle lies in the scaled image.
  CDIBHandle GetScaledCroppedDIB(SIZE size, const RECT& part, bool fast);
  // Made once, so it keeps the size that was asked for first.
  CDIBHandle GetThumbnail(int longSide);
  // Whether something shows through.
  bool IsTranslucent();

 private:
  CDIBHandle m_dib, m_reducedVersion, m_thumbnail;
  // The scaled ones of the image and those of its reduced version.
  std::optional<CCachedScaledImageFactory> m_scaled, m_scaledReduced;
  std::optional<bool> m_isTranslucent;
};
