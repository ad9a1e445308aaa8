#include "develop/render/RawColorRenderer.h"

#include <cmath>
#include <numbers>

#include "develop/color/ColorSystemModel.h"
#include "develop/corrections/LocalAdjustmentMaskSet.h"
#include "imaging/core/SaturateToInt.h"

namespace {

constexpr int kLevels = 65536, kTop = 65535;
constexpr int kExposureRows = 700, kColumns = 256;

// Cut off towards zero. What is no number becomes 0.
uint16_t ToLevel(double value) {
  return value > 0 ? static_cast<uint16_t>(std::min<double>(value, kTop)) : 0;
}
uint16_t RoundToLevel(double value) { return ToLevel(value + 0.5); }

double LimitRecovery(double recovery) { return recovery > 0 ? std::min(recovery, 1.0) : 0; }

// Ten times the logarithm of one more.
double FlattenLight(double light) {
  for (int i = 0; i < 10; ++i) light = std::log(1 + light);
  return light;
}

uint16_t AddLight(double level, double amount) {
  const double base = 1 + 20 * amount * amount;
  if (base == 1) return ToLevel(level);
  return RoundToLevel(kTop * std::log(1 + level / kTop * (base - 1)) / std::log(base));
}

// An S through the middle.
uint16_t AddContrast(double level, double perCent) {
  constexpr int kMiddle = kTop / 2;
  const double wave = std::sin((level - kMiddle) * double{std::numbers::pi_v<float>} / kTop);
  return ToLevel(level + perCent * (perCent > 0 ? 0.02 : 0.01) * ((1 + wave) * kMiddle - level));
}

bool IsLegacy(const CDevelopParams& params) {
  return params.BrightnessContrastCurves.UseLegacyCameraCurve != 0;
}

void MakeTransferTable(KeptTable<1>& table, int curve) {
  if (table.IsMadeFrom({1.0 * curve})) return;
  std::vector<int> entries(kLevels);
  CColorSystemModel::BuildTransferTable(curve, entries);
  table.Make({1.0 * curve}, kLevels,
             [&](int i) { return static_cast<uint16_t>(std::min(entries[i], kTop)); });
}

dng_matrix PassChannels() { return {.rows = 3, .columns = 3, .entries = {{{1}, {0, 1}, {0, 0, 1}}}}; }

}  // namespace

void RawColorRenderer::Prepare(const CDevelopParams& params, const DevelopRenderRequest& request,
                               const LightCurve* brightening, const LightCurve* darkening) {
  PrepareCameraColor(params, request);
  PrepareCurveTables(params, request);
  PrepareFillLightTables(params);
  if (brightening && darkening) PrepareLightEQTables(params, *brightening, *darkening);
  PrepareContrastTables(params);
  if (request.rawPath) PrepareOutput(params);
}

void RawColorRenderer::PrepareCameraColor(const CDevelopParams& params, const DevelopRenderRequest& request) {
  PrepareWhite(params, request);
  const ExposureSettings& exposure = params.Exposure;
  const double recovery = exposure.Active ? LimitRecovery(exposure.HighlightRecovery) : 0;
  if (recovery > 0 && m_highlightLogs.empty()) BuildHighlightLogTable();
  const double ratio = CompressHighlight(kTop, recovery) / kTop;
  if (recovery > 0) {
    m_tables.highlights.Make({recovery}, kLevels,
                             [&](int i) { return RoundToLevel(CompressHighlight(i / ratio, recovery)); });
  }

  const int white = SaturateToInt(GetWhiteLevel(params, request));
  const double scale = white > 0 ? static_cast<double>(kTop) / white : 0;  // without a range all is black
  const double baseline = GetBaselineExposureGain(params, request);
  const bool isLocal = HasLocalTuning(params, kLocalExposure);
  std::array<double, kExposureRows> gains;
  for (int row = 0; row < kExposureRows; ++row) gains[row] = std::exp2(row * (1.0 / 70) - 5) * baseline;
  for (int c = 0; c < 4; ++c) {
    const double multiplier = m_tables.multipliers[c];
    if (isLocal) {
      m_tables.localExposures[c].Make({multiplier, baseline, scale, recovery}, kExposureRows * kColumns,
                                      [&](int i) {
                                        const double level = std::min(i % kColumns * 256, white) * scale;
                                        return RoundToLevel(level * gains[i / kColumns] * multiplier * ratio);
                                      });
    } else {
      const double gain = exposure.Active ? baseline * std::exp2(exposure.Exposure) : baseline;
      m_tables.channels[c].Make({multiplier, gain, scale, recovery}, kLevels, [&](int i) {
        return RoundToLevel(std::min(i, white) * scale * gain * multiplier * ratio);
      });
    }
  }
  m_isPrepared = true;
}

