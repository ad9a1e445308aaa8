// Makes 24-bit pixels of rows in any format: the high bytes of 16-bit channels, and no alpha.
#pragma once

#include <vector>

#include "imaging/core/DIB.h"

// `colors` holds one for each index that a pixel can name. An unknown format leaves the target.
void ExpandRowTo24(DIBPixelFormat format, const RGBQUAD* colors, const uint8_t* row, int width,
                   uint8_t* target);

// The rows of an image, one after the other.
class CRowExpander {
 public:
  explicit CRowExpander(const CDIB& dib);

  // Row y in memory order; it lasts until the next one is read.
  const uint8_t* Read(int y);

 private:
  const CDIB& m_dib;
  DIBPixelFormat m_format;
  std::vector<uint8_t> m_row;
};
