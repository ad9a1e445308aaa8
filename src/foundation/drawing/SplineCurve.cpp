/*
 * Stores a curve as points, each with the cubic of the segment that starts there, and evaluates it
 * as lines, cosine blends or a spline. Setting points drops the old ones with their coefficients,
 * so ComputeCoefficients has to run before Evaluate in spline mode; the other two modes need only
 * the points. BuildTable samples Evaluate. The interpolation functions at the end keep no state.
 */
#include "foundation/drawing/SplineCurve.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <numbers>

#include "foundation/drawing/CurveHandles.h"

namespace {

constexpr size_t kMaxPoints = 256;

}  // namespace

void CSplineCurve::AddPoint(double x, double y) {
  // Two points at one x would make a segment without width.
  if (!m_points.empty() && m_points.back().x == x)
    m_points.back().y = y;
  else if (m_points.size() < kMaxPoints)
    m_points.push_back({x, y});
}

void CSplineCurve::SetPoints(const POINT* points, int count) {
  m_points.clear();
  for (int i = 0; i < count; ++i) AddPoint(points[i].x, points[i].y);
}

void CSplineCurve::SetPointsFromHandles(const CurveHandleList& handles) {
  m_points.clear();
  for (int i = 0; i < handles.GetCount(); ++i) AddPoint(handles.GetAt(i).x, handles.GetAt(i).y);
}

void CSplineCurve::GetPoints(POINT* points, const CurveHandleList& handles) const {
  // The positions come from the handles, not from the curve, so the smaller count keeps the reads
  // within the handle list.
  int count = std::min(GetPointCount(), handles.GetCount());
  for (int i = 0; i < count; ++i) points[i] = {handles.GetAt(i).x, handles.GetAt(i).y};
}

// The tridiagonal system of the spline whose second derivative is 0 at both ends.
void CSplineCurve::ComputeCoefficients() {
  int last = GetPointCount() - 1;
  // Nothing is computed in mode 1, so a change from there to the spline needs another call.
  if (m_mode == 1 || last < 1) return;

  std::vector<double> mu(last + 1), z(last + 1);
  auto& p = m_points;
  // Forward sweep. For (0,0), (1,1), (2,0) the one inner point gets alpha -6, l 4, mu 0.25 and z
  // -1.5.
  for (int i = 1; i < last; ++i) {
    double before = p[i].x - p[i - 1].x, after = p[i + 1].x - p[i].x;
    double alpha = 3 * (p[i + 1].y - p[i].y) / after - 3 * (p[i].y - p[i - 1].y) / before;
    // With rising x, mu stays below 1/2 and l above 0, so the divisions hold.
    double l = 2 * (p[i + 1].x - p[i - 1].x) - before * mu[i - 1];
    mu[i] = after / l;
    z[i] = (alpha - before * z[i - 1]) / l;
  }
  p[last].c = 0;
  // Runs backwards because each c needs the one after it. The same three points give c = 0, -1.5,
  // 0, and the first segment b = 1.5, d = -0.5, which reaches y = 1 at t = 1.
  for (int i = last - 1; i >= 0; --i) {
    double width = p[i + 1].x - p[i].x;
    p[i].c = z[i] - mu[i] * p[i + 1].c;
    p[i].b = (p[i + 1].y - p[i].y) / width - width * (p[i + 1].c + 2 * p[i].c) / 3;
    p[i].d = (p[i + 1].c - p[i].c) / (3 * width);
  }
}

// An inner point belongs to the segment that starts there. With points out of order the last fit counts.
int CSplineCurve::FindSegment(double x) const {
  auto& p = m_points;
  if (p.size() >= 2 && x == p[0].x) return 0;
  // The equality lets in the last point, which no half-open interval holds: with points at 0, 10
  // and 20, both x = 10 and x = 20 give segment 1.
  for (int i = GetPointCount() - 2; i >= 0; --i)
    if ((p[i].x <= x && x < p[i + 1].x) || x == p[i + 1].x) return i;
  return -1;
}

double CSplineCurve::Evaluate(double x) const {
  int segment = FindSegment(x);
  if (segment < 0) return 0;

  auto& [x0, y, b, c, d] = m_points[segment];
  const Point& next = m_points[segment + 1];
  // The blends take u, which runs from 0 to 1 over the segment; the cubic takes t, in units of x.
  double t = x - x0, u = t / (next.x - x0);
  if (m_mode == 0) return Lerp(y, next.y, u);
  // The formula takes a π of single precision.
  if (m_mode == 1) return Lerp(y, next.y, (1 - std::cos(u * std::numbers::pi_v<float>)) / 2);
  return y + b * t + c * t * t + d * t * t * t;
}

void CSplineCurve::BuildTable(int* table, double yRange, double xStart, double xEnd, double yOffset,
                              int size) const {
  // xEnd itself isn't sampled: 0 to 256 in 256 places ends at 255.
  double step = (xEnd - xStart) / size;
  for (int i = 0; i < size; ++i) {
    double x = xStart + i * step;
    // Holds x within the points, so that the table goes on level at both ends instead of taking
    // Evaluate's 0.
    if (!m_points.empty()) x = std::min(std::max(x, m_points.front().x), m_points.back().x);
    double entry = size - (Evaluate(x) - yOffset) / yRange * size + 0.5;
    // Without a range, or from points out of order, there may be no number that fits.
    table[i] = std::abs(entry) <= INT_MAX ? static_cast<int>(entry) : 0;
  }
}

double Lerp(double a, double b, double t) { return (1 - t) * a + t * b; }

double CubicInterpolate(double y0, double y1, double y2, double y3, double mu) {
  // At mu = 1 the terms add up to y2, and a2 is the slope at y1.
  double a0 = y3 - y2 - y0 + y1, a1 = y0 - y1 - a0, a2 = y2 - y0;
  return a0 * mu * mu * mu + a1 * mu * mu + a2 * mu + y1;
}

double HermiteInterpolate(double y0, double y1, double y2, double y3, double mu, double tension,
                          double bias) {
  // Tension 0 and bias 0 make both weights 1/2, so m0 becomes (y2 - y0) / 2.
  double before = (1 + bias) * (1 - tension) / 2, after = (1 - bias) * (1 - tension) / 2;
  double m0 = (y1 - y0) * before + (y2 - y1) * after;
  double m1 = (y2 - y1) * before + (y3 - y2) * after;
  double mu2 = mu * mu, mu3 = mu2 * mu;
  return (2 * mu3 - 3 * mu2 + 1) * y1 + (mu3 - 2 * mu2 + mu) * m0 + (mu3 - mu2) * m1 +
         (3 * mu2 - 2 * mu3) * y2;
}