void RawColorRenderer::PrepareWhite(const CDevelopParams& params, const DevelopRenderRequest& request) {
  auto& multipliers = m_tables.multipliers;
  multipliers = {1, 1, 1, 1};
  m_tables.cameraToWorking = m_tables.asShot = PassChannels();
  const int planes = request.rawInfo.colorPlanes;
  dng_camera_profile profile = request.rawInfo.renderParams.m_profile;
  if (planes <= 1 || !profile.IsValid(planes)) return;
  if (IsLegacy(params) && !profile.colorMatrix2.IsEmpty()) {  // one light was enough then
    profile.colorMatrix1 = profile.colorMatrix2, profile.reductionMatrix1 = profile.reductionMatrix2;
    profile.calibrationIlluminant1 = profile.calibrationIlluminant2;
  }

  dng_color_spec spec(profile);
  const std::array<double, 4> asShot = GetAsShotMultipliers(request);
  dng_vector neutral = {.count = planes};
  for (int i = 0; i < planes; ++i) neutral.entries[i] = 1 / asShot[i];
  const Chromaticity shotWhite = spec.NeutralToXY(neutral);
  const dng_matrix fromPCS = GetWorkingSpace(params).fromPCS;
  // The balance is taken out again behind it, so that white is cut off before the colours are mixed.
  const auto makeMatrix = [&](const dng_vector& balance) {
    const dng_matrix matrix = fromPCS * spec.CameraToPCS() * balance.AsDiagonal();
    return matrix.IsEmpty() ? PassChannels() : matrix;
  };
  spec.SetWhiteXY(shotWhite);
  m_tables.asShot = makeMatrix(neutral);

  const WhiteBalanceSettings& balance = params.WhiteBalance;
  if (balance.Active && !balance.AsShot) {
    const Chromaticity light = dng_temperature{1.0 * balance.Temperature, 1.0 * balance.Tint}.Get_xy_coord();
    const double strength = balance.Strength * 0.01;
    spec.SetWhiteXY(
        {shotWhite.x + (light.x - shotWhite.x) * strength, shotWhite.y + (light.y - shotWhite.y) * strength});
    neutral = spec.CameraWhite();
    const double least = neutral.MinEntry(), scale = least < 0.33 ? 3 * least : 1;  // at most 3 times
    for (int i = 0; i < planes; ++i) {
      multipliers[i] = scale / neutral.entries[i];
      neutral.entries[i] = 1 / multipliers[i];
    }
  } else {
    std::copy_n(asShot.begin(), planes, multipliers.begin());
  }
  if (planes == 3) multipliers[3] = multipliers[1];
  m_tables.cameraToWorking = makeMatrix(neutral);
}

void RawColorRenderer::PrepareCurveTables(const CDevelopParams& params, const DevelopRenderRequest& request) {
  ToneCurveTables::Curves curves;
  const ToneCurveSettings& settings = params.BrightnessContrastCurves;
  if (settings.Active &&
      std::ranges::all_of(settings.Curves, [](auto& curve) { return curve.NodeCount > 0; })) {
    for (size_t i = 0; i < curves.size(); ++i) {
      const CurveNodes& from = settings.Curves[i];
      curves[i] = {.NodeCount = from.NodeCount, .NodesX = from.NodesX, .NodesY = from.NodesY};
    }
  } else if (request.cameraCurvesPresent) {
    for (size_t i = 0; i < curves.size(); ++i) {
      const CameraCurveNodes& from = request.cameraCurves[i];
      curves[i] = {.NodeCount = from.nodeCount, .NodesX = from.x, .NodesY = from.y};
    }
  }
  if (!m_tables.curves.Prepare(curves, kLevels, false)) m_tables.curves.Prepare({}, kLevels, false);
}

void RawColorRenderer::PrepareFillLightTables(const CDevelopParams& params) {
  const double light = params.Exposure.Active ? double{params.Exposure.FillLight} : 0;
  if (HasLocalTuning(params, kLocalFillLight)) {
    // The last row again, for those who look between two.
    m_tables.localFillLight.Make({}, 257 * kColumns, [](int i) {
      return AddLight(std::min(i / kColumns, 255) * 256, i % kColumns / 256.0);
    });
  } else if (light != 0) {
    m_tables.fillLight.Make({light}, kLevels, [&](int i) { return AddLight(i, light); });
  }
}

