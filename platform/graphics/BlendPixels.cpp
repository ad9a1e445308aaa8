#include "platform/graphics/BlendPixels.h"

#include <algorithm>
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

// mixed(s, b, sa, ba) is what becomes of two colours that lie on each other, s above, times both alphas; the
// straight colours are s / sa and b / ba. All of it is in 255 · 255 parts.
template <class Mixed>
PLAIN void Blend(const BYTE* below, const BYTE* above, BYTE* result, int pixels, Mixed mixed) {
  for (int first = 0; first < pixels; first += kPiece) {
    const int count = std::min(kPiece, pixels - first);
    const BYTE *lower = below + 4 * first, *upper = above + 4 * first;
    BYTE* out = result + 4 * first;
    BYTE lowerAlphas[4 * kPiece], upperAlphas[4 * kPiece];
    SpreadAlphas(lower, lowerAlphas, count);
    SpreadAlphas(upper, upperAlphas, count);
    for (int i = 0; i < 4 * count; ++i) {
      const int s = upper[i], b = lower[i], sa = upperAlphas[i], ba = lowerAlphas[i];
      // The fourth byte is alpha, of which all modes make the same: there s is sa, and b is ba.
      const int sum = s * (255 - ba) + b * (255 - sa) + (i % 4 == 3 ? sa * ba : mixed(s, b, sa, ba));
      out[i] = static_cast<BYTE>((std::min(sum, 255 * 255) + 127) * 0x8081u >> 23);
    }
  }
}

}  // namespace

WIDE bool BlendRow(D2D1_BLEND_MODE mode, const BYTE* below, const BYTE* above, BYTE* result, int pixels) {
  auto blend = [&](auto mixed) __attribute__((always_inline)) {
    Blend(below, above, result, pixels, mixed);
    return true;
  };
  using std::max, std::min;
  switch (mode) {
    case D2D1_BLEND_MODE_MULTIPLY: return blend([](int s, int b, int, int) { return s * b; });
    case D2D1_BLEND_MODE_SCREEN:
      return blend([](int s, int b, int sa, int ba) { return s * ba + b * sa - s * b; });
    case D2D1_BLEND_MODE_DARKEN:
      return blend([](int s, int b, int sa, int ba) { return min(s * ba, b * sa); });
    case D2D1_BLEND_MODE_LIGHTEN:
      return blend([](int s, int b, int sa, int ba) { return max(s * ba, b * sa); });
    case D2D1_BLEND_MODE_LINEAR_BURN:
      return blend([](int s, int b, int sa, int ba) { return max(s * ba + b * sa - sa * ba, 0); });
    case D2D1_BLEND_MODE_LINEAR_DODGE:
      return blend([](int s, int b, int sa, int ba) { return min(s * ba + b * sa, sa * ba); });
    case D2D1_BLEND_MODE_OVERLAY:
      return blend([](int s, int b, int sa, int ba) {
        return 2 * b <= ba ? 2 * s * b : sa * ba - 2 * (sa - s) * (ba - b);
      });
    case D2D1_BLEND_MODE_HARD_LIGHT:
      return blend([](int s, int b, int sa, int ba) {
        return 2 * s <= sa ? 2 * s * b : sa * ba - 2 * (sa - s) * (ba - b);
      });
    case D2D1_BLEND_MODE_DIFFERENCE:
      return blend([](int s, int b, int sa, int ba) { return std::abs(s * ba - b * sa); });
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
