// Pictures shared with libvips, for the comparisons with it.
#pragma once

#include <vips/vips.h>

#include <memory>

#include "imaging/core/DIB.h"

namespace bench {

// The image's own memory, in bytes. Its rows have no gaps.
inline VipsImage* VipsOver(const CDIBHandle& dib) {
  VipsImage* image = vips_image_new_from_memory(dib->GetBits(), dib->GetImageSize(), dib->GetWidth(),
                                                dib->GetHeight(), dib->GetBitCount() / 8, VIPS_FORMAT_UCHAR);
  image->Type = VIPS_INTERPRETATION_sRGB;
  return image;
}

// Works out the picture, of which there has been nothing but a recipe, and lets it go.
using VipsPixels = std::unique_ptr<uint8_t, void (*)(void*)>;
inline VipsPixels TakePixels(VipsImage* picture) {
  VipsImage* bytes = nullptr;
  vips_cast(picture, &bytes, VIPS_FORMAT_UCHAR, nullptr);
  size_t length = 0;
  auto* pixels = static_cast<uint8_t*>(vips_image_write_to_memory(bytes, &length));
  g_object_unref(picture);
  g_object_unref(bytes);
  return VipsPixels(pixels, g_free);
}

}  // namespace bench
