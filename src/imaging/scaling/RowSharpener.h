// Gives reduced pictures back some of their crispness, row by row: each row is sharpened with its two
// neighbours, so it comes out one row late.
#pragma once

#include <vector>

#include "platform/Types.h"

class CRowSharpener {
 public:
  // Pixels of 8 bits (greys) or 24.
  void Init(SIZE size, int bits);

  // True when a finished row was written. After the last row one more call, whose row isn't read, gives out
  // the one that is still due. Pictures with a side below 3 pass as they are, and at once.
  bool ProcessRow(const uint8_t* row, uint8_t* target);

  // Sharpens a packed bitmap of 8 or 24 bits in place; false for others.
  static bool SharpenPackedDIB(HGLOBAL bitmap);

 private:
  uint8_t* GetRow(int y) { return m_rows.data() + static_cast<size_t>(y % 3) * m_rowBytes; }

  int m_height = 0, m_pixelBytes = 0, m_rowBytes = 0;
  int m_calls = 0;
  bool m_tooSmall = true;
  std::vector<uint8_t> m_rows;  // the last three
};