void RawColorRenderer::PrepareLightEQTables(const CDevelopParams& params, const LightCurve& brightening,
                                            const LightCurve& darkening) {
  m_tables.isBrightening = m_tables.isDarkening = false;
  if (!params.IsLightingActive()) return;
  for (size_t i = 0; i < brightening.size(); ++i) {
    m_tables.brighteningGains[i] = SaturateToInt(brightening[i] * 4096);
    m_tables.darkeningGains[i] = SaturateToInt(darkening[i] * 4096);
    m_tables.darkeningOffsets[i] = SaturateToInt((darkening[i] - 1) * -65535 + 0.5);
    m_tables.isBrightening |= brightening[i] != 1;
    m_tables.isDarkening |= darkening[i] != 1;
  }
}

void RawColorRenderer::PrepareContrastTables(const CDevelopParams& params) {
  const int contrast = params.Exposure.Active ? params.Exposure.Contrast : 0;
  if (HasLocalTuning(params, kLocalContrast)) {
    m_tables.localContrast.Make({}, 257 * kColumns, [](int i) {
      return AddContrast(i / kColumns * 256, -100 + i % kColumns * 0.78125);
    });
  } else if (contrast != 0) {
    m_tables.contrast.Make({1.0 * contrast}, kLevels, [&](int i) { return AddContrast(i, contrast); });
  }
}

void RawColorRenderer::PrepareOutput(const CDevelopParams& params) {
  struct Space {
    std::u16string_view profile;
    dng_color_space (*make)();
    int encoding;
  };
  constexpr Space kSpaces[] = {{u"ProPhoto.icm", dng_space_ProPhoto, 2},
                               {u"ColorMatchRGB.icc", dng_space_ColorMatch, 2},
                               {u"AdobeRGB1998.icc", dng_space_AdobeRGB, 4}};
  Space output = {u"", dng_space_sRGB, 0};
  for (const Space& space : kSpaces)
    if (params.ColorProfile.Active && params.ColorProfile.ProfileName == space.profile) output = space;
  m_tables.outputCurve = output.encoding, m_tables.decodingCurve = IsLegacy(params) ? 1 : 3;
  MakeTransferTable(m_tables.outputEncoding, m_tables.outputCurve);
  MakeTransferTable(m_tables.workingEncoding, IsLegacy(params) ? 0 : 2);
  MakeTransferTable(m_tables.workingDecoding, m_tables.decodingCurve);
  m_tables.workingToOutput = output.make().fromPCS * GetWorkingSpace(params).toPCS;
}

double RawColorRenderer::CompressHighlight(double level, double recovery) const {
  const double share = 0.7 * LimitRecovery(recovery), light = level / kTop;
  const bool isKnown = level >= 0 && level < static_cast<double>(m_highlightLogs.size());
  const double flat = isKnown ? m_highlightLogs[static_cast<size_t>(level)] : FlattenLight(light);
  return ((1 - share) * light + share * flat) * kTop;
}

void RawColorRenderer::BuildHighlightLogTable() {
  m_highlightLogs.resize(200000);
  FillTable(m_highlightLogs, [](int i) { return FlattenLight(static_cast<double>(i) / kTop); });
}

double RawColorRenderer::GetBaselineExposureGain(const CDevelopParams& params,
                                                 const DevelopRenderRequest& request) {
  return IsLegacy(params) ? 1 : std::exp2(request.rawInfo.renderParams.GetBaselineExposure());
}

double RawColorRenderer::GetWhiteLevel(const CDevelopParams& params, const DevelopRenderRequest& request) {
  const RAWImageInfo& info = request.rawInfo;
  const int own = info.renderParams.GetWhiteLevel();
  if (!IsLegacy(params) || own == 0) return info.whiteLevel;
  return static_cast<double>((int64_t{own} - info.blackLevel) * info.scaleFactor);
}

dng_color_space RawColorRenderer::GetWorkingSpace(const CDevelopParams& params) {
  return IsLegacy(params) ? dng_space_sRGB() : dng_space_ProPhoto();
}

std::array<double, 4> RawColorRenderer::GetAsShotMultipliers(const DevelopRenderRequest& request) {
  std::array<double, 4> multipliers = request.asShotMultipliers;
  const auto has = [&](int i) { return multipliers[i] > 0 && std::isfinite(multipliers[i]); };
  for (int i = 0; i < 3; ++i)
    if (!has(i)) multipliers[i] = 1;
  if (!has(3)) multipliers[3] = multipliers[1];
  return multipliers;
}
