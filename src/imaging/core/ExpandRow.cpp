#include "imaging/core/ExpandRow.h"

#include <algorithm>

#include "imaging/core/PixelReaders.h"

namespace {

// Calls get(x, i) for blue, green and red of each pixel.
template <class Get>
void Expand(int width, BYTE* target, const Get& get) {
  for (int x = 0; x < width; ++x) {
    for (int i = 0; i < 3; ++i) target[3 * x + i] = get(x, i);
  }
}

}  // namespace

void ExpandRowTo24(DIBPixelFormat format, const RGBQUAD* colors, const BYTE* row, int width, BYTE* target) {
  switch (format) {
    case kFormat24: std::copy_n(row, 3 * width, target); return;
    case kFormat32: return Expand(width, target, [=](int x, int i) { return row[4 * x + i]; });
    // Words of red, green, blue, of which the second byte is the high one.
    case kFormat64: return Expand(width, target, [=](int x, int i) { return row[8 * x + 5 - 2 * i]; });
    case kFormatGrey16: return Expand(width, target, [=](int x, int) { return row[2 * x + 1]; });
    default: break;
  }
  int depth = format == kFormat555 ? 16 : format & 0x1F;
  WithPixelReader(depth, colors, [&](auto read) {
    for (int x = 0; x < width; ++x, target += 3) {
      BgrSum pixel = read(row, x);
      target[0] = static_cast<BYTE>(pixel.blue);
      target[1] = static_cast<BYTE>(pixel.green);
      target[2] = static_cast<BYTE>(pixel.red);
    }
  });
}
