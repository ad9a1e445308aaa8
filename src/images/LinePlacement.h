// Where the lines of a page go that comes in steps: rows or columns, from either side, or rows by their
// numbers.
#pragma once

#include "imaging/core/DIB.h"
#include "plugins/PlugInRecords.h"

class CLinePlacement {
 public:
  // `order` is one of IDP_ROWS_DOWN and its sisters.
  CLinePlacement(DWORD order, SIZE size, bool topDown) : m_order(order), m_size(size), m_topDown(topDown) {}

  bool IsColumns() const { return m_order & (IDP_COLUMNS_RIGHT | IDP_COLUMNS_LEFT); }
  bool IsSingleRows() const { return m_order & IDP_SINGLE_ROWS; }
  // Whether the lines begin at the upper or the right edge. Whole pages are scaled from the other two.
  bool IsFromEnd() const { return m_order & (IDP_ROWS_DOWN | IDP_COLUMNS_LEFT); }
  SIZE GetSize() const { return m_size; }
  int GetLineCount() const { return IsColumns() ? m_size.cx : m_size.cy; }
  int GetLineLength() const { return IsColumns() ? m_size.cy : m_size.cx; }

  // Row y of the picture in the image's memory.
  uint8_t* GetRow(const CDIB& image, int y) const { return image.GetRow(m_topDown ? y : m_size.cy - 1 - y); }
  // Writes a line, counted as they arrive or, for single rows, from the top. Columns have whole bytes.
  void Put(const CDIB& image, int line, const uint8_t* pixels) const;
  // The part of the picture that these lines fill.
  RECT GetArea(int first, int end) const;

 private:
  const DWORD m_order;
  const SIZE m_size;
  const bool m_topDown;
};
