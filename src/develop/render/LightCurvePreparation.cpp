// How much light the settings give and take at each level, and for automatic lighting the histograms from
// which it is found.
#include <cmath>

#include "develop/render/ColorMatrix.h"
#include "develop/render/DevelopProcessor.h"
#include "imaging/core/FillTable.h"
#include "imaging/core/SaturateToInt.h"
#include "imaging/processing/HighlightRolloff.h"

namespace {

// Both images of the surroundings are as large as the picture.
struct Surroundings {
  CDIBHandle minimum, maximum;

  bool Fit(const CDIBHandle& source) const {
    const auto fits = [&](const CDIBHandle& levels) {
      return levels && levels->GetBitCount() == 8 && levels->IsSameSize(source);
    };
    return source && fits(minimum) && fits(maximum);
  }
};

struct LightCounts {
  LevelHistogram minimum = {}, maximum = {};
};

// Levels of 8 bits.
struct ColorLevels {
  uint8_t red, green, blue;
};

struct Columns {
  int first, end;
};

// Those of the photo in a row, between the black corners that straightening leaves.
template <class Pixel>
Columns FindPhoto(const Pixel* row, int width) {
  const auto isBlack = [](const Pixel& pixel) {
    if constexpr (sizeof(Pixel) == sizeof(typename Pixel::Channel))
      return pixel.grey == 0;
    else
      return (pixel.red | pixel.green | pixel.blue) == 0;
  };
  Columns photo = {0, width};
  while (photo.first < photo.end && isBlack(row[photo.first])) ++photo.first;
  while (photo.first < photo.end && isBlack(row[photo.end - 1])) --photo.end;
  return photo;
}

// getLevels(row, levels) fills in what the pixels of a row have, and tells which of them count as dark. Their
// largest level does so many times against the dark surroundings. Each of the three levels of every pixel
// counts once against the bright ones.
template <class GetLevels>
bool CountLight(const Surroundings& surroundings, uint32_t weight, const GetLevels& getLevels,
                LevelHistogram& darkSum, LevelHistogram& brightSum) {
  const int width = surroundings.minimum->GetWidth();
  const RowLoop loop = LoopOver(*surroundings.minimum);
  std::vector<std::unique_ptr<LightCounts>> counts(loop.threads);
  std::vector<std::vector<ColorLevels>> buffers(loop.threads);
  const bool isDone = ParallelRows(loop, [&](int row, int thread) {
    if (!counts[thread]) counts[thread] = std::make_unique<LightCounts>(), buffers[thread].resize(width);
    auto& [dark, bright] = *counts[thread];
    const Columns photo = getLevels(row, buffers[thread].data());
    const uint8_t *minimum = surroundings.minimum->GetRow(row), *maximum = surroundings.maximum->GetRow(row);
    for (int x = 0; x < width; ++x) {
      const auto& [red, green, blue] = buffers[thread][x];
      if (x >= photo.first && x < photo.end) dark[minimum[x] * 256 + std::max({red, green, blue})] += weight;
      uint32_t* levels = &bright[maximum[x] * 256];
      ++levels[red], ++levels[green], ++levels[blue];
    }
  });
  if (!isDone) return false;
  darkSum = {}, brightSum = {};
  for (const auto& part : counts) {
    if (!part) continue;
    std::ranges::transform(darkSum, part->minimum, darkSum.begin(), std::plus());
    std::ranges::transform(brightSum, part->maximum, brightSum.begin(), std::plus());
  }
  return true;
}

}  // namespace

