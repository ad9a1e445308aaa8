// The soft round tip with which a stroke is painted into its mask: white in the middle, black around. The
// last one is kept.
#pragma once

#include "imaging/core/DIBHandle.h"

class CBrushTipCache {
 public:
  // Greys of 8 or 16 bits, in pixels; the tip is wider than the brush by the feather on every side. Empty
  // when there is no such tip, or no memory for it; the one before stays then.
  CDIBHandle GetBrushTip(int diameter, int feather, int bits);

 private:
  CDIBHandle m_tip;
  int m_diameter = 0, m_feather = 0;
};
