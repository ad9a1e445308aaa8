/*
 * Turns a band of mosaic rows into full colour in place, pass after pass. Samples are balanced,
 * green is estimated everywhere, and from then on red and blue are carried as differences from
 * green in m_differences, which are blended, refined and filtered before the words are rebuilt
 * from them. A pass relies on what earlier ones left in the words and differences, so
 * RunBayerPasses fixes the order. Every pass reports its rows and can be stopped by that, which
 * leaves the band half done.
 */
#include "develop/detail/BayerPasses.h"

#include "develop/detail/BayerRules.h"
#include "develop/detail/CFAPattern.h"

namespace {

constexpr BayerPasses::Margins kWhole = {0, 0, 0, 0}, kInside = {2, 2, 2, 2};
// Places 0 and 1 face each other, as do 2 and 3: BlendDifferences compares opposite pairs.
constexpr int kDiagonals[4][2] = {{-1, -1}, {1, 1}, {-1, 1}, {1, -1}};
constexpr int kDirect[4][2] = {{-1, 0}, {1, 0}, {0, -1}, {0, 1}};

int32_t ColorDifferences::*MemberOf(int color) {
  return color == kCFARed ? &ColorDifferences::red : &ColorDifferences::blue;
}

}  // namespace

ColorBalance ComputeBalanceFactors(const CDemosaikParams& params) {
  // They come from files.
  std::array<float, 4> light;
  for (int i = 0; i < 4; ++i) {
    light[i] = static_cast<float>(params.m_dFactors[i]);
    // Zero, negative, infinite and undefined factors become 1, the fourth one that of green, which
    // has been checked by then.
    if (!std::isnormal(light[i]) || light[i] < 0) light[i] = i < 3 ? 1 : light[1];
  }
  ColorBalance balance;
  // The largest of the three becomes 1, so none of them pushes a sample past the range. Factors 2,
  // 1, 1.5 and 0 end as 1, 0.5, 0.75 and 0.5.
  float scale = 1 / std::max({light[0], light[1], light[2]});
  for (int i = 0; i < 4; ++i) {
    balance.factors[i] = scale * light[i];
    // Kept finite, because a black sample times infinity would be no number.
    balance.inverse[i] = std::min(1 / balance.factors[i], std::numeric_limits<float>::max());
  }
  return balance;
}

// Quality 0 is the quick way, 1 filters with 3x3 pixels and 2 with 5x5.
std::optional<BayerPlan> PlanBayerPasses(const CDemosaikParams& params) {
  if (params.m_nCFAPattern == 0 || params.m_nParam2 != 0 || params.m_nColors != 3) return {};
  if (params.m_nQuality < 0 || params.m_nQuality > 2) return {};
  return BayerPlan{.quick = params.m_nQuality == 0, .medianSize = params.m_nQuality == 2 ? 5 : 3};
}

BayerPasses::BayerPasses(const CDIB& image, const CDemosaikParams& params, SecondGreen secondGreen,
                         Report report)
    : m_width(image.GetWidth()),
      m_height(image.GetHeight()),
      m_firstRow(std::clamp(params.m_nFirstRow, 0, m_height)),
      m_endRow(std::clamp(params.m_nEndRow, m_firstRow, m_height)),
      m_secondGreen(secondGreen),
      m_report(std::move(report)),
      m_isBalanced(params.m_nParam8 != 0),
      m_balance(ComputeBalanceFactors(params)),
      m_rows(m_height),
      m_differences(size_t(m_width) * (m_endRow - m_firstRow)) {
  // Pointers cover the whole image, while the differences cover the band alone and start at zero.
  // DifferencesAt may therefore be asked only for rows of the band.
  for (int y = 0; y < m_height; ++y) m_rows[y] = reinterpret_cast<uint16_t*>(image.GetRow(y));
  for (int i = 0; i < 16; ++i) m_colors[i / 2][i % 2] = GetSpelledColor(params.m_nCFAPattern, i / 2, i % 2);
}

// Without balance it succeeds at once and reports no row.
bool BayerPasses::ApplyColorBalance(int base) {
  if (!m_isBalanced) return true;
  return ForPixels(base, kWhole, [&](int y, int x) {
    uint16_t* words = WordsAt(y, x);
    for (int i = 0; i < 3; ++i) words[i] = Balance(words[i], m_balance.factors[i]);
    words[3] = m_secondGreen == SecondGreen::kStays ? 0 : Balance(words[3], m_balance.factors[3]);
  });
}

