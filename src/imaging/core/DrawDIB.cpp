#include "imaging/core/DrawDIB.h"

#include "imaging/core/DIB.h"
#include "imaging/core/DrawDIBScaled.h"
#include "platform/gdi/Blits.h"

// The platform knows only rows without further padding.
static bool HasPlainRows(const CDIBHandle& dib) {
  return dib && dib->GetBits() && dib->GetStride() == RowBytes(dib->GetWidth(), dib->GetBitCount());
}

bool DrawDIB(const CDIBHandle& dib, HDC context, const RECT& rect, int stretchMode) {
  if (!HasPlainRows(dib) || dib->HasAlpha()) return false;
  auto* info = reinterpret_cast<const BITMAPINFO*>(dib->GetInfoHeader());
  int width = dib->GetWidth(), height = dib->GetHeight();
  if (rect.right - rect.left == width && rect.bottom - rect.top == height) {
    return SetDIBitsToDevice(context, rect.left, rect.top, width, height, 0, 0, 0, height, dib->GetBits(),
                             info, DIB_RGB_COLORS) != 0;
  }
  if (stretchMode != 0) SetStretchBltMode(context, stretchMode);
  return StretchDIBits(context, rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top, 0, 0,
                       width, height, dib->GetBits(), info, DIB_RGB_COLORS, SRCCOPY) != 0;
}

bool DrawDIBToRect(const CDIBHandle& dib, HDC context, const RECT& rect) {
  return DrawDIBPart(context, rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top, dib, 0, 0,
                     0, 0, true) != 0;
}

int DrawDIBPart(HDC context, int x, int y, int width, int height, const CDIBHandle& dib, int sourceX,
                int sourceY, int sourceWidth, int sourceHeight, bool fromTop) {
  if (!HasPlainRows(dib)) return 0;
  if (sourceWidth == 0) sourceWidth = dib->GetWidth();
  if (sourceHeight == 0) sourceHeight = dib->GetHeight();
  return DrawDIBScaled({context, x, y, width, height},
                       reinterpret_cast<const BITMAPINFO*>(dib->GetInfoHeader()), dib->GetBits(),
                       {sourceX, sourceY, sourceWidth, sourceHeight, fromTop});
}
