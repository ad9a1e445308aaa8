#include "develop/light/TuningRows.h"

#include <algorithm>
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
        m_hasSoftFocus(m_settings.m_dSoftFocusStrength != 0),
        m_hasVignette(m_settings.m_dVignetteStrength != 0),
        m_hasMatrix(!kIsGrey && m_settings.m_ColorMatrix.rows != 0 && m_settings.m_ColorMatrix.columns != 0),
        m_marksClipping(!kIsGrey && m_settings.m_nParam7 != 0) {
    if (m_hasMatrix) m_colors = MakeColors(m_settings, kMost);
    if (!m_hasClarity) return;
    m_midtones.resize(kMost + 1);
    CLCELightCurve::MakeGaussianCurve(0.5, 0, 1, 0.15, false, false, m_midtones);
    m_details = MakeDetails(kMost);
    if (std::is_same_v<Pixel, Bgr24> && !job.masks.HasClarity())
      m_changes = MakeClarityChanges(GetClarity(0), m_midtones.data(), m_details.data());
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
    const bool needsSamples = (m_hasClarity && m_changes.empty()) || m_hasSoftFocus || m_hasVignette ||
                              m_hasMatrix || m_marksClipping;
    const Pixel* blurred = m_job.blurred ? PixelRow<Pixel>(*m_job.blurred, row) : nullptr;
    for (int first = left; first < right; first += kTuningBlock) {
      const int count = std::min(kTuningBlock, right - first);
      Pixel* pixels = to + first;
      if constexpr (std::is_same_v<Pixel, Bgr24>)
        if (!m_changes.empty()) ClarifyPixels(pixels, blurred + first, m_changes.data(), count);
      if (needsSamples) {
        Block block;
        LoadSamples(pixels, block.samples, count);
        if (blurred) LoadSamples(blurred + first, block.blurred, count);
        if (m_hasClarity && m_changes.empty()) Clarify(block, y, first, count);
        if (m_hasSoftFocus) SoftenFocus(block, count);
        if (m_hasVignette) {
          const int target = m_settings.m_dVignetteStrength > 0 ? kMost : 0;
          for (int* samples : block.samples)
            DrawTowards(target, samples, &vignette[first - left], kMost, count);
        }
        if constexpr (!kIsGrey) {
          auto& [red, green, blue] = block.samples;
          if (m_hasMatrix) ConvertColors(red, green, blue, m_colors, count);
          if (m_marksClipping) MarkClipping(block, count);
        }
        StoreSamples(block.samples, pixels, count);
      }
      if constexpr (!kIsGrey) m_job.masks.PaintOver(y, first, count, pixels);
    }
  }

 private:
  static constexpr int kMost = kFull<Pixel>;
  static constexpr bool kIsGrey = sizeof(Pixel) == sizeof(typename Pixel::Channel);

  using Samples = TuningSamples<Pixel>;
  struct Block {
    Samples samples, blurred;
  };

  static void GetLuma(const Samples& samples, int count, double* luma) {
    if constexpr (kIsGrey)
      std::copy_n(samples[0], count, luma);
    else
      GetTuningLuma(samples[0], samples[1], samples[2], luma, count);
  }

  // The largest change, with what the masks ask for in per cent.
  double GetClarity(double local) const {
    return (m_settings.m_dClarityStrength + 0.01 * local) * 0.25 * kMost;
  }

  // Most in the midtones. Greys may leave their range until the next steps are done.
  void Clarify(Block& block, int y, int first, int count) const {
    double luma[kTuningBlock], weights[kTuningBlock] = {};
    GetLuma(kIsGrey ? block.blurred : block.samples, count, luma);
    m_job.masks.AddClarities(y, first, count, weights);
    for (int x = 0; x < count; ++x) {
      const double midtone = m_midtones[std::lrint(static_cast<float>(luma[x]))];
      weights[x] = GetClarity(weights[x]) * midtone;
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
  const bool m_hasClarity, m_hasSoftFocus, m_hasVignette, m_hasMatrix, m_marksClipping;
  TuningColors m_colors;
  std::vector<double> m_midtones, m_details;
  std::vector<int16_t> m_changes;  // where clarity can look them up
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
