#include "filters/artistic/Dauber.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "filters/artistic/DauberStroke.h"
#include "filters/framework/ForRows.h"
#include "imaging/core/Pixels.h"
#include "imaging/core/SaturateToInt.h"
#include "imaging/processing/RandomSequence.h"

namespace {

constexpr int kStrokes = 30, kChances = 3000;
constexpr int kBlock = 64;  // rows that are painted at once

// What a stroke covers, seen from the pixel where it begins.
class Brush {
 public:
  explicit Brush(const CDauberStroke& stroke) : m_points(stroke.GetPoints()) {
    for (POINT point : m_points) m_reach = std::max({m_reach, std::abs(point.x), std::abs(point.y)});
    for (int i = 0; i < static_cast<int>(m_points.size()); ++i) m_marks.push_back({m_points[i], i});
    std::stable_sort(m_marks.begin(), m_marks.end(),
                     [](const Mark& a, const Mark& b) { return a.at.y < b.at.y; });
    size_t next = 0;
    for (int y = -m_reach; y <= m_reach + 1; ++y) {
      while (next < m_marks.size() && m_marks[next].at.y < y) ++next;
      m_rows.push_back(next);
    }
  }

  struct Mark {
    POINT at;
    int order;
  };
  const std::vector<POINT>& GetPoints() const { return m_points; }
  int GetReach() const { return m_reach; }  // in all directions
  // The same points sorted by rows: those of some rows.
  std::span<const Mark> GetMarks(int first, int end) const {
    auto startOf = [&](int y) {
      return m_marks.data() + m_rows[std::clamp(y, -m_reach, m_reach + 1) + m_reach];
    };
    return {startOf(first), startOf(end)};
  }

 private:
  std::vector<POINT> m_points;
  int m_reach = 0;
  std::vector<Mark> m_marks;
  std::vector<size_t> m_rows;  // where each starts
};

// All strokes are walks through one table of steps, from different starts.
std::vector<Brush> MakeBrushes(int length, RandomSequence& random, const std::vector<char>& isForward) {
  const int perStart = RandomSequence::kMax / length;
  auto drawStart = [&] { return std::min(random.Next() / perStart, length); };
  std::vector<Brush> brushes;
  for (int i = 0; i < kStrokes; ++i) {
    int stepX = drawStart(), stepY = drawStart();
    CDauberStroke stroke;
    POINT at = {};
    for (int step = 0; step < length; ++step) {
      at.x += isForward[stepX++] ? 1 : -1;
      at.y += isForward[stepY++] ? 1 : -1;
      stroke.Add(at);
    }
    brushes.emplace_back(stroke);
  }
  return brushes;
}

Bgr24* Move(Bgr24* pixel, POINT way, ptrdiff_t stride) {
  return reinterpret_cast<Bgr24*>(reinterpret_cast<uint8_t*>(pixel) + way.y * stride) + way.x;
}

struct Daub {
  int x;
  int pointCount;  // before the stroke leaves the picture
  uint8_t brush;
  Bgr24 color;
};

Daub MakeDaub(const CDIB& source, const std::vector<Brush>& brushes, int brush, POINT at) {
  const std::vector<POINT>& points = brushes[brush].GetPoints();
  const int reach = brushes[brush].GetReach();
  auto end = points.end();
  if (!source.IsInside(at.x - reach, at.y - reach) || !source.IsInside(at.x + reach, at.y + reach))
    end = std::find_if(points.begin(), end,
                       [&](POINT point) { return !source.IsInside(at.x + point.x, at.y + point.y); });
  const auto count = static_cast<uint32_t>(end - points.begin());
  if (count < 2) return {};  // a single point is left as it is

  uint32_t blue = 0, green = 0, red = 0;
  Bgr24* middle = PixelRow<Bgr24>(source, at.y) + at.x;
  for (auto point = points.begin(); point != end; ++point) {
    const Bgr24& pixel = *Move(middle, *point, source.GetStride());
    blue += pixel.blue, green += pixel.green, red += pixel.red;
  }
  return {at.x,
          static_cast<int>(count),
          static_cast<uint8_t>(brush),
          {static_cast<uint8_t>(blue / count), static_cast<uint8_t>(green / count),
           static_cast<uint8_t>(red / count)}};
}

// All daubs over some rows of the output: the last one that covers a pixel stays.
void PaintRows(const CDIB& output, int first, int end, const std::vector<std::vector<Daub>>& daubs,
               const std::vector<Brush>& brushes) {
  int reach = 0;
  for (const Brush& brush : brushes) reach = std::max(reach, brush.GetReach());
  for (int y = std::max(first - reach, 0); y < std::min(end + reach, output.GetHeight()); ++y) {
    for (const Daub& daub : daubs[y]) {
      Bgr24* middle = PixelRow<Bgr24>(output, y) + daub.x;
      for (auto [at, order] : brushes[daub.brush].GetMarks(first - y, end - y))
        if (order < daub.pointCount) *Move(middle, at, output.GetStride()) = daub.color;
    }
  }
}

}  // namespace

bool CDauber::Render(const CDIB& source, const CDIB& output, const CDauberParams& params) {
  if (source.GetBitCount() != 24) return false;
  const int width = source.GetWidth(), height = source.GetHeight();
  const auto seed = static_cast<uint32_t>(params.m_nSeed);
  const double wanted = params.m_nBrushSize * 0.001 * (source.GetDiagonal() * 0.5) + 0.5;
  const int length = std::clamp(SaturateToInt(wanted), 2, RandomSequence::kMax);
  RandomSequence random(seed);
  std::vector<char> isForward(2 * length), isDaubed(kChances);
  for (char& step : isForward) step = random.Next() < 16383;
  for (char& chance : isDaubed) chance = int64_t{params.m_nDensity} * 8 >= random.Next();
  const std::vector<Brush> brushes = MakeBrushes(length, random, isForward);

  // First the canvas and the colours of all daubs, then the daubs.
  const COLORREF color = params.m_clrColor;
  const Bgr24 canvas = {GetBValue(color), GetGValue(color), GetRValue(color)};
  std::vector<std::vector<Daub>> daubs(height);
  auto prepare = [&](int y) {
    Bgr24* to = PixelRow<Bgr24>(output, y);
    if (params.m_bUseSourceColors)
      std::copy_n(PixelRow<Bgr24>(source, y), width, to);
    else
      std::fill_n(to, width, canvas);
    RandomSequence choice(seed, y + 1);
    int64_t chance = int64_t{width} * y;
    for (int x = 0; x < width; ++x, ++chance) {
      if (!isDaubed[chance % kChances]) continue;
      int brush = std::min(choice.Next() / 1092, kStrokes - 1);
      if (Daub daub = MakeDaub(source, brushes, brush, {x, y}); daub.pointCount > 0) daubs[y].push_back(daub);
    }
  };
  Progress progress = params;
  if (!ForRows(params, output, prepare, [&](int y, int) { return progress.Report(y / 2, height); }))
    return false;

  RowLoop blocks = LoopOver(output);
  blocks.count = (height + kBlock - 1) / kBlock;
  if (progress.callback)
    blocks.report = [&](int block, int) { return progress.Report((height + block * kBlock) / 2, height); };
  return ParallelRows(blocks, [&](int block, int) {
    PaintRows(output, block * kBlock, std::min((block + 1) * kBlock, height), daubs, brushes);
  });
}
