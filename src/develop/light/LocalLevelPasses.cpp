#include "develop/light/LocalLevelPasses.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

#include "filters/blur/GreyRows.h"
#include "imaging/core/DIBFactory.h"
#include "imaging/core/SaturateToInt.h"
#include "platform/Wide.h"

namespace {

// A float holds the sums of all but the largest windows, and a quotient below a whole number doesn't reach
// it.
constexpr int kFloatWindow = 1 << 15;

template <class Real>
[[gnu::always_inline]] inline uint8_t Divide(uint32_t sum, int count) {
  const auto mean = static_cast<int>(static_cast<Real>(static_cast<int>(sum)) / static_cast<Real>(count));
  return static_cast<uint8_t>(std::min(mean, 255));
}

// Whole windows round their means up by a little more than a half, those that are cut at a border down.
constexpr int BiasOf(int count, int radius) { return count == 2 * radius + 1 ? radius + 1 : 0; }

// Of whole windows; the sums are those of all pixels before one.
template <class Real>
[[gnu::always_inline]] inline void DivideRow(const uint32_t* sums, uint8_t* to, int length, int radius) {
  const int count = 2 * radius + 1;
  for (int x = 0; x < length; ++x) to[x] = Divide<Real>(sums[x + count] - sums[x] + radius + 1, count);
}
WIDE void WriteRowMeans(const uint32_t* sums, uint8_t* to, int length, int radius) {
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
  for (int x = 0; x < length; ++x) sums[x + 1] = sums[x] + from[x];
  auto writeBorder = [&](int first, int end) {
    for (int x = first; x < end; ++x) {
      const int left = std::max(x - radius, 0), right = std::min(x + radius + 1, length);
      to[x] = static_cast<uint8_t>((sums[right] - sums[left]) / (right - left));
    }
  };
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
  const std::vector<uint8_t> nothing(length);
  auto at = [&](int y) { return y >= 0 && y < height ? from.GetRow(y) + first : nothing.data(); };
  for (int y = 0; y < std::min(radius, height); ++y)
    for (int x = 0; x < length; ++x) sums[x] += at(y)[x];
  for (int y = 0; y < height; ++y) {
    const int count = std::min(y + radius + 1, height) - std::max(y - radius, 0);
    WriteColumnMeans({at(y + radius), at(y - radius - 1), count, BiasOf(count, radius)}, sums.data(),
                     to.GetRow(y) + margin + first, length);
  }
}

// A plane's means over squares, whose rows go on beyond its sides.
class Means {
 public:
  // `scratch` is of the plane's size.
  Means(const CDIB& plane, const CDIB& scratch, int radius, int reach)
      : m_reach(std::min(reach, plane.GetWidth() - 1)) {
    const int width = plane.GetWidth(), height = plane.GetHeight();
    CDIBHandle means = NewDIB({.width = width + 2 * m_reach, .height = height, .bits = 8});
    if (!means) return;
    const RowLoop rows = LoopOver(plane);
    const int strip = (width / rows.threads + 63) / 64 * 64 + 64;
    const bool done =
        ParallelRows(rows,
                     [&](int y, int) { SmoothRow(plane.GetRow(y), scratch.GetRow(y), width, radius); }) &&
        ParallelRows((width + strip - 1) / strip, [&](int i, int) {
          SmoothColumns(scratch, *means, m_reach, radius, i * strip, std::min(strip, width - i * strip));
        });
    if (!done) return;
    for (int y = 0; y < height; ++y) {
      uint8_t* row = means->GetRow(y) + m_reach;
      std::memset(row - m_reach, row[0], m_reach);
      std::memset(row + width, row[width - 1], m_reach);
    }
    m_means = means;
  }

  explicit operator bool() const { return !m_means.IsNull(); }

  // The row, moved by so many columns. Beyond the plane its outermost pixels go on.
  const uint8_t* Row(int y, int dx) const {
    return m_means->GetRow(std::clamp(y, 0, m_means->GetHeight() - 1)) + m_reach +
           std::clamp(dx, -m_reach, m_reach);
  }

