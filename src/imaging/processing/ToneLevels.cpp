/*
 * Changes tones through tables that hold a result for each level, so the logarithms, sines and
 * powers run once per table entry and not once per pixel. ToneCurve works out the entries for the
 * tone adjustment, MakeLevelsTable those for the levels of each channel, and MapPixels carries the
 * pixels through them row by row. Making colours stronger mixes the channels, which no table of
 * single levels can do, so Saturation works on each pixel after the table. The IP_ functions check
 * shapes and limits before they write; the functions that return a new image allocate it and then
 * call them.
 */
#include "imaging/processing/ToneLevels.h"

#include <algorithm>
#include <numbers>

#include "imaging/core/DIBFactory.h"
#include "imaging/core/ParallelRows.h"
#include "imaging/core/SaturateToInt.h"
#include "imaging/processing/HighlightRolloff.h"
#include "imaging/processing/LevelTables.h"

namespace {

// Halves go up; what is no number becomes 0.
int RoundToLevel(double value, int full) {
  // The cap comes before the cast, because a double beyond the range of int has no defined
  // conversion. With a full of 255, 254.5 gives 255 and 300 gives 255 too.
  return value + 0.5 > 0 ? static_cast<int>(std::min<double>(value + 0.5, full)) : 0;
}

// Values below black have no brightness: squared, they would come back as highlights.
double RaiseTo(double share, double power) { return std::pow(std::max(0.0, share), power); }

// Computes one entry of the table at a time. The constructor prepares what doesn't depend on the
// level, so GetLevel only reads and keeps nothing between calls.
class ToneCurve {
 public:
  ToneCurve(const ToneAdjustParams& params, int full)
      : m_params(params), m_full(full), m_gain(std::exp2(params.exposure)), m_power(1 / params.gamma) {
    // What is left over of a calculation isn't a curve; its logarithms would cancel each other out.
    if (!(std::abs(params.curve) >= 1e-6)) m_params.curve = 0;
    // Read from the member, where tiny values and NaN have already become 0; the parameter still
    // holds what the caller passed.
    const double curve = m_params.curve;
    // Above 1 the bend lifts the middle, below 1 it lowers it. A curve of 1 gives 21, and
    // Bend(0.5) is log(11) / log(21), about 0.79; with 0.01 it is about 0.15. It is never exactly
    // 1, whose logarithm of 0 would spoil the scale.
    m_bend = curve > 0 ? 20 * curve * curve + 1 : 0.01;
    m_bendScale = 1 / std::log(m_bend);
  }

  double GetStrength() const { return m_params.curve; }

  // The level of a share of the full brightness. `index` is the place in the table.
  int GetLevel(double share, int index) const {
    const auto& [black, white, contrast, brightness, exposure, gamma, curve] = m_params;
    const double full = m_full, half = full / 2;
    // A negative curve acts before the black and white points, a positive one after all else. At
    // -1 the share goes 0.3 of the way to its bend: 0.5 becomes about 0.39.
    if (curve < 0) share += (Bend(share) - share) * (-0.3 * curve);
    // With black 50, white 200 and a full of 255, level 80 becomes 30 * 255 / 150 = 51. Results
    // may leave the range here; they are cut only at the end, so later steps can still bring them
    // back. The factor of 1.0 keeps the difference from overflowing an int.
    double tone = (share * full - black) * full / (double{1} * white - black);
    double wave = (std::sin((index - half) * std::numbers::pi / full) + 1) * half;
    // At level 80 the wave is about 57, so a contrast of 25 moves a tone of 51 halfway there, to
    // 54. Negative contrast moves it away from the wave.
    tone += (wave - tone) * (contrast * 0.02) + brightness * full * 0.01;
    if (m_gain != 1) tone = full * GainWithHighlightRolloffDefault(tone / full, m_gain);
    if (m_power != 1) tone = full * RaiseTo(tone / full, m_power);
    if (curve > 0) tone = full * Bend(tone / full);
    return RoundToLevel(tone, m_full);
  }

 private:
  // Keeps 0 and 1 where they are. A share far enough below 0 makes the logarithm NaN or minus
  // infinity, and RoundToLevel turns both into 0.
  double Bend(double share) const { return std::log(share * (m_bend - 1) + 1) * m_bendScale; }

