#include "develop/corrections/RedEyes.h"

#include <algorithm>
#include <cmath>

RedEyes::RedEyes(std::span<const RECT> frames, std::span<const Real<double>> darkening) {
  for (size_t i = 0; i < frames.size(); ++i) {
    const RECT& frame = frames[i];
    auto middle = [](int64_t a, int64_t b) { return static_cast<double>((a + b) / 2); };
    const Eye eye = {.centreX = middle(frame.left, frame.right),
                     .centreY = middle(frame.top, frame.bottom),
                     .radius = (double{1} * frame.right - frame.left) * 0.5,
                     .darkening = std::isfinite(darkening[i]) ? darkening[i].value : 0};
    if (eye.radius > 0) m_eyes.push_back(eye);
    m_largest = std::max(m_largest, eye.radius);
  }
  std::ranges::sort(m_eyes, {}, &Eye::centreY);
}

void RedEyes::FillRow(int y, int left, Row& row) const {
  std::fill(row.mask.begin() + row.first, row.mask.begin() + row.end, 0);
  std::fill(row.darkening.begin() + row.first, row.darkening.begin() + row.end, 0);
  const int width = static_cast<int>(row.mask.size());
  row.first = width, row.end = 0;
  auto add = [](double& sum, double more) { sum = std::clamp(sum + more, 0.0, 1.0); };
  // Only those that can reach the row.
  for (auto eye = std::ranges::lower_bound(m_eyes, y - m_largest, {}, &Eye::centreY);
       eye != m_eyes.end() && eye->centreY < y + m_largest; ++eye) {
    const double dy = y - eye->centreY, reach = eye->radius * eye->radius - dy * dy;
    if (!(reach > 0)) continue;
    const double middle = eye->centreX - left, half = std::sqrt(reach);
    const int first = static_cast<int>(std::clamp(std::floor(middle - half), 0.0, double{1} * width));
    const int end = static_cast<int>(std::clamp(std::ceil(middle + half) + 1, 0.0, double{1} * width));
    for (int x = first; x < end; ++x) {
      const double dx = x - middle, distance = std::sqrt(dx * dx + dy * dy) / eye->radius;
      if (!(distance < 1)) continue;
      add(row.mask[x], std::min(2 * (1 - distance), 1.0));
      add(row.darkening[x], std::clamp(2.857 * (0.7 - distance), 0.0, 1.0) * eye->darkening);
    }
    if (first < end) row.first = std::min(row.first, first), row.end = std::max(row.end, end);
  }
  row.first = std::min(row.first, row.end);
}
