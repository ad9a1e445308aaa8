/*
 * Draws solid areas and frames through FillRect; each fill makes a brush, which CBrush deletes
 * once the call is over.
 */
#include "platform/classlib/GdiObjects.h"

#include "platform/gdi/Shapes.h"

void FillSolidRect(HDC context, const RECT& area, COLORREF color) {
  FillRect(context, &area, CBrush(CreateSolidBrush(color)));
}

void Draw3dRect(HDC context, const RECT& area, COLORREF topLeft, COLORREF bottomRight) {
  const auto& [left, top, right, bottom] = area;
  // For {0, 0, 10, 10} this covers x 0 to 8; the corner at x 9 belongs to the right side.
  FillSolidRect(context, {left, top, right - 1, top + 1}, topLeft);
  FillSolidRect(context, {left, top, left + 1, bottom - 1}, topLeft);
  FillSolidRect(context, {right - 1, top, right, bottom}, bottomRight);
  FillSolidRect(context, {left, bottom - 1, right, bottom}, bottomRight);
}
