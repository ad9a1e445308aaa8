#include "develop/render/ColorSteps.h"

#include <cmath>

#include "develop/render/ToneTables.h"
#include "imaging/core/FillTable.h"
#include "imaging/core/SaturateToInt.h"

namespace {

// In per cent, from what masks add up to.
int ToSaturation(double sum) { return SaturateToInt(std::round(sum)); }

// With a saturation from 0 to 65535 before the colours.
template <class Pixel>
Pixel MapColor(const CColorLUT& table, uint16_t saturation, Pixel pixel) {
  constexpr bool kIsByte = sizeof(typename Pixel::Channel) == 1;
  const auto widen = [](int level) { return static_cast<uint16_t>(kIsByte ? level * 256 + 127 : level); };
  const uint16_t input[] = {saturation, widen(pixel.red), widen(pixel.green), widen(pixel.blue)};
  uint16_t output[3];
  table.Evaluate(input, output);
  const auto narrow = [](int value) {
    return static_cast<typename Pixel::Channel>(kIsByte ? value >> 8 : value);
  };
  pixel.red = narrow(output[0]), pixel.green = narrow(output[1]), pixel.blue = narrow(output[2]);
  return pixel;
}

// Tables leave no colour quite as it is. What theirs for no change makes of a pixel is taken out again, as
// far as it has a share in what was mapped.
template <class Pixel>
Pixel WithoutError(const Pixel& pixel, const Pixel& plain, Pixel mapped, int saturation) {
  const int share = 100 - std::abs(saturation);
  const auto mend = [share](auto& level, int exact, int near) {
    level = static_cast<typename Pixel::Channel>(
        std::clamp(level + (exact - near) * share / 100, 0, kFull<Pixel>));
  };
  mend(mapped.red, pixel.red, plain.red), mend(mapped.green, pixel.green, plain.green);
  mend(mapped.blue, pixel.blue, plain.blue);
  return mapped;
}

}  // namespace

template <class Pixel>
ColorSteps<Pixel>::ColorSteps(const CDevelopParams& params, const CAdvancedColorProcessor* colors,
                              const MaskPlaces& places)
    : m_places(places), m_colors(colors) {
  constexpr int kMost = kFull<Pixel>;
  if (colors && colors->GetMode() != 2)
    m_saturations = LocalAmounts(params, kLocalSaturation, &LocalAdjustment::Saturation);
  if (colors && colors->GetMode() != 0) m_rows.emplace(*colors->GetColorLUT());
  if (colors && colors->GetMode() == 0 &&
      std::ranges::any_of(colors->GetHueCurves().lightness, [](int value) { return value != 0; })) {
    m_lightnessShares.resize(2 * size_t{kMost} + 1);
    FillTable(m_lightnessShares, [](int sum) {
      const float lightness = static_cast<float>(sum) * static_cast<float>(1.0 / (2 * kMost));
      const float fromEnd = lightness > 0.5F ? 1 - lightness : lightness;
      return 1 - 0.2F * std::pow(4.8F, (fromEnd - 0.4F) * -2.6F);
    });
  }
  if (params.IsCrossProcessActive()) {
    const std::vector<Pixel> curves = BuildCrossProcessCurves<Pixel>();
    const double strength = params.Style.CrossProcessStrength;
    m_style.Then([&](int channel, int level) {
      const Pixel& curve = curves[level];
      const int aim = channel == 0 ? curve.red : channel == 1 ? curve.green : curve.blue;
      return SaturateToInt(std::rint(aim * strength + level * (1 - strength)));
    });
  }
  if (params.IsSplitToneActive()) {
    const SplitToneSettings& tones = params.SplitTone;
    m_splitTone.emplace(SplitToningFields{.m_nShadowsHue = tones.ShadowsHue,
                                          .m_nShadowsSaturation = tones.ShadowsSaturation,
                                          .m_nHighlightsHue = tones.HighlightsHue,
                                          .m_nHighlightsSaturation = tones.HighlightsSaturation,
                                          .m_nBalance = tones.Balance});
  }
}

template <class Pixel>
void ColorSteps<Pixel>::Apply(int y, int first, int count, Pixel* pixels) const {
  if (m_colors) {
    std::vector<double> saturations;
    if (!m_saturations.IsEmpty()) saturations.resize(count);
    const bool isLocal =
        !saturations.empty() && m_saturations.Add(m_places, y, first, count, saturations.data());
    const double* sums = isLocal ? saturations.data() : nullptr;
    if (m_colors->GetMode() == 0)
      MapHues(count, sums, pixels);
    else
      MapColors(count, sums, pixels);
  }
  if (m_style) m_style.Map(pixels, pixels, count);
  if (m_splitTone)
    for (int x = 0; x < count; ++x) pixels[x] = (*m_splitTone)(pixels[x]);
}

