// A rectangle with the sums that are done on it all the time.
#pragma once

#include "platform/Types.h"

struct CRect : RECT {
  constexpr CRect() : RECT{0, 0, 0, 0} {}
  constexpr CRect(int l, int t, int r, int b) : RECT{l, t, r, b} {}
  constexpr CRect(const RECT& r) : RECT(r) {}

  constexpr int Width() const { return right - left; }
  constexpr int Height() const { return bottom - top; }
  constexpr void DeflateRect(int x, int y) { *this = {left + x, top + y, right - x, bottom - y}; }
  constexpr void OffsetRect(int x, int y) { *this = {left + x, top + y, right + x, bottom + y}; }
  constexpr bool PtInRect(POINT p) const { return p.x >= left && p.x < right && p.y >= top && p.y < bottom; }
};