 private:
  const int m_reach;
  CDIBHandle m_means;
};

struct MedianRow {
  const uint8_t *own, *up, *down, *left, *right, *corners[4];  // each corner before the one across
  uint8_t* to;
};
[[gnu::always_inline]] inline uint8_t Median(uint8_t own, uint8_t a, uint8_t b) {
  return std::max(std::min(own, std::max(a, b)), std::min(a, b));
}
WIDE void WriteMedians(const MedianRow& row, int count) {
  const auto [own, up, down, left, right, corners, to] = row;
  const uint8_t *a = corners[0], *b = corners[1], *c = corners[2], *d = corners[3];
  for (int x = 0; x < count; ++x) {
    const uint8_t level = own[x];
    const uint8_t cross = Median(level, Median(level, up[x], down[x]), Median(level, left[x], right[x]));
    const uint8_t diagonals = Median(level, Median(level, a[x], b[x]), Median(level, c[x], d[x]));
    to[x] = Median(level, cross, diagonals);
  }
}

// The part of a weight of 1 that stays, in 4096ths.
int32_t ToWeight(double share) { return std::max(SaturateToInt(4096 * share), 0); }

}  // namespace

LevelPassTuning ReadLevelPassTuning(int weightModel, const char16_t* file) {
  auto read = [file](const char16_t* section, const char16_t* key, uint32_t missing) -> double {
    return ReadTuningValue(section, key, missing, file);
  };
  LevelPassTuning tuning = {.smoothing = std::max(SaturateToInt(read(u"LocalLevels", u"MFac", 2)), 1),
                            .grid = std::clamp(SaturateToInt(read(u"LocalLevels", u"DFac", 2)), 1, 16)};
  constexpr const char16_t* kSections[] = {nullptr, u"Sigma", u"GIWO", u"SMCM"};
  if (weightModel < kWeightSigma || weightModel > kWeightGaussian) return tuning;
  auto value = [&](const char16_t* key, uint32_t missing) {
    return read(kSections[weightModel], key, missing);
  };
  tuning.weights.own = ToWeight(value(u"10CenterWeight", 10) / 10);

  std::array<int32_t, 256>& weights = tuning.weights.neighbour;
  if (weightModel == kWeightSigma) {
    const double sigma = value(u"Sigma", 30);
    for (int i = 0; i < 256; ++i) weights[i] = i <= sigma;  // 1, not 4096: like levels barely count
  } else if (weightModel == kWeightPower) {
    const double width = value(u"DivFac", 120), exponent = value(u"100000exp", 600000) / 100000,
                 power = value(u"100000pow", 100000) / 100000;
    weights[0] = ToWeight(1);
    for (int i = 1; i < 256; ++i) weights[i] = ToWeight(std::pow(1 + std::pow(i, power) / width, -exponent));
  } else {
    const double base = value(u"100000e", 271828) / 100000, width = std::max(value(u"T", 35), 1.0);
    for (int i = 0; i < 256; ++i) weights[i] = ToWeight(std::pow(base, -(i * i) / (width * width)));
  }
  return tuning;
}

bool IP_LocalLevelWeightedPass(const CDIB& from, const CDIB& to, int radius, const LevelPassTuning& tuning,
                               const Progress& progress) {
  const int smoothing = radius / tuning.smoothing, reach = radius - smoothing;
  const Means means(from, to, smoothing, reach);
  if (!means || !progress.ReportShare(0, 1, PerCents::kNearest)) return false;
  std::vector<int> places;
  for (int at = -reach; at <= reach; at += std::max((2 * reach + 1) / tuning.grid, 1)) places.push_back(at);
  return ParallelRows(LoopWithShare(from, progress, PerCents::kNearest), [&](int y, int) {
    std::vector<const uint8_t*> neighbours;
    for (int dy : places)
      for (int dx : places) neighbours.push_back(means.Row(y + dy, dx));
    MixLevels({from.GetRow(y), neighbours, to.GetRow(y), from.GetWidth()}, tuning.weights);
  });
}

bool IP_LocalLevelMedianPass(const CDIB& from, const CDIB& to, int radius, const Progress& progress) {
  const int smoothing = radius / 2, reach = radius - smoothing, height = from.GetHeight();
  const Means means(from, to, smoothing, reach);
  if (!means || !progress.ReportShare(0, 1, PerCents::kNearest)) return false;
  return ParallelRows(LoopWithShare(from, progress, PerCents::kNearest), [&](int y, int) {
    const int up = y - reach, down = std::min(y + reach, height - reach);
    auto at = [&](int row, int dx) { return means.Row(row, dx); };
    const MedianRow row = {.own = from.GetRow(y),
                           .up = at(up, 0),
                           .down = at(down, 0),
                           .left = at(y, -reach),
                           .right = at(y, reach),
                           .corners = {at(up, -reach), at(down, reach), at(up, reach), at(down, -reach)},
                           .to = to.GetRow(y)};
    WriteMedians(row, from.GetWidth());
  });
}
