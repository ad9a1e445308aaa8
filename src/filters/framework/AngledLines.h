// The pixels of a picture in parallel lines at an angle, for filters that draw strokes along them.
#pragma once

#include <memory>
#include <vector>

#include "imaging/core/DIB.h"
#include "imaging/core/Progress.h"

struct AngledLineSample {
  int x, y;  // row y in memory order
  BYTE blue, green, red;
};

struct AngledLine {
  AngledLineSample* samples = nullptr;  // by the column, or by the row where lines are steep
  int first = -1, last = -1;            // what lies inside the picture, and no other sample is set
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
  std::unique_ptr<AngledLineSample[]> m_samples;
  int m_direction = 0;
};
