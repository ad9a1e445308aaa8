#include "develop/light/TuningRows.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

#include "develop/color/ColorSystemModel.h"
#include "develop/light/LCELightCurve.h"
#include "develop/light/TuningSteps.h"
#include "develop/settings/RawParams.h"
#include "filters/blur/GreyRows.h"
#include "imaging/processing/ValueCurves.h"

namespace {

// How much of a difference from the blurred picture is used, by its size.
std::vector<double> MakeDetails(int full) {
  std::vector<double> details(full + 1, 1.0);
  const int half = full == 255 ? 128 : 32767;
  for (int i = 0; i < half; ++i) details[i] = std::sin(i * (1.0 / full) * 3.14);
  return details;
}

TuningColors MakeColors(const DevelopTuningPartIIIFields& settings, int full) {
  TuningColors colors;
  for (std::vector<int>* curve : {&colors.decoding, &colors.encoding}) {
    curve->resize(full + 1);
    std::iota(curve->begin(), curve->end(), 0);  // stays for curves that aren't known
  }
  CColorSystemModel::BuildTransferTable(settings.m_nInputTransfer, colors.decoding);
  CColorSystemModel::BuildTransferTable(settings.m_nOutputTransfer, colors.encoding);
  for (int y = 0; y < 3; ++y) std::copy_n(settings.m_ColorMatrix.entries[y].begin(), 3, colors.rows[y]);
  return colors;
}

template <class Pixel>
class Tuner {
 public:
  explicit Tuner(const TuningJob& job)
      : m_job(job),
        m_settings(job.settings),
        m_hasClarity(m_settings.m_dClarityStrength != 0 || job.masks.HasClarity()),
        m_hasVignette(m_settings.m_dVignetteStrength != 0),
        m_hasMatrix(!kIsGrey && m_settings.m_ColorMatrix.rows != 0 && m_settings.m_ColorMatrix.columns != 0) {
    if (m_hasMatrix) m_colors = MakeColors(m_settings, kMost);
    if (!m_hasClarity) return;
    m_midtones.resize(kMost + 1);
    CLCELightCurve::MakeGaussianCurve(0.5, 0, 1, 0.15, false, false, m_midtones);
    m_details = MakeDetails(kMost);
  }

  void TuneRow(int row, std::vector<double>& vignette) const {
    const Pixel* from = PixelRow<Pixel>(m_job.source, row);
    Pixel* to = PixelRow<Pixel>(m_job.output, row);
    if (from != to) std::copy_n(from, m_job.source.GetWidth(), to);
    const auto [left, top, right, bottom] = m_job.area;
    const int y = m_job.source.GetHeight() - 1 - row;
    if (y < top || y >= bottom || left >= right) return;

    if (m_hasVignette) {
      vignette.resize(right - left);
      GetVignetteWeights(m_job.vignette, m_job.vignetteX + left, m_job.vignetteY + row, vignette);
      for (double& share : vignette) share = std::min(1.0, std::abs(m_settings.m_dVignetteStrength * share));
    }
    for (int first = left; first < right; first += kTuningBlock) {
      const int count = std::min(kTuningBlock, right - first);
      Block block;
      Load(to + first, count, block.samples);
      if (m_job.blurred) Load(PixelRow<Pixel>(*m_job.blurred, row) + first, count, block.blurred);
      if (m_hasClarity) Clarify(block, y, first, count);
      if (m_settings.m_dSoftFocusStrength != 0) SoftenFocus(block, count);
      if (m_hasVignette) {
        const int target = m_settings.m_dVignetteStrength > 0 ? kMost : 0;
        for (int* samples : block.samples)
          DrawTowards(target, samples, &vignette[first - left], kMost, count);
      }
      if constexpr (!kIsGrey) {
        auto& [red, green, blue] = block.samples;
        if (m_hasMatrix) ConvertColors(red, green, blue, m_colors, count);
        if (m_settings.m_nParam7 != 0) MarkClipping(block, count);
      }
      Store(block.samples, count, to + first);
      if constexpr (!kIsGrey) m_job.masks.PaintOver(y, first, count, to + first);
    }
  }

 private:
  static constexpr int kMost = kFull<Pixel>;
  static constexpr bool kIsGrey = sizeof(Pixel) == sizeof(typename Pixel::Channel);

