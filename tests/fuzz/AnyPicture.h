// Small pictures of all formats from a fuzzer's bytes, some of them without pixels, some of them very narrow.
#pragma once

#include "imaging/core/DIBFactory.h"
#include "tests/fuzz/AnyValues.h"

// Takes just one byte from values, however large the picture is; the pixels follow from it by a
// formula. The result is null if NewDIB makes no picture.
inline CDIBHandle MakeAnyPicture(AnyValues& values, int format, SIZE size) {
  DIBShape shape = MakeShape(format, size);
  RGBQUAD colors[256];
  if (format == kFormatPalette1 || format == kFormatPalette4 || format == kFormatPalette8) {
    for (int i = 0; i < 256; ++i) colors[i] = {BYTE(i * 7), BYTE(i * 31), BYTE(255 - i), 0};
    // Gives 2, 16 or 256 colours. The palette is a local array, so the shape is of use only inside
    // this function.
    shape.colors = 1 << shape.bits, shape.palette = colors;
  }
  CDIBHandle picture = NewDIB(shape);
  const int step = values.Raw<uint8_t>();
  // Runs over the stride, not the width, so the padding bytes are filled too.
  for (int y = 0; picture && y < picture->GetHeight(); ++y)
    for (int x = 0; x < picture->GetStride(); ++x) picture->GetRow(y)[x] = BYTE(x * step + y * 101 + x * y);
  return picture;
}

inline CDIBHandle MakeAnyPicture(AnyValues& values) {
  constexpr int kFormats[] = {kFormat24,       kFormat32,       kFormat64,      kFormat555,
                              kFormatGrey1,    kFormatGrey4,    kFormatGrey8,   kFormatGrey16,
                              kFormatPalette1, kFormatPalette4, kFormatPalette8};
  const int format = kFormats[values.Below(std::size(kFormats))];
  SIZE size = {values.Below(72), values.Below(72)};
  // A quarter of the choices make strips: up to 71 * 60 = 4260 pixels long and 1 to 3 across. A
  // length of 0 stays 0.
  switch (values.Below(8)) {
    case 0: size = {size.cx * 60, 1 + size.cy % 3}; break;
    case 1: size = {1 + size.cx % 3, size.cy * 60}; break;
  }
  return MakeAnyPicture(values, format, size);
}
