/*
 * Mixes each channel by itself and cuts the result: 200 and 100 at weight 0.25 give 125.
 */
#include "ui/BlendColor.h"

#include "platform/gdi/Bitmaps.h"

COLORREF BlendColor(COLORREF a, COLORREF b, double weight) {
  auto blend = [&](uint8_t x, uint8_t y) { return static_cast<uint8_t>(x * weight + y * (1 - weight)); };
  return RGB(blend(GetRValue(a), GetRValue(b)), blend(GetGValue(a), GetGValue(b)),
             blend(GetBValue(a), GetBValue(b)));
}
