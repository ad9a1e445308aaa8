/*
 * Multiplies and divides rows of colours by their alpha in float, truncating each result. The
 * templates hold the loops for both depths and are forced inline into the exported functions,
 * which only fix the channel type. Alpha passes through unchanged, except in FlattenRow, which
 * uses it up and writes pixels of three channels.
 */
#include "imaging/processing/AlphaRows.h"

#include <algorithm>
#include <limits>

#include "platform/Wide.h"

namespace {

// These digits belong to the formula: dividing by the maximum would give other results.
[[gnu::always_inline]] inline float Fraction(uint8_t alpha) {
  return static_cast<float>(alpha) * 0.003921569f;
}
[[gnu::always_inline]] inline float Fraction(WORD alpha) { return static_cast<float>(alpha) * 1.5259022e-5f; }

template <class T>
[[gnu::always_inline]] inline void Premultiply(const T* from, T* to, int width) {
  for (int x = 0; x < width; ++x, from += 4, to += 4) {
    float factor = Fraction(from[3]);
    for (int c = 0; c < 3; ++c) to[c] = static_cast<T>(static_cast<float>(from[c]) * factor);
    to[3] = from[3];
  }
}

template <class T>
[[gnu::always_inline]] inline bool IsOpaque(const T* row, int width) {
  // Values are joined by AND, so a single alpha below the maximum leaves a cleared bit in all[3].
  // The colours are joined with 0 and drop out.
  T all[4] = {0, 0, 0, std::numeric_limits<T>::max()};
  for (int x = 0; x < width; ++x, row += 4)
    for (int c = 0; c < 4; ++c) all[c] &= row[c];
  return all[3] == std::numeric_limits<T>::max();
}

template <class T>
[[gnu::always_inline]] inline void Unpremultiply(const T* from, T* to, int width) {
  constexpr float kMost = std::numeric_limits<T>::max();
  if (IsOpaque(from, width)) return void(std::copy_n(from, 4 * width, to));  // most photos are
  for (int x = 0; x < width; ++x, from += 4, to += 4) {
    // The factor 0 avoids a division by zero and makes such a pixel black. Truncation isn't
    // undone: 200 at alpha 128 was premultiplied to 100 and comes back as 255 / 128 * 100, stored
    // as 199.
    float factor = from[3] ? kMost / static_cast<float>(from[3]) : 0;
    for (int c = 0; c < 3; ++c) to[c] = static_cast<T>(std::min(kMost, static_cast<float>(from[c]) * factor));
    to[3] = from[3];
  }
}

}  // namespace

WIDE void PremultiplyRow(const uint8_t* from, uint8_t* to, int width) { Premultiply(from, to, width); }
WIDE void PremultiplyRow(const WORD* from, WORD* to, int width) { Premultiply(from, to, width); }
WIDE void UnpremultiplyRow(const uint8_t* from, uint8_t* to, int width) { Unpremultiply(from, to, width); }
WIDE void UnpremultiplyRow(const WORD* from, WORD* to, int width) { Unpremultiply(from, to, width); }

WIDE void FlattenRow(const uint8_t* from, uint8_t* to, int width, const float background[3]) {
  float blue = background[0], green = background[1], red = background[2];
  for (int x = 0; x < width; ++x, from += 4, to += 3) {
    // 200 at alpha 128 over a background of 100 gives 100.39 + 49.80, stored as 150.
    float alpha = Fraction(from[3]), rest = 1 - alpha;
    to[0] = static_cast<uint8_t>(static_cast<float>(from[0]) * alpha + rest * blue);
    to[1] = static_cast<uint8_t>(static_cast<float>(from[1]) * alpha + rest * green);
    to[2] = static_cast<uint8_t>(static_cast<float>(from[2]) * alpha + rest * red);
  }
}
