/*
 * Works out the colour table behind a DIB header from its colour count or bit depth, and blends
 * colours towards white.
 */
#include "foundation/drawing/ColorHelpers.h"

#include <algorithm>

namespace {

bool IsCoreHeader(const BITMAPINFOHEADER* header) { return header->biSize == sizeof(BITMAPCOREHEADER); }

}  // namespace

int GetDIBColorCount(const BITMAPINFOHEADER* header) {
  bool core = IsCoreHeader(header);
  // A count in the header wins over the bit depth: 8 bits with biClrUsed 16 gives 16, not 256.
  if (!core && header->biClrUsed != 0) return static_cast<WORD>(header->biClrUsed);
  int bits = core ? reinterpret_cast<const BITMAPCOREHEADER*>(header)->bcBitCount : header->biBitCount;
  return bits == 1 || bits == 4 || bits == 8 ? 1 << bits : 0;
}

int GetDIBColorTableSize(const BITMAPINFOHEADER* header) {
  return GetDIBColorCount(header) * (IsCoreHeader(header) ? 3 : 4);
}

COLORREF LightenColor(COLORREF color, double factor) {
  if (!(factor > 0 && factor <= 1)) return color;
  auto lighten = [factor](int channel) {
    // Adding 0.5 rounds to the nearest value: channel 100 with factor 0.5 becomes 100 + 77.5 + 0.5
    // = 178.
    return std::min(255, static_cast<int>(channel + (255 - channel) * factor + 0.5));
  };
  return RGB(lighten(GetRValue(color)), lighten(GetGValue(color)), lighten(GetBValue(color)));
}
