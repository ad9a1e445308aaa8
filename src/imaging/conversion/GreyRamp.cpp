/*
 * Reads the greys of an 8-bit table and hands back the same image if each index equals its grey;
 * otherwise it writes a new image with the indices replaced.
 */
#include "imaging/conversion/GreyRamp.h"

#include <algorithm>
#include <array>

#include "imaging/core/DIBFactory.h"

CDIBHandle MakeGreysDirect(const CDIBHandle& source) {
  std::array<uint8_t, 256> greys;
  // Reads 256 entries whatever the image uses, and takes red for the grey.
  std::transform(source->GetPalette(), source->GetPalette() + 256, greys.begin(),
                 [](const RGBQUAD& color) { return color.rgbRed; });
  bool isDirect = true;
  for (int i = 0; i < 256; ++i) isDirect = isDirect && greys[i] == i;
  if (isDirect) return source;

  CDIBHandle direct = NewDIB({.width = source->GetWidth(), .height = source->GetHeight(), .bits = 8});
  // A failed allocation skips the loop and returns the empty handle.
  for (int y = 0; direct && y < source->GetHeight(); ++y) {
    const uint8_t* row = source->GetRow(y);
    std::transform(row, row + source->GetWidth(), direct->GetRow(y),
                   [&](uint8_t index) { return greys[index]; });
  }
  return direct;
}
