// The steps from a mosaic of red, green and blue cells to a picture, one after the other over a band of rows,
// in the mosaic's own pixels. They take every code that spells out its pattern.
#pragma once

#include <array>
#include <cmath>
#include <functional>
#include <optional>
#include <vector>

#include "develop/settings/RawParams.h"
#include "imaging/core/DIB.h"

// The white of the light: samples are brought to it before colours are compared, and back afterwards.
struct ColorBalance {
  std::array<float, 4> factors = {1, 1, 1, 1}, inverse = {1, 1, 1, 1};
};
ColorBalance ComputeBalanceFactors(const CDemosaikParams& params);

inline int Balance(int sample, float factor) {
  return static_cast<int>(std::lrint(std::min(65535.0f, static_cast<float>(sample) * factor)));
}

// What the passes are to do; nothing for parameters that they can't serve.
struct BayerPlan {
  bool quick = false;  // each colour is estimated once, and no noise is taken from the differences
  int medianSize = 3;  // or 5
};
std::optional<BayerPlan> PlanBayerPasses(const CDemosaikParams& params);

// Green minus red and green minus blue at a pixel.
struct ColorDifferences {
  int32_t red, blue;
};

class BayerPasses {
 public:
  // What becomes of cells of a second green.
  enum class SecondGreen { kStays, kIsGreen };
  // Heard after each row; `count` rows of the pass that began at `base` are done. False stops the pass.
  using Report = std::function<bool(int base, int row, int count)>;

  BayerPasses(const CDIB& image, const CDemosaikParams& params, SecondGreen secondGreen, Report report);

  // Each is false when it was stopped.
  bool ApplyColorBalance(int base);
  bool InterpolateGreen(int base);
  bool InterpolateRedAtBlueBlueAtRed(int base);
  bool InterpolateRedAndBlueAtGreen(int base);
  bool EnhanceGreen(int base);
  bool MedianFilter3x3(int base);
  bool MedianFilter5x5(int base);
  bool InterpolateBorder(int base, int borderWidth);
  bool UndoColorBalance(int base);

  // What a pass keeps away from: rows below and above, and columns at both sides.
  struct Margins {
    int below, above, left, right;
  };
  // Calls body(y, x) for the pixels of the band inside the margins, in order.
  template <class Body>
  bool ForPixels(int base, const Margins& margins, const Body& body) const {
    for (int y = m_firstRow + margins.below, count = 0; y < m_endRow - margins.above; ++y) {
      for (int x = margins.left; x < m_width - margins.right; ++x) body(y, x);
      if (!m_report(base, y, ++count)) return false;
    }
    return true;
  }

  uint16_t* WordsAt(int y, int x) const { return m_rows[y] + size_t{4} * x; }
  ColorDifferences& DifferencesAt(int y, int x) {
    return m_differences[size_t(y - m_firstRow) * m_width + x];
  }

 private:
  int ColorAt(int y, int x) const { return m_colors[y & 7][x & 1]; }
  int SampleAt(int y, int x) const { return WordsAt(y, x)[ColorAt(y, x)]; }
  void EstimateFrom(int y, int x, int color, const int (&places)[4][2]);
  template <class Filter>
  void RebuildWith(int y, int x, const Filter& filter);

  const int m_width, m_height;
  int m_firstRow, m_endRow;
  const SecondGreen m_secondGreen;
  const Report m_report;
  const bool m_isBalanced;
  const ColorBalance m_balance;
  int m_colors[8][2];
  std::vector<uint16_t*> m_rows;
  std::vector<ColorDifferences> m_differences;  // of the band's pixels
};

// All of them in their order, over the parameters' band. False when they were stopped.
bool RunBayerPasses(const CDIB& image, const CDemosaikParams& params, const BayerPlan& plan);
