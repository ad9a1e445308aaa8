#include "platform/gdi/Brushes.h"

#include "platform/gdi/Objects.h"

using namespace platform;

HBRUSH CreateSolidBrush(COLORREF color) { return NewHandle<HBRUSH>(std::make_shared<Brush>(color)); }

HBRUSH CreatePatternBrush(HBITMAP pattern) {
  auto bitmap = FromHandle<Bitmap>(pattern);
  if (!bitmap) return nullptr;
  auto brush = std::make_shared<Brush>(0);
  brush->pattern = std::move(bitmap);
  return NewHandle<HBRUSH>(std::move(brush));
}

HPEN CreatePen(int style, int width, COLORREF color) {
  if (style != PS_SOLID || width > 1) return Fail(ERROR_INVALID_PARAMETER, nullptr);
  return NewHandle<HPEN>(std::make_shared<Pen>(color));
}
