/*
 * Rebuilds the results of CPixelate and CDauber in the plainest way and expects the filters to
 * match them pixel for pixel. Both models colour their areas through GetAverage. The daubing model
 * also has to draw its random numbers in the same order as the filter, since one draw more or less
 * changes all that follow. CDauberStroke is tested by itself, on points that repeat and turn.
 */
#include <cmath>

#include "filters/artistic/Dauber.h"
#include "filters/artistic/DauberStroke.h"
#include "filters/artistic/Pixelate.h"
#include "imaging/core/Pixels.h"
#include "imaging/processing/RandomSequence.h"
#include "tests/filters/FilterTest.h"

namespace {

class DaubsTest : public ImagingTest {};

// For pictures of three bytes a pixel. The points must not be empty, as their count is the
// divisor, and the averages are cut down, not rounded.
Bgr24 GetAverage(const CDIB& source, const std::vector<POINT>& points) {
  int sums[3] = {}, count = static_cast<int>(points.size());
  for (POINT p : points)
    for (int i = 0; i < 3; ++i) sums[i] += source.GetRow(p.y)[3 * p.x + i];
  return {static_cast<BYTE>(sums[0] / count), static_cast<BYTE>(sums[1] / count),
          static_cast<BYTE>(sums[2] / count)};
}

TEST_F(DaubsTest, CellsGetTheirAverage) {
  // The cells fit a thousandth of the diagonal for each unit, cut down, with settings above 100
  // counting as 100. 33 x 44 has a diagonal of 55, so 45 gives 2.475 and a height of 2, while 1000
  // gives 5.5 and a width of 5. Nothing goes below one pixel.
  struct {
    SIZE size;
    PixelateFields fields;
    SIZE cell;
  } rows[] = {{{100, 100}, {.m_nCellWidth = 10}, {1, 1}},
              {{30, 40}, {.m_nCellWidth = 100}, {5, 5}},
              {{33, 44}, {.m_nCellWidth = 1000, .m_nCellHeight = 45, .m_bSquareCells = false}, {5, 2}},
              {{33, 44}, {.m_nCellWidth = -5, .m_nCellHeight = 100, .m_bSquareCells = false}, {1, 5}}};
  for (auto& [size, fields, cell] : rows) {
    CDIBHandle source = MakePattern({.width = size.cx, .height = size.cy});
    CDIBHandle result = Make<CPixelate>(source, fields);
    for (int y = 0; y < size.cy; ++y) {
      for (int x = 0; x < size.cx; ++x) {
        std::vector<POINT> points;
        // Dividing and multiplying again finds where the cell starts. Cells at the far edges are
        // cut short: at a width of 33 and cells of 5, the last starts at 30 and averages three
        // columns.
        for (int j = y / cell.cy * cell.cy; j < std::min(size.cy, y / cell.cy * cell.cy + cell.cy); ++j)
          for (int i = x / cell.cx * cell.cx; i < std::min(size.cx, x / cell.cx * cell.cx + cell.cx); ++i)
            points.push_back({i, j});
        ASSERT_EQ(PixelRow<Bgr24>(*result, y)[x], GetAverage(*source, points))
            << size.cx << ": " << x << ", " << y;
      }
    }
  }
}

// Daub after daub, each onto those before it.
CDIBHandle DaubStepByStep(const CDIBHandle& source, const DauberFields& fields, int length,
                          const CDIBHandle& canvas) {
  RandomSequence random(static_cast<uint32_t>(fields.m_nSeed));
  // Twice the length, because a stroke may start at step number length and then takes length steps
  // from there.
  std::vector<int> steps(2 * length), chances(3000);
  for (int& step : steps) step = random.Next() < 16383 ? 1 : -1;
  // Decided beforehand for 3000 pixels, after which the pattern repeats. A density of 20 lets
  // draws up to 160 through.
  for (int& chance : chances) chance = fields.m_nDensity * 8 >= random.Next();
  std::vector<std::vector<POINT>> strokes(30);
  for (auto& stroke : strokes) {
    // The division can go past the length, so it is limited: for 500, 32767 / 65 is 504. The row
    // offsets and the column offsets take their steps from the same list, at starts of their own,
    // with i drawn first.
    int i = std::min(random.Next() / (32767 / length), length),
        j = std::min(random.Next() / (32767 / length), length);
    POINT at = {};
    for (int t = 0; t < length; ++t) {
      at = {at.x + steps[i + t], at.y + steps[j + t]};
      // A place that the walk comes back to is kept once, so it counts once in the average.
      if (std::find(stroke.begin(), stroke.end(), at) == stroke.end()) stroke.push_back(at);
    }
  }
  CDIBHandle result = CDIBFactory::GetInstance()->CopyDIB(canvas);
  int counter = 0;
  for (int y = 0; y < source->GetHeight(); ++y) {
    // The choice of strokes starts afresh in each row, while the counter for the chances runs on
    // from row to row.
    RandomSequence choice(static_cast<uint32_t>(fields.m_nSeed), y + 1);
    for (int x = 0; x < source->GetWidth(); ++x, counter = (counter + 1) % 3000) {
      if (!chances[counter]) continue;
      std::vector<POINT> points;
      // One draw for each daub, and none for pixels that were passed over. The stroke ends at its
      // first point outside the picture, even if later ones would lie inside again.
      for (POINT p : strokes[std::min(choice.Next() / 1092, 29)]) {
        if (!source->IsInside(x + p.x, y + p.y)) break;
        points.push_back({x + p.x, y + p.y});
      }
      if (points.size() < 2) continue;
      // The colour comes from the source, not from the canvas, so earlier daubs don't tint later
      // ones.
      Bgr24 color = GetAverage(*source, points);
      for (POINT p : points) PixelRow<Bgr24>(*result, p.y)[p.x] = color;
    }
  }
  return result;
}

TEST_F(DaubsTest, StrokesLieAsIfTheyWerePaintedOneByOne) {
  CDIBHandle source = MakePattern({.width = 120, .height = 160});  // half the diagonal is 100
  CDIBHandle red = NewDIB(source->GetShape());
  for (int y = 0; y < 160; ++y) std::fill_n(PixelRow<Bgr24>(*red, y), 120, Bgr24{0, 0, 255});
  // The length is what the brush size must come to in this picture. Brush sizes of 5000 and -3 try
  // the limits, where strokes of 500 and 2 steps are expected.
  struct {
    DauberFields fields;
    int length;
  } rows[] = {{{}, 50},
              {{.m_nDensity = 5, .m_bUseSourceColors = false, .m_clrColor = 0xFF, .m_nSeed = 7}, 50},
              {{.m_nBrushSize = 5000, .m_nDensity = 20}, 500},
              {{.m_nBrushSize = -3, .m_nDensity = 5000, .m_nSeed = -3}, 2}};
  for (auto& [fields, length] : rows) {
    const CDIBHandle& canvas = fields.m_bUseSourceColors ? source : red;
    EXPECT_TRUE(SamePixels(Make<CDauber>(source, fields), DaubStepByStep(source, fields, length, canvas)))
        << length;
  }
  EXPECT_FALSE(SamePixels(Make<CDauber>(source, {}), Make<CDauber>(source, {.m_nSeed = 2})));
  EXPECT_TRUE(Make<CDauber>(source, {.m_nBrushSize = INT_MAX, .m_nDensity = INT_MAX}))
      << "strokes beyond all bounds";
}

TEST_F(DaubsTest, StrokesTurn) {
  struct {
    double degrees;
    std::vector<POINT> turned;
  } rows[] = {
      {0, {{1, 1}, {0, 2}, {-3, 1}}}, {90, {{-1, 1}, {-2, 0}, {-1, -3}}}, {-45, {{1, 0}, {1, 1}, {-1, 3}}}};
  for (auto& row : rows) {
    CDauberStroke stroke;
    // {1, 1} is added twice and must be kept once. At -45 degrees {-3, 1} becomes {-1.41, 2.83},
    // which gives {-1, 3}, so places are rounded to the nearest pixel.
    for (POINT point : {POINT{1, 1}, POINT{0, 2}, POINT{1, 1}, POINT{-3, 1}}) stroke.Add(point);
    stroke.Rotate(row.degrees);
    EXPECT_EQ(stroke.GetPoints(), row.turned) << row.degrees;
  }
}

}  // namespace
