// The second pass over a page that is to have the colours that suit it best: they are known only when all of
// it has been seen.
#pragma once

#include "imaging/conversion/ColorQuantizer.h"
#include "imaging/core/DIB.h"

class CPaletteMapping {
 public:
  // Empty without memory.
  static std::unique_ptr<CPaletteMapping> Make(SIZE size);

  // The page in 24 bits, which the first pass fills.
  const CDIB& GetPicture() const { return *m_picture; }
  // Ends the first pass; answers how many colours there are.
  int FindColors(RGBQUAD colors[256]);
  void MapRow(const uint8_t* row, uint8_t* indices) { m_quantizer.MapRow(row, indices); }

 private:
  explicit CPaletteMapping(CDIBHandle picture);

  CDIBHandle m_picture;
  CColorQuantizer m_quantizer;
};
