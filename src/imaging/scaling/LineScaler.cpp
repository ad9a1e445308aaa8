/*
 * Shrinks a picture row by row, first down and then across, with weights in parts of 4096. After
 * Init has succeeded, ProcessRow takes the source rows in order and adds each to `m_sums` until a
 * row of the result has its full weight; what is left of the source row begins the next one. The
 * finished row is narrowed with weights that Init has laid out, and sharpened if wanted. The first
 * column and the first row of the result cover only half an area, and with the last row coming
 * first that row is the last one produced.
 */
#include "imaging/scaling/LineScaler.h"

#include <emmintrin.h>

#include <algorithm>
#include <cstring>

#include "imaging/core/RowOps.h"
#include "platform/Wide.h"
#include "platform/text/Numbers.h"

namespace {

constexpr int kWhole = 4096, kHalf = kWhole / 2, kShift = 12;

WIDE void AddRow(uint32_t* sums, const uint8_t* row, int count, uint32_t weight) {
  for (int i = 0; i < count; ++i) sums[i] += row[i] * weight;
}

// The row completes what was summed up; what remains of its weight begins the next, after that one's
// rounding.
WIDE void FinishRow(uint32_t* sums, const uint8_t* row, int count, uint32_t weight, uint32_t remaining,
                    uint32_t rounding, int shift, uint8_t* finished) {
  for (int i = 0; i < count; ++i) {
    finished[i] = static_cast<uint8_t>((row[i] * weight + sums[i]) >> shift);
    sums[i] = rounding + row[i] * remaining;
  }
}

void NarrowGreys(const LineWeights& line, const uint8_t* row, uint8_t* target) {
  const int16_t* weights = line.weights.data();
  const int count = line.count;
  int sum = 0;  // the first pixel isn't rounded
  for (int first : line.first) {
    for (int i = 0; i < count; ++i) sum += row[first + i] * weights[i];
    *target++ = static_cast<uint8_t>(sum >> kShift);
    weights += count;
    sum = kHalf;
  }
}

// Reads eight bytes for every two pixels.
WIDE void NarrowColors(const LineWeights& line, const uint8_t* row, uint8_t* target) {
  const int16_t* weights = line.weights.data();
  const int count = line.count;
  __m128i zero = _mm_setzero_si128(), sum = zero;
  for (int first : line.first) {
    const uint8_t* pixels = row + 3 * first;
    for (int i = 0; i < count; i += 2, pixels += 6, weights += 2) {
      int both;
      std::memcpy(&both, weights, sizeof both);
      // Two pixels fill six of the eight bytes; Init leaves room for the other two behind the row.
      __m128i words = _mm_unpacklo_epi8(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(pixels)), zero);
      // Each channel beside that of the next pixel, so that one step weighs and adds them.
      __m128i pairs = _mm_unpacklo_epi16(words, _mm_srli_si128(words, 6));
      sum = _mm_add_epi32(sum, _mm_madd_epi16(pairs, _mm_set1_epi32(both)));
    }
    __m128i words = _mm_packs_epi32(_mm_srli_epi32(sum, kShift), zero);
    int pixel = _mm_cvtsi128_si32(_mm_packus_epi16(words, zero));
    // The fourth lane holds a mix of unrelated bytes, so only three are copied.
    std::memcpy(target, &pixel, 3);
    target += 3;
    sum = _mm_set1_epi32(kHalf);
  }
}

// Walks along the source, giving each of its pixels a weight of `step` and splitting the one that
// completes a pixel of the result between that and the next. Four pixels for two have a step of
// 2048: the first result takes pixel 0 with 4096, the second starts at pixel 0 with a remainder of
// 0 and takes pixels 1 and 2 with 2048 each.
LineWeights PlaceWeights(int source, int target) {
  // A source of more than 8192 times the width must still get ahead.
  int step = std::max(1, MulDiv(target, kWhole, source));
  LineWeights line;
  // Room for the remainder, the whole steps and the completing part, made even because
  // NarrowColors takes weights in pairs. Weights that aren't needed stay 0.
  line.count = (kWhole / step + 3) / 2 * 2;
  line.weights.resize(static_cast<size_t>(line.count) * target);
  int16_t* weights = line.weights.data();
  // The first pixel covers only the half of its area that lies inside the picture, so all counts twice.
  for (int x = 0, scale = 2, missing = kHalf, remaining = 0, pixel = 0; x < target; ++x, scale = 1) {
    line.first.push_back(pixel);
    int i = 0;
    if (x > 0) weights[i++] = static_cast<int16_t>(remaining);
    for (; missing > step; missing -= step) weights[i++] = static_cast<int16_t>(step * scale);
    weights[i] = static_cast<int16_t>(missing * scale);
    pixel += i;
    weights += line.count;
    remaining = step - missing;
    missing = kWhole - remaining;
  }
  return line;
}

}  // namespace

