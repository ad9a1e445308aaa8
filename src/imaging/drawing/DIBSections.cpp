/*
 * Carries pictures between sections, CDIB images and packed global blocks. GetSectionInfo supplies
 * header and colours wherever a section is the source. An image made from a section works on the
 * section's own pixels, except at 32 bits, where it gets a copy; CreateFromHBITMAP depends on that
 * difference when it decides whether to delete the bitmap.
 */
#include "imaging/drawing/DIBSections.h"

#include <algorithm>
#include <cstring>

#include "imaging/conversion/LogicalPalette.h"
#include "imaging/core/DIBFactory.h"
#include "platform/GlobalMemory.h"
#include "platform/gdi/DeviceContexts.h"

bool GetSectionInfo(HBITMAP bitmap, DIBSECTION& section, SectionInfo& info) {
  // Only for a section does GetObjectW fill a whole DIBSECTION; for other bitmaps it answers the
  // smaller size of a BITMAP.
  if (!bitmap || GetObjectW(bitmap, sizeof section, &section) != sizeof section) return false;
  info.header = section.dsBmih;
  // BI_BITFIELDS would make the platform take the first table entries for channel masks, but this
  // table holds only colours.
  info.header.biCompression = BI_RGB;
  HDC context = CreateCompatibleDC(nullptr);
  HGDIOBJ previous = SelectObject(context, bitmap);
  // The table can be read only while the section is selected into a context. Above 8 bits there is
  // none, and the count becomes 0.
  UINT colors = GetDIBColorTable(context, 0, 256, info.colors);
  info.header.biClrUsed = info.header.biClrImportant = colors;
  SelectObject(context, previous);
  DeleteDC(context);
  return true;
}

HPALETTE CDIB::CreatePalette(double gamma) const {
  if (!m_header || GetBitCount() > 8) return nullptr;
  return CreateLogicalPalette(GetPalette(), GetNumColors(), gamma);
}

HBITMAP CDIB::CreateDIBSection(bool topDown) const {
  if (!m_header) return nullptr;
  SectionInfo info{*m_header};
  int height = GetHeight();
  info.header.biHeight = topDown ? -height : height;
  if (GetNumColors() > 0) std::copy_n(GetPalette(), GetNumColors(), info.colors);
  void* memory = nullptr;
  HBITMAP bitmap = ::CreateDIBSection(nullptr, info.Get(), DIB_RGB_COLORS, &memory, nullptr, 0);
  if (!bitmap) return nullptr;
  // Rows of images may be padded further than those of sections.
  int64_t stride = RowBytes(GetWidth(), GetBitCount());
  auto* rows = static_cast<uint8_t*>(memory);
  // Row 0 of the image is the lowest one, so a top-down section takes the rows in reverse.
  for (int y = 0; y < height; ++y)
    std::memcpy(rows + stride * y, GetRow(topDown ? height - 1 - y : y), std::min<int64_t>(stride, m_stride));
  return bitmap;
}

bool CDIB::CreateFromSection(HBITMAP bitmap) {
  DIBSECTION section;
  SectionInfo info;
  if (!GetSectionInfo(bitmap, section, info)) return false;
  MakeHeader({.width = section.dsBm.bmWidth,
              .height = section.dsBm.bmHeight,
              .bits = info.header.biBitCount,
              .colors = static_cast<int>(info.header.biClrUsed),
              .palette = info.header.biClrUsed ? info.colors : nullptr});
  m_header->biXPelsPerMeter = info.header.biXPelsPerMeter;
  m_header->biYPelsPerMeter = info.header.biYPelsPerMeter;
  auto* pixels = static_cast<uint8_t*>(section.dsBm.bmBits);
  // Here the image borrows the pixels, so the bitmap must live as long as the image uses them.
  // m_hBitmap is set in this branch only.
  if (GetBitCount() != 32) {
    m_hBitmap = bitmap;
    m_ownsMemory = false;
    m_bits = pixels;
    return true;
  }
  if (!AllocateMemory(false)) return false;
  int64_t stride = section.dsBm.bmWidthBytes;
  // At 32 bits a section's rows have no padding, so its stride is just width times 4.
  for (int y = 0; y < GetHeight(); ++y) std::memcpy(GetRow(y), pixels + stride * y, stride);
  return true;
}

CDIBHandle CDIBFactory::CreateFromHBITMAP(HBITMAP bitmap) {
  return Answer([&]() -> CDIBHandle {
    DIBSECTION section;
    if (!bitmap || GetObjectW(bitmap, sizeof section, &section) != sizeof section) return {};
    std::unique_ptr<CDIB> dib(new CDIB);
    if (!dib->CreateFromSection(bitmap)) return {};
    // A bitmap whose pixels were copied is deleted, unless FindOnMemory still gives an image for
    // its memory. After a failure above, it stays with the caller.
    bool isSpent = !dib->m_hBitmap && FindOnMemory(section.dsBm.bmBits, {}).IsNull();
    CDIBHandle result = Register(std::move(dib));
    if (isSpent) DeleteObject(bitmap);
    return result;
  });
}

HGLOBAL CopyBitmapToGlobal(HBITMAP bitmap) {
  DIBSECTION section;
  SectionInfo info;
  if (!GetSectionInfo(bitmap, section, info)) return nullptr;
  size_t head = sizeof(BITMAPINFOHEADER) + sizeof(RGBQUAD) * info.header.biClrUsed;
  size_t size = static_cast<size_t>(section.dsBm.bmWidthBytes) * section.dsBm.bmHeight;
  HGLOBAL block = GlobalAlloc(GMEM_FIXED, head + size);
  auto* to = static_cast<uint8_t*>(block ? GlobalLock(block) : nullptr);
  if (!to) return nullptr;
  // Colours follow the header directly in SectionInfo, so one copy takes both: 40 + 4 * 16 = 104
  // bytes for 16 colours.
  std::memcpy(to, &info, head);
  std::memcpy(to + head, section.dsBm.bmBits, size);
  GlobalUnlock(block);
  return block;
}

HBITMAP CreateDIBSectionFromGlobal(HGLOBAL block) {
  CDIBFactoryHandle factory = CDIBFactory::GetInstance();
  CDIBHandle dib = factory ? factory->CreateFromGlobal(block, true) : CDIBHandle();
  HBITMAP bitmap = dib ? dib->CreateDIBSection() : nullptr;
  // The section has its own copy of the pixels by now and doesn't need the block.
  if (bitmap) GlobalFree(block);
  return bitmap;
}
