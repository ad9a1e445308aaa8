/*
 * Wraps a GDI section as an image, and turns an image of fewer than 32 bits into one on such a
 * section; a null handle means that there was nothing to convert or that it failed.
 */
#include "images/PageImages.h"

#include "imaging/core/DIBFactory.h"
#include "platform/gdi/DeviceContexts.h"

CDIBHandle TakeSection(HBITMAP section) {
  CDIBHandle image = section ? CDIBFactory::GetInstance()->CreateFromHBITMAP(section) : CDIBHandle();
  if (!image && section) DeleteObject(section);
  return image;
}

CDIBHandle MakeDisplayImage(const CDIBHandle& image, bool topDown) {
  if (!image || image->GetBitCount() == 32) return image;
  return TakeSection(image->CreateDIBSection(topDown));
}
