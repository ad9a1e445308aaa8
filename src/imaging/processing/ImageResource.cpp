#include "imaging/processing/ImageResource.h"

#include <cstring>

#include "imaging/core/DIBFactory.h"
#include "platform/classlib/Image.h"
#include "platform/modules/Resources.h"

CDIBHandle LoadDIBFromResource(HMODULE module, WORD id, const char16_t* type) {
  HRSRC resource = FindResourceW(module, MAKEINTRESOURCEW(id), type);
  const void* file = resource ? LockResource(LoadResource(module, resource)) : nullptr;
  CImage picture;
  if (!file || FAILED(picture.Load(file, SizeofResource(module, resource)))) return {};
  CDIBHandle image =
      NewDIB({.width = picture.GetWidth(), .height = picture.GetHeight(), .bits = picture.GetBPP()});
  if (!image) return {};
  const int height = image->GetHeight();
  for (int y = 0; y < height; ++y)
    std::memcpy(image->GetRow(height - 1 - y), picture.GetPixelAddress(0, y),
                static_cast<size_t>(image->GetWidth()) * image->GetBytesPerPixel());
  return image;
}
