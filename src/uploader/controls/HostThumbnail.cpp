/*
 * Gets a thumbnail in two steps: AskHostForThumbnail has the host make a bitmap, and TakeThumbnail
 * turns that memory block into an image without transparency.
 */
#include "uploader/controls/HostThumbnail.h"

#include "imaging/conversion/ConvertDIB.h"
#include "imaging/core/DIBFactory.h"
#include "imaging/core/DIBMasks.h"
#include "imaging/processing/AlphaChannel.h"
#include "platform/GlobalMemory.h"
#include "platform/text/Unicode.h"

HGLOBAL AskHostForThumbnail(const HostCallbacks& host, const std::u16string& file, SIZE size) {
  HostThumbnailRequest request = {};
  request.kind = 3;
  request.width = static_cast<DWORD>(size.cx);
  request.height = static_cast<DWORD>(size.cy);
  return host.GetThumbnail(platform::Utf8(file).c_str(), &request) == 0 ? request.bitmap : nullptr;
}

CDIBHandle TakeThumbnail(HGLOBAL bitmap) {
  if (!bitmap) return nullptr;
  // Between two runs there is nothing to keep images in.
  CDIBFactoryHandle factory = CDIBFactory::GetInstance();
  CDIBHandle thumbnail = factory ? factory->CreateFromGlobal(bitmap, false) : CDIBHandle();
  // No image has taken the block over, so it is freed here.
  if (thumbnail.IsNull()) GlobalFree(bitmap);
  if (thumbnail.IsNull() || !thumbnail->HasAlpha()) return thumbnail;
  // Hosts that know of no transparency leave it at nothing.
  if (IsAlphaTransparent(thumbnail)) SetAlphaConstant(thumbnail, 1);
  // Without the step above, a picture whose alpha is nothing throughout would vanish into the
  // ground color.
  return FlattenAlphaOntoColor(ConvertDIBToFormat(thumbnail, kFormat32), kThumbnailGround);
}
