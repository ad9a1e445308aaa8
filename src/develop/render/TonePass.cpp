#include "develop/render/TonePass.h"

#include <cmath>

namespace {

// What happens to the levels before colours are looked at. They may leave the range on the way.
template <class Pixel>
class LevelRows {
 public:
  explicit LevelRows(const ToneJob& job)
      : m_job(job),
        m_amounts(job.params.Exposure),
        m_exposures(job.params, kLocalExposure, &LocalAdjustment::Exposure),
        m_fillLights(job.params, kLocalFillLight, &LocalAdjustment::FillLight),
        m_contrasts(job.params, kLocalContrast, &LocalAdjustment::Contrast),
        m_gains(ComputeWhiteBalanceGains(job.params.WhiteBalance)) {
    double recovery = 0;
    if (const ExposureSettings& exposure = job.params.Exposure; exposure.Active) {
      m_exposure = LimitAmount(exposure.Exposure), recovery = exposure.HighlightRecovery;
      m_fillLight = LimitAmount(exposure.FillLight), m_contrast = LimitAmount(exposure.Contrast);
    }
    if (!job.localExposures)
      m_exposed = MakeExposureTable(GetSourceLevels(*job.frame.source), recovery, std::exp2(m_exposure));
    m_tones = MakeToneTable(kMost, m_amounts);
    if (IsWhiteBalanceActive(job.params.WhiteBalance)) m_weights = MakeWhiteBalanceWeights(kMost);
    if (!job.localExposures && !job.light && m_fillLights.IsEmpty() && m_contrasts.IsEmpty() &&
        m_weights.empty())
      m_all.Then([&](int, int level) { return m_tones[Limit(m_exposed[level])]; });
  }

  // All of it as tables, when it is the same everywhere.
  const ChannelTables<Pixel>& GetTables() const { return m_all; }

  void Map(const ToneSpan& span, const Pixel* from, Pixel* to) const {
    if (m_all) return m_all.Map(from, to, span.count);
    const auto add = [&](const LocalAmounts& amounts, double start) {
      std::vector<double> sums;
      if (amounts.IsEmpty()) return sums;
      sums.resize(span.count, start);
      if (!amounts.Add(m_job.frame.places, span.y, span.first, span.count, sums.data())) sums.clear();
      return sums;
    };
    const std::vector<double> stops = add(m_exposures, m_exposure),
                              fillLights = add(m_fillLights, m_fillLight),
                              contrasts = add(m_contrasts, m_contrast);
    const LocalLight* light = m_job.light;
    const uint8_t *dark = light ? light->GetDark(span.y, span.first) : nullptr,
                  *bright = light ? light->GetBright(span.y, span.first) : nullptr;
    for (int x = 0; x < span.count; ++x) {
      Levels levels = {from[x].red, from[x].green, from[x].blue};
      Expose(levels, stops.empty() ? m_exposure : stops[x]);
      if (light)
        for (int& level : levels) level = light->Map<kMost>(level, dark[x], bright[x]);
      for (int& level : levels) level = Limit(level);
      const double fillLight = fillLights.empty() ? m_fillLight : fillLights[x],
                   contrast = contrasts.empty() ? m_contrast : contrasts[x];
      if (fillLight == m_fillLight && contrast == m_contrast) {
        for (int& level : levels) level = m_tones[level];
      } else {
        ToneAmounts amounts = m_amounts;
        amounts.SetFillLight(fillLight), amounts.SetContrast(contrast);
        for (int& level : levels) level = ToneLevel(level, kMost, amounts);
      }
      if (!m_weights.empty()) Balance(levels);
      to[x] = from[x];
      to[x].red = static_cast<Channel>(Limit(levels[0]));
      to[x].green = static_cast<Channel>(Limit(levels[1]));
      to[x].blue = static_cast<Channel>(Limit(levels[2]));
    }
  }

 private:
  using Channel = typename Pixel::Channel;
  using Levels = std::array<int, 3>;
  static constexpr int kMost = kFull<Pixel>;

  static int Limit(int64_t level) { return static_cast<int>(std::clamp<int64_t>(level, 0, kMost)); }

  // Where places differ the table is read between two exposures, and two of its 256 levels.
  void Expose(Levels& levels, double stops) const {
    if (!m_job.localExposures) {
      for (int& level : levels) level = m_exposed[level];
      return;
    }
    constexpr int kScale = kMost > 255 ? 256 : 1;
    const double place = (std::clamp(stops, -5.0, 5.0) + 5) * 25.6;
    const int column = std::min(static_cast<int>(place), 255);
    const double share = column == 255 ? 0 : place - column;
    const auto read = [&](const int* row) { return row[0] + (row[column < 255] - row[0]) * share; };
    for (int& level : levels) {
      const int* row = m_job.localExposures->GetRow(level / kScale) + column;
      double exposed = read(row);
      if (kScale > 1) exposed += (read(row + 256) - exposed) * (level % kScale) / kScale;
      level = static_cast<int>(exposed);
    }
  }

  void Balance(Levels& levels) const {
    const int64_t luma =
        (int64_t{306} * levels[0] + int64_t{601} * levels[1] + int64_t{117} * levels[2] + 512) >> 10;
    const int64_t weight = m_weights[Limit(luma)];
    const double gains[] = {m_gains.red, m_gains.green, m_gains.blue};
    for (int i = 0; i < 3; ++i) {
      const int64_t balanced = std::llrint(static_cast<double>(weight * levels[i]) * gains[i]);
      levels[i] = Limit((levels[i] * (16384 - weight) + balanced) >> 14);
    }
  }

  const ToneJob& m_job;
  const ToneAmounts m_amounts;
  const LocalAmounts m_exposures, m_fillLights, m_contrasts;
  const ChannelGains m_gains;
  double m_exposure = 0, m_fillLight = 0, m_contrast = 0;  // for the whole picture
  std::vector<int> m_exposed, m_tones;
  std::vector<int> m_weights;  // of the white balance; empty without one
  ChannelTables<Pixel> m_all;
};

}  // namespace

bool RunTonePass(const ToneJob& job) {
  return WithPixels<Bgr24, Rgba64, Grey8, Grey16>(*job.frame.source, [&]<class Stored>() {
    using Pixel = ToneColor<Stored>;
    const LevelRows<Pixel> levels(job);
    const ColorSteps<Pixel> colors(job.params, job.colors, job.frame.places);
    ChannelTables<Pixel> curves, all;
    if (job.toneCurves)
      curves.Then([&](int channel, int level) { return job.toneCurves->GetTable(channel)[level]; });
    if (levels.GetTables() && colors.IsEmpty()) all = levels.GetTables(), all.Then(curves);

    return WorkOnToneRows<Stored>(job.frame, [&](const ToneSpan& span, const Pixel* from, Pixel* to) {
      if (all && !span.isSampled) return all.Map(from, to, span.count);
      levels.Map(span, from, to);
      colors.Apply(span.y, span.first, span.count, to);
      if (span.isSampled) job.frame.samples->CountBefore(span.first, span.count, to, span.thread);
      curves.Map(to, to, span.count);
    });
  });
}
