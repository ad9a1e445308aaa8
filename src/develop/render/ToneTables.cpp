#include "develop/render/ToneTables.h"

#include <array>
#include <cmath>
#include <numbers>

#include "develop/color/ColorSystemModel.h"
#include "develop/corrections/LocalAdjustmentMaskSet.h"
#include "imaging/core/FillTable.h"
#include "imaging/core/SaturateToInt.h"
#include "imaging/processing/HighlightRolloff.h"

namespace {

// What is no number becomes 0.
int ToInt(double value) { return std::isnan(value) ? 0 : SaturateToInt(value); }

template <class To, class From>
void CopyShares(const From& from, To& to) {
  for (size_t i = 0; i < to.size(); ++i) to[i] = static_cast<float>(from[i]) * 0.01F;
}

}  // namespace

ChannelGains ComputeWhiteBalanceGains(const WhiteBalanceSettings& settings) {
  if (!settings.Active || settings.AsShot || (settings.Temperature == 0 && settings.Tint == 0)) return {};
  Bgr24 body = CColorSystemModel().TemperatureToBGR(settings.Temperature);
  if (body == Bgr24{}) body = {255, 255, 255};  // too cold to glow
  const Bgr24 tint = CColorSystemModel::TintToRGB(settings.Tint);
  const double bodyLuma = CColorSystemModel::GetLightLuma(body),
               tintLuma = CColorSystemModel::GetLightLuma(tint), strength = settings.Strength * 0.01;
  const auto gain = [&](int light, int scale) {
    const double share = (light / bodyLuma * scale / tintLuma - 1) * strength + 1;
    return std::clamp(1 / share, -65535.0, 65535.0);  // more can't be seen, and 0 times it stays 0
  };
  return {gain(body.red, tint.red), gain(body.green, tint.green), gain(body.blue, tint.blue)};
}

bool IsWhiteBalanceActive(const WhiteBalanceSettings& settings) {
  return settings.Active && !settings.AsShot && (settings.Temperature != 4990 || settings.Tint != 0);
}

std::vector<int> MakeWhiteBalanceWeights(int full) {
  std::vector<int> weights(full + 1);
  FillTable(weights, [full](int i) {
    return static_cast<int>(std::lround((1 - std::pow(static_cast<double>(i) / full, 8)) * 16384));
  });
  return weights;
}

int ExposeLevel(double level, double full, double recovery, double gain) {
  double share = level / full;
  if (recovery > 0) share += (std::log(1 - 0.99 * share) / std::log(0.01) - share) * 0.3 * recovery;
  if (gain != 1) share = GainWithHighlightRolloffDefault(share, gain);
  return ToInt(share * full + 0.5);
}

std::vector<int> GetSourceLevels(const CDIB& source) {
  const int bits = source.GetBitCount();
  std::vector<int> levels(bits == 64 || bits == 16 ? 65536 : 256);
  const RGBQUAD* palette = bits == 8 ? source.GetPalette() : nullptr;
  for (int i = 0; i < static_cast<int>(levels.size()); ++i) levels[i] = palette ? palette[i].rgbGreen : i;
  return levels;
}

std::vector<int> MakeExposureTable(const std::vector<int>& levels, double recovery, double gain) {
  std::vector<int> table(levels.size());
  const auto full = static_cast<double>(levels.size() - 1);
  FillTable(table, [&](int i) { return ExposeLevel(levels[i], full, recovery, gain); });
  return table;
}

void LocalExposureTable::Prepare(const std::vector<int>& levels, int scale, double recovery) {
  if (levels == m_levels && scale == m_scale && std::abs(recovery - m_recovery) <= 0.0001) return;
  std::array<double, 256> gains;
  double stops = -5;
  for (double& gain : gains) gain = std::exp2(stops), stops += 10.0 / 256;
  std::vector<int> table(levels.size() * 256), kept = levels;
  FillTable(table, [&](int i) {
    return std::clamp(ExposeLevel(levels[i / 256] * scale, 256 * scale, recovery, gains[i % 256]), 0, 65536);
  });
  m_table = std::move(table), m_levels = std::move(kept);
  m_scale = scale, m_recovery = recovery;
}

