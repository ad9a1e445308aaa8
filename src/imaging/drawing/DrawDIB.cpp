/*
 * Draws images into a device context in two ways. DrawDIB first converts the image to a form the
 * platform accepts and then lets the platform copy or stretch it. DrawDIBToRect and DrawDIBPart
 * convert nothing: they hand the image's own header and pixels to DrawDIBScaled.
 */
#include "imaging/drawing/DrawDIB.h"

#include "imaging/conversion/ConvertDIB.h"
#include "imaging/drawing/DrawDIBScaled.h"
#include "imaging/processing/AlphaChannel.h"
#include "platform/gdi/Blits.h"

namespace {

// The platform knows only rows without further padding.
bool HasPlainRows(const CDIBHandle& dib) {
  // The platform derives the stride from width and depth alone: 5 pixels of 24 bits take 15 bytes,
  // padded to 16. Any other stride would shear the picture.
  return dib && dib->GetBits() && dib->GetStride() == RowBytes(dib->GetWidth(), dib->GetBitCount());
}

// The platform knows neither 16-bit channels nor alpha nor strips.
CDIBHandle MakeDrawable(const CDIBHandle& dib, COLORREF background) {
  // A null image takes the default branch; the caller finds unusable results with HasPlainRows.
  switch (dib ? dib->GetPixelFormat() : kFormatNone) {
    case kFormat64: return ConvertDIB64To24(dib, nullptr, nullptr);
    case kFormatGrey16: return ConvertDIBGrey16To24(dib, nullptr, nullptr);
    case kFormat32: return FlattenAlphaOntoColor(dib, background);
    default: return MakeDIBContiguous(dib);
  }
}

}  // namespace

bool DrawDIB(const CDIBHandle& source, HDC context, const RECT& rect, int stretchMode) {
  SIZE size{rect.right - rect.left, rect.bottom - rect.top};
  bool isWhole = source && size.cx == source->GetWidth() && size.cy == source->GetHeight();
  // What shows through is red where the image has its own size, so that a mistake is seen, and black
  // elsewhere.
  CDIBHandle dib = MakeDrawable(source, isWhole ? RGB(255, 0, 0) : RGB(0, 0, 0));
  if (!HasPlainRows(dib)) return false;
  auto* info = reinterpret_cast<const BITMAPINFO*>(dib->GetInfoHeader());
  int width = dib->GetWidth(), height = dib->GetHeight();
  if (isWhole) {
    return SetDIBitsToDevice(context, rect.left, rect.top, width, height, 0, 0, 0, height, dib->GetBits(),
                             info, DIB_RGB_COLORS) != 0;
  }
  // Mode 0 keeps the context's own mode. Any other stays set in the context after the call.
  if (stretchMode != 0) SetStretchBltMode(context, stretchMode);
  return StretchDIBits(context, rect.left, rect.top, size.cx, size.cy, 0, 0, width, height, dib->GetBits(),
                       info, DIB_RGB_COLORS, SRCCOPY) != 0;
}

bool DrawDIBToRect(const CDIBHandle& dib, HDC context, const RECT& rect) {
  return DrawDIBPart(context, rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top, dib, 0, 0,
                     0, 0, true) != 0;
}

int DrawDIBPart(HDC context, int x, int y, int width, int height, const CDIBHandle& dib, int sourceX,
                int sourceY, int sourceWidth, int sourceHeight, bool fromTop) {
  if (!HasPlainRows(dib)) return 0;
  // The full side is taken even if the part starts further in. Such a part reaches past the edge,
  // and the scaling functions refuse it.
  if (sourceWidth == 0) sourceWidth = dib->GetWidth();
  if (sourceHeight == 0) sourceHeight = dib->GetHeight();
  return DrawDIBScaled({context, x, y, width, height},
                       reinterpret_cast<const BITMAPINFO*>(dib->GetInfoHeader()), dib->GetBits(),
                       {sourceX, sourceY, sourceWidth, sourceHeight, fromTop});
}
