#include "develop/render/RawTonePass.h"

#include "develop/render/Defringe.h"

namespace {

constexpr int kTop = 65535;

// The second half: from colours of the working space on.
class FinishingRows {
 public:
  explicit FinishingRows(const RawToneJob& job)
      : m_job(job),
        m_tables(job.renderer.GetTables()),
        m_colors(job.params, job.colors, job.frame.places),
        m_contrasts(job.params, kLocalContrast, &LocalAdjustment::Contrast),
        m_contrast(job.params.Exposure.Active ? job.params.Exposure.Contrast : 0),
        m_isLocal(HasLocalTuning(job.params, kLocalContrast)),
        m_toOutput(m_tables.workingToOutput) {
    if (job.edgeMask && job.params.ChromaticAberration.nDefringeStrength > 0)
      m_defringe.emplace(job.params.ChromaticAberration, job.request.renderScale);
    if (job.toneCurves)
      m_curves.Then([&](int channel, int level) { return job.toneCurves->GetTable(channel)[level]; });
    if (!m_isLocal && m_contrast != 0)
      m_curves.Then([&](int, int level) { return m_tables.contrast[level]; });
    m_converts = !job.leavesOutputSpace && !m_tables.workingDecoding.IsEmpty();
    if (m_converts) {
      // What lies before the matrix joins its table, unless contrast comes in between.
      if (!m_isLocal) std::swap(m_decoding, m_curves);
      m_decoding.Then([&](int, int level) { return m_tables.workingDecoding[level]; });
      m_encoding.Then([&](int, int level) { return m_tables.outputEncoding[level]; });
      m_conversion.SetBefore(m_decoding), m_conversion.SetBehind(m_encoding);
    }
  }

  void Map(const ToneSpan& span, Rgba64* pixels) const {
    if (m_defringe) Defringe(span, pixels);
    if (m_job.light) AddLight(span, pixels);
    m_colors.Apply(span.y, span.first, span.count, pixels);
    if (span.isSampled && !m_job.request.rawHistogram)
      m_job.frame.samples->CountBefore(span.first, span.count, pixels, span.thread);
    m_curves.Map(pixels, pixels, span.count);
    if (m_isLocal) AddContrast(span, pixels);
    if (m_converts) m_toOutput.Map(m_conversion, pixels, pixels, span.count);
  }

 private:
  void Defringe(const ToneSpan& span, Rgba64* pixels) const {
    const CDIB& mask = *m_job.edgeMask;
    const ToneFrame& frame = m_job.frame;
    const POINT corner = frame.GetCorner();
    const uint8_t* edges = mask.GetRow(mask.GetHeight() - 1 - (span.y - corner.y));
    if (!edges) return;
    const int first = span.first - corner.x, count = std::min(span.count, mask.GetWidth() - first);
    for (int x = 0; x < count; ++x)
      if (edges[first + x] > 0) pixels[x] = (*m_defringe)(pixels[x], edges[first + x]);
  }

  void AddLight(const ToneSpan& span, Rgba64* pixels) const {
    const uint8_t *dark = m_job.light->GetDark(span.y, span.first),
                  *bright = m_job.light->GetBright(span.y, span.first);
    const bool hasResponse = m_job.params.Lighting.ResponseCurves != 0;
    for (int x = 0; x < span.count; ++x) {
      const auto map = [&](uint16_t level) {
        int64_t lit = 0;
        if (hasResponse)
          lit = ((int64_t{level} * m_tables.darkeningGains[bright[x]]) >> 12) +
                m_tables.darkeningOffsets[bright[x]];
        else if (level > 255)
          lit = m_job.light->Map<kTop>(level, dark[x], bright[x]);
        return static_cast<uint16_t>(std::clamp<int64_t>(lit, 0, kTop));
      };
      pixels[x] = {map(pixels[x].red), map(pixels[x].green), map(pixels[x].blue), 0};
    }
  }

  // Between the table's amounts, and its levels.
  void AddContrast(const ToneSpan& span, Rgba64* pixels) const {
    std::vector<double> contrasts(span.count, m_contrast);
    m_contrasts.Add(m_job.frame.places, span.y, span.first, span.count, contrasts.data());
    for (int x = 0; x < span.count; ++x) {
      if (contrasts[x] == 0) continue;
      const double place = std::clamp((contrasts[x] + 100) / 0.78125, 0.0, 255.0);
      const int column = static_cast<int>(place), next = column < 255;
      const auto map = [&](uint16_t level) {
        const uint16_t* row = m_tables.localContrast.GetLevels() + (level >> 8) * 256 + column;
        const auto read = [&](const uint16_t* at) { return at[0] + (at[next] - at[0]) * (place - column); };
        const double low = read(row);
        return static_cast<uint16_t>(low + (read(row + 256) - low) * (level & 255) / 256);
      };
      pixels[x] = {map(pixels[x].red), map(pixels[x].green), map(pixels[x].blue), 0};
    }
  }

  const RawToneJob& m_job;
  const RawColorTables& m_tables;
  const ColorSteps<Rgba64> m_colors;
  const LocalAmounts m_contrasts;
  const int m_contrast;  // of the whole picture
  const bool m_isLocal;  // contrast differs from place to place
  const ColorMatrix m_toOutput;
  std::optional<Defringer> m_defringe;
  bool m_converts;
  ChannelTables<Rgba64> m_curves, m_decoding, m_encoding;
  ColorMatrix::Tables m_conversion;
};

}  // namespace

bool RunRawTonePass(const RawToneJob& job) {
  std::optional<CameraRows> camera;
  std::optional<FinishingRows> finishing;
  const bool hasResponse = job.light && job.params.Lighting.ResponseCurves;
  if (job.rendersCamera)
    camera.emplace(job.params, job.request, job.renderer, job.frame.places,
                   hasResponse ? job.light : nullptr);
  if (job.finishes) finishing.emplace(job);
  return WorkOnToneRows<Rgba64>(job.frame, [&](const ToneSpan& span, const Rgba64* from, Rgba64* to) {
    if (camera) {
      const bool counts = span.isSampled && job.request.rawHistogram;
      camera->Map(span.y, span.first, span.count, !counts, from, to);
      if (counts) {
        job.frame.samples->CountBefore(span.first, span.count, to, span.thread);
        camera->ApplyCurves(span.count, to);
      }
    } else {
      for (int x = 0; x < span.count; ++x) to[x] = from[x], to[x].alpha = 0;
    }
    if (finishing) finishing->Map(span, to);
  });
}
