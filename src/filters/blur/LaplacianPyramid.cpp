/*
 * Builds a pyramid of grey levels, each half the size of the one before, and turns all but the
 * last into differences from the enlarged next level. Build halves down to the wanted count, then
 * MakeBandPass subtracts from the finest level on. Collapse works from the other end and adds the
 * top level to the one before it until a single level is left. Both directions enlarge through
 * Combine, so what is added is what was subtracted, as long as the coarse level is the same again.
 */
#include "filters/blur/LaplacianPyramid.h"

#include <type_traits>

#include "filters/blur/GreyRows.h"
#include "imaging/core/DIBFactory.h"
#include "platform/Wide.h"

namespace {

// The weights are those of 1, 5, 8, 5, 1 in both directions. Columns are added first, then rows.

// The sums of `count` columns from `first` on; beyond the edges the outermost columns go on.
template <class Sum, class SumAt>
[[gnu::always_inline]] inline void AddColumns(Sum* sums, int first, int count, int width,
                                              const SumAt& sumAt) {
  // At least one of the columns must lie within the level, since the fills below copy the sums of
  // the outermost ones. For 7 columns from -2 on and a width of 5, the first two sums repeat the
  // third.
  int begin = std::max(first, 0), end = std::min(first + count, width);
  for (int x = begin; x < end; ++x) sums[x - first] = static_cast<Sum>(sumAt(x));
  std::fill(sums, sums + begin - first, sums[begin - first]);
  std::fill(sums + end - first, sums + count, sums[end - first - 1]);
}

template <class Sample>
[[gnu::always_inline]] inline void Halve(const Sample* const rows[5], int width, Sample* to, int first,
                                         int count) {
  using Sum = std::conditional_t<sizeof(Sample) == 1, uint16_t, uint32_t>;
  const Sample *a = rows[0], *b = rows[1], *c = rows[2], *d = rows[3], *e = rows[4];
  // Each coarse sample takes five fine columns, and neighbours are two apart, so a block needs
  // twice its count and 3 more.
  Sum sums[2 * kGreyBlock + 3];
  AddColumns(sums, 2 * first - 2, 2 * count + 3, width,
             [=](int x) { return a[x] + e[x] + 5 * (b[x] + d[x]) + 8 * c[x]; });
  for (int x = 0; x < count; ++x) {
    const Sum* sum = sums + 2 * x;
    // Coarse sample x is centred on fine column 2 * x, which is sum[2] here. For 8 bits a sum is
    // at most 20 * 255 = 5100 and fits 16 bits; the total reaches 102000 and needs 32.
    uint32_t total = sum[0] + sum[4] + 5U * (sum[1] + sum[3]) + 8U * sum[2];
    // By 400, in two steps that keep the numbers small.
    to[first + x] = static_cast<Sample>(static_cast<Sum>((total + 200) / 16) / 25);
  }
}

WIDE void HalveRow(const uint8_t* const rows[5], int width, uint8_t* to, int first, int count) {
  Halve(rows, width, to, first, count);
}
WIDE void HalveRow(const WORD* const rows[5], int width, WORD* to, int first, int count) {
  Halve(rows, width, to, first, count);
}

// Three rows of the coarse level with their weights, which are those of one fine row.
template <class Sample>
struct CoarseRows {
  const Sample* rows[3];
  int weights[3];
  int width;
};

// `first` is even.
template <class Sample>
[[gnu::always_inline]] inline void Combine(const CoarseRows<Sample>& coarse, Sample* fine, int first,
                                           int count, LevelSum mode) {
  using Sum = std::conditional_t<sizeof(Sample) == 1, int16_t, int32_t>;
  // The highest result is 254, or 65534 for 16 bits, and the centre 127 or 32767 stands for no
  // difference.
  constexpr int kTop = static_cast<Sample>(-1) - 1, kCenter = kTop / 2;
  const Sample *a = coarse.rows[0], *b = coarse.rows[1], *c = coarse.rows[2];
  auto weightA = static_cast<Sum>(coarse.weights[0]), weightB = static_cast<Sum>(coarse.weights[1]),
       weightC = static_cast<Sum>(coarse.weights[2]);
  Sum sums[kGreyBlock / 2 + 3], enlarged[kGreyBlock + 1];
  // A level that somebody has put here may end before this block begins.
  int from = std::min(first / 2 - 1, coarse.width - 1), pairs = (count + 1) / 2;
  // Starts one coarse column before the block's own, so that sums[i + 1] belongs to the column on
  // which fine sample 2 * i stands.
  AddColumns(sums, from, pairs + 2, coarse.width,
             [=](int x) { return weightA * a[x] + weightB * b[x] + weightC * c[x]; });
  for (int i = 0; i < pairs; ++i) {
    int left = sums[i], middle = sums[i + 1], right = sums[i + 2];
    // The 50 rounds, and the rest takes the centre away from the enlarged value. An enlarged 140
    // gives (14000 - 12650) / 100 = 13.
    constexpr int kBias = 50 - 100 * kCenter;
    // Even columns stand on a coarse one and weigh 1, 8, 1; odd ones lie between two and weigh 5,
    // 5. With the rows' weights both add up to 100. For 8 bits the values stay between -12650 and
    // 12850, which fits the 16 signed bits of Sum.
    enlarged[2 * i] = static_cast<Sum>(static_cast<Sum>(left + 8 * middle + right + kBias) / 100);
    enlarged[2 * i + 1] = static_cast<Sum>(static_cast<Sum>(5 * (middle + right) + kBias) / 100);
  }
  Sample* to = fine + first;
  auto sign = static_cast<Sum>(mode == LevelSum::kAdd ? 1 : -1);
  for (int x = 0; x < count; ++x) {
    // Subtracting 13 from a fine 150 leaves 137, which is the centre plus the difference of 10;
    // adding 13 later gives 150 again. Differences that don't fit around the centre are cut below
    // and don't come back.
    auto value = static_cast<Sum>(to[x] + sign * enlarged[x]);
    to[x] = static_cast<Sample>(std::min(std::max(value, Sum{0}), static_cast<Sum>(kTop)));
  }
}

WIDE void CombineRow(const CoarseRows<uint8_t>& coarse, uint8_t* fine, int first, int count, LevelSum mode) {
  Combine(coarse, fine, first, count, mode);
}
WIDE void CombineRow(const CoarseRows<WORD>& coarse, WORD* fine, int first, int count, LevelSum mode) {
  Combine(coarse, fine, first, count, mode);
}

}  // namespace

