/*
 * Turns a row of each known pixel format into blue, green, red bytes by picking the conversion
 * that fits, so that callers can walk an image without knowing its format. The reader keeps a
 * single row buffer that a later read overwrites, while rows that have 24 bits already are handed
 * out straight from the image.
 */
#include "imaging/conversion/ExpandRow.h"

#include <algorithm>

#include "imaging/conversion/ConvertRows.h"
#include "imaging/core/RowOps.h"

void ExpandRowTo24(DIBPixelFormat format, const RGBQUAD* colors, const uint8_t* row, int width,
                   uint8_t* target) {
  switch (format) {
    case kFormat24: std::copy_n(row, 3 * width, target); return;
    case kFormat32: return ConvertRow32To24(row, target, width);
    case kFormat64: return Convert64To24(row, target, width);
    case kFormatGrey16: return ConvertGrey16To24(row, target, width);
    case kFormat555: return ConvertRow555To24(row, target, width);
    // Grey indices go through the table too, so greys that stand there in another order come out
    // right.
    case kFormatGrey1:
    case kFormatPalette1: return ExpandRow1ToBgr(row, target, width, colors);
    case kFormatGrey4:
    case kFormatPalette4: return ExpandRow4ToBgr(row, target, width, colors);
    case kFormatGrey8:
    case kFormatPalette8: return ExpandRow8ToBgr(row, target, width, colors);
    case kFormatNone: return;
  }
}

CRowExpander::CRowExpander(const CDIB& dib) : m_dib(dib), m_format(dib.GetPixelFormat()) {
  // size_t keeps the product from overflowing an int.
  if (m_format != kFormat24) m_row.resize(size_t{3} * dib.GetWidth());
}

const uint8_t* CRowExpander::Read(int y) {
  if (m_format == kFormat24) return m_dib.GetRow(y);
  ExpandRowTo24(m_format, m_dib.GetPalette(), m_dib.GetRow(y), m_dib.GetWidth(), m_row.data());
  return m_row.data();
}
