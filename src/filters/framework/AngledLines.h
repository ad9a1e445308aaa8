// The pixels of a picture in parallel lines at an angle, for filters that draw strokes along them.
#pragma once

#include <span>
#include <vector>

#include "imaging/core/DIB.h"
#include "imaging/core/Progress.h"

struct AngledLineSample {
  int x, y;  // row y in memory order
  uint8_t blue, green, red;
};

// What lies inside the picture; empty where the line passes it by.
struct AngledLine {
  std::span<const AngledLineSample> samples;
  int first = -1;  // the column of the first one, or its row where lines are steep
};

class CAngledLines {
 public:
  // For 24-bit pictures; the angle is in degrees. Reports the finished lines. False when it fails or is
  // stopped.
  bool Build(const CDIB& source, int angle, const Progress& progress = {});

  int GetCount() const { return static_cast<int>(m_lines.size()); }
  int GetDirection() const { return m_direction; }  // -1 or 1
  const AngledLine* GetLine(int index) const {      // null outside
    return index >= 0 && index < GetCount() ? &m_lines[index] : nullptr;
  }

 private:
  std::vector<AngledLine> m_lines;
  PixelBlock m_samples;  // of all lines
  int m_direction = 0;
};