ToneAmounts::ToneAmounts(const ExposureSettings& settings) {
  if (!settings.Active) return;
  black = settings.BlackLevel * (1 / 255.0), white = settings.WhiteLevel * (1 / 255.0);
  SetContrast(settings.Contrast);
  SetFillLight(settings.FillLight);
}

int ToneLevel(int level, int full, const ToneAmounts& amounts) {
  const auto& [black, white, contrast, fill] = amounts;
  double tone = static_cast<double>(level) / full;
  if (white != black) tone = (tone - black) / (white - black);
  if (contrast != 0) {
    const double wave = (std::sin((level - full * 0.5) * std::numbers::pi / full) + 1) * 0.5;
    tone = std::clamp(tone + (wave - tone) * contrast, 0.0, 1.0);
  }
  if (fill > 0) {
    const double base = 20 * fill + 1;
    tone = std::log((base - 1) * std::max(tone, 0.0) + 1) / std::log(base);
  }
  return ToInt(tone * full + 0.5);
}

std::vector<int> MakeToneTable(int full, const ToneAmounts& amounts) {
  std::vector<int> table(full + 1);
  FillTable(table, [&](int i) { return ToneLevel(i, full, amounts); });
  return table;
}

std::optional<CAdvancedColorProcessorParams> MakeColorParams(const CDevelopParams& settings, bool isRaw) {
  const ExposureSettings& exposure = settings.Exposure;
  int saturation = 0, vibrance = 0;
  if (exposure.Active) {
    const double madeUpFor = isRaw ? 0 : std::round(exposure.HighlightRecovery * 20);
    saturation = ToInt(exposure.Saturation + madeUpFor), vibrance = exposure.Vibrance;
  }
  if (!settings.IsColorActive() && !HasLocalTuning(settings, kLocalSaturation) && vibrance == 0 &&
      saturation == 0)
    return {};

  CAdvancedColorProcessorParams params;
  params.mode = exposure.Active && exposure.Treatment == 1 ? 2 : settings.AdvancedHSL.Mode;
  params.saturation = static_cast<float>(saturation) * 0.01F;
  params.protectedSaturation = static_cast<float>(vibrance) * 0.01F;
  const AdvancedHSLSettings& hsl = settings.AdvancedHSL;
  const AdvancedBlackAndWhiteSettings& greys = settings.AdvancedBlackAndWhite;
  if (params.mode == 0 && hsl.Active) {
    params.hueCurve = hsl.HueCurve, params.saturationCurve = hsl.SaturationCurve;
    params.lightnessCurve = hsl.BrightnessCurve;
  } else if (params.mode == 1 && hsl.Active) {
    CopyShares(hsl.HueSliders, params.hueBands);
    CopyShares(hsl.SaturationSliders, params.saturationBands);
    CopyShares(hsl.BrightnessSliders, params.lightnessBands);
  } else if (params.mode == 2 && greys.Active) {
    CopyShares(greys.BrightnessBandValues, params.lightnessBands);
    params.colorizeSaturation = static_cast<float>(greys.TintAmount) * 0.01F;
    params.colorizeHue = static_cast<float>(greys.TintHue);
  }
  return params;
}

template <class Pixel>
std::vector<Pixel> BuildCrossProcessCurves() {
  constexpr int kMax = kFull<Pixel>;
  const auto limit = [](double share) {
    return static_cast<typename Pixel::Channel>(std::clamp<long>(std::lrint(share * kMax), 0, kMax));
  };
  std::vector<Pixel> curves(size_t{kMax} + 1);
  FillTable(curves, [&](int i) {
    const double level = static_cast<double>(i) / kMax;
    Pixel pixel = {};
    pixel.red = limit(std::pow(level, 1.3) * 1.1);
    pixel.green = limit((std::sin((level - 0.5) * std::numbers::pi) + 1) * 0.5);
    pixel.blue = limit(0.8 * level + 0.1);
    return pixel;
  });
  return curves;
}
template std::vector<Bgr24> BuildCrossProcessCurves();
template std::vector<Rgba64> BuildCrossProcessCurves();
