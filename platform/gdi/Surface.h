// Pixels as drawing sees them: the one value that windows and bitmaps of every depth share.
#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <vector>

#include "platform/gdi/Bitmaps.h"

namespace platform {

// The value is the number of bits.
enum class PixelLayout : int {
  Index1 = 1,  // indices into the colour table
  Index4 = 4,
  Index8 = 8,
  Rgb555 = 16,
  Rgb24 = 24,
  Rgb32 = 32,  // as cairo has it
};

struct Surface {
  BYTE* top = nullptr;   // the uppermost row
  ptrdiff_t stride = 0;  // to the row below; negative where rows are stored bottom-up
  int width = 0, height = 0;
  PixelLayout layout = PixelLayout::Rgb32;
  std::span<const RGBQUAD> colors = {};  // of indexed layouts

  BYTE* Row(int y) const { return top + stride * y; }
};

// Colours on their way between layouts are 0xAARRGGBB. Alpha only travels between 32-bit surfaces and is 0
// elsewhere.
using Argb = uint32_t;

constexpr Argb ToArgb(COLORREF color) {
  return static_cast<Argb>(GetRValue(color) << 16 | GetGValue(color) << 8 | GetBValue(color));
}

// Both stay within the surface: the caller has clipped. Indexed layouts take the nearest colour they have.
void ReadPixels(const Surface& surface, int x, int y, std::span<Argb> colors);
void WritePixels(const Surface& surface, int x, int y, std::span<const Argb> colors);

// How the pixels behind a header are laid out.
struct BitmapShape {
  int width, height;
  bool topDown;
  PixelLayout layout;
  std::vector<RGBQUAD> colors;

  int64_t RowBytes() const;
  // The picture's pixels at this address, all rows there.
  Surface SurfaceAt(void* bits) const;
};

// Nothing for a layout that drawing doesn't know. `palette` resolves the indices of DIB_PAL_COLORS.
std::optional<BitmapShape> ReadBitmapInfo(const BITMAPINFO* info, UINT usage,
                                          std::span<const RGBQUAD> palette);

}  // namespace platform
