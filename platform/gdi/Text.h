// Text on a device context, in the font and colours that are selected.
#pragma once

#include "platform/Types.h"

inline constexpr UINT DT_LEFT = 0;
inline constexpr UINT DT_CENTER = 1;
inline constexpr UINT DT_RIGHT = 2;
inline constexpr UINT DT_VCENTER = 4;  // this and the next only with DT_SINGLELINE
inline constexpr UINT DT_BOTTOM = 8;
inline constexpr UINT DT_WORDBREAK = 0x10;
inline constexpr UINT DT_SINGLELINE = 0x20;  // line ends count as blanks
inline constexpr UINT DT_NOCLIP = 0x100;     // text may stand out of the rectangle
inline constexpr UINT DT_CALCRECT = 0x400;   // draws nothing: the rectangle takes the size of the text
inline constexpr UINT DT_NOPREFIX = 0x800;  // else "&" underlines the next character, and "&&" stands for one

// Of a single line that is too long, dots stand for the middle, and what is behind the last backslash stays;
// or they stand for the end.
inline constexpr UINT DT_PATH_ELLIPSIS = 0x4000;
inline constexpr UINT DT_END_ELLIPSIS = 0x8000;

inline constexpr int TRANSPARENT = 1;
inline constexpr int OPAQUE = 2;  // the background colour lies under the text

inline constexpr COLORREF CLR_INVALID = 0xFFFFFFFF;

// Answers the height of the text, 0 on failure. A negative length means up to the closing zero.
int DrawTextW(HDC context, const char16_t* text, int length, RECT* area, UINT format);

// The setters answer what was set before: CLR_INVALID or 0 on failure.
COLORREF SetTextColor(HDC context, COLORREF color);
COLORREF GetTextColor(HDC context);
COLORREF SetBkColor(HDC context, COLORREF color);
COLORREF GetBkColor(HDC context);
int SetBkMode(HDC context, int mode);
