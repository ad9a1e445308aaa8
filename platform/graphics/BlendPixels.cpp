#include "platform/graphics/BlendPixels.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "platform/Wide.h"

namespace platform {
namespace {

// Rows are done in pieces, whose alphas are first spread over the four bytes of each pixel: what is left is
// the same for all bytes, and the compiler takes many at a time.
constexpr int kPiece = 256;

#define PLAIN [[gnu::always_inline]] inline

PLAIN void SpreadAlphas(const BYTE* pixels, BYTE* alphas, int count) {
  for (int i = 0; i < count; ++i) {
    uint32_t pixel;
    std::memcpy(&pixel, pixels + 4 * i, 4);
    pixel = (pixel >> 24) * 0x01010101u;
    std::memcpy(alphas + 4 * i, &pixel, 4);
  }
}

// a · b / 255, rounded.
PLAIN uint16_t Times(uint16_t a, uint16_t b) {
  const auto t = static_cast<uint16_t>(a * b + 128);
  return static_cast<uint16_t>((t + (t >> 8)) >> 8);
}

// Calls make(s, b, sa, ba, isAlpha) for each byte: the colour above, the one below and their alphas. The
// fourth byte of a pixel is alpha itself. Colours are never above their alphas.
template <class Make>
PLAIN void ForBytes(const BYTE* below, const BYTE* above, BYTE* result, int pixels, Make make) {
  for (int first = 0; first < pixels; first += kPiece) {
    const int count = std::min(kPiece, pixels - first);
    const BYTE *lower = below + 4 * first, *upper = above + 4 * first;
    BYTE* out = result + 4 * first;
    BYTE lowerAlphas[4 * kPiece], upperAlphas[4 * kPiece];
    SpreadAlphas(lower, lowerAlphas, count);
    SpreadAlphas(upper, upperAlphas, count);
    for (int i = 0; i < 4 * count; ++i)
      out[i] = make(std::min(upper[i], upperAlphas[i]), std::min(lower[i], lowerAlphas[i]), upperAlphas[i],
                    lowerAlphas[i], i % 4 == 3);
  }
}

// Whole numbers without a sign, of which what is above 16 bits is lost: so twice as many go at once.
using Part = uint16_t;
PLAIN Part Product(int a, int b) { return static_cast<Part>(a * b); }

// Where colours lie on each other, the result is both less what they lose by it, in 255 · 255 parts.
template <class Lost>
PLAIN bool Blend(const BYTE* below, const BYTE* above, BYTE* result, int pixels, Lost lost) {
  ForBytes(below, above, result, pixels, [&](Part s, Part b, Part sa, Part ba, bool isAlpha) {
    const auto t = static_cast<Part>(255 * (s + b) - lost(s, b, sa, ba, isAlpha) + 128);
    return static_cast<BYTE>(static_cast<Part>(t + (t >> 8)) >> 8);
  });
  return true;
}

// What colours lose that are multiplied where `dark` is at most half of its alpha, and screened elsewhere.
PLAIN Part LostByLight(Part s, Part b, Part sa, Part ba, Part dark, Part alpha) {
  const auto multiplied = static_cast<Part>(s * ba + b * sa - 2 * s * b);
  const auto screened = static_cast<Part>(sa * ba - multiplied), twice = static_cast<Part>(2 * dark);
  return twice <= alpha ? multiplied : screened;
}

// Floats in a form that the compiler takes many at a time: choices are sums.
PLAIN BYTE SoftLight(int s, int b, int sa, int ba) {
  const auto alpha = static_cast<float>(ba), x = static_cast<float>(b) / (alpha + 1e-9f);
  const float root = std::sqrt(x), curve = ((16 * x - 12) * x + 4) * x;
  const auto isDark = static_cast<float>(4 * b < ba), isLight = static_cast<float>(2 * s > sa);
  const float darker = x - x * x, lighter = root - x + isDark * (curve - root);
  const float change = darker + isLight * (lighter - darker);
  const float gain = static_cast<float>(2 * s - sa) * change - static_cast<float>(s);
  return static_cast<BYTE>(static_cast<int>(static_cast<float>(s + b) + alpha * gain * (1 / 255.0f) + 0.5f));
}

}  // namespace

WIDE bool BlendRow(D2D1_BLEND_MODE mode, const BYTE* below, const BYTE* above, BYTE* result, int pixels) {
  auto blend = [&](auto lost) __attribute__((always_inline)) {
    return Blend(below, above, result, pixels, lost);
  };
  using std::max, std::min;
  switch (mode) {
    case D2D1_BLEND_MODE_MULTIPLY:
      return blend([](Part s, Part b, Part sa, Part ba, bool) { return s * ba + b * sa - s * b; });
    case D2D1_BLEND_MODE_SCREEN: return blend([](Part s, Part b, Part, Part, bool) { return s * b; });
    case D2D1_BLEND_MODE_DARKEN:
      return blend(
          [](Part s, Part b, Part sa, Part ba, bool) { return max(Product(s, ba), Product(b, sa)); });
    case D2D1_BLEND_MODE_LIGHTEN:
      return blend(
          [](Part s, Part b, Part sa, Part ba, bool) { return min(Product(s, ba), Product(b, sa)); });
    case D2D1_BLEND_MODE_LINEAR_BURN:
      return blend([](Part s, Part b, Part sa, Part ba, bool) {
        return s * ba + min(Product(b, sa), Product(sa - s, ba));
      });
    case D2D1_BLEND_MODE_LINEAR_DODGE:
      return blend([](Part s, Part b, Part sa, Part ba, bool) {
        return b * sa - min(Product(b, sa), Product(sa - s, ba));
      });
    case D2D1_BLEND_MODE_OVERLAY:
      return blend([](Part s, Part b, Part sa, Part ba, bool) { return LostByLight(s, b, sa, ba, b, ba); });
    case D2D1_BLEND_MODE_HARD_LIGHT:
      return blend([](Part s, Part b, Part sa, Part ba, bool) { return LostByLight(s, b, sa, ba, s, sa); });
    case D2D1_BLEND_MODE_DIFFERENCE:
      return blend([](Part s, Part b, Part sa, Part ba, bool isAlpha) {
        const Part lower = min(Product(s, ba), Product(b, sa));
        return lower + (isAlpha ? 0 : lower);
      });
    case D2D1_BLEND_MODE_SOFT_LIGHT:
      ForBytes(below, above, result, pixels,
               [](int s, int b, int sa, int ba, bool) { return SoftLight(s, b, sa, ba); });
      return true;
    default: return false;
  }
}

WIDE void CompositeRow(const BYTE* below, const BYTE* above, BYTE* result, int pixels) {
  for (int first = 0; first < pixels; first += kPiece) {
    const int count = std::min(kPiece, pixels - first);
    BYTE alphas[4 * kPiece];
    SpreadAlphas(above + 4 * first, alphas, count);
    for (int i = 0; i < 4 * count; ++i) {
      const int at = 4 * first + i;
      const uint16_t sum = above[at] + Times(below[at], static_cast<uint16_t>(255 - alphas[i]));
      result[at] = static_cast<BYTE>(std::min<uint16_t>(sum, 255));
    }
  }
}

WIDE void PremultiplyRow(const BYTE* straight, BYTE* result, int pixels) {
  for (int first = 0; first < pixels; first += kPiece) {
    const int count = std::min(kPiece, pixels - first);
    BYTE alphas[4 * kPiece];
    SpreadAlphas(straight + 4 * first, alphas, count);
    for (int i = 3; i < 4 * count; i += 4) alphas[i] = 255;
    for (int i = 0; i < 4 * count; ++i)
      result[4 * first + i] = static_cast<BYTE>(Times(straight[4 * first + i], alphas[i]));
  }
}

WIDE void FadeRow(const BYTE* source, const BYTE* mask, int opacity, BYTE* result, int pixels) {
  const auto all = static_cast<uint16_t>(opacity);
  if (!mask) {
    for (int i = 0; i < 4 * pixels; ++i) result[i] = static_cast<BYTE>(Times(source[i], all));
    return;
  }
  for (int first = 0; first < pixels; first += kPiece) {
    const int count = std::min(kPiece, pixels - first);
    BYTE shares[4 * kPiece];
    for (int i = 0; i < count; ++i) {
      const uint32_t share = Times(mask[first + i], all) * 0x01010101u;
      std::memcpy(shares + 4 * i, &share, 4);
    }
    for (int i = 0; i < 4 * count; ++i)
      result[4 * first + i] = static_cast<BYTE>(Times(source[4 * first + i], shares[i]));
  }
}

}  // namespace platform
