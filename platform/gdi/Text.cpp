#include "platform/gdi/Text.h"

#include <string>
#include <utility>

#include "platform/gdi/Painting.h"
#include "platform/gdi/TextLayout.h"

using namespace platform;

namespace {

// Takes the marks out of the text and answers which character is underlined: the last that was marked, or -1.
int TakePrefixes(std::u16string& text) {
  int underlined = -1;
  std::u16string plain;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] == u'&' && i + 1 < text.size() && text[++i] != u'&')
      underlined = static_cast<int>(plain.size());
    plain += text[i];
  }
  text = std::move(plain);
  return underlined;
}

// As much of the start as fits, dots, and the end.
std::u16string Shorten(const Font& font, const std::u16string& start, const std::u16string& end, int width) {
  if (TextLayout(font, start + end).GetWidth() <= width) return start + end;
  auto shorten = [&](size_t length) {
    bool isInPair = length && (start[length - 1] & 0xFC00) == 0xD800;
    return start.substr(0, length - isInPair) + u"..." + end;
  };
  size_t length = 0, tooLong = start.size();
  while (length + 1 < tooLong) {
    size_t middle = (length + tooLong) / 2;
    (TextLayout(font, shorten(middle)).GetWidth() <= width ? length : tooLong) = middle;
  }
  return shorten(length);
}

std::u16string ShortenPath(const Font& font, const std::u16string& path, int width) {
  size_t name = path.rfind(u'\\');
  if (name == path.npos) name = 0;
  return Shorten(font, path.substr(0, name), path.substr(name), width);
}

}  // namespace

int DrawTextW(HDC context, const char16_t* text, int length, RECT* area, UINT format) {
  auto dc = FromHandle<DeviceContext>(context);
  if (!dc) return 0;
  if (!text || !area) return Fail(ERROR_INVALID_PARAMETER, 0);
  std::u16string shown =
      length < 0 ? std::u16string(text) : std::u16string(text, static_cast<size_t>(length));
  int underlined = format & DT_NOPREFIX ? -1 : TakePrefixes(shown);
  bool oneLine = format & DT_SINGLELINE;
  if (oneLine) shown = OnOneLine(shown);

  std::shared_ptr<Font> font = dc->GetFont().object;
  int width = area->right - area->left, lineHeight = font->ascent + font->descent;
  if (oneLine && format & DT_PATH_ELLIPSIS) shown = ShortenPath(*font, shown, width);
  if (oneLine && format & DT_END_ELLIPSIS) shown = Shorten(*font, shown, {}, width);
  TextLayout layout(*font, shown, !oneLine && format & DT_WORDBREAK ? std::max(width, 0) : -1);
  int height = shown.empty() ? 0 : layout.CountLines() * lineHeight;
  int top = area->top;
  if (oneLine && format & DT_VCENTER) top += (area->bottom - area->top - height) / 2;
  if (oneLine && format & DT_BOTTOM) top = area->bottom - height;
  if (format & DT_CALCRECT) {
    area->right = area->left + layout.GetWidth();
    area->bottom = area->top + height;
    return height;
  }
  auto target = DrawingTarget(context);
  if (!target) return 0;

  DrawingState drawing = *target;
  if (!(format & DT_NOCLIP)) drawing.clip = Within(dc->clip, dc->ToSurface(*area));
  for (int line = 0; line < layout.CountLines(); ++line) {
    int left = area->left, room = width - layout.GetWidth(line);
    if (format & DT_CENTER) left += room / 2;
    if (format & DT_RIGHT) left += room;
    POINT at = dc->ToSurface(left, int64_t{top} + line * lineHeight);
    if (dc->backMode == OPAQUE)
      PaintColor(drawing, {at.x, at.y, at.x + layout.GetWidth(line), at.y + lineHeight}, dc->backColor);
    layout.Draw(drawing, line, at.x, at.y + font->ascent);
    if (underlined >= 0) layout.Underline(drawing, line, at.x, at.y + font->ascent, underlined);
  }
  return top - area->top + height;
}

namespace {

COLORREF Exchange(HDC context, COLORREF DrawingState::*member, COLORREF color) {
  auto dc = FromHandle<DeviceContext>(context);
  return dc ? std::exchange((*dc).*member, color) : CLR_INVALID;
}

}  // namespace

COLORREF SetTextColor(HDC context, COLORREF color) {
  return Exchange(context, &DrawingState::textColor, color);
}
COLORREF SetBkColor(HDC context, COLORREF color) {
  return Exchange(context, &DrawingState::backColor, color);
}

COLORREF GetTextColor(HDC context) {
  auto dc = FromHandle<DeviceContext>(context);
  return dc ? dc->textColor : CLR_INVALID;
}

COLORREF GetBkColor(HDC context) {
  auto dc = FromHandle<DeviceContext>(context);
  return dc ? dc->backColor : CLR_INVALID;
}

int SetBkMode(HDC context, int mode) {
  auto dc = FromHandle<DeviceContext>(context);
  return dc ? std::exchange(dc->backMode, mode) : 0;
}
