// Gives what a pixel loses to a palette to the neighbours that are still to come, in sixteenths: 7 to the
// next one, 3, 5 and 1 to those below it.
#pragma once

#include <algorithm>
#include <array>
#include <vector>

#include "platform/Types.h"

class CErrorDiffusion {
 public:
  explicit CErrorDiffusion(int width) : m_width(width), m_errors(width + 2) {}

  // Maps a row of blue, green, red. `limit` bounds what a channel takes over, `pick` answers the index for a
  // colour and writes what that index shows. Rows run to and fro, or the errors would drift to one side.
  template <class Limit, class Pick>
  void MapRow(const uint8_t* row, uint8_t* indices, bool backwards, const Limit& limit, const Pick& pick) {
    int step = backwards ? -1 : 1;
    int x = backwards ? m_width - 1 : 0;
    std::array<int, 3> next = {}, below = {}, last = {};
    for (int left = m_width; left > 0; --left, x += step) {
      std::array<int, 3> color, shown;
      for (int i = 0; i < 3; ++i) {
        int correction = limit((next[i] + m_errors[x + 1][i] + 8) >> 4);
        color[i] = std::clamp(row[3 * x + i] + correction, 0, 255);
      }
      indices[x] = static_cast<uint8_t>(pick(color, shown));
      for (int i = 0; i < 3; ++i) {
        int error = color[i] - shown[i];
        next[i] = 7 * error;
        m_errors[x + 1 - step][i] = static_cast<int16_t>(below[i] + 3 * error);
        below[i] = last[i] + 5 * error;
        last[i] = error;
      }
    }
    for (int i = 0; i < 3; ++i) m_errors[x + 1 - step][i] = static_cast<int16_t>(below[i]);
  }

 private:
  int m_width;
  std::vector<std::array<int16_t, 3>> m_errors;  // for the next row, with one more pixel on each side
};
