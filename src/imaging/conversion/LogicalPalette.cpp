/*
 * Copies a colour table, brightens the copy if a gamma is given, and makes a GDI palette of it,
 * with red first instead of blue.
 */
#include "imaging/conversion/LogicalPalette.h"

#include <algorithm>

#include "imaging/conversion/GammaTable.h"
#include "platform/gdi/Palettes.h"

HPALETTE CreateLogicalPalette(const RGBQUAD* colors, int count, double gamma) {
  RGBQUAD shown[256];
  std::copy_n(colors, count, shown);
  if (gamma != 1) {  // even the table of gamma 1 changes some values
    CGammaTable table;
    table.SetGamma(gamma);
    table.ApplyToPalette(shown, count);
  }

  // LOGPALETTE ends in an array of one entry; the 255 behind it make room for 256. GDI expects
  // 0x300 as the version.
  struct {
    LOGPALETTE head;
    PALETTEENTRY more[255];
  } palette = {{0x300, static_cast<WORD>(count), {}}, {}};
  PALETTEENTRY* entries = palette.head.palPalEntry;
  for (int i = 0; i < count; ++i) entries[i] = {shown[i].rgbRed, shown[i].rgbGreen, shown[i].rgbBlue, 0};
  return CreatePalette(&palette.head);
}

HPALETTE CreatePaletteFromHeader(const BITMAPINFOHEADER* header, int count) {
  if (header->biBitCount > 8) return nullptr;
  // The clamp keeps the count within the arrays of 256.
  return CreateLogicalPalette(reinterpret_cast<const RGBQUAD*>(header + 1), std::clamp(count, 0, 256), 1);
}
