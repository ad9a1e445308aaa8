// Looks up what a gamma makes of a channel value.
#pragma once

#include <array>

#include "platform/gdi/BitmapHeaders.h"

class CGammaTable {
 public:
  CGammaTable() { Build(); }

  // Above 1 the middle tones become brighter; 0 stands for 1.
  void SetGamma(double gamma);
  double GetGamma() const { return m_gamma; }

  // Target and source may be one.
  void ApplyToRow8(const uint8_t* from, uint8_t* to, int count) const;
  void ApplyToRow24(const uint8_t* from, uint8_t* to, int pixels) const { ApplyToRow8(from, to, pixels * 3); }
  void ApplyToRow24InPlace(uint8_t* row, int pixels) const { ApplyToRow24(row, row, pixels); }
  void ApplyToRow555(const WORD* from, WORD* to, int pixels) const;
  void ApplyToPalette(RGBQUAD* colors, int count) const;

 private:
  void Build();

  double m_gamma = 1;
  std::array<uint8_t, 256> m_table8;
  std::array<WORD, 32> m_table5;
};
