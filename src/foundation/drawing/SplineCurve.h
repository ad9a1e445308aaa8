// A smooth curve through control points, and the formulas of its family.
#pragma once

#include <vector>

#include "platform/Types.h"

class CurveHandleList;

class CSplineCurve {
 public:
  // No points, and the natural cubic spline.
  void Reset() { *this = {}; }

  // Takes the first 256 points, in rising order of x. A point at the x of the one before takes its place.
  void SetPoints(const POINT* points, int count);
  void SetPointsFromHandles(const CurveHandleList& handles);
  // Writes the positions of as many handles as the curve has points.
  void GetPoints(POINT* points, const CurveHandleList& handles) const;
  int GetPointCount() const { return static_cast<int>(m_points.size()); }

  // 0 straight lines, 1 cosine blends, anything else the natural cubic spline.
  void SetMode(int mode) { m_mode = mode; }

  // Needed after new points, before a spline is evaluated.
  void ComputeCoefficients();

  // 0 outside the points, and with fewer than two.
  double Evaluate(double x) const;

  // Samples the curve at `size` places from xStart on. Entries grow downwards as on a screen: `size` where
  // the curve is at yOffset, 0 where it is at yOffset + yRange.
  void BuildTable(int* table, double yRange, double xStart, double xEnd, double yOffset, int size) const;

 private:
  // Behind each point but the last the curve is y + b t + c t² + d t³, with t counted from its x.
  struct Point {
    double x, y, b = 0, c = 0, d = 0;
  };

  void AddPoint(double x, double y);
  int FindSegment(double x) const;

  std::vector<Point> m_points;
  int m_mode = 2;
};

double Lerp(double a, double b, double t);

// Through four values at equal distances: y1 at mu = 0, y2 at mu = 1.
double CubicInterpolate(double y0, double y1, double y2, double y3, double mu);

// Tension 1 flattens the tangents, bias shifts them towards the first or the last pair.
double HermiteInterpolate(double y0, double y1, double y2, double y3, double mu, double tension, double bias);
