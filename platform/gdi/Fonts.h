// Fonts, and how large text becomes in them.
#pragma once

#include "platform/Types.h"
#include "platform/gdi/LogFont.h"

struct TEXTMETRICW {
  LONG tmHeight, tmAscent, tmDescent, tmInternalLeading, tmExternalLeading;
  LONG tmAveCharWidth, tmMaxCharWidth, tmWeight, tmOverhang;
  LONG tmDigitizedAspectX, tmDigitizedAspectY;
  char16_t tmFirstChar, tmLastChar, tmDefaultChar, tmBreakChar;
  BYTE tmItalic, tmUnderlined, tmStruckOut, tmPitchAndFamily, tmCharSet;
};
static_assert(sizeof(TEXTMETRICW) == 60);

// A positive height is that of a line, a negative one that of the letters alone, 0 the usual size. The face
// is kept for those who ask, but every text is shown in the one family that has all the characters.
HFONT CreateFontW(int height, int width, int escapement, int orientation, int weight, DWORD italic,
                  DWORD underline, DWORD strikeOut, DWORD charset, DWORD outPrecision, DWORD clipPrecision,
                  DWORD quality, DWORD pitchAndFamily, const char16_t* face);
HFONT CreateFontIndirectW(const LOGFONTW* description);

// The units of dialogs without a font of their own: the low word is four units wide, the high word eight
// high.
LONG GetDialogBaseUnits();

// Both tell about the font that is selected.
BOOL GetTextMetricsW(HDC context, TEXTMETRICW* metrics);
// The size of one line; blanks at its end count.
BOOL GetTextExtentPoint32W(HDC context, const char16_t* text, int length, SIZE* size);
