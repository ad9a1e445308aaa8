// All passes run over a tile at once, each some rows behind the one before it, so that what they exchange
// stays near the processor. Cells of even and of odd columns lie apart: then all cells of a half row have one
// colour, and eight of them are worked on together.
#include "develop/detail/BayerTiles.h"

#include "develop/detail/BayerTileRows.h"
#include "develop/detail/CFAPattern.h"
#include "develop/detail/PixelTiles.h"
#include "imaging/core/ParallelRows.h"
#include "imaging/core/PixelMemory.h"

namespace {

constexpr int kTileWidth = 512, kTileHeight = 256;
constexpr int kMargin = 9;                                  // what a tile reads around itself
// A ring: Row() keeps row y at y & 15, so this must stay a power of two. At most 12 rows are in
// use at once: from the newest, step, back to step - 11, which the larger median reads while row
// step - 9 is stored.
constexpr int kRows = 16;                                   // that the passes of a tile look at together
constexpr int kHalf = (kTileWidth + 2 * kMargin) / 2 + 24;  // the larger median reads on
constexpr int kBorder = 3;

enum Plane { kRed, kGreen, kBlue, kRedDifference, kBlueDifference, kPlanes };
constexpr Plane DifferenceOf(int color) { return color == kCFARed ? kRedDifference : kBlueDifference; }

// A pass of the tile: it is `lag` rows behind the loading of samples, and goes `reach` cells beyond the tile.
struct Range {
  int first, end;
};

class Mosaic {
 public:
  Mosaic(const CDIB& image, const CDemosaikParams& params, const BayerPlan& plan)
      : m_image(image),
        m_plan(plan),
        m_code(params.m_nCFAPattern),
        m_isBalanced(params.m_nParam8 != 0),
        m_balance(m_isBalanced ? ComputeBalanceFactors(params) : ColorBalance()),
        m_width(image.GetWidth()),
        m_height(image.GetHeight()),
        m_half((m_width + 1) / 2),
        m_samples(AllocatePixels(sizeof(uint16_t) * 2 * m_half * m_height)),
        m_fourthColumn(m_height) {
    if (!m_samples) throw std::bad_alloc();
  }

  bool Run(const Progress& progress);

 private:
  friend class Tile;

  // Each row holds two half rows of m_half cells, the even columns before the odd ones: column x
  // lies at place x / 2 of half x & 1.
  uint16_t* Samples(int y, int parity) const {
    return reinterpret_cast<uint16_t*>(m_samples.get()) + (size_t{2} * y + parity) * m_half;
  }
  int ColorAt(int y, int x) const { return GetSpelledColor(m_code, y, x); }
  uint16_t* WordsAt(int y, int x) const {
    return reinterpret_cast<uint16_t*>(m_image.GetRow(y)) + size_t{4} * x;
  }
  int SampleAt(int y, int x) const { return x == kBorder ? m_fourthColumn[y] : Samples(y, x & 1)[x / 2]; }
  void CopySamples(int y);
  void FillBorder(int y, int x);

  const CDIB& m_image;
  const BayerPlan m_plan;
  const uint32_t m_code;
  const bool m_isBalanced;
  const ColorBalance m_balance;
  const int m_width, m_height, m_half;
  const PixelBlock m_samples;  // as they were before any tile wrote, in the light's white
  // The border is filled last, from samples that the larger median may have changed in this one column.
  std::vector<uint16_t> m_fourthColumn;
};

class Tile {
 public:
  Tile(Mosaic& mosaic, int32_t* memory, const PixelRange& range)
      : m(mosaic),
        m_memory(memory),
        m_left(range.left),
        m_right(range.right),
        m_top(range.top),
        m_bottom(range.bottom),
        m_offset((range.left - kMargin - 1) / 2 - 4) {}

  void Run();

