/*
 * Smooths a plane over squares in two steps, first along the rows into the scratch plane, then
 * down the columns into a plane with margins. Row sums are differences of running totals, while
 * column sums gain one row and lose another at each step. Afterwards the margins repeat the
 * outermost pixels, so Row can hand out a moved row as a plain pointer.
 */
#include "develop/light/LocalMeans.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "imaging/core/DIBFactory.h"
#include "imaging/core/ParallelRows.h"
#include "platform/Wide.h"

namespace {

// A float holds the sums of all but the largest windows, and a quotient below a whole number doesn't reach
// it.
constexpr int kFloatWindow = 1 << 15;

template <class Real>
[[gnu::always_inline]] inline uint8_t Divide(uint32_t sum, int count) {
  // The cap matters for a radius of 0, where a level of 255 with its bias makes (255 + 1) / 1 =
  // 256, which would wrap to 0.
  const auto mean = static_cast<int>(static_cast<Real>(static_cast<int>(sum)) / static_cast<Real>(count));
  return static_cast<uint8_t>(std::min(mean, 255));
}

// Whole windows round their means up by a little more than a half, those that are cut at a border down.
constexpr int BiasOf(int count, int radius) { return count == 2 * radius + 1 ? radius + 1 : 0; }

// Of whole windows; the sums are those of all pixels before one.
template <class Real>
[[gnu::always_inline]] inline void DivideRow(const uint32_t* sums, uint8_t* to, int length, int radius) {
  // A radius of 2 divides by 5 and adds 3, so a sum of 12 becomes 15 / 5 = 3, though 12 / 5 is
  // 2.4.
  const int count = 2 * radius + 1;
  for (int x = 0; x < length; ++x) to[x] = Divide<Real>(sums[x + count] - sums[x] + radius + 1, count);
}
WIDE void WriteRowMeans(const uint32_t* sums, uint8_t* to, int length, int radius) {
  // Below this radius a window has at most 32767 pixels, and its sum stays under 2^24, where
  // floats are still exact.
  if (radius < kFloatWindow / 2)
    DivideRow<float>(sums, to, length, radius);
  else
    DivideRow<double>(sums, to, length, radius);
}

struct ColumnStep {
  const uint8_t *entering, *leaving;
  int count, bias;
};
template <class Real>
[[gnu::always_inline]] inline void Step(const ColumnStep& step, uint32_t* __restrict sums,
                                        uint8_t* __restrict to, int length) {
  for (int x = 0; x < length; ++x) {
    // Adding before subtracting keeps the sum from passing below 0. It is stored without the bias,
    // which would otherwise pile up from row to row.
    const uint32_t sum = sums[x] + step.entering[x] - step.leaving[x];
    sums[x] = sum;
    to[x] = Divide<Real>(sum + step.bias, step.count);
  }
}
WIDE void WriteColumnMeans(const ColumnStep& step, uint32_t* sums, uint8_t* to, int length) {
  if (step.count < kFloatWindow)
    Step<float>(step, sums, to, length);
  else
    Step<double>(step, sums, to, length);
}

void SmoothRow(const uint8_t* from, uint8_t* to, int length, int radius) {
  std::vector<uint32_t> sums(length + 1);
  // Entry x holds the sum of all pixels before x, so any window costs one subtraction whatever its
  // radius.
  for (int x = 0; x < length; ++x) sums[x + 1] = sums[x] + from[x];
  auto writeBorder = [&](int first, int end) {
    for (int x = first; x < end; ++x) {
      const int left = std::max(x - radius, 0), right = std::min(x + radius + 1, length);
      to[x] = static_cast<uint8_t>((sums[right] - sums[left]) / (right - left));
    }
  };
  // With a length of 10 and a radius of 3, four windows are whole, those of pixels 3 to 6; three
  // are cut on each side.
  const int whole = length - 2 * radius;  // so many windows lie inside
  if (whole <= 0) return writeBorder(0, length);
  writeBorder(0, radius);
  WriteRowMeans(sums.data(), to + radius, whole, radius);
  writeBorder(length - radius, length);
}

// The columns from `first` on. Rows of the result begin at its column `margin`.
void SmoothColumns(const CDIB& from, const CDIB& to, int margin, int radius, int first, int length) {
  const int height = from.GetHeight();
  std::vector<uint32_t> sums(length);
  // A row of zeros stands in for rows outside the plane, so the step needs no case for borders.
  const std::vector<uint8_t> nothing(length);
  auto at = [&](int y) { return y >= 0 && y < height ? from.GetRow(y) + first : nothing.data(); };
  // Leaves out row `radius`, which enters in the first step below. That loop must go down row by
  // row, as the sums carry over; work is shared out by columns instead.
  for (int y = 0; y < std::min(radius, height); ++y)
    for (int x = 0; x < length; ++x) sums[x] += at(y)[x];
  for (int y = 0; y < height; ++y) {
    const int count = std::min(y + radius + 1, height) - std::max(y - radius, 0);
    WriteColumnMeans({at(y + radius), at(y - radius - 1), count, BiasOf(count, radius)}, sums.data(),
                     to.GetRow(y) + margin + first, length);
  }
}

}  // namespace

// Moves by more than the width less 1 would show nothing but the outermost pixel, so the margin
// needn't be wider.
LocalMeans::LocalMeans(const CDIB& plane, const CDIB& scratch, int radius, int reach)
    : m_margin(std::min(reach, plane.GetWidth() - 1)) {
  const int width = plane.GetWidth(), height = plane.GetHeight();
  const CDIBHandle means = NewDIB({.width = width + 2 * m_margin, .height = height, .bits = 8});
  if (!means) return;
  const RowLoop rows = LoopOver(plane);
  // Rounds up to 64 columns and adds 64 more, so there are no more strips than threads: a width of
  // 1000 with 8 threads gives strips of 192, six in all.
  const int strip = (width / rows.threads + 63) / 64 * 64 + 64;
  const bool done =
      ParallelRows(rows, [&](int y, int) { SmoothRow(plane.GetRow(y), scratch.GetRow(y), width, radius); }) &&
      ParallelRows((width + strip - 1) / strip, [&](int i, int) {
        SmoothColumns(scratch, *means, m_margin, radius, i * strip, std::min(strip, width - i * strip));
      });
  if (!done) return;
  for (int y = 0; y < height; ++y) {
    uint8_t* row = means->GetRow(y) + m_margin;
    std::memset(row - m_margin, row[0], m_margin);
    std::memset(row + width, row[width - 1], m_margin);
  }
  // Set only now, so that a stopped or failed run leaves the object empty.
  m_means = means;
}

const uint8_t* LocalMeans::Row(int y, int dx) const {
  return m_means->GetRow(std::clamp(y, 0, m_means->GetHeight() - 1)) + m_margin +
         std::clamp(dx, -m_margin, m_margin);
}
