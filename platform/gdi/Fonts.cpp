/*
 * Makes fonts from their descriptions and measures text with them. A Font works out its letter
 * size, ascent and descent once, when it is constructed; the metric calls take the line height
 * from these and get widths from TextLayout. Both CreateFont calls end in the same constructor,
 * and UsualFont supplies a shared font for each screen dpi. Measuring needs a valid context, but
 * no surface to draw on.
 */
#include "platform/gdi/Fonts.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <mutex>

#include "platform/gdi/TextLayout.h"
#include "platform/text/Numbers.h"

using namespace platform;

Font::Font(const LOGFONTW& value) : description(value) {
  LineReach reach = MeasureLines();
  // Nine points is the usual size: 12 pixels at 96 dpi, 18 at 144. The clamp comes before the sign
  // is changed below, so the lowest int cannot overflow.
  int height = std::clamp(value.lfHeight ? value.lfHeight : -MulDiv(9, ScreenDpi(), 72), -2000, 2000);
  // If the reach were 0.9 above and 0.3 below, a line height of 24 would give letters of 20, an
  // ascent of 18 and a descent of 6. At least 1 keeps tiny heights from giving letters of no size.
  letters =
      height < 0 ? -height : std::max(1, static_cast<int>(std::lround(height / (reach.above + reach.below))));
  ascent = static_cast<int>(std::lround(letters * reach.above));
  // A line is as high as was asked for, whichever way its two parts were rounded.
  descent = height > 0 ? std::max(0, height - ascent) : static_cast<int>(std::lround(letters * reach.below));
}

Selected<Font> platform::UsualFont() {
  static std::mutex s_lock;
  static auto* s_fonts = new std::map<int, Selected<Font>>;  // by the screen's dots per inch
  std::lock_guard guard(s_lock);
  // An empty slot appears on the first call for a dpi and is filled below, under the same lock, so
  // two threads cannot make two fonts for it.
  Selected<Font>& font = (*s_fonts)[ScreenDpi()];
  if (!font.object) {
    font.object = std::make_shared<Font>(LOGFONTW{.lfHeight = -MulDiv(9, ScreenDpi(), 72),
                                                  .lfWeight = 400,
                                                  .lfCharSet = GB2312_CHARSET,
                                                  .lfFaceName = u"WenQuanYi Micro Hei"});
    font.object->isStock = true;
    font.handle = NewHandle(font.object);
  }
  return font;
}

HFONT CreateFontIndirectW(const LOGFONTW* description) {
  if (!description) return Fail(ERROR_INVALID_PARAMETER, nullptr);
  return NewHandle<HFONT>(std::make_shared<Font>(*description));
}

HFONT CreateFontW(int height, int width, int escapement, int orientation, int weight, DWORD italic,
                  DWORD underline, DWORD strikeOut, DWORD charset, DWORD outPrecision, DWORD clipPrecision,
                  DWORD quality, DWORD pitchAndFamily, const char16_t* face) {
  // Only the low eight bits survive: 256 becomes 0.
  auto byte = [](DWORD value) { return static_cast<BYTE>(value); };
  LOGFONTW font = {.lfHeight = height,
                   .lfWidth = width,
                   .lfEscapement = escapement,
                   .lfOrientation = orientation,
                   .lfWeight = weight,
                   .lfItalic = byte(italic),
                   .lfUnderline = byte(underline),
                   .lfStrikeOut = byte(strikeOut),
                   .lfCharSet = byte(charset),
                   .lfOutPrecision = byte(outPrecision),
                   .lfClipPrecision = byte(clipPrecision),
                   .lfQuality = byte(quality),
                   .lfPitchAndFamily = byte(pitchAndFamily)};
  // Stops one short of the array's end, so the zero that closes the name stays even when a longer
  // face is cut.
  for (int i = 0; face && face[i] && i < LF_FACESIZE - 1; ++i) font.lfFaceName[i] = face[i];
  return CreateFontIndirectW(&font);
}

// At 96 dpi this is 13 high and 6 wide, at 192 dpi 26 and 12.
LONG GetDialogBaseUnits() { return MulDiv(13, ScreenDpi(), 96) << 16 | MulDiv(6, ScreenDpi(), 96); }

BOOL GetTextMetricsW(HDC context, TEXTMETRICW* metrics) {
  auto dc = FromHandle<DeviceContext>(context);
  if (!dc || !metrics) return FALSE;
  // Holds a share of the font, so that the reference below stays good to the end.
  std::shared_ptr<Font> selected = dc->GetFont().object;
  const Font& font = *selected;
  int height = font.ascent + font.descent;
  constexpr std::u16string_view kLetters = u"ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
  // The average is rounded to the nearest by adding half of 52: a width of 340 gives 366 / 52 = 7.
  int width = TextLayout(font, kLetters).GetWidth();
  *metrics = {.tmHeight = height,
              .tmAscent = font.ascent,
              .tmDescent = font.descent,
              .tmInternalLeading = height - font.letters,
              .tmAveCharWidth = (width + 26) / 52,
              .tmMaxCharWidth = 2 * font.letters,
              .tmWeight = font.description.lfWeight ? font.description.lfWeight : 400,
              .tmDigitizedAspectX = ScreenDpi(),
              .tmDigitizedAspectY = ScreenDpi(),
              .tmFirstChar = u' ',
              .tmLastChar = 0xFFFD,
              .tmDefaultChar = 0xFFFD,
              .tmBreakChar = u' ',
              .tmItalic = font.description.lfItalic,
              .tmUnderlined = font.description.lfUnderline,
              .tmStruckOut = font.description.lfStrikeOut,
              .tmPitchAndFamily = font.description.lfPitchAndFamily,
              .tmCharSet = font.description.lfCharSet};
  return TRUE;
}

BOOL GetTextExtentPoint32W(HDC context, const char16_t* text, int length, SIZE* size) {
  auto dc = FromHandle<DeviceContext>(context);
  if (!dc) return FALSE;
  // A negative length must be refused before the cast below would turn it into a huge one. Null
  // text is fine with length 0.
  if (!size || length < 0 || (!text && length > 0)) return Fail(ERROR_INVALID_PARAMETER, FALSE);
  std::shared_ptr<Font> font = dc->GetFont().object;
  // Empty text skips the layout and has width 0, but still the height of a line.
  std::u16string line = OnOneLine({text, static_cast<size_t>(length)});
  *size = {line.empty() ? 0 : TextLayout(*font, line).GetWidth(), font->ascent + font->descent};
  return TRUE;
}