// Safe to do in place: the rule reads sensed samples only, and the new greens go into words that
// no sensor cell of this pass supplies. The margin of two is how far the rule looks.
bool BayerPasses::InterpolateGreen(int base) {
  return ForPixels(base, kInside, [&](int y, int x) {
    uint16_t* words = WordsAt(y, x);
    int color = ColorAt(y, x), own = words[color];
    if (color == kCFASecondGreen && m_secondGreen == SecondGreen::kIsGreen) words[1] = words[3];
    if (color & 1) return;
    words[1] = bayer::EstimateGreen(
        own, {SampleAt(y - 1, x), SampleAt(y + 1, x), SampleAt(y, x - 1), SampleAt(y, x + 1)},
        {WordsAt(y - 2, x)[color], WordsAt(y + 2, x)[color], WordsAt(y, x - 2)[color],
         WordsAt(y, x + 2)[color]});
    // The first differences, known only at red and blue cells and only for the cell's own colour.
    // The next two passes spread them.
    DifferencesAt(y, x).*MemberOf(color) = words[1] - own;
  });
}

void BayerPasses::EstimateFrom(int y, int x, int color, const int (&places)[4][2]) {
  auto member = MemberOf(color);
  int around[4];
  for (int i = 0; i < 4; ++i) around[i] = DifferencesAt(y + places[i][0], x + places[i][1]).*member;
  // Differences 40, 60, 44 and 52 lose their outermost two and give (44 + 52) >> 1 = 48, so a
  // green of 500 makes the colour 452.
  int difference = bayer::BlendDifferences(around[0], around[1], around[2], around[3]);
  DifferencesAt(y, x).*member = difference;
  WordsAt(y, x)[color] = bayer::ToSample(WordsAt(y, x)[1] - difference);
}

// The diagonal neighbours of a red cell are blue and the other way round, so their own differences
// from InterpolateGreen are enough.
bool BayerPasses::InterpolateRedAtBlueBlueAtRed(int base) {
  return ForPixels(base, kInside, [&](int y, int x) {
    int color = ColorAt(y, x);
    if ((color & 1) == 0) EstimateFrom(y, x, 2 - color, kDiagonals);
  });
}

// A green cell has red on one axis and blue on the other. Both differences exist at all four
// neighbours only after InterpolateRedAtBlueBlueAtRed.
bool BayerPasses::InterpolateRedAndBlueAtGreen(int base) {
  return ForPixels(base, kInside, [&](int y, int x) {
    int color = ColorAt(y, x);
    if (color != kCFAGreen && (color != kCFASecondGreen || m_secondGreen == SecondGreen::kStays)) return;
    EstimateFrom(y, x, kCFABlue, kDirect);
    EstimateFrom(y, x, kCFARed, kDirect);
  });
}

// Needs all colours at the neighbours, so it follows the first round. It changes green and one
// difference at red and blue cells, which makes the other estimates stale: both colour passes have
// to run again.
bool BayerPasses::EnhanceGreen(int base) {
  return ForPixels(base, kInside, [&](int y, int x) {
    int color = ColorAt(y, x), own = WordsAt(y, x)[color];
    if (color & 1) return;
    auto at = [&](int dy, int dx) -> int { return WordsAt(y + dy, x + dx)[color]; };
    int green = bayer::RefineGreen(
        own, {SampleAt(y - 1, x), SampleAt(y + 1, x), SampleAt(y, x - 1), SampleAt(y, x + 1)},
        {at(-1, 0), at(1, 0), at(0, -1), at(0, 1)}, {at(-2, 0), at(2, 0), at(0, -2), at(0, 2)});
    WordsAt(y, x)[1] = green;
    DifferencesAt(y, x).*MemberOf(color) = green - own;
  });
}

template <class Filter>
void BayerPasses::RebuildWith(int y, int x, const Filter& filter) {
  // Filters read the differences, which stay as they are, so a pixel never sees neighbours that
  // were filtered already. Green shifts only where a colour was cut off: green 100 with
  // differences 150 and 0 gives red 0, blue 100 and green 250 >> 1 = 125.
  uint16_t* words = WordsAt(y, x);
  auto [red, green, blue] =
      bayer::Rebuild(words[1], filter(&ColorDifferences::red), filter(&ColorDifferences::blue));
  words[0] = red, words[1] = green, words[2] = blue;
}

