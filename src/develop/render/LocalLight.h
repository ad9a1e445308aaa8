// Lighting of a development: how dark and how bright the surroundings of a pixel are, and what becomes of its
// levels there.
#pragma once

#include <cmath>
#include <memory>
#include <optional>

#include "develop/light/LCELightCurve.h"
#include "develop/light/LocalContrastGains.h"
#include "imaging/core/DIB.h"

class LocalLight {
 public:
  using Curve = CLCELightCurve::Curve;

  // The images of the levels cover the whole picture or, when it reaches beyond them, the region alone.
  // Nothing when they are missing or too small.
  static std::optional<LocalLight> Create(const CDIBHandle& minimum, const CDIBHandle& maximum,
                                          const RECT& region, const Curve& brightening,
                                          const Curve& darkening, bool is16Bit);

  // Whether they tell of so large a picture.
  bool Covers(SIZE picture) const {
    return m_corner == POINT{} && m_minimum->GetWidth() >= picture.cx &&
           m_maximum->GetWidth() >= picture.cx && m_minimum->GetHeight() >= picture.cy &&
           m_maximum->GetHeight() >= picture.cy;
  }

  // Levels of the surroundings from a column on, counted from the picture's top left.
  const uint8_t* GetDark(int y, int x) const { return GetPlace(*m_minimum, y, x); }
  const uint8_t* GetBright(int y, int x) const { return GetPlace(*m_maximum, y, x); }

  // A level of 8 or 16 bits, which may lie outside the range and so may the result.
  template <int full>
  int Map(int level, uint8_t dark, uint8_t bright) const {
    const float gain = m_darkening[dark];
    const int limited = level < 0 ? 0 : level > full ? full : level;
    float tone = m_curves->rows[bright][full > 255 ? limited >> 8 : limited];
    if (full > 255) tone *= static_cast<float>(level);
    // Curves of wild settings lead far beyond all whole numbers.
    constexpr float kFar = 1 << 30;
    const float lit = std::floor(tone * gain + (1 - gain) * full + 0.5F);
    return static_cast<int>(!(lit < kFar) ? kFar : lit > -kFar ? lit : -kFar);
  }

 private:
  const uint8_t* GetPlace(const CDIB& levels, int y, int x) const {
    return levels.GetRow(levels.GetHeight() - 1 - (y - m_corner.y)) + (x - m_corner.x);
  }

  CDIBHandle m_minimum, m_maximum;
  POINT m_corner = {};  // of those images, in the picture
  std::unique_ptr<LocalCurveTable> m_curves;
  std::array<float, 256> m_darkening = {};
};
