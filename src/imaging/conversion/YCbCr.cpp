/*
 * Converts rows between colours and brightness with two colour differences. For 8-bit pixels three
 * channels apart, the wide routines take whole groups from the left and the plain loops finish the
 * row, so both have to compute the same values. Other steps and 16-bit channels go through the
 * plain loops alone. Photo YCC uses tables filled at compile time, and the variant with free
 * weights counts in thousandths.
 */
#include "imaging/conversion/YCbCr.h"

#include <algorithm>
#include <cassert>
#include <type_traits>

#include "imaging/conversion/WideRows.h"
#include "platform/Wide.h"

namespace {

// One is 1 << 14. The products are computed for each pixel: that runs on many pixels at once, as tables
// don't.
constexpr int kShift = 14, kHalf = 1 << (kShift - 1);

// What a WIDE function uses has to be inlined, or it would be compiled for the narrow registers only.

// Runs the loop with a step that the compiler knows, where it is a usual one.
template <class Loop>
[[gnu::always_inline]] inline void WithStep(int step, const Loop& loop) {
  // The constant carries the step in its type, so the loop is compiled once for 3, once for 4 and
  // once for a step known only at run time.
  switch (step) {
    case 3: return loop(std::integral_constant<int, 3>());
    case 4: return loop(std::integral_constant<int, 4>());
    default: return loop(step);
  }
}

template <class Channel>
[[gnu::always_inline]] inline void Split(int red, int green, int blue, Channel& y, Channel& cb, Channel& cr) {
  // The middle of the range plus a half, less 1. Pure blue of 255 gives 8192 * 255 + kMiddle =
  // 4194303, which shifts to 255; without the -1 it would be 256 and wrap to 0 in the cast.
  constexpr int kMiddle = (1 << (8 * sizeof(Channel) - 1) << kShift) + kHalf - 1;
  // The factors of brightness add up to 1 << 14 and those of each colour to 0. So white keeps its
  // full value, greys get exactly the middle, and no result needs a clamp. The sums fit an int for
  // 16-bit channels too.
  y = static_cast<Channel>((4899 * red + 9617 * green + 1868 * blue + kHalf) >> kShift);
  cb = static_cast<Channel>((-2765 * red - 5427 * green + 8192 * blue + kMiddle) >> kShift);
  cr = static_cast<Channel>((8192 * red - 6860 * green - 1332 * blue + kMiddle) >> kShift);
}

template <class Channel>
[[gnu::always_inline]] inline void Join(int y, int cb, int cr, Channel& red, Channel& green, Channel& blue) {
  // 255 and 128 for bytes, 65535 and 32768 for words.
  constexpr int kFull = static_cast<Channel>(-1), kMiddle = kFull / 2 + 1;
  cb -= kMiddle;
  cr -= kMiddle;
  auto clamp = [](int value) { return static_cast<Channel>(std::min(std::max(value, 0), int{kFull})); };
  // Not every combination is a real colour, hence the clamp: y 255 with cr 255 gives 255 + 178 =
  // 433.
  red = clamp(y + ((22970 * cr + kHalf) >> kShift));
  green = clamp(y + ((-5638 * cb - 11700 * cr + kHalf) >> kShift));
  blue = clamp(y + ((29032 * cb + kHalf) >> kShift));
}

// __restrict promises that the planes and the pixels don't overlap, which lets the loop run on
// many pixels at once. Converting in place would break that promise.
WIDE void SplitRow8(const uint8_t* __restrict row, uint8_t* __restrict y, uint8_t* __restrict cb,
                    uint8_t* __restrict cr, int count, int step) {
  WithStep(step, [=](auto pixelStep) {
    for (int x = 0; x < count; ++x) {
      const uint8_t* pixel = row + x * pixelStep;
      Split(pixel[2], pixel[1], pixel[0], y[x], cb[x], cr[x]);
    }
  });
}

WIDE void SplitRow16(const WORD* __restrict row, WORD* __restrict y, WORD* __restrict cb, WORD* __restrict cr,
                     int count, int step) {
  WithStep(step, [=](auto pixelStep) {
    for (int x = 0; x < count; ++x) {
      const WORD* pixel = row + x * pixelStep;
      Split(pixel[0], pixel[1], pixel[2], y[x], cb[x], cr[x]);
    }
  });
}

WIDE void JoinRow8(const uint8_t* __restrict y, const uint8_t* __restrict cb, const uint8_t* __restrict cr,
                   uint8_t* __restrict row, int count, int step) {
  WithStep(step, [=](auto pixelStep) {
    for (int x = 0; x < count; ++x) {
      uint8_t* pixel = row + x * pixelStep;
      Join(y[x], cb[x], cr[x], pixel[2], pixel[1], pixel[0]);
    }
  });
}

WIDE void JoinRow16(const WORD* __restrict y, const WORD* __restrict cb, const WORD* __restrict cr,
                    WORD* __restrict row, int count, int step) {
  WithStep(step, [=](auto pixelStep) {
    for (int x = 0; x < count; ++x) {
      WORD* pixel = row + x * pixelStep;
      Join(y[x], cb[x], cr[x], pixel[0], pixel[1], pixel[2]);
      // Needs a step of at least 4, or the last pixel would write beyond its own channels.
      pixel[3] = 0;
    }
  });
}

}  // namespace