  ToneAdjustParams m_params;
  int m_full;
  double m_gain, m_power, m_bend, m_bendScale;
};

// Each pixel of the result is what `map` makes of the source's.
template <class Pixel, class Map>
bool MapPixels(const CDIB& source, const CDIB& result, const Progress& progress, const Map& map) {
  return ParallelRows(LoopOver(source, progress), [&, width = source.GetWidth()](int y, int) {
    MapRow(PixelRow<Pixel>(source, y), PixelRow<Pixel>(result, y), width, map);
  });
}

// Moves colours away from their grey.
template <class Pixel>
class Saturation {
 public:
  // The factor is at least 1 for either sign of the curve. The shares add up to 256, so the
  // weights sum to about (1 - factor) of a whole, and a pixel that is already grey keeps its level
  // but for rounding.
  explicit Saturation(double curve) : m_factor(curve < 0 ? 1 - 0.2 * curve : 1 + 0.4 * curve) {
    auto weigh = [&](int share) { return int64_t{SaturateToInt((1 - m_factor) * share)} << (kDepth - 8); };
    m_red = weigh(79), m_green = weigh(156), m_blue = weigh(21);
  }

  void operator()(Pixel& pixel) const {
    constexpr int64_t kHalf = (1 << kDepth) / 2 - 1;
    // Taken from all three channels before the loop overwrites them. It is negative or 0: at a
    // factor of 1.4 a grey of 100 gives -40, and a channel of 200 becomes 280 - 40 = 240.
    auto grey = static_cast<double>(
        (pixel.red * m_red + pixel.green * m_green + pixel.blue * m_blue + kHalf) >> kDepth);
    for (auto* channel : {&pixel.red, &pixel.green, &pixel.blue})
      *channel = static_cast<typename Pixel::Channel>(RoundToLevel(*channel * m_factor + grey, kFull<Pixel>));
  }

 private:
  static constexpr int kDepth = 8 * sizeof(typename Pixel::Channel);
  double m_factor;
  int64_t m_red, m_green, m_blue;
};

template <class Pixel>
bool AdjustColors(const CDIB& source, const CDIB& result, const ToneCurve& curve, const Progress& progress,
                  bool showClipping) {
  const auto table =
      MakeLevelTable<Pixel>([&](int i) { return curve.GetLevel(double{1} * i / kFull<Pixel>, i); });
  const Saturation<Pixel> saturate(curve.GetStrength());
  const bool saturates = curve.GetStrength() != 0;
  return MapPixels<Pixel>(source, result, progress, [&, map = ColorMap<Pixel>(table)](Pixel before) {
    Pixel after = map(before);
    if (saturates) saturate(after);
    return showClipping ? MarkClipped(before, after) : after;
  });
}

// The map holds just a pointer into the table, so the caller's table must live until this returns.
template <class Pixel>
bool MapGreys(const CDIB& source, const CDIB& result, const LevelTable<Pixel>& table,
              const Progress& progress) {
  return MapPixels<Pixel>(source, result, progress,
                          [levels = table.data()](Pixel pixel) { return Pixel{levels[pixel.grey]}; });
}

// The result's pixels are levels, whatever the source's table holds.
bool AdjustPalette(const CDIB& source, const CDIB& result, const ToneCurve& curve, const Progress& progress) {
  const RGBQUAD* colors = source.GetPalette();
  // Must be finished before the palette below is written: when the result is the source, both are
  // the same palette. Green stands for the brightness of an entry.
  const auto table =
      MakeLevelTable<Grey8>([&](int i) { return curve.GetLevel(double{1} * colors[i].rgbGreen / 255, i); });
  BITMAPINFOHEADER* header = result.GetInfoHeader();
  header->biClrUsed = header->biClrImportant = 256;
  for (int i = 0; i < 256; ++i) {
    auto grey = static_cast<uint8_t>(i);
    result.GetPalette()[i] = {grey, grey, grey, 0};
  }
  return MapGreys<Grey8>(source, result, table, progress);
}

bool HasSameKind(const CDIBHandle& source, const CDIBHandle& result) {
  return source && result && result->HasShape(source->GetShape());
}

}  // namespace

