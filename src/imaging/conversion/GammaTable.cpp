/*
 * Raises channel values to 1 / gamma by way of two tables, one for 8-bit channels and one for
 * 5-bit ones. They are built at construction and again when the gamma changes, so that applying
 * them is a plain lookup.
 */
#include "imaging/conversion/GammaTable.h"

#include <cmath>

void CGammaTable::SetGamma(double gamma) {
  // The exponent would divide by 0.
  if (gamma == 0) gamma = 1;
  if (gamma == m_gamma) return;
  m_gamma = gamma;
  Build();
}

// With gamma 2, the value 64 gives sqrt(64 / 255) * 255 = 127.75, stored as 127.
void CGammaTable::Build() {
  // Cut off, not rounded: even a gamma of 1 makes some values one lower.
  for (size_t i = 0; i < m_table8.size(); ++i)
    m_table8[i] = static_cast<uint8_t>(std::pow(i * (1 / 255.0), 1 / m_gamma) * 255);
  for (size_t i = 0; i < m_table5.size(); ++i)
    m_table5[i] = static_cast<WORD>(std::pow(i * (1 / 31.0), 1 / m_gamma) * 31);
}

void CGammaTable::ApplyToRow8(const uint8_t* from, uint8_t* to, int count) const {
  for (int i = 0; i < count; ++i) to[i] = m_table8[from[i]];
}

void CGammaTable::ApplyToRow555(const WORD* from, WORD* to, int pixels) const {
  for (int i = 0; i < pixels; ++i) {
    WORD w = from[i];
    // Bit 15 comes out as 0.
    to[i] = static_cast<WORD>(m_table5[w >> 10 & 31] << 10 | m_table5[w >> 5 & 31] << 5 | m_table5[w & 31]);
  }
}

void CGammaTable::ApplyToPalette(RGBQUAD* colors, int count) const {
  for (int i = 0; i < count; ++i)
    for (uint8_t* channel : {&colors[i].rgbBlue, &colors[i].rgbGreen, &colors[i].rgbRed})
      *channel = m_table8[*channel];
}
