// The running sums of a tent over many lines at once, which lie side by side in memory.
#pragma once

#include <algorithm>
#include <cstdint>
#include <limits>
#include <type_traits>
#include <vector>

// The weights are reach + share at the middle, and one less at each pixel further on.
template <class Sum>
struct Tent {
  int reach;      // the pixels on either side that count
  Sum share = 0;  // the weight of the outermost ones
  Sum weight;     // of all together
  Sum bias = 0;   // goes into every sum
};

enum class TentRounding {
  kNearest,
  kDown,     // times one by the weight, cut off
  kDivided,  // divided by it, cut off
};

// What the sums move on by: a pixel of every line comes into the tent's reach, another one passes its top.
template <class Sample>
struct TentStep {
  const Sample *entering, *middle, *leaving, *left;
};

// What makes a sample of a sum.
template <class Sum, class Sample>
struct TentResult {
  Sample* to;  // null while the sums are still filled
  TentRounding rounding;
  Sum weight;
  // What the sum holds of pixels beyond the edges, which are those at the edges.
  const Sample *first, *last;
  Sum firstWeight, lastWeight;
};

template <class Sum>
struct TentState {
  Sum share;
  Sum *total, *slope;  // of every line; the slope is what the next step adds
};

// The order of these operations is that of all results.
template <class Sum, class Sample>
void MakeStep(const TentStep<Sample>& step, const TentState<Sum>& state, int lane, int lanes) {
  for (int i = lane; i < lanes; ++i) {
    Sum entering = step.entering[i], rise = state.share * entering + state.slope[i];
    state.slope[i] += entering;
    state.total[i] += rise;
    state.total[i] -= state.share * step.left[i];
    state.slope[i] += static_cast<Sum>(step.leaving[i] - 2 * step.middle[i]);
  }
}
template <class Sum, class Sample>
void WriteResult(const TentResult<Sum, Sample>& result, const Sum* total, int lane, int lanes) {
  for (int i = lane; i < lanes; ++i) {
    // A double holds these whole numbers exactly.
    double beyond = double{result.firstWeight} * result.first[i] + double{result.lastWeight} * result.last[i];
    Sum value = total[i] - static_cast<Sum>(beyond);
    value = result.rounding == TentRounding::kDivided ? value / result.weight : value * (1 / result.weight);
    if (result.rounding == TentRounding::kNearest) value += Sum{0.5};
    result.to[i] =
        static_cast<Sample>(std::clamp<int>(static_cast<int>(value), 0, std::numeric_limits<Sample>::max()));
  }
}

// Both at once for groups of lines, with 256-bit registers. Answers how many lines that were; 0 on a
// processor without them, and where a tent reaches over both edges.
int MakeStepWide(const TentStep<uint8_t>&, const TentState<float>&, const TentResult<float, uint8_t>&,
                 int lanes);
int MakeStepWide(const TentStep<uint16_t>&, const TentState<float>&, const TentResult<float, uint16_t>&,
                 int lanes);

template <class Sum, class Sample>
class TentSums {
 public:
  TentSums(const Tent<Sum>& tent, int lanes, TentRounding rounding, bool renormalize)
      : m_tent(tent),
        m_lanes(lanes),
        m_rounding(rounding),
        m_renormalize(renormalize),
        m_nothing(lanes),
        m_total(lanes),
        m_slope(lanes) {}

  // at(i) is pixel i of all lines, for 0 <= i < length; to(i) is where its result goes, which may be the
  // place of pixel i - reach - 1.
  template <class At, class To>
  void Blur(int length, const At& at, const To& to) {
    const Sample *first = at(0), *last = at(length - 1), *none = m_nothing.data();
    auto pixel = [&](int i) { return at(std::clamp(i, 0, length - 1)); };
    for (int i = 0; i < m_lanes; ++i) {
      m_total[i] = first[i] + m_tent.bias;
      m_slope[i] = -static_cast<Sum>(first[i]);
    }
    int reach = m_tent.reach;
    for (int i = -2 * reach - 1; i < length; ++i) {
      TentStep<Sample> step = {.entering = pixel(i + reach),
                               .middle = i >= -reach ? pixel(i) : none,
                               .leaving = i >= 0 ? pixel(i - reach) : none,
                               .left = i >= 0 ? pixel(i - reach - 1) : none};
      TentResult<Sum, Sample> result = {
          .to = i >= 0 ? to(i) : nullptr, .rounding = m_rounding, .first = first, .last = last};
      if (m_renormalize && i >= 0) {
        result.firstWeight = WeightOf(reach - i);
        result.lastWeight = WeightOf(i + reach + 1 - length);
      }
      result.weight = m_tent.weight - result.firstWeight - result.lastWeight;
      Make(step, result);
    }
  }

 private:
  void Make(const TentStep<Sample>& step, const TentResult<Sum, Sample>& result) {
    TentState<Sum> state = {m_tent.share, m_total.data(), m_slope.data()};
    int done = 0;
    if constexpr (std::is_same_v<Sum, float>) done = MakeStepWide(step, state, result, m_lanes);
    if (done == m_lanes) return;
    MakeStep(step, state, done, m_lanes);
    if (result.to) WriteResult(result, state.total, done, m_lanes);
  }

  // Of so many pixels beyond an edge, a whole number.
  Sum WeightOf(int pixels) const {
    if (pixels <= 0) return 0;
    auto steps = static_cast<Sum>(int64_t{pixels} * (pixels - 1) / 2);
    return static_cast<Sum>(static_cast<int64_t>(steps + pixels * m_tent.share));
  }

  const Tent<Sum> m_tent;
  const int m_lanes;
  const TentRounding m_rounding;
  const bool m_renormalize;
  std::vector<Sample> m_nothing;
  std::vector<Sum> m_total, m_slope;
};