bool IP_ApplyToneAdjustment(const CDIBHandle& source, const CDIBHandle& result,
                            const ToneAdjustParams& params, const Progress& progress, bool showClipping) try {
  // Equal points would make GetLevel divide by zero.
  if (!HasSameKind(source, result) || params.black >= params.white) return false;
  const ToneCurve curve(params, source->Is16BitPerChannel() ? 65535 : 255);
  if (source->GetBitCount() == 8) return AdjustPalette(*source, *result, curve, progress);
  if (source->GetPixelFormat() == kFormatGrey16) {
    auto table = MakeLevelTable<Grey16>([&](int i) { return curve.GetLevel(i / 65535.0, i); });
    return MapGreys<Grey16>(*source, *result, table, progress);
  }
  return WithPixels<Bgr24, Bgra32, Rgba64>(*source, [&]<class Pixel>() {
    return AdjustColors<Pixel>(*source, *result, curve, progress, showClipping);
  });
} catch (const std::bad_alloc&) {
  return false;
}

namespace {

template <class Pixel>
LevelTable<Pixel> MakeLevelsTable(const LevelsParams& params) {
  const double full = kFull<Pixel>, range = double{1} * params.high - params.low;
  return MakeLevelTable<Pixel>([&](int i) {
    // With low 50, high 200 and gamma 2, level 80 has a share of 0.2, whose root 0.447 gives 114.
    // Levels below low end at 0, those above high at full.
    double share = (double{1} * i - params.low) * full / range / full;
    return RoundToLevel(RaiseTo(share, 1 / params.gamma) * full, kFull<Pixel>);
  });
}

}  // namespace

bool IP_ApplyLevelsRGB(const CDIBHandle& source, const CDIBHandle& result, const LevelsParams& red,
                       const LevelsParams& green, const LevelsParams& blue, const Progress& progress,
                       bool showClipping) try {
  if (!HasSameKind(source, result)) return false;
  // All three are checked before the first pixel is written, so a bad channel leaves the result
  // untouched.
  for (const LevelsParams& levels : {red, green, blue})
    if (levels.low >= levels.high) return false;
  return WithPixels<Bgr24, Bgra32, Rgba64>(*source, [&]<class Pixel>() {
    const auto reds = MakeLevelsTable<Pixel>(red), greens = MakeLevelsTable<Pixel>(green),
               blues = MakeLevelsTable<Pixel>(blue);
    const ColorMap<Pixel> apply(reds, greens, blues);
    if (!showClipping) return MapPixels<Pixel>(*source, *result, progress, apply);
    return MapPixels<Pixel>(*source, *result, progress, [&](Pixel before) {
      Pixel after = apply(before);
      // Tests the source's values, not the mapped ones, and a level equal to a limit isn't marked.
      // A pixel with one channel too high and another too low counts as light.
      if (before.red > red.high || before.green > green.high || before.blue > blue.high)
        MarkLight(after);
      else if (before.red < red.low || before.green < green.low || before.blue < blue.low)
        MarkDark(after);
      return after;
    });
  });
} catch (const std::bad_alloc&) {
  return false;
}

CDIBHandle ApplyToneDIB(const CDIBHandle& source, const ToneAdjustParams& params, const Progress& progress,
                        bool showClipping) {
  if (!source) return {};
  // A palette of the source's length couldn't name all greys.
  bool hasPalette = source->GetBitCount() == 8;
  CDIBHandle result = NewDIB(hasPalette ? MakeShape(kFormatGrey8, source->GetSize()) : source->GetShape());
  // A stop leaves the rows half done, so the new image is dropped and the caller gets an empty
  // handle.
  return IP_ApplyToneAdjustment(source, result, params, progress, showClipping) ? result : CDIBHandle();
}

CDIBHandle ApplyLevelsRGBDIB(const CDIBHandle& source, const LevelsParams& red, const LevelsParams& green,
                             const LevelsParams& blue, const Progress& progress, bool showClipping) {
  if (!source) return {};
  CDIBHandle result = NewDIB(source->GetShape());
  bool done = IP_ApplyLevelsRGB(source, result, red, green, blue, progress, showClipping);
  return done ? result : CDIBHandle();
}
