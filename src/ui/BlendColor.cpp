#include "ui/BlendColor.h"

#include "platform/gdi/Bitmaps.h"

COLORREF BlendColor(COLORREF a, COLORREF b, double weight) {
  auto blend = [&](BYTE x, BYTE y) { return static_cast<BYTE>(x * weight + y * (1 - weight)); };
  return RGB(blend(GetRValue(a), GetRValue(b)), blend(GetGValue(a), GetGValue(b)),
             blend(GetBValue(a), GetBValue(b)));
}