CDIBHandle DownsampleHalf(const CDIBHandle& level, const Progress& progress) {
  // A level with a side of 1 is not halved further. From 8 by 8, the sides 8, 4, 2 and 1 make four
  // levels, and asking for a fifth fails.
  if (!level || level->GetWidth() < 2 || level->GetHeight() < 2) return {};
  CDIBHandle half;
  bool done = WithPixels<Grey8, Grey16>(*level, [&]<class Pixel>() {
    // Rounded up, so that the last fine column keeps a coarse one of its own: 5 columns make 3,
    // centred on 0, 2 and 4.
    half = NewDIB(MakeShape(Pixel::kFormat, {(level->GetWidth() + 1) / 2, (level->GetHeight() + 1) / 2}));
    return half && ForGreyBlocks(*half, progress, [&](int y, int first, int count) {
             const typename Pixel::Channel* rows[5];
             // The middle one of the five is fine row 2 * y; GreyRow repeats the outermost rows.
             for (int i = 0; i < 5; ++i) rows[i] = GreyRow<Pixel>(*level, 2 * y - 2 + i);
             HalveRow(rows, level->GetWidth(), GreyRow<Pixel>(*half, y), first, count);
           });
  });
  // A level that was stopped halfway is dropped.
  return done ? half : CDIBHandle();
}

bool CombineLevels(const CDIBHandle& coarse, const CDIBHandle& fine, LevelSum mode,
                   const Progress& progress) {
  // Only the formats are compared, not the sizes; rows and columns missing from the coarse level
  // are replaced by its outermost ones.
  if (!coarse || !fine || coarse->GetPixelFormat() != fine->GetPixelFormat()) return false;
  return WithPixels<Grey8, Grey16>(*fine, [&]<class Pixel>() {
    return ForGreyBlocks(*fine, progress, [&](int y, int first, int count) {
      auto row = [&](int offset) { return GreyRow<Pixel>(*coarse, y / 2 + offset); };
      CoarseRows<typename Pixel::Channel> rows = {{row(-1), row(0), row(1)}, {1, 8, 1}, coarse->GetWidth()};
      // An odd row lies between two coarse ones: row 5 takes coarse rows 2 and 3 with 5 each, and
      // the one before them not at all.
      if (y % 2 != 0) rows.weights[0] = 0, rows.weights[1] = rows.weights[2] = 5;
      CombineRow(rows, GreyRow<Pixel>(*fine, y), first, count, mode);
    });
  });
}

