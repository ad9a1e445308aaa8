// The running sums of a tent over many lines at once, which lie side by side in memory.
#pragma once

#include <algorithm>
#include <limits>
#include <vector>

// The weights are reach + share at the middle, and one less at each pixel further on.
template <class Sum>
struct Tent {
  int reach;      // the pixels on either side that count
  Sum share = 0;  // the weight of the outermost ones
  Sum weight;     // of all together
  Sum bias = 0;   // goes into every sum
};

enum class Rounding {
  kNearest,
  kDown,     // times one by the weight, cut off
  kDivided,  // divided by it, cut off
};

template <class Sum, class Sample>
class TentSums {
 public:
  TentSums(const Tent<Sum>& tent, int lanes, Rounding rounding, bool renormalize)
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
      Step({.entering = pixel(i + reach),
            .middle = i >= -reach ? pixel(i) : none,
            .leaving = i >= 0 ? pixel(i - reach) : none,
            .left = i >= 0 ? pixel(i - reach - 1) : none});
      if (i < 0) continue;
      Sum before = m_renormalize ? WeightBeyond(reach - i) : 0;
      Sum behind = m_renormalize ? WeightBeyond(i + reach + 1 - length) : 0;
      Write(to(i), m_tent.weight - before - behind, {first, before, last, behind});
    }
  }

 private:
  struct Taps {
    const Sample *entering, *middle, *leaving, *left;
  };
  struct Edges {  // what the sums hold of pixels beyond the edges
    const Sample* first;
    Sum firstWeight;
    const Sample* last;
    Sum lastWeight;
  };

  // The order of these operations is that of all results.
  void Step(const Taps& taps) {
    for (int i = 0; i < m_lanes; ++i) {
      Sum entering = taps.entering[i];
      Sum rise = m_tent.share * entering + m_slope[i];
      m_slope[i] += entering;
      m_total[i] += rise;
      m_total[i] -= m_tent.share * taps.left[i];
      m_slope[i] += static_cast<Sum>(taps.leaving[i] - 2 * taps.middle[i]);
    }
  }

  // Of so many pixels beyond an edge, a whole number.
  Sum WeightBeyond(int pixels) const {
    if (pixels <= 0) return 0;
    auto steps = static_cast<Sum>(int64_t{pixels} * (pixels - 1) / 2);
    return static_cast<Sum>(static_cast<int64_t>(steps + pixels * m_tent.share));
  }

  void Write(Sample* to, Sum weight, const Edges& edges) {
    for (int i = 0; i < m_lanes; ++i) {
      // A double holds these whole numbers exactly.
      double beyond = double{edges.firstWeight} * edges.first[i] + double{edges.lastWeight} * edges.last[i];
      Sum value = m_total[i] - static_cast<Sum>(beyond);
      value = m_rounding == Rounding::kDivided ? value / weight : value * (1 / weight);
      if (m_rounding == Rounding::kNearest) value += Sum{0.5};
      to[i] = static_cast<Sample>(
          std::clamp<int>(static_cast<int>(value), 0, std::numeric_limits<Sample>::max()));
    }
  }

  const Tent<Sum> m_tent;
  const int m_lanes;
  const Rounding m_rounding;
  const bool m_renormalize;
  std::vector<Sample> m_nothing;
  std::vector<Sum> m_total, m_slope;  // the slope is what the next step adds
};
