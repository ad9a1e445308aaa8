// Sizes, colours and fonts that all windows share.
#pragma once

#include "platform/Types.h"
#include "platform/gdi/LogFont.h"

inline constexpr int SM_CXSCREEN = 0, SM_CYSCREEN = 1, SM_CXVSCROLL = 2, SM_CYHSCROLL = 3, SM_CYCAPTION = 4;
inline constexpr int SM_CXBORDER = 5, SM_CYBORDER = 6, SM_CXDLGFRAME = 7, SM_CYDLGFRAME = 8;
inline constexpr int SM_CXICON = 11, SM_CYICON = 12, SM_CYMENU = 15, SM_CYSIZE = 31, SM_CXFRAME = 32,
                     SM_CYFRAME = 33;
inline constexpr int SM_DBCSENABLED = 42;  // whether the ANSI code page has characters of two bytes
inline constexpr int SM_CXEDGE = 45, SM_CYEDGE = 46, SM_CXSMICON = 49, SM_CYSMICON = 50;
inline constexpr int SM_CXVIRTUALSCREEN = 78, SM_CYVIRTUALSCREEN = 79;  // of all screens together

// In pixels of this screen; 0 for what isn't known.
int GetSystemMetrics(int what);

inline constexpr int COLOR_MENU = 4, COLOR_WINDOW = 5, COLOR_MENUTEXT = 7, COLOR_WINDOWTEXT = 8;
inline constexpr int COLOR_HIGHLIGHT = 13, COLOR_HIGHLIGHTTEXT = 14, COLOR_3DFACE = 15, COLOR_3DSHADOW = 16;
inline constexpr int COLOR_GRAYTEXT = 17, COLOR_BTNTEXT = 18, COLOR_3DHIGHLIGHT = 20, COLOR_3DDKSHADOW = 21;
inline constexpr int COLOR_3DLIGHT = 22, COLOR_INFOTEXT = 23, COLOR_INFOBK = 24;

COLORREF GetSysColor(int index);
// Belongs to the system; deleting it does nothing.
HBRUSH GetSysColorBrush(int index);

struct NONCLIENTMETRICSW {
  UINT cbSize;
  int iBorderWidth, iScrollWidth, iScrollHeight, iCaptionWidth, iCaptionHeight;
  LOGFONTW lfCaptionFont;
  int iSmCaptionWidth, iSmCaptionHeight;
  LOGFONTW lfSmCaptionFont;
  int iMenuWidth, iMenuHeight;
  LOGFONTW lfMenuFont, lfStatusFont, lfMessageFont;
  int iPaddedBorderWidth;
};
static_assert(sizeof(NONCLIENTMETRICSW) == 504);

inline constexpr UINT SPI_GETNONCLIENTMETRICS = 0x29;
inline constexpr UINT SPI_GETWORKAREA = 0x30;
BOOL SystemParametersInfoW(UINT action, UINT size, void* result, UINT update);