bool BayerPasses::MedianFilter3x3(int base) {
  return ForPixels(base, {5, 5, 5, 5}, [&](int y, int x) {
    RebuildWith(y, x, [&](int32_t ColorDifferences::*member) {
      auto at = [&](int dy, int dx) { return DifferencesAt(y + dy, x + dx).*member; };
      // The two lists hold opposite ends in the order of LineEnds: column, row, falling, rising. A
      // centre of 90 whose lines have the medians 40, 50, 45 and 60 becomes 60.
      return bayer::LimitToLines(at(0, 0), {at(-1, 0), at(0, -1), at(-1, -1), at(-1, 1)},
                                 {at(1, 0), at(0, 1), at(1, 1), at(1, -1)});
    });
  });
}

bool BayerPasses::MedianFilter5x5(int base) {
  return ForPixels(base, {7, 7, 3, 7}, [&](int y, int x) {
    RebuildWith(y, x, [&](int32_t ColorDifferences::*member) {
      int window[25];
      // Counts through the window row by row; i = 7 is the place one row up and in the middle
      // column.
      for (int i = 0; i < 25; ++i) window[i] = DifferencesAt(y + i / 5 - 2, x + i % 5 - 2).*member;
      int median;
      bayer::TakeMedian(window, median);
      return median;
    });
  });
}

bool BayerPasses::InterpolateBorder(int base, int borderWidth) {
  return ForPixels(base, kWhole, [&](int y, int x) {
    if (y >= borderWidth && y < m_endRow - borderWidth && x >= borderWidth && x < m_width - borderWidth)
      return;
    // Averages each colour over the cells of the 3x3 pixels that sensed it, clipped at the image's
    // edges. Averages written before are not read, as only a cell's own word counts.
    int sums[4] = {}, counts[4] = {};
    for (int row = std::max(y - 1, 0); row <= std::min(y + 1, m_height - 1); ++row) {
      for (int column = std::max(x - 1, 0); column <= std::min(x + 1, m_width - 1); ++column) {
        int color = ColorAt(row, column), sum = color;
        if (color == kCFASecondGreen && m_secondGreen == SecondGreen::kIsGreen) sum = kCFAGreen;
        sums[sum] += WordsAt(row, column)[color], ++counts[sum];
      }
    }
    // The sensed word is kept, and a colour that no neighbour has leaves its word alone.
    for (int i = 0; i < 3; ++i)
      if (i != ColorAt(y, x) && counts[i] > 0) WordsAt(y, x)[i] = sums[i] / counts[i];
  });
}

bool BayerPasses::UndoColorBalance(int base) {
  if (!m_isBalanced) return true;
  return ForPixels(base, kWhole, [&](int y, int x) {
    uint16_t* words = WordsAt(y, x);
    // Must come before the loop, to keep the green that isn't scaled back yet.
    words[3] = words[1];
    for (int i = 0; i < 3; ++i) words[i] = Balance(words[i], m_balance.inverse[i]);
  });
}

bool RunBayerPasses(const CDIB& image, const CDemosaikParams& params, const BayerPlan& plan) {
  // Each pass owns a stretch of `height` steps, six in the quick way and ten in the full one; the
  // bases below follow from that.
  const int height = image.GetHeight(), total = (plan.quick ? 6 : 10) * height;
  const Progress progress = params;
  BayerPasses passes(image, params, BayerPasses::SecondGreen::kStays, [&](int base, int, int count) {
    return progress.ReportShare(base + count, total, PerCents::kNearest);
  });
  if (!passes.ApplyColorBalance(0) || !passes.InterpolateGreen(height) ||
      !passes.InterpolateRedAtBlueBlueAtRed(2 * height) || !passes.InterpolateRedAndBlueAtGreen(3 * height))
    return false;
  if (plan.quick) return passes.InterpolateBorder(4 * height, 3) && passes.UndoColorBalance(5 * height);
  // After the refined green the two colour passes are repeated, and the filter needs their
  // differences. The border comes late, to replace what the inner passes left at the rim, but
  // before the balance is undone.
  return passes.EnhanceGreen(4 * height) && passes.InterpolateRedAtBlueBlueAtRed(5 * height) &&
         passes.InterpolateRedAndBlueAtGreen(6 * height) &&
         (plan.medianSize == 3 ? passes.MedianFilter3x3(7 * height) : passes.MedianFilter5x5(7 * height)) &&
         passes.InterpolateBorder(8 * height, 3) && passes.UndoColorBalance(9 * height);
}
