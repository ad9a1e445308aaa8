#include "filters/blur/TentBlur.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "filters/blur/TentSums.h"
#include "imaging/core/ParallelRows.h"
#include "imaging/core/Pixels.h"
#include "imaging/processing/TransposePixels.h"

namespace {

// What belongs to one column pass at a time: so many bytes of neighbouring columns, whose sums stay in the
// nearest cache.
constexpr int kColumnBytes = 960;
// Wider tents have sums that a float doesn't hold well enough: white would turn grey.
constexpr float kWidestForFloats = 1000;
// Rows that are turned into columns of their own.
constexpr int kRowsAtOnce = 32;

// Whole weights need no share of the outermost pixels, and their sums are to be exact.
template <class Sum>
Tent<Sum> MakeTent(const TentBlur& blur) {
  if (blur.wholeWeights) {
    int reach = static_cast<int>(blur.radius * 0.75f + 0.5f) + 1, weight = reach * reach;
    return {.reach = reach, .weight = static_cast<Sum>(weight), .bias = static_cast<Sum>(weight / 2)};
  }
  float scaled = blur.radius * 0.75f, half = std::sqrt(scaled * scaled + 1.0f);
  int reach = static_cast<int>(half);
  float share = half - static_cast<float>(reach);
  return {.reach = reach,
          .share = share,
          .weight = static_cast<float>(2 * reach + 1) * share + static_cast<float>(reach * reach)};
}

template <class Pixel, class Sum>
class Passes {
 public:
  using Sample = typename Pixel::Channel;
  static constexpr int kChannels = sizeof(Pixel) / sizeof(Sample);

  Passes(const CDIB& source, const CDIB& output, const TentBlur& blur, const Progress& progress)
      : m_source(source),
        m_output(output),
        m_progress(progress),
        m_tent(MakeTent<Sum>(blur)),
        m_wholeWeights(blur.wholeWeights),
        m_renormalize(blur.renormalizeEdges),
        m_roundGreys(blur.roundGreys) {}

  bool Run() { return BlurColumns() && BlurRows(); }

 private:
  int Width() const { return m_source.GetWidth(); }
  int Height() const { return m_source.GetHeight(); }

  // How a sum becomes a sample; images in strips cut off what others round.
  TentRounding GetRounding(bool inRows) const {
    if (m_wholeWeights) return TentRounding::kDivided;
    if (kChannels == 1) return m_roundGreys ? TentRounding::kNearest : TentRounding::kDivided;
    if (!m_source.IsStriped() && !m_output.IsStriped()) return TentRounding::kNearest;
    return inRows ? TentRounding::kDivided : TentRounding::kDown;
  }

  // The loop over bundles of lines; it tells of the lines that are done, of both passes.
  template <class Body>
  bool ForBundles(int lines, int linesOfBundle, int linesBefore, const Body& body) {
    RowLoop loop = {.count = (lines + linesOfBundle - 1) / linesOfBundle,
                    .threads = ThreadsForPixels(int64_t{Width()} * Height())};
    if (m_progress.callback) {
      loop.report = [&](int, int finished) {
        int done = static_cast<int>(std::min<int64_t>(int64_t{finished} * linesOfBundle, lines));
        return m_progress.ReportShare(linesBefore + done, Width() + Height());
      };
    }
    return ParallelRows(loop, [&](int bundle, int thread) {
      int first = bundle * linesOfBundle;
      body(first, std::min(linesOfBundle, lines - first), thread);
    });
  }

  bool BlurColumns() {
    int columns = std::max<int>(kColumnBytes / sizeof(Pixel), 1);
    return ForBundles(Width(), columns, 0, [&](int first, int count, int) {
      int lanes = count * kChannels;
      TentSums<Sum, Sample> sums(m_tent, lanes, GetRounding(false), m_renormalize);
      sums.Blur(
          Height(), [&](int y) { return SamplesOf(m_source, y) + first * kChannels; },
          [&](int y) { return SamplesOf(m_output, y) + first * kChannels; });
    });
  }

  // The rows stand side by side in a buffer, one after the other in each channel of a pixel. What is done
  // takes the place of pixels that no sum will ask for again.
  bool BlurRows() {
    int lanes = kChannels * kRowsAtOnce, ahead = m_tent.reach + 1;
    struct Scratch {
      std::vector<Sample> samples;
      std::vector<uint8_t*> columns;
    };
    std::vector<Scratch> scratch(GetOmpMaxThreads());
    return ForBundles(Height(), kRowsAtOnce, Width(), [&](int first, int count, int thread) {
      auto& [samples, columns] = scratch[thread];
      if (samples.empty()) {
        samples.resize(static_cast<size_t>(Width() + ahead) * lanes);
        for (size_t i = 0; i < samples.size(); i += kRowsAtOnce)
          columns.push_back(reinterpret_cast<uint8_t*>(&samples[i]));
      }
      uint8_t* rows[kRowsAtOnce];
      for (int i = 0; i < count; ++i) rows[i] = m_output.GetRow(first + i);

      std::span all(columns);
      size_t length = static_cast<size_t>(Width()) * kChannels;
      TransposePixels(sizeof(Sample), std::span(rows, count), all.last(length), 0, count);
      TentSums<Sum, Sample> sums(m_tent, lanes, GetRounding(true), m_renormalize);
      auto pixel = [&](int x) { return &samples[static_cast<size_t>(x) * lanes]; };
      sums.Blur(
          Width(), [&](int x) { return pixel(x + ahead); }, pixel);
      TransposePixels(sizeof(Sample), all.first(length), std::span(rows, count), 0, static_cast<int>(length));
      if constexpr (std::is_same_v<Pixel, Rgba64>) CopyAlpha(first, count);
    });
  }

  void CopyAlpha(int first, int count) {
    for (int y = first; y < first + count; ++y) {
      const Pixel* from = PixelRow<Pixel>(m_source, y);
      Pixel* to = PixelRow<Pixel>(m_output, y);
      for (int x = 0; x < Width(); ++x) to[x].alpha = from[x].alpha;
    }
  }

  static Sample* SamplesOf(const CDIB& image, int y) { return reinterpret_cast<Sample*>(image.GetRow(y)); }

  const CDIB& m_source;
  const CDIB& m_output;
  const Progress& m_progress;
  const Tent<Sum> m_tent;
  const bool m_wholeWeights, m_renormalize, m_roundGreys;
};

}  // namespace

bool BlurWithTent(const CDIB& source, const CDIB& output, const TentBlur& blur, const Progress& progress) {
  // Only colours go through strips.
  if (source.IsGrey() && (source.IsStriped() || output.IsStriped())) return false;
  return WithPixels<Bgr24, Rgba64, Grey8, Grey16>(source, [&]<class Pixel>() {
    // The sums of bytes under whole weights stay below 2²⁴ in tents that aren't wider: a float is exact, too.
    const bool needsDouble = blur.wholeWeights ? kFull<Pixel> > 255 || MakeTent<float>(blur).reach > 256
                                               : blur.radius > kWidestForFloats;
    return needsDouble ? Passes<Pixel, double>(source, output, blur, progress).Run()
                       : Passes<Pixel, float>(source, output, blur, progress).Run();
  });
}
