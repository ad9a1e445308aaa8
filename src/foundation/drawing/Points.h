// Points between the pixels.
#pragma once

struct DoublePoint {
  double x, y;
};

struct FloatPoint {
  float x, y;
};