bool CLaplacianPyramid::Build(const BITMAPINFOHEADER& header, uint8_t* pixels, int count,
                              const Progress& progress) {
  return BuildLevels(header, pixels, count, progress.Step(0, 0.5)) && MakeBandPass(progress.Step(0.5, 1));
}

bool CLaplacianPyramid::BuildLevels(const BITMAPINFOHEADER& header, uint8_t* pixels, int count,
                                    const Progress& progress) {
  int bits = header.biBitCount;
  // A wrong count or depth returns before Clear and leaves the present levels alone; null pixels
  // are found only after it.
  if (count < 1 || (bits != 8 && bits != 16)) return false;
  Clear();
  if (!pixels) return false;
  // The height of a bitmap header is negative when its rows run from top to bottom, hence the
  // absolute values.
  DIBShape shape = {.width = std::abs(header.biWidth),
                    .height = std::abs(header.biHeight),
                    .bits = bits,
                    .grey16 = bits == 16};
  CDIBHandle level = CDIBFactory::GetInstance()->GetDIBUnowned(shape, pixels);
  for (int i = 1; level; ++i) {
    m_levels.push_back(level);
    // Returning here saves a halving that nobody needs, and with a count of 1 it also comes before
    // the division by `steps`, which is 0 then.
    if (i == count) return true;
    double steps = count - 1;
    level = DownsampleHalf(level, progress.Step((i - 1) / steps, i / steps));
  }
  Clear();
  return false;
}

// Each level but the last becomes a difference in place, and the last stays a picture from which
// Collapse can start. A failure in between leaves pictures and differences mixed, so the levels
// are cleared.
bool CLaplacianPyramid::MakeBandPass(const Progress& progress) {
  // The next level is still a picture when it is taken away.
  for (int i = 0, steps = GetCount() - 1; i < steps; ++i) {
    Progress step = progress.Step(double{1} * i / steps, (i + 1.0) / steps);
    if (CombineLevels(m_levels[i + 1], m_levels[i], LevelSum::kSubtract, step)) continue;
    Clear();
    return false;
  }
  return true;
}

CDIBHandle CLaplacianPyramid::CollapseTopLevel(const Progress& progress) {
  int count = GetCount();
  // Adds the top into the level before it, in place. Only when that is done is the top removed,
  // and the finished level is the new top.
  if (count < 2 || !CombineLevels(m_levels[count - 1], m_levels[count - 2], LevelSum::kAdd, progress))
    return {};
  m_levels.pop_back();
  return m_levels.back();
}

CDIBHandle CLaplacianPyramid::Collapse(const Progress& progress) {
  // The number of turns is taken once, before the loop, because each turn removes a level. Four
  // levels take 3 turns; a single one takes none and is returned as it is.
  for (int i = 0, steps = GetCount() - 1; i < steps; ++i) {
    if (CollapseTopLevel(progress.Step(double{1} * i / steps, (i + 1.0) / steps))) continue;
    Clear();
    break;
  }
  return GetLevel(0);
}

CDIBHandle CLaplacianPyramid::AddLevel(const Progress& progress) {
  if (m_levels.empty()) return {};
  CDIBHandle top = m_levels.back(), half = DownsampleHalf(top, progress.Step(0, 0.5));
  // The old top must still be a picture here. It becomes a difference in place, while its half
  // takes over as the picture at the top. If the halving fails, nothing has changed yet.
  if (!half || !CombineLevels(half, top, LevelSum::kSubtract, progress.Step(0.5, 1))) return {};
  m_levels.push_back(half);
  return half;
}

bool CLaplacianPyramid::SetLevel(int index, const CDIBHandle& level) {
  if (!IsLevel(index)) return false;
  // Only the index is checked. A level of another format, or an empty one, makes CombineLevels
  // fail later.
  m_levels[index] = level;
  return true;
}

CDIBHandle CLaplacianPyramid::CopyLevel(int index) const {
  CDIBHandle level = GetLevel(index);
  return level ? CDIBFactory::GetInstance()->CopyDIB(level) : level;
}