bool CDevelopProcessor::PrepareLightCurve(const CDIBHandle& source, const CDevelopParams& params) {
  const LightingSettings& lighting = params.Lighting;
  if (lighting.StoredCurves) {
    m_lightCurve.SetBrighteningCurve(lighting.BrighteningCurve);
    m_lightCurve.SetDarkeningCurve(lighting.DarkeningCurve);
    return true;
  }
  if (lighting.Mode == 0) {
    const SimpleLighting& simple = lighting.Simple;
    m_lightCurve.CreateCurvesFromAmounts(simple.Shadows, simple.Midtones, simple.Highlights);
    return true;
  }
  if (lighting.Mode == 1) {
    m_lightCurve.ResetBrighteningCurve();
    m_lightCurve.ResetDarkeningCurve();
    LightEqualizer bands = lighting.LightEQ;
    const int count = std::min(bands.NumEQPoints, static_cast<int>(bands.BrighteningEQPoints.size()));
    if (count > 0)
      m_lightCurve.CreateCurvesFromBands(count, bands.BrighteningEQPoints.data(),
                                         bands.DarkeningEQPoints.data(), 0, 150.0 / count, 3.5, 1.5);
    return true;
  }
  if (lighting.Mode != 2 || !UpdateLightHistograms(source, params)) {
    // Not the light of an earlier render.
    m_lightCurve.ResetBrighteningCurve();
    m_lightCurve.ResetDarkeningCurve();
    return false;
  }
  const AdvancedLighting& advanced = lighting.Advanced;
  m_lightCurve.CreateMOGBrighteningCurve(advanced.BrighteningComp, 0.001, advanced.BrighteningAmp);
  m_lightCurve.CreateMOGDarkeningCurve(advanced.DarkeningComp, 0.01, advanced.DarkeningAmp);
  return true;
}

bool CDevelopProcessor::UpdateLightHistograms(const CDIBHandle& source, const CDevelopParams& params) {
  if (m_lightHistogramsValid) return true;
  // A part is lit as the whole preview is, whose surroundings are known.
  const CDIBHandle& preview = m_request.previewImage;
  const CDIBHandle surroundings = m_localContrast.GetMaxDIB();
  const bool isPart = surroundings && !surroundings->IsSameSize(source) && surroundings->IsSameSize(preview);
  const CDIBHandle& whole = isPart ? preview : source;
  return m_request.rawPath ? BuildRawLightHistograms(whole, params, true)
                           : BuildLightHistograms(whole, params);
}

// Mode 3 is lit before it is straightened.
bool CDevelopProcessor::HasCorners(const CDevelopParams& params) const {
  return !m_request.ShowsWholeFrame() && (params.IsStraightenActive() || params.IsPerspectiveActive());
}

void CDevelopProcessor::TakeLightHistograms() {
  m_lightCurve.SetHistograms(m_lightHistogram2->data(), m_lightHistogram1->data());
  m_lightHistogramsValid = true;
}

bool CDevelopProcessor::BuildLightHistograms(const CDIBHandle& source, const CDevelopParams& params) {
  const Surroundings surroundings = {m_localContrast.GetMinDIB(), m_localContrast.GetMaxDIB()};
  if (!surroundings.Fit(source)) return false;
  const bool hasCorners = HasCorners(params);
  const ChannelGains gains = ComputeWhiteBalanceGains(params.WhiteBalance);
  const double exposure = params.Exposure.Active ? std::exp2(params.Exposure.Exposure) : 1;
  const std::vector<int> levels = GetSourceLevels(*source);
  const auto full = static_cast<double>(levels.size() - 1);
  // The high bytes of what becomes of each level.
  const auto makeTable = [&](double gain) {
    std::vector<uint8_t> table(levels.size());
    FillTable(table, [&](int i) {
      double share = levels[i] / full;
      if (exposure != 1) share = GainWithHighlightRolloffDefault(share, exposure);
      const double level = full * share * gain + 0.5;
      const int limited = level > 0 ? static_cast<int>(std::min(level, full)) : 0;
      return static_cast<uint8_t>(full > 255 ? limited >> 8 : limited);
    });
    return table;
  };
  const auto red = makeTable(gains.red), green = makeTable(gains.green), blue = makeTable(gains.blue);
  const bool isDone = WithPixels<Bgr24, Rgba64, Grey8, Grey16>(*source, [&]<class Pixel>() {
    const auto getLevels = [&](int row, ColorLevels* to) {
      const Pixel* from = PixelRow<Pixel>(*source, row);
      for (int x = 0; x < source->GetWidth(); ++x)
        if constexpr (sizeof(Pixel) == sizeof(typename Pixel::Channel))
          to[x].red = to[x].green = to[x].blue = blue[from[x].grey];
        else
          to[x] = {red[from[x].red], green[from[x].green], blue[from[x].blue]};
      return hasCorners ? FindPhoto(from, source->GetWidth()) : Columns{0, source->GetWidth()};
    };
    return CountLight(surroundings, 3, getLevels, *m_lightHistogram1, *m_lightHistogram2);
  });
  if (isDone) TakeLightHistograms();
  return isDone;
}

