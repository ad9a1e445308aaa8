#include "imaging/scaling/RefineRows.h"

#include "platform/Wide.h"

#define INLINE [[gnu::always_inline]] inline
// Before a loop: none of its rows overlaps another.
#ifdef __clang__
#define ROWS_LIE_APART
#else
#define ROWS_LIE_APART _Pragma("GCC ivdep")
#endif

namespace {

// By value: references to one or the other keep the compiler from working on many at once.
template <class T>
INLINE T Max(T a, T b, T c) {
  T larger = a > b ? a : b;
  return larger > c ? larger : c;
}
template <class T>
INLINE T Min(T a, T b, T c) {
  T smaller = a < b ? a : b;
  return smaller < c ? smaller : c;
}

template <class Channel>
INLINE void Find(const Channel* const* rows, int step, int count, const Surroundings<Channel>& found) {
  const Channel *r0 = rows[0], *r1 = rows[1], *r2 = rows[2], *r3 = rows[3], *r4 = rows[4];
  Channel *mosts = found.most, *leasts = found.least, *extremes = found.extremes;
  ROWS_LIE_APART
  for (int i = 0; i < count; ++i) {
    const int a = i - step, c = i + step;
    const Channel most = Max(Max(r1[a], r2[a], r3[a]), Max(r1[i], r2[i], r3[i]), Max(r1[c], r2[c], r3[c]));
    const Channel least = Min(Min(r1[a], r2[a], r3[a]), Min(r1[i], r2[i], r3[i]), Min(r1[c], r2[c], r3[c]));
    auto isExtreme = [=](Channel value) { return Channel{value == most} | Channel{value == least}; };
    auto countColumn = [=](int at) {
      return isExtreme(r0[at]) + isExtreme(r1[at]) + isExtreme(r2[at]) + isExtreme(r3[at]) +
             isExtreme(r4[at]);
    };
    mosts[i] = most, leasts[i] = least;
    extremes[i] = static_cast<Channel>(countColumn(a - step) + countColumn(a) + countColumn(i) +
                                       countColumn(c) + countColumn(c + step));
  }
}

template <class Channel, class Sum>
INLINE void Refine(Channel* values, int count, RefinedRow<Sum> row) {
  ROWS_LIE_APART
  for (int i = 0; i < count; ++i) {
    const float x = static_cast<float>(row.steepX[i]) * kSumUnit<Sum>;
    const float y = static_cast<float>(row.steepY[i]) * kSumUnit<Sum>;
    const float crisp = static_cast<float>(row.crisp[i]) * kSumUnit<Sum>;
    const float steepness = PythagoreanSum(x, y), step = row.step[i], flat = row.flat[i];
    const float share = (steepness - step) / (flat - step), plain = values[i];
    const float mixed = steepness < flat ? (1 - share) * plain + share * crisp : crisp;
    const bool isLeft = row.range[i] <= step || steepness <= step;
    row.steepness[i] = isLeft ? 0 : steepness;
    row.mixed[i] = mixed;
    const auto refined = FinishValue<Channel>(mixed, row.most[i], x / (x + 1), y / (y + 1));
    values[i] = isLeft ? values[i] : refined;
  }
}

}  // namespace

WIDE void FindSurroundings(const uint8_t* const* rows, int step, int count,
                           const Surroundings<uint8_t>& found) {
  Find(rows, step, count, found);
}
WIDE void FindSurroundings(const uint16_t* const* rows, int step, int count,
                           const Surroundings<uint16_t>& found) {
  Find(rows, step, count, found);
}

WIDE void AddWeighted(const int* row, int weight, int* sums, int count) {
  for (int i = 0; i < count; ++i) sums[i] += row[i] * weight;
}
WIDE void AddWeighted(const float* row, float weight, float* sums, int count) {
  for (int i = 0; i < count; ++i) sums[i] += row[i] * weight;
}

WIDE void RefineValues(uint8_t* values, int count, const RefinedRow<int>& row) { Refine(values, count, row); }
WIDE void RefineValues(uint16_t* values, int count, const RefinedRow<float>& row) {
  Refine(values, count, row);
}