  // Red, green and blue, or one grey.
  using Samples = std::array<int[kTuningBlock], kIsGrey ? 1 : 3>;
  struct Block {
    Samples samples, blurred;
  };

  static void Load(const Pixel* pixels, int count, Samples& samples) {
    for (int x = 0; x < count; ++x)
      if constexpr (kIsGrey)
        samples[0][x] = pixels[x].grey;
      else
        samples[0][x] = pixels[x].red, samples[1][x] = pixels[x].green, samples[2][x] = pixels[x].blue;
  }
  static void Store(const Samples& samples, int count, Pixel* pixels) {
    auto get = [&](int channel, int x) {
      return static_cast<typename Pixel::Channel>(std::clamp(samples[channel][x], 0, kMost));
    };
    for (int x = 0; x < count; ++x)
      if constexpr (kIsGrey)
        pixels[x].grey = get(0, x);
      else
        pixels[x].red = get(0, x), pixels[x].green = get(1, x), pixels[x].blue = get(2, x);
  }

  static void GetLuma(const Samples& samples, int count, double* luma) {
    if constexpr (kIsGrey)
      std::copy_n(samples[0], count, luma);
    else
      GetTuningLuma(samples[0], samples[1], samples[2], luma, count);
  }

  // Most in the midtones. Greys may leave their range until the next steps are done.
  void Clarify(Block& block, int y, int first, int count) const {
    double luma[kTuningBlock], weights[kTuningBlock] = {};
    GetLuma(kIsGrey ? block.blurred : block.samples, count, luma);
    m_job.masks.AddClarities(y, first, count, weights);
    for (int x = 0; x < count; ++x) {
      const double amount = (m_settings.m_dClarityStrength + 0.01 * weights[x]) * 0.25 * kMost;
      weights[x] = amount * m_midtones[std::lrint(static_cast<float>(luma[x]))];
    }
    const TuningRange range = kIsGrey ? TuningRange{INT32_MIN, INT32_MAX} : TuningRange{0, kMost};
    for (size_t i = 0; i < block.samples.size(); ++i)
      AddClarity(block.samples[i], block.blurred[i], weights, m_details.data(), range, count);
  }

  void SoftenFocus(Block& block, int count) const {
    const double brightness = m_settings.m_dSoftFocusBrightness, contrast = m_settings.m_dSoftFocusContrast;
    const double width = 2 * m_settings.m_dSoftFocusTonalWidth * m_settings.m_dSoftFocusTonalWidth + 0.4;
    const SoftFocusAmounts amounts = {.mix = 0.75 * (1 - std::min(brightness + contrast, 1.0)),
                                      .screen = brightness,
                                      .hardLight = contrast};
    double weights[kTuningBlock];
    GetLuma(block.samples, count, weights);
    for (int x = 0; x < count; ++x) {
      const double tone = weights[x] * (1.0 / kMost) - 0.5;
      weights[x] = m_settings.m_dSoftFocusStrength * std::exp(-(tone * tone) / (0.5 * width * width));
    }
    for (size_t i = 0; i < block.samples.size(); ++i)
      ::SoftenFocus(block.samples[i], block.blurred[i], weights, amounts, kMost, count);
  }

  void MarkClipping(Block& block, int count) const {
    auto& [red, green, blue] = block.samples;
    for (int x = 0; x < count; ++x)
      BlendPixelByClipCount(red[x], green[x], blue[x], kMost, m_settings.m_nParam8, m_settings.m_nMaxValue);
  }

  const TuningJob& m_job;
  const DevelopTuningPartIIIFields& m_settings;
  const bool m_hasClarity, m_hasVignette, m_hasMatrix;
  TuningColors m_colors;
  std::vector<double> m_midtones, m_details;
};

}  // namespace

bool TuneRows(const TuningJob& job, const Progress& progress) {
  return WithPixels<Bgr24, Rgba64, Grey8, Grey16>(job.source, [&]<class Pixel>() {
    const Tuner<Pixel> tuner(job);
    std::vector<std::vector<double>> vignettes(GetOmpMaxThreads());
    return ParallelRows(LoopWithShare(job.source, progress),
                        [&](int row, int thread) { tuner.TuneRow(row, vignettes[thread]); });
  });
}
