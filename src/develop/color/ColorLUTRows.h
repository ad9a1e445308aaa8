// Takes rows of pixels through a colour table with three inputs and outputs: red, green and blue.
#pragma once

#include <vector>

#include "develop/color/ColorLUT.h"
#include "imaging/core/Pixels.h"

class ColorLUTRows {
 public:
  // The table must stay as it is meanwhile.
  explicit ColorLUTRows(const CColorLUT& table);

  // Source and target may be one. The alpha stays.
  void Map(const Bgr24* from, Bgr24* to, int count) const;
  void Map(const Rgba64* from, Rgba64* to, int count) const;

 private:
  template <class Pixel>
  void MapPixels(const Pixel* from, Pixel* to, int count) const;

  const CColorLUT& m_table;
  std::vector<std::array<uint32_t, 4>> m_nodes;  // blue, green, red and nothing; empty without wide registers
};