template <class Pixel>
void ColorSteps<Pixel>::MapColors(int count, const double* saturations, Pixel* pixels) const {
  const bool changesAll = m_colors->ChangesColors();
  if (!saturations) {
    if (changesAll) m_rows->Map(pixels, pixels, count);
    return;
  }
  std::vector<Pixel> plain(count);  // without what masks ask for
  m_rows->Map(pixels, plain.data(), count);
  for (int x = 0; x < count; ++x) {
    const int saturation = std::clamp(ToSaturation(saturations[x]), -100, 100);
    if (saturation == 0) {
      if (changesAll) pixels[x] = plain[x];
      continue;
    }
    const auto input = static_cast<uint16_t>(((saturation + 100) * 65535 + 100) / 200);
    const Pixel mapped = MapColor(*m_colors->GetSaturationLUT(), input, pixels[x]);
    pixels[x] = changesAll ? mapped : WithoutError(pixels[x], plain[x], mapped, saturation);
  }
}

template <class Pixel>
void ColorSteps<Pixel>::MapHues(int count, const double* saturations, Pixel* pixels) const {
  const int global = m_colors->GetHueCurves().saturationPercent;
  for (int x = 0; x < count; ++x)
    pixels[x] = MapHue(pixels[x],
                       SaturateToInt(double{1} * global + (saturations ? ToSaturation(saturations[x]) : 0)));
}

template <class Pixel>
Pixel ColorSteps<Pixel>::MapHue(Pixel pixel, int saturation) const {
  constexpr int kMost = kFull<Pixel>;
  using Channel = typename Pixel::Channel;
  const CAdvancedColorProcessor::HueCurves& curves = m_colors->GetHueCurves();
  const auto change = [&](const auto& getChannel) {
    const auto set = [&](Channel& channel) {
      channel = static_cast<Channel>(std::clamp<long>(std::lrint(getChannel(channel)), 0, kMost));
    };
    set(pixel.red), set(pixel.green), set(pixel.blue);
  };
  const int sum =
      std::max({pixel.red, pixel.green, pixel.blue}) + std::min({pixel.red, pixel.green, pixel.blue});
  float hue, before, lightness;
  RGBToHSL<kMost>(pixel.red, pixel.green, pixel.blue, hue, before, lightness);
  if (hue == kNoHue) return pixel;
  const auto index = static_cast<size_t>(std::lrint(hue * 255));

  float after = before;
  if (curves.isActive || saturation != 0) {
    const float amount = static_cast<float>(saturation) + static_cast<float>(curves.saturation[index]);
    after *= 1 + amount * (amount >= 0 ? 0.015625F : 0.01F);  // less colour needs smaller steps than more
  }
  if (curves.protectedSaturation != 0) {
    const float amount = curves.protectedSaturation * curves.weights[index];
    after = amount > 0 ? after * ((1 - before) * amount * 2 + 1) : after + amount * before * 1.2F;
  }
  const bool isMore = after >= before;
  after = std::clamp(after, 0.0F, isMore ? 1.0F : 2.0F);

  if (curves.hue[index] != 0 || isMore) {
    hue -= static_cast<float>(curves.hue[index]) * 0.5F / 128;
    hue = std::clamp(hue < 0 ? hue + 1 : hue > 1 ? hue - 1 : hue, 0.0F, 1.0F);
    HSLToRGB<kMost>(hue, isMore ? after : before, lightness, pixel.red, pixel.green, pixel.blue);
  }
  if (!isMore) {
    const float rest = after / before, share = 1 - rest;
    const int64_t grey = (std::lrint(79 * share) * pixel.red + std::lrint(156 * share) * pixel.green +
                          std::lrint(21 * share) * pixel.blue) >>
                         8;
    change([&](Channel channel) { return channel * rest + static_cast<float>(grey); });
  }
  if (const int amount = curves.lightness[index]; amount != 0) {
    const float light = static_cast<float>(amount) * (kMost > 255 ? 256 : 1);
    const long delta = std::lrint(light * 2 * m_lightnessShares[sum] * before);
    change([&](Channel channel) { return static_cast<double>(channel + delta); });
  }
  return pixel;
}

template class ColorSteps<Bgr24>;
template class ColorSteps<Rgba64>;
