#include "imaging/core/DrawDIB.h"

#include "imaging/core/DIB.h"
#include "imaging/core/DrawDIBScaled.h"

bool DrawDIBToRect(const CDIBHandle& dib, HDC context, const RECT& rect) {
  return DrawDIBPart(context, rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top, dib, 0, 0,
                     0, 0, true) != 0;
}

int DrawDIBPart(HDC context, int x, int y, int width, int height, const CDIBHandle& dib, int sourceX,
                int sourceY, int sourceWidth, int sourceHeight, bool fromTop) {
  // The platform knows only rows without further padding.
  if (!dib || !dib->GetBits() || dib->GetStride() != RowBytes(dib->GetWidth(), dib->GetBitCount())) return 0;
  if (sourceWidth == 0) sourceWidth = dib->GetWidth();
  if (sourceHeight == 0) sourceHeight = dib->GetHeight();
  return DrawDIBScaled({context, x, y, width, height},
                       reinterpret_cast<const BITMAPINFO*>(dib->GetInfoHeader()), dib->GetBits(),
                       {sourceX, sourceY, sourceWidth, sourceHeight, fromTop});
}
