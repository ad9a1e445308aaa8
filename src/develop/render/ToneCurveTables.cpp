#include "develop/render/ToneCurveTables.h"

#include <cmath>
#include <numeric>

#include "foundation/drawing/SplineCurve.h"
#include "imaging/core/FillTable.h"
#include "imaging/core/SaturateToInt.h"

bool BuildCurveTable(const CurveNodes& curve, std::span<int> table) {
  constexpr double kScale = 1000;
  if (curve.NodeCount > CurveNodes::kMaxNodes) return false;
  const auto scale = [](double share) { return std::isnan(share) ? 0 : SaturateToInt(share * kScale + 0.5); };
  std::vector<POINT> points;
  for (int i = 0; i < curve.NodeCount; ++i)
    points.push_back({scale(curve.NodesX[i]), scale(1 - curve.NodesY[i])});
  const bool isIdentity = curve.NodeCount == 2 && curve.NodesX[0] == 0 && curve.NodesY[0] == 0 &&
                          curve.NodesX[1] == 1 && curve.NodesY[1] == 1;
  CSplineCurve spline;
  spline.SetPoints(points.data(), static_cast<int>(points.size()));
  if (isIdentity || spline.GetPointCount() < 2) {
    std::iota(table.begin(), table.end(), 0);
    return true;
  }
  spline.ComputeCoefficients();
  spline.BuildTable(table.data(), kScale, 0, kScale, 0, static_cast<int>(table.size()));
  return true;
}

bool ToneCurveTables::Prepare(const Curves& curves, int length, bool isGrey) {
  if (!IsEmpty() && length == m_length && isGrey == m_isGrey && curves == m_curves) return true;
  m_levels.clear();
  std::array<std::vector<int>, 4> tables;
  for (size_t i = 0; i < tables.size(); ++i) {
    tables[i].resize(length);
    if (!BuildCurveTable(isGrey && i > 0 ? CurveNodes() : curves[i], tables[i])) return false;
  }
  const int last = length - 1;
  std::vector<uint16_t> levels(size_t{3} * length);
  for (int channel = 0; channel < 3; ++channel) {
    const double gamma = curves[0].Gamma * (isGrey ? 1.0 : curves[channel + 1].Gamma.value),
                 power = gamma > 0 ? 1 / gamma : 1;
    FillTable(std::span(levels).subspan(size_t{1} * channel * length, length), [&](int i) {
      const int level = tables[0][std::clamp(tables[channel + 1][i], 0, last)];
      const double share = static_cast<double>(std::max(level, 0)) / last,
                   raised = power == 1 ? share : std::pow(share, power);  // which takes its time for 1, too
      return static_cast<uint16_t>(std::clamp(SaturateToInt(raised * last + 0.5), 0, last));
    });
  }
  m_levels = std::move(levels);
  m_curves = curves, m_length = length, m_isGrey = isGrey;
  return true;
}
