/*
 * Converts, copies and inspects GDI bitmaps. Functions that need a device context borrow the
 * screen's through a holder that gives it back on return. The alpha functions work directly on the
 * memory of 32-bit DIB sections and answer 0 for other bitmaps. Handles that are returned belong
 * to the caller.
 */
#include "foundation/drawing/BitmapTools.h"

#include <algorithm>
#include <optional>
#include <span>

#include "foundation/drawing/ColorHelpers.h"
#include "platform/GlobalMemory.h"
#include "platform/gdi/Bitmaps.h"
#include "platform/gdi/Blits.h"
#include "platform/gdi/DeviceContexts.h"
#include "platform/gdi/Palettes.h"

namespace {

// Can't be copied, as each context from GetDC has to be released exactly once.
class ScreenContext {
 public:
  ScreenContext() = default;
  ScreenContext(const ScreenContext&) = delete;
  ScreenContext& operator=(const ScreenContext&) = delete;
  ~ScreenContext() { ReleaseDC(nullptr, m_context); }
  operator HDC() const { return m_context; }

 private:
  HDC m_context = GetDC(nullptr);
};

// Nothing for other bitmaps. Pixels are in the order of memory.
std::optional<std::span<RGBQUAD>> PixelsOf32BitSection(HBITMAP bitmap) {
  DIBSECTION section;
  // GetObjectW fills the whole DIBSECTION only for a DIB section; for other bitmaps it returns the
  // smaller size of a BITMAP. The size is compared first because the later fields aren't set
  // otherwise.
  bool is32Bit = GetObjectW(bitmap, sizeof section, &section) == sizeof section &&
                 section.dsBm.bmBitsPixel == 32 && section.dsBm.bmBits;
  if (!is32Bit) return std::nullopt;
  // Rows of 32-bit pixels need no padding, so width times height covers them without gaps.
  auto count = static_cast<size_t>(section.dsBm.bmWidth) * static_cast<size_t>(section.dsBm.bmHeight);
  return std::span(static_cast<RGBQUAD*>(section.dsBm.bmBits), count);
}

}  // namespace

// Builds one movable block of header, colour table and pixels. The bitmap must not be selected
// into a device context, as GetDIBits requires. Bitmaps of 15 or 16 bits become 24-bit ones, which
// need neither colour table nor masks.
HGLOBAL BitmapToPackedDIB(HBITMAP bitmap, HPALETTE palette) {
  BITMAP description;
  if (!GetObjectW(bitmap, sizeof description, &description)) return nullptr;
  int bits = description.bmBitsPixel;
  BITMAPINFOHEADER header{.biSize = sizeof header,
                          .biWidth = description.bmWidth,
                          .biHeight = description.bmHeight,
                          .biPlanes = 1,
                          .biBitCount = static_cast<WORD>(bits == 15 || bits == 16 ? 24 : bits)};
  ScreenContext screen;
  if (!palette) palette = static_cast<HPALETTE>(GetStockObject(DEFAULT_PALETTE));
  HPALETTE old = SelectPalette(screen, palette, FALSE);

  // The header and its colours are one size, however much GetDIBits fills in.
  size_t pixelsAt = sizeof header + static_cast<size_t>(GetDIBColorTableSize(&header));
  // Rows are rounded up to 4 bytes: 10 pixels of 24 bits are 240 bits and take 32 bytes. The
  // leading size_t keeps the product from overflowing an int.
  size_t rowBytes = (size_t{1} * description.bmWidth * header.biBitCount + 31) / 32 * 4;
  HGLOBAL block = GlobalAlloc(GHND, pixelsAt + rowBytes * static_cast<size_t>(description.bmHeight));
  if (auto* info = static_cast<BITMAPINFO*>(GlobalLock(block))) {
    // GetDIBits reads the wanted format from this header, so it has to be in place before the
    // call.
    info->bmiHeader = header;
    int rows = GetDIBits(screen, bitmap, 0, static_cast<UINT>(description.bmHeight),
                         reinterpret_cast<uint8_t*>(info) + pixelsAt, info, DIB_RGB_COLORS);
    GlobalUnlock(block);
    // GlobalFree returns null on success, which makes the failed conversion answer null.
    if (!rows) block = GlobalFree(block);
  }
  if (old) SelectPalette(screen, old, FALSE);
  return block;
}

HBITMAP CopyBitmapArea(HBITMAP bitmap, int x, int y, int width, int height) {
  ScreenContext screen;
  HDC from = CreateCompatibleDC(screen), to = CreateCompatibleDC(screen);
  HBITMAP copy = CreateCompatibleBitmap(screen, width, height);
  // A bitmap can be in only one memory context at a time, so one that is selected elsewhere fails
  // here and the result is null.
  HGDIOBJ oldFrom = SelectObject(from, bitmap), oldTo = SelectObject(to, copy);
  if (!oldFrom || !oldTo || !BitBlt(to, 0, 0, width, height, from, x, y, SRCCOPY)) {
    DeleteObject(copy);
    copy = nullptr;
  }
  // The old objects go back before the contexts are deleted, which leaves both bitmaps free to be
  // selected elsewhere.
  SelectObject(from, oldFrom);
  SelectObject(to, oldTo);
  DeleteDC(from);
  DeleteDC(to);
  return copy;
}

int GetScreenBitDepth() {
  int bits = GetDeviceCaps(ScreenContext(), BITSPIXEL);
  // 15 counts as 16, and 32 as 24, since the fourth byte holds no colour.
  return bits == 15 ? 16 : std::min(bits, 24);
}

int PremultiplyDIBSectionAlpha(HBITMAP bitmap, BOOL colorKey) {
  auto pixels = PixelsOf32BitSection(bitmap);
  if (!pixels) return 0;
  // The first pixel in memory is the key: the bottom left one in a bottom-up section, the top left
  // one in a top-down section.
  RGBQUAD key = pixels->front();
  for (RGBQUAD& pixel : *pixels) {
    if (colorKey) {
      bool isKey =
          pixel.rgbBlue == key.rgbBlue && pixel.rgbGreen == key.rgbGreen && pixel.rgbRed == key.rgbRed;
      // With a key only alpha is written. Matching pixels turn transparent but keep their colour.
      pixel.rgbReserved = isKey ? 0 : 255;
      continue;
    }
    // Fractions are cut off: 200 at alpha 128 becomes 100. A second call would scale the colours
    // again, to 50.
    for (uint8_t* channel : {&pixel.rgbBlue, &pixel.rgbGreen, &pixel.rgbRed})
      *channel = static_cast<uint8_t>(*channel * pixel.rgbReserved / 255);
  }
  return 1;
}

// 0 may also mean that the bitmap isn't a 32-bit section. One pixel with alpha is enough for 1.
int DIBSectionHasAlpha(HBITMAP bitmap) {
  auto pixels = PixelsOf32BitSection(bitmap);
  return pixels && std::ranges::any_of(*pixels, [](RGBQUAD pixel) { return pixel.rgbReserved != 0; });
}

int SetDIBSectionAlpha(HBITMAP bitmap, uint8_t alpha) {
  auto pixels = PixelsOf32BitSection(bitmap);
  if (!pixels) return 0;
  // The colours aren't scaled to the new alpha.
  for (RGBQUAD& pixel : *pixels) pixel.rgbReserved = alpha;
  return 1;
}
