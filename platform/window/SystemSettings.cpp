/*
 * Answers what windows ask about common sizes, colours and fonts, from fixed values and the size
 * and resolution of the screen. SystemParametersInfoW builds its answers from GetSystemMetrics,
 * and GetSysColorBrush makes its brushes from GetSysColor, so a value changed in one shows in the
 * other. An unknown size is 0 and an unknown colour is black.
 */
#include "platform/window/SystemSettings.h"

#include <array>

#include "platform/desktop/Desktop.h"
#include "platform/gdi/Brushes.h"
#include "platform/gdi/Objects.h"
#include "platform/text/CodePages.h"
#include "platform/text/Numbers.h"

using namespace platform;

int GetSystemMetrics(int what) {
  // MulDiv rounds to the nearest: 17 at 144 dots per inch is 25.5 and becomes 26.
  auto scaled = [](int at96) { return MulDiv(at96, ScreenDpi(), 96); };
  auto screen = [] {
    Desktop* desktop = GetDesktop();
    return desktop ? desktop->GetScreenSize() : SIZE{0, 0};
  };
  switch (what) {
    // There is one screen here, so all screens together are as large as it is.
    case SM_CXVIRTUALSCREEN:
    case SM_CXSCREEN: return screen().cx;
    case SM_CYVIRTUALSCREEN:
    case SM_CYSCREEN: return screen().cy;
    case SM_CXVSCROLL:
    case SM_CYHSCROLL: return scaled(17);
    case SM_CYCAPTION: return scaled(23);
    case SM_CYSIZE: return scaled(23) - 1;
    // Borders and edges keep their pixels at any resolution.
    case SM_CXBORDER:
    case SM_CYBORDER: return 1;
    case SM_CXEDGE:
    case SM_CYEDGE: return 2;
    case SM_CXDLGFRAME:
    case SM_CYDLGFRAME: return scaled(3);
    case SM_CXFRAME:
    case SM_CYFRAME: return scaled(4);
    case SM_CYMENU: return scaled(20);
    case SM_CXICON:
    case SM_CYICON: return scaled(32);
    case SM_CXSMICON:
    case SM_CYSMICON: return scaled(16);
    // Where all such code pages have the first byte of a character.
    case SM_DBCSENABLED: return IsDBCSLeadByte(0x81);
    default: return 0;
  }
}

COLORREF GetSysColor(int index) {
  switch (index) {
    case COLOR_MENU:
    case COLOR_3DFACE: return RGB(240, 240, 240);
    case COLOR_WINDOW:
    case COLOR_HIGHLIGHTTEXT:
    case COLOR_3DHIGHLIGHT: return RGB(255, 255, 255);
    case COLOR_HIGHLIGHT: return RGB(0, 120, 215);
    case COLOR_3DSHADOW: return RGB(160, 160, 160);
    case COLOR_GRAYTEXT: return RGB(109, 109, 109);
    case COLOR_3DDKSHADOW: return RGB(105, 105, 105);
    case COLOR_3DLIGHT: return RGB(227, 227, 227);
    case COLOR_INFOBK: return RGB(255, 255, 225);
    // Also the answer for the text colours, such as COLOR_WINDOWTEXT and COLOR_BTNTEXT, which have
    // no case of their own.
    default: return RGB(0, 0, 0);
  }
}

HBRUSH GetSysColorBrush(int index) {
  // All 32 are made at the first call and never freed, so callers may keep the handles.
  static const auto* brushes = [] {
    auto* made = new std::array<HBRUSH, 32>;
    for (int i = 0; i < 32; ++i) {
      auto brush = std::make_shared<Brush>(GetSysColor(i));
      brush->isStock = true;
      (*made)[static_cast<size_t>(i)] = NewHandle<HBRUSH>(std::move(brush));
    }
    return made;
  }();
  return index >= 0 && index < 32 ? (*brushes)[static_cast<size_t>(index)] : nullptr;
}

BOOL SystemParametersInfoW(UINT action, UINT size, void* result, UINT) {
  // The work area is the whole screen, with nothing taken off for bars of the desktop.
  if (action == SPI_GETWORKAREA && result) {
    *static_cast<RECT*>(result) = {0, 0, GetSystemMetrics(SM_CXSCREEN), GetSystemMetrics(SM_CYSCREEN)};
    return TRUE;
  }
  auto* metrics = static_cast<NONCLIENTMETRICSW*>(result);
  // The size may come as the argument or in cbSize; one that fits is enough. The null test has to
  // come before cbSize is read.
  if (action != SPI_GETNONCLIENTMETRICS || !metrics ||
      (size != sizeof(*metrics) && metrics->cbSize != sizeof(*metrics)))
    return Fail(ERROR_INVALID_PARAMETER, FALSE);
  LOGFONTW font = UsualFont().object->description;
  *metrics = {sizeof(*metrics),
              1,
              GetSystemMetrics(SM_CXVSCROLL),
              GetSystemMetrics(SM_CYHSCROLL),
              GetSystemMetrics(SM_CYCAPTION),
              GetSystemMetrics(SM_CYCAPTION),
              font,
              GetSystemMetrics(SM_CYCAPTION),
              GetSystemMetrics(SM_CYCAPTION),
              font,
              GetSystemMetrics(SM_CYMENU),
              GetSystemMetrics(SM_CYMENU),
              font,
              font,
              font,
              0};
  return TRUE;
}