bool CDevelopProcessor::BuildRawLightHistograms(const CDIBHandle& source, const CDevelopParams& params,
                                                bool rendersCamera) {
  const Surroundings surroundings = {m_localContrast.GetMinDIB(), m_localContrast.GetMaxDIB()};
  if (!surroundings.Fit(source) || source->GetPixelFormat() != kFormat64) return false;
  const bool hasCorners = HasCorners(params);
  ColorMatrix matrix;
  ColorMatrix::Tables tables;
  ChannelTables<Rgba64> camera, behind;
  LevelTable<Rgba64> fourth;
  const int planes = m_request.rawInfo.colorPlanes;
  if (planes < 2) {
    matrix = ColorMatrix({.rows = 3, .columns = 1, .entries = {{{1}, {1}, {1}}}});
  } else if (rendersCamera) {
    CDevelopParams everywhere = params;  // local exposures don't count
    for (LocalAdjustmentGroup* group :
         {&everywhere.TuningBrushes, &everywhere.TuningGradients, &everywhere.TuningRadialGradients})
      group->Active = 0;
    m_rawRenderer.Prepare(everywhere, m_request, nullptr, nullptr);
    const RawColorTables& made = m_rawRenderer.GetTables();
    matrix = ColorMatrix(made.cameraToWorking);
    const double exposure = params.Exposure.Active ? std::exp2(params.Exposure.Exposure) : 1;
    const int white =
        SaturateToInt(65535 * exposure * RawColorRenderer::GetBaselineExposureGain(params, m_request));
    const auto expose = [&](int channel, int level) {
      return std::min<int>(made.channels[channel][level], white);
    };
    camera.Then(expose);
    tables.SetBefore(camera);
    if (planes > 3) {
      fourth = MakeLevelTable<Rgba64>([&](int level) { return expose(3, level); });
      tables.before[3] = fourth.data();
    }
    if (!made.workingEncoding.IsEmpty() && !params.BrightnessContrastCurves.UseLegacyCameraCurve)
      behind.Then([&](int, int level) { return made.workingEncoding[level]; });
    behind.Then([&](int channel, int level) { return made.curves.GetTable(channel)[level]; });
    tables.SetBehind(behind);
  }
  const auto getLevels = [&](int row, ColorLevels* to) {
    const Rgba64* from = PixelRow<Rgba64>(*source, row);
    std::array<Rgba64, 256> colors;
    const int width = source->GetWidth();
    for (int first = 0; first < width; first += 256) {
      const int count = std::min(256, width - first);
      matrix.Map(tables, from + first, colors.data(), count);
      const auto cut = [](uint16_t level) { return static_cast<uint8_t>(level >> 8); };
      for (int x = 0; x < count; ++x)
        to[first + x] = {cut(colors[x].red), cut(colors[x].green), cut(colors[x].blue)};
    }
    return hasCorners ? FindPhoto(from, width) : Columns{0, width};
  };
  if (!CountLight(surroundings, 1, getLevels, *m_lightHistogram1, *m_lightHistogram2)) return false;
  TakeLightHistograms();
  return true;
}
