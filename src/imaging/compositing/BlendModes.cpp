#include "imaging/compositing/BlendModes.h"

#include <cstdlib>

#include "imaging/compositing/BlendFormulas.h"

namespace {

template <class Channel>
bool IsOpaque(const Channel* pixel) {
  return pixel[3] == kChannelFull<Channel>;
}

// How colours become whole levels; each has a type of its own, so that the compiler sees through the call.
constexpr auto kRound8 = [](float color) {
  return static_cast<int>(std::nearbyint(std::min(255.0f, color)));
};
constexpr auto kRoundUp8 = [](float color) { return static_cast<int>(std::min(255.0f, color + 0.5f)); };
constexpr auto kRoundUp16 = [](float color) { return static_cast<int>(std::min(65535.0f, color + 0.5f)); };

// Premultiplied, mixed and divided by the new alpha again.
template <class Channel, class Round>
void BlendTranslucent(Channel* to, const Channel* from, int opacity, const Round& round) {
  constexpr float full = kChannelFull<Channel>;
  const float above = from[3] / full, below = to[3] / full;
  const float share = std::min(static_cast<float>(opacity), full) / full;
  auto mix = [=](float old, float added) {
    const float whole = std::min(1.0f, old * (1 - above) + added);
    return share == 1 ? whole : old * (1 - share) + whole * share;
  };
  const auto alpha = static_cast<Channel>(std::min(full, mix(below, above) * full));
  const float scale = alpha == 0 ? 0 : full / alpha * full;
  for (int i = 0; i < 3; ++i) {
    const float color = mix(to[i] / full * below, from[i] / full * above);
    to[i] = static_cast<Channel>(round(color * scale));
  }
  to[3] = alpha;
}

template <class Channel, class Round>
void BlendNormal(Channel* to, const Channel* from, int opacity, int channels, AlphaHandling alpha,
                 const Round& round) {
  if (opacity <= 0) return;
  auto weight = ToWeight<Channel>(opacity);
  int first = 0, end = channels;
  if (channels == 4) {
    if (alpha == AlphaHandling::SourceOver) {
      if (!IsOpaque(to) || !IsOpaque(from)) return BlendTranslucent(to, from, opacity, round);
      weight = std::min<Wider<Channel>>(weight, kChannelFull<Channel>);
    }
    if (alpha == AlphaHandling::AlphaOnly) first = 3;
    if (alpha == AlphaHandling::KeepAlpha || alpha == AlphaHandling::SourceOver) end = 3;
  }
  for (int i = first; i < end; ++i) to[i] = Lerp<Channel>(to[i], from[i], weight);
}

}  // namespace

void BlendPixel8(uint8_t* to, const uint8_t* from, int opacity, BlendMode mode, int channels,
                 const int32_t* modeWeight) {
  BlendBy(to, from, opacity, mode, channels, modeWeight, std::rand);
}
void BlendPixel16(WORD* to, const WORD* from, int opacity, BlendMode mode, int channels) {
  BlendBy(to, from, opacity, mode, channels, nullptr, std::rand);
}
void BlendGrey8(uint8_t* to, const uint8_t* from, int opacity, BlendMode mode, const int32_t* modeWeight) {
  BlendBy(to, from, opacity, mode, 1, modeWeight, std::rand);
}
void BlendGrey16(WORD* to, const WORD* from, int opacity, BlendMode mode) {
  BlendBy(to, from, opacity, mode, 1, nullptr, std::rand);
}

void BlendPixelAlpha8(uint8_t* to, const uint8_t* from, int opacity, BlendMode mode, int channels,
                      AlphaHandling alpha, const int32_t* modeWeight) {
  BlendByAlpha(to, from, opacity, mode, channels, alpha, modeWeight, std::rand);
}
void BlendPixelAlpha16(WORD* to, const WORD* from, int opacity, BlendMode mode, int channels,
                       AlphaHandling alpha) {
  BlendByAlpha(to, from, opacity, mode, channels, alpha, nullptr, std::rand);
}

void BlendNormalPixel8(uint8_t* to, const uint8_t* from, int opacity, int channels, AlphaHandling alpha) {
  BlendNormal(to, from, opacity, channels, alpha, kRound8);
}
void BlendNormalPixel16(WORD* to, const WORD* from, int opacity, int channels, AlphaHandling alpha) {
  BlendNormal(to, from, opacity, channels, alpha, kRoundUp16);
}
void BlendNormalPixelTo8(uint8_t* to, const uint8_t* top, const uint8_t* base, int opacity,
                         AlphaHandling alpha) {
  uint8_t pixel[4];
  std::copy_n(base, 4, pixel);
  BlendNormal(pixel, top, opacity, 4, alpha, kRoundUp8);
  std::copy_n(pixel, 4, to);
}

void BlendPixelRGB8(uint8_t* to, const uint8_t* from, int opacity, BlendMode mode) {
  BlendPixel8(to, from, opacity, mode, 3);
}
void BlendPixelRGBA16(WORD* to, const WORD* from, int opacity, BlendMode mode, AlphaHandling alpha) {
  if (mode == BlendMode::Normal || mode >= BlendMode::OverlayScreenMix)
    return BlendNormalPixel16(to, from, opacity, 4, alpha);
  BlendPixelAlpha16(to, from, opacity, mode, 4, alpha);
}
