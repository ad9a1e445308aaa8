// Where red eyes lie in a picture, and how much each of its pixels belongs to one.
#pragma once

#include <span>
#include <vector>

#include "foundation/Real.h"
#include "platform/Types.h"

class RedEyes {
 public:
  // The frames of the eyes, rows counted from the top, and how much each is to be darkened, from 0 to 1.
  RedEyes(std::span<const RECT> frames, std::span<const Real<double>> darkening);

  // How a row's pixels belong to eyes. All are 0 outside of `first` to `end`.
  struct Row {
    explicit Row(int width) : mask(width), darkening(width) {}
    std::vector<double> mask, darkening;
    int first = 0, end = 0;
  };
  // For the columns from `left` on, as many as the row has.
  void FillRow(int y, int left, Row& row) const;

 private:
  struct Eye {
    double centreX, centreY, radius, darkening;
  };
  std::vector<Eye> m_eyes;  // from the top to the bottom
  double m_largest = 0;
};
