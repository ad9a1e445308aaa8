// The arithmetic of a convolution, for one row of bytes.
#pragma once

#include <algorithm>
#include <array>
#include <span>
#include <vector>

#include "platform/Types.h"

class ConvolvedRow {
 public:
  // Weights of a square with so many pixels a side. Sums are divided by the divisor, or by the sum of the
  // weights when that is 0 or 1; 0 and 1 divide nothing.
  ConvolvedRow(std::span<const int32_t> weights, int side, int divisor, int offset);

  // What a pixel among equal ones becomes.
  uint8_t Flat(uint8_t value) const { return m_flat[value]; }

  // Pixels of three bytes. `rowAt(i)` is row i of the weights' square, whose first column belongs to the
  // first byte that is written.
  template <class RowAt>
  void Write(const RowAt& rowAt, uint8_t* to, int count) const {
    for (int first = 0; first < count; first += kBlock) {
      int length = std::min(kBlock, count - first);
      Sums sums;
      Begin(sums, length);
      for (const Taps& taps : m_taps) {
        const uint8_t* from[kTaps];
        for (int i = 0; i < kTaps; ++i) from[i] = rowAt(taps.rows[i]) + 3 * taps.columns[i] + first;
        Add(sums, from, taps.weights, length);
      }
      Finish(sums, to + first, length);
    }
  }

 private:
  static constexpr int kBlock = 2048;  // sums that stay in the nearest cache
  union Sums {
    int16_t narrow[kBlock];
    int32_t middle[kBlock];
    int64_t wide[kBlock];
  };
  enum class Width { kNarrow, kMiddle, kWide };

  // So many weights are added at once, or reading and writing the sums would take as long as the rest.
  static constexpr int kTaps = 5;
  struct Taps {
    int rows[kTaps] = {}, columns[kTaps] = {};
    int32_t weights[kTaps] = {};
  };

  void Begin(Sums& sums, int length) const;
  void Add(Sums& sums, const uint8_t* const* from, const int32_t* weights, int length) const;
  void Finish(const Sums& sums, uint8_t* to, int length) const;

  std::vector<Taps> m_taps;
  int64_t m_divisor;
  int m_offset;
  Width m_width;  // the shortest integers that hold every sum
  std::array<uint8_t, 256> m_flat;
};