 private:
  // Places count from the image's left edge, and m_offset shifts them into the tile's memory. For
  // m_left = 512 it is 502 / 2 - 4 = 247, so column 503, the first that is loaded, has place 251
  // and lies in cell 4. The cells before it leave room for reads to the left.
  int32_t* Row(int plane, int y, int parity) const {
    return m_memory + ((plane * kRows + (y & (kRows - 1))) * 2 + parity) * kHalf - m_offset;
  }
  // The places in a half row whose columns lie in the range.
  static Range Half(Range columns, int parity) {
    // Place k stands for column 2k + parity, and both ends round up. Columns {3, 10} become {2, 5}
    // in the even half, which is 4, 6 and 8, and {1, 5} in the odd half, which is 3, 5, 7 and 9.
    return {(columns.first - parity + 1) >> 1, (columns.end - parity + 1) >> 1};
  }
  // The cells beside those of a half row.
  const int32_t* Left(int plane, int y, int parity) const { return Row(plane, y, 1 - parity) + parity - 1; }
  const int32_t* Right(int plane, int y, int parity) const { return Left(plane, y, parity) + 1; }
  CrossRows Around(int plane, int y, int parity) const {
    return {Row(plane, y - 1, parity), Row(plane, y + 1, parity), Left(plane, y, parity),
            Right(plane, y, parity)};
  }
  CrossRows FarAround(int plane, int y, int parity) const {
    const int32_t* own = Row(plane, y, parity);
    return {Row(plane, y - 2, parity), Row(plane, y + 2, parity), own - 1, own + 1};
  }

  void Load(int y);
  void LoadWords(int y, int x);
  void EstimateGreen(int y, Range columns, bool again);
  void EstimateOther(int y, Range columns);
  void EstimateAtGreen(int y, Range columns);
  void Store(int y);

