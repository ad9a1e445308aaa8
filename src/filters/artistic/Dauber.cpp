#include "filters/artistic/Dauber.h"

#include <algorithm>
#include <span>

#include "filters/artistic/DauberStroke.h"
#include "imaging/core/Pixels.h"
#include "imaging/core/SaturateToInt.h"
#include "imaging/processing/RandomSequence.h"

namespace {

constexpr int kStrokes = 30, kChances = 3000;

// All strokes are walks through one table of steps, from different starts.
std::vector<CDauberStroke> MakeStrokes(int length, const std::vector<char>& isForward,
                                       RandomSequence& random) {
  const int perStart = RandomSequence::kMax / length;
  auto drawStart = [&] { return std::min(random.Next() / perStart, length); };
  std::vector<CDauberStroke> strokes(kStrokes);
  for (CDauberStroke& stroke : strokes) {
    int stepX = drawStart(), stepY = drawStart();
    POINT at = {};
    for (int i = 0; i < length; ++i) {
      at.x += isForward[stepX++] ? 1 : -1;
      at.y += isForward[stepY++] ? 1 : -1;
      stroke.Add(at);
    }
  }
  return strokes;
}

// The part of the stroke before it leaves the picture.
std::span<const POINT> CutStroke(const CDIB& picture, const CDauberStroke& stroke, int x, int y) {
  const std::vector<POINT>& points = stroke.GetPoints();
  auto end = std::find_if(points.begin(), points.end(),
                          [&](POINT point) { return !picture.IsInside(x + point.x, y + point.y); });
  return {points.begin(), end};
}

void Daub(const CDIB& source, const CDIB& output, std::span<const POINT> points, int x, int y) {
  if (points.size() < 2) return;
  uint32_t blue = 0, green = 0, red = 0;
  for (POINT point : points) {
    const Bgr24& pixel = PixelRow<Bgr24>(source, y + point.y)[x + point.x];
    blue += pixel.blue, green += pixel.green, red += pixel.red;
  }
  const auto count = static_cast<uint32_t>(points.size());
  const Bgr24 average = {static_cast<BYTE>(blue / count), static_cast<BYTE>(green / count),
                         static_cast<BYTE>(red / count)};
  for (POINT point : points) PixelRow<Bgr24>(output, y + point.y)[x + point.x] = average;
}

}  // namespace

bool CDauber::Render(const CDIB& source, const CDIB& output, const CDauberParams& params) {
  if (source.GetBitCount() != 24) return false;
  const int width = source.GetWidth(), height = source.GetHeight();
  const COLORREF color = params.m_clrColor;
  const Bgr24 fill = {GetBValue(color), GetGValue(color), GetRValue(color)};
  for (int y = 0; y < height; ++y) {
    if (params.m_bUseSourceColors)
      std::copy_n(PixelRow<Bgr24>(source, y), width, PixelRow<Bgr24>(output, y));
    else
      std::fill_n(PixelRow<Bgr24>(output, y), width, fill);
  }

  RandomSequence random(static_cast<uint32_t>(params.m_nSeed));
  const double wanted = params.m_nBrushSize * 0.001 * (source.GetDiagonal() * 0.5) + 0.5;
  const int length = std::clamp(SaturateToInt(wanted), 2, RandomSequence::kMax);
  std::vector<char> isForward(2 * length), isDaubed(kChances);
  for (char& step : isForward) step = random.Next() < 16383;
  for (char& chance : isDaubed) chance = int64_t{params.m_nDensity} * 8 >= random.Next();
  const std::vector<CDauberStroke> strokes = MakeStrokes(length, isForward, random);

  Progress progress = params;
  int chance = 0;
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      if (isDaubed[chance]) {
        const CDauberStroke& stroke = strokes[std::min(random.Next() / 1092, kStrokes - 1)];
        Daub(source, output, CutStroke(source, stroke, x, y), x, y);
      }
      chance = chance + 1 < kChances ? chance + 1 : 0;
    }
    if (!progress.Report(y, height)) return false;
  }
  return true;
}