bool CLineScaler::Init(SIZE source, SIZE target, int sourceBits, bool greyOutput, const RGBQUAD* colors,
                       bool sharpen, bool lastRowFirst) {
  *this = {};
  bool hasColors = sourceBits == 1 || sourceBits == 4 || sourceBits == 8;
  if (hasColors ? !colors : greyOutput || (sourceBits != 16 && sourceBits != 24)) return false;
  if (target.cx < 1 || target.cy < 1 || target.cx > source.cx || target.cy > source.cy) return false;

  m_source = source, m_target = target;
  m_bits = sourceBits;
  m_channels = greyOutput ? 1 : 3;
  if (hasColors) m_colors.assign(colors, colors + (1 << sourceBits));
  m_isRamp = sourceBits == 8;
  // Grey output takes the green of each colour, so where the greens equal their indices Expand can
  // hand on the row itself.
  for (int i = 0; m_isRamp && i < 256; ++i) m_isRamp = m_colors[i].rgbGreen == i;

  m_weights = PlaceWeights(source.cx, target.cx);
  m_step = std::max(1, MulDiv(target.cy, kWhole, source.cy));
  m_halfRow = lastRowFirst ? target.cy - 1 : 0;
  m_missing = m_halfRow == 0 ? kHalf : kWhole;
  if (lastRowFirst) {
    // The steps are rounded: in the usual order they end before or behind the last row of the result.
    const int64_t needed = int64_t{kWhole} * target.cy - kHalf;
    // Rounded up, so that the steps suffice even where rounding has made them too small for the
    // number of rows.
    const int64_t steps = std::max<int64_t>(source.cy, (needed + m_step - 1) / m_step);
    m_timesAgain = static_cast<int>(steps - source.cy) + 1;
    m_surplus = static_cast<int>(steps * m_step - needed);
  }
  int reach = std::max<int>(source.cx, m_weights.first.back() + m_weights.count);
  // The last pair of weights reads eight bytes where its pixels have six, hence the 2 more.
  m_finished.resize(static_cast<size_t>(reach) * m_channels + 2);
  m_expanded.resize(static_cast<size_t>(source.cx) * m_channels);
  // The sums begin with their rounding, except for the half row, which isn't rounded.
  m_sums.assign(m_expanded.size(), m_halfRow == 0 ? 0 : kHalf);

  m_sharpen = sharpen;
  if (sharpen) {
    m_sharpener.Init(target, 8 * m_channels);
    m_narrowed.resize(static_cast<size_t>(target.cx) * m_channels);
  }
  return true;
}

// Answers whether `target` has received a row. With sharpening that is the sharpener's answer, and
// calls after the last row was produced give it that row again.
bool CLineScaler::ProcessRow(const uint8_t* row, uint8_t* target) {
  if (m_rowsProduced == m_target.cy) return m_sharpen && m_sharpener.ProcessRow(m_narrowed.data(), target);
  const uint8_t* values = Expand(row, true);
  const int count = static_cast<int>(m_sums.size());
  // The surplus comes off the first rows, so that the half row falls at the end. Ten rows for two
  // have a step of 819 and a surplus of 2046: the first two weigh nothing and the third 411.
  const int leftOut = std::min(m_surplus, m_step), weight = m_step - leftOut;
  m_surplus -= leftOut;
  m_timesAgain -= m_timesAgain > 0;
  // A step is at most 4096, as the target is no larger than the source, so a source row completes
  // one row at most.
  if (weight < m_missing) {
    AddRow(m_sums.data(), values, count, weight);
    m_missing -= weight;
    return false;
  }
  // The half row has gathered only 2048 in weights, so it is shifted by one bit less.
  const int remaining = weight - m_missing, shift = m_rowsProduced == m_halfRow ? kShift - 1 : kShift;
  const bool isHalfNext = ++m_rowsProduced == m_halfRow;
  FinishRow(m_sums.data(), values, count, m_missing, remaining, isHalfNext ? 0 : kHalf, shift,
            m_finished.data());
  m_missing = (isHalfNext ? kHalf : kWhole) - remaining;
  NarrowFinished(m_sharpen ? m_narrowed.data() : target);
  return !m_sharpen || m_sharpener.ProcessRow(m_narrowed.data(), target);
}

void CLineScaler::ShrinkRow(const uint8_t* row, uint8_t* target) {
  // Only the scratch rows are written, so the sums of a reduction under way stay as they are. The
  // copy is needed because narrowing writes behind the end of the row.
  std::memcpy(m_finished.data(), Expand(row, false), m_sums.size());
  NarrowFinished(target);
}

const uint8_t* CLineScaler::Expand(const uint8_t* row, bool fullRange) {
  uint8_t* to = m_expanded.data();
  int width = m_source.cx;
  if (m_channels == 1) {
    if (m_isRamp) return row;
    if (m_bits == 1) ExpandRow1To8(row, to, width, m_colors[0].rgbGreen, m_colors[1].rgbGreen);
    // Leaves indices in `to`, which the loop below then replaces by greys in place.
    if (m_bits == 4) ExpandRow4To8(row, to, width), row = to;
    for (int x = 0; m_bits > 1 && x < width; ++x) to[x] = m_colors[row[x]].rgbGreen;
    return to;
  }
  switch (m_bits) {
    case 1: ExpandRow1ToBgr(row, to, width, m_colors.data()); return to;
    case 4: ExpandRow4ToBgr(row, to, width, m_colors.data()); return to;
    case 8: ExpandRow8ToBgr(row, to, width, m_colors.data()); return to;
    case 16: ConvertRow555To24(row, to, width); break;
    default: return row;
  }
  // Stretches five bits to the full range: 31 becomes 255 and 16 becomes 132.
  for (int i = 0; fullRange && i < 3 * width; ++i)
    to[i] = static_cast<uint8_t>(((to[i] >> 3) * 255 + 16) / 31);
  return to;
}

void CLineScaler::NarrowFinished(uint8_t* target) {
  uint8_t* row = m_finished.data();
  // At equal widths the weights would mix each pixel with its neighbour, because the first one
  // covers only half an area.
  if (m_source.cx == m_target.cx) {
    std::memcpy(target, row, m_sums.size());
    return;
  }
  // The step is a rounded one, so that the last weights may reach beyond the source.
  for (size_t i = m_sums.size(); i < m_finished.size(); ++i) row[i] = row[i - m_channels];
  (m_channels == 1 ? NarrowGreys : NarrowColors)(m_weights, row, target);
}