  Mosaic& m;
  int32_t* const m_memory;
  const int m_left, m_right, m_top, m_bottom, m_offset;
};

// Walks down the tile, one new row per step. The passes of a step must keep this order, as each
// reads rows that the ones before it have just finished: EstimateOther at step - 3 needs the
// differences that EstimateGreen made at step - 2. What lies around the tile is computed here too,
// so no tile waits for another.
void Tile::Run() {
  const bool quick = m.m_plan.quick;
  // Without a median, a row is stored as soon as EstimateAtGreen has done it. The medians also
  // read finished differences one or two rows further down, and the last pass is at step - 7,
  // hence 8 and 9.
  const int storeLag = quick ? 4 : m.m_plan.medianSize == 3 ? 8 : 9;
  // Each pass needs the one before it a cell further out.
  auto pass = [&](int step, int lag, int reach, auto work) {
    int y = step - lag;
    if (y < std::max(2, m_top - reach) || y >= std::min(m.m_height - 2, m_bottom + reach)) return;
    work(y, Range{std::max(2, m_left - reach), std::min(m.m_width - 2, m_right + reach)});
  };
  // For rows 256 to 511 and a lag of 9, step goes from 247 to 520, and the first green is
  // estimated in step 251, for row 249.
  for (int step = std::max(0, m_top - kMargin); step - storeLag < m_bottom; ++step) {
    if (step < std::min(m.m_height, m_bottom + kMargin)) Load(step);
    pass(step, 2, 7, [&](int y, Range columns) { EstimateGreen(y, columns, false); });
    pass(step, 3, 6, [&](int y, Range columns) { EstimateOther(y, columns); });
    pass(step, 4, 5, [&](int y, Range columns) { EstimateAtGreen(y, columns); });
    if (!quick) {
      pass(step, 5, 4, [&](int y, Range columns) { EstimateGreen(y, columns, true); });
      pass(step, 6, 3, [&](int y, Range columns) { EstimateOther(y, columns); });
      pass(step, 7, 2, [&](int y, Range columns) { EstimateAtGreen(y, columns); });
    }
    int y = step - storeLag;
    if (y >= std::max(kBorder, m_top) && y < std::min(m.m_height - kBorder, m_bottom)) Store(y);
  }
}

// Puts the samples into the plane of their own colour. They come from the mosaic's copy, because
// another tile may have stored its pixels in the image already. The other planes hold remains of
// an older row until a pass fills them.
void Tile::Load(int y) {
  Range columns = {std::max(0, m_left - kMargin), std::min(m.m_width, m_right + kMargin)};
  // No pass reaches the two outermost pixels: there the others see what the mosaic's pixels hold.
  if (y < 2 || y >= m.m_height - 2) {
    for (int x = columns.first; x < columns.end; ++x) LoadWords(y, x);
    return;
  }
  for (int parity : {0, 1}) {
    Range half = Half(columns, parity);
    WidenRow(m.Samples(y, parity) + half.first, Row(m.ColorAt(y, parity), y, parity) + half.first,
             half.end - half.first);
  }
  for (int x : {0, 1, m.m_width - 2, m.m_width - 1})
    if (x >= columns.first && x < columns.end) LoadWords(y, x);
}

// May read the image itself: tiles store from row and column 3 on, and the border is filled after
// all of them.
void Tile::LoadWords(int y, int x) {
  const uint16_t* words = m.WordsAt(y, x);
  for (int i = 0; i < 3; ++i) Row(i, y, x & 1)[x / 2] = Balance(words[i], m.m_balance.factors[i]);
  Row(kRedDifference, y, x & 1)[x / 2] = Row(kBlueDifference, y, x & 1)[x / 2] = 0;
}

// Works on the red or blue cells of a row, which are the odd columns if column 0 is green. The
// values of this colour at the green neighbours come from EstimateAtGreen, so .colors is up to
// date only when again is set.
void Tile::EstimateGreen(int y, Range columns, bool again) {
  int parity = m.ColorAt(y, 0) == kCFAGreen, color = m.ColorAt(y, parity);
  Range half = Half(columns, parity);
  GreenRows rows = {.own = Row(color, y, parity),
                    .samples = Around(kGreen, y, parity),
                    .colors = Around(color, y, parity),
                    .same = FarAround(color, y, parity),
                    .green = Row(kGreen, y, parity),
                    .difference = Row(DifferenceOf(color), y, parity)};
  again ? RefineGreenRow(rows, half.first, half.end) : EstimateGreenRow(rows, half.first, half.end);
}

void Tile::EstimateOther(int y, Range columns) {
  // Red is 0 and blue is 2, so 2 minus one gives the other. Its samples lie diagonally around the
  // cell and are passed as two pairs of opposite cells, just as Around() pairs up with down and
  // left with right.
  int parity = m.ColorAt(y, 0) == kCFAGreen, color = 2 - m.ColorAt(y, parity);
  int plane = DifferenceOf(color);
  Range half = Half(columns, parity);
  BlendRow({Left(plane, y - 1, parity), Right(plane, y + 1, parity), Right(plane, y - 1, parity),
            Left(plane, y + 1, parity)},
           {Row(kGreen, y, parity), Row(plane, y, parity), Row(color, y, parity)}, half.first, half.end);
}

// Of the four differences around a green cell, one opposite pair was made by EstimateGreen and the
// other by EstimateOther, so both must have run for this row and its neighbours.
void Tile::EstimateAtGreen(int y, Range columns) {
  int parity = m.ColorAt(y, 0) != kCFAGreen;
  Range half = Half(columns, parity);
  for (int color : {kCFABlue, kCFARed}) {
    int plane = DifferenceOf(color);
    BlendRow(Around(plane, y, parity), {Row(kGreen, y, parity), Row(plane, y, parity), Row(color, y, parity)},
             half.first, half.end);
  }
}

void Tile::Store(int y) {
  Range columns = {std::max(kBorder, m_left), std::min(m.m_width - kBorder, m_right)};
  if (columns.first >= columns.end) return;
  int size = m.m_plan.medianSize, inset = size == 3 ? 5 : 7;
  // Pixels closer to the edge are stored without the median. In a row of 6000, the smaller median
  // covers columns 5 to 5994, while 3 to 5996 are stored.
  Range filtered = {std::max(size == 3 ? 5 : 3, m_left), std::min(m.m_width - inset, m_right)};
  bool isFiltered = !m.m_plan.quick && y >= inset && y < m.m_height - inset;

  // The median writes here and not into the planes, so rows.green stays as it was. The copy made
  // first gives the cells outside part their unfiltered values.
  alignas(64) int32_t colors[2][3][kHalf];
  FinalRow final[2];
  for (int parity : {0, 1}) {
    for (int i = 0; i < 3; ++i) final[parity].words[i] = Row(i, y, parity);
    if (!isFiltered) continue;
    Range all = Half(columns, parity), part = Half(filtered, parity);
    for (int i = 0; i < 3; ++i) {
      int32_t* target = colors[parity][i] - m_offset;
      std::copy(final[parity].words[i] + all.first, final[parity].words[i] + all.end, target + all.first);
    }
    RebuildRows rows;
    rows.green = Row(kGreen, y, parity);
    for (int i : {0, 1}) {
      int plane = i == 0 ? kRedDifference : kBlueDifference;
      for (int dy = -2; dy <= 2; ++dy) {
        rows.differences[i].own[dy + 2] = Row(plane, y + dy, parity);
        rows.differences[i].left[dy + 2] = Left(plane, y + dy, parity);
      }
    }
    for (int i = 0; i < 3; ++i) rows.colors[i] = colors[parity][i] - m_offset;
    (size == 3 ? RebuildRow3x3 : RebuildRow5x5)(rows, part.first, part.end);
    for (int i = 0; i < 3; ++i) final[parity].words[i] = rows.colors[i];
  }
  // Taken before StorePixels undoes the balance, since FillBorder averages balanced samples. Only
  // the tile that holds column 3 comes here.
  if (m_left <= kBorder && m_right > kBorder)
    m.m_fourthColumn[y] = final[1].words[m.ColorAt(y, kBorder)][kBorder / 2];
  StorePixels(final, columns.first, columns.end, m.m_balance.inverse.data(), !m.m_isBalanced,
              m.WordsAt(y, 0));
}

void Mosaic::CopySamples(int y) {
  for (int parity : {0, 1}) {
    int color = ColorAt(y, parity);
    CopySampleRow(WordsAt(y, 0), parity, color, m_balance.factors[color], Samples(y, parity),
                  (m_width + 1 - parity) / 2);
  }
  if (m_width > kBorder) m_fourthColumn[y] = Samples(y, 1)[kBorder / 2];
}

// Colours that the sensor didn't see here are the averages of the neighbours' samples.
void Mosaic::FillBorder(int y, int x) {
  int sums[3] = {}, counts[3] = {}, colors[3];
  // The window shrinks at the edge: in a corner it has 2 x 2 cells, which still show all three
  // colours. A count stays 0 only in an image one pixel wide or high, and then the pixel's own
  // word is used.
  for (int row = std::max(y - 1, 0); row <= std::min(y + 1, m_height - 1); ++row) {
    for (int column = std::max(x - 1, 0); column <= std::min(x + 1, m_width - 1); ++column) {
      int color = ColorAt(row, column);
      sums[color] += SampleAt(row, column), ++counts[color];
    }
  }
  uint16_t* words = WordsAt(y, x);
  for (int i = 0; i < 3; ++i) {
    colors[i] = i == ColorAt(y, x) ? SampleAt(y, x)
                : counts[i] > 0    ? sums[i] / counts[i]
                                   : Balance(words[i], m_balance.factors[i]);
  }
  for (int i = 0; i < 3; ++i) words[i] = Balance(colors[i], m_balance.inverse[i]);
  if (m_isBalanced) words[3] = colors[1];
}

// The order is fixed: the samples are copied before any tile overwrites the image, and the border
// comes last because it needs the fourth column that the tiles leave behind. When either of the
// first two is stopped, the border isn't filled.
bool Mosaic::Run(const Progress& progress) {
  if (!ParallelRows(LoopOver(m_image), [&](int y, int) { CopySamples(y); })) return false;

  const TileLoop tiles = {.range = {0, m_height, 0, m_width},
                          .width = kTileWidth,
                          .height = kTileHeight,
                          .memory = sizeof(int32_t) * kPlanes * kRows * 2 * kHalf,
                          .noMemory = "",
                          .progress = progress};
  bool finished = ForTiles(tiles, [&](const PixelRange& tile, void* memory) {
    Tile(*this, static_cast<int32_t*>(memory), tile).Run();
  });
  if (!finished) return false;

  for (int y = 0; y < m_height; ++y) {
    bool isWhole = y < kBorder || y >= m_height - kBorder;
    for (int x = 0; x < m_width; ++x) {
      // Jumps over what the tiles stored: from 3 to 97 at a width of 100. At a width of 4 or 5 x
      // stays 3, and the whole row is filled.
      if (!isWhole && x == kBorder) x = std::max(x, m_width - kBorder);
      if (x < m_width) FillBorder(y, x);
    }
  }
  return true;
}

}  // namespace

bool DemosaicInTiles(const CDIB& image, const CDemosaikParams& params, const BayerPlan& plan) {
  return Mosaic(image, params, plan).Run(params);
}