void CRGBToYCbCr::ConvertRow8(const uint8_t* row, uint8_t* y, uint8_t* cb, uint8_t* cr, int count, int step) {
  // If 96 of 100 pixels are done, the planes move on by 96, the row by 288 bytes, and 4 pixels
  // remain.
  int done = step == 3 ? Split24ToYCbCrWide(row, y, cb, cr, count) : 0;
  SplitRow8(row + done * step, y + done, cb + done, cr + done, count - done, step);
}
void CRGBToYCbCr::ConvertRow16(const WORD* row, WORD* y, WORD* cb, WORD* cr, int count, int step) {
  SplitRow16(row, y, cb, cr, count, step);
}
void CYCbCrToRGB::ConvertRow8(const uint8_t* y, const uint8_t* cb, const uint8_t* cr, uint8_t* row, int count,
                              int step) {
  int done = step == 3 ? JoinYCbCrTo24Wide(y, cb, cr, row, count) : 0;
  JoinRow8(y + done, cb + done, cr + done, row + done * step, count - done, step);
}
void CYCbCrToRGB::ConvertRow16(const WORD* y, const WORD* cb, const WORD* cr, WORD* row, int count,
                               int step) {
  JoinRow16(y, cb, cr, row, count, step);
}

namespace {

struct PhotoYCCTables {
  int y[256], c1Green[256], c1Blue[256], c2Red[256], c2Green[256];
};

// Each product is cut towards 0 before the sum. Colours are neutral at c1 156 and c2 137: y 100
// then gives 135 in all three channels. The brightness reaches 345 at y 255, so WritePhotoPixel
// has to clamp.
constexpr PhotoYCCTables kPhotoYCC = [] {
  PhotoYCCTables tables = {};
  for (int i = 0; i < 256; ++i) {
    tables.y[i] = static_cast<int>(1.35638 * i);
    tables.c1Green[i] = static_cast<int>(-0.43018 * (i - 156));
    tables.c1Blue[i] = static_cast<int>(2.21802 * (i - 156));
    tables.c2Red[i] = static_cast<int>(1.82153 * (i - 137));
    tables.c2Green[i] = static_cast<int>(-0.92725 * (i - 137));
  }
  return tables;
}();

void WritePhotoPixel(uint8_t* target, int y, int c1, int c2) {
  auto clamp = [](int value) { return static_cast<uint8_t>(std::clamp(value, 0, 255)); };
  int light = kPhotoYCC.y[y];
  target[0] = clamp(light + kPhotoYCC.c1Blue[c1]);
  target[1] = clamp(light + kPhotoYCC.c1Green[c1] + kPhotoYCC.c2Green[c2]);
  target[2] = clamp(light + kPhotoYCC.c2Red[c2]);
}

}  // namespace

// The three source bytes are read as arguments before the target is written, which is what allows
// a single row for both.
void CPhotoYCCToRGB::ConvertRow(uint8_t* target, const uint8_t* source, int count) {
  for (int x = 0; x < count; ++x, source += 3, target += 3)
    WritePhotoPixel(target, source[2], source[1], source[0]);
}

void CPhotoYCCToRGB::ConvertRowSubsampled(uint8_t* target, const uint8_t* y, const uint8_t* c1,
                                          const uint8_t* c2, int count) {
  // Pixels 4 and 5 both take sample 2. An odd count needs one sample more than its half.
  for (int x = 0; x < count; ++x, target += 3) WritePhotoPixel(target, y[x], c1[x / 2], c2[x / 2]);
}

void ConvertRowToYCbCrWithCoefficients(const uint8_t* source, uint8_t* target, int count, float blue,
                                       float green, float red) {
  // A weight of 1 would make a divisor below 0.
  assert(blue < 1 && red < 1);
  int kb = static_cast<int>(blue * 1000), kg = static_cast<int>(green * 1000),
      kr = static_cast<int>(red * 1000);
  for (int x = 0; x < count; ++x, source += 3, target += 3) {
    int b = source[0], g = source[1], r = source[2];
    int y = (kg * g + kb * b + kr * r) / 1000;
    target[0] = static_cast<uint8_t>(y);
    // The middle is 127 here, not 128. With a blue weight of 0.114, pure blue has y 29 and gives
    // 226000 / 1772 + 127 = 254.
    target[1] = static_cast<uint8_t>((b - y) * 1000 / ((1000 - kb) * 2) + 127);
    target[2] = static_cast<uint8_t>((r - y) * 1000 / ((1000 - kr) * 2) + 127);
  }
}
