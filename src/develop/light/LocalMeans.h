// The means of a grey plane over squares around its pixels.
#pragma once

#include "imaging/core/DIBHandle.h"

class LocalMeans {
 public:
  // Squares reach so many pixels to each side, and are cut at the borders. `scratch` is another plane of that
  // size, `reach` the furthest that Row will move. Empty without memory.
  LocalMeans(const CDIB& plane, const CDIB& scratch, int radius, int reach);
  explicit operator bool() const { return !m_means.IsNull(); }

  // The row, moved by so many columns. Beyond the plane its outermost pixels go on.
  const uint8_t* Row(int y, int dx) const;

 private:
  const int m_margin;  // the means go on beyond both sides by so many columns
  CDIBHandle m_means;
};
