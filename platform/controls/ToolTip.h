// Short explanations that appear when the mouse rests on something: windows of the class "tooltips_class32".
#pragma once

#include "platform/Types.h"

inline constexpr char16_t TOOLTIPS_CLASSW[] = u"tooltips_class32";

inline constexpr DWORD TTS_NOPREFIX = 0x02;
inline constexpr DWORD TTS_BALLOON = 0x40;

// A window or a rectangle in its client area that has a text. `hwnd` and `uId` name it.
struct TOOLINFOW {
  UINT cbSize, uFlags;
  HWND hwnd;
  UINT_PTR uId;
  RECT rect;
  HINSTANCE hinst;
  char16_t* lpszText;
  LPARAM lParam;
};

inline constexpr UINT TTM_ACTIVATE = 0x0401;
inline constexpr UINT TTM_RELAYEVENT = 0x0407;  // every mouse message of the tools' windows, as a MSG
inline constexpr UINT TTM_GETTOOLCOUNT = 0x040D;
inline constexpr UINT TTM_SETMAXTIPWIDTH = 0x0418;  // longer texts break; -1 is no limit
inline constexpr UINT TTM_ADDTOOLW = 0x0432;
inline constexpr UINT TTM_UPDATETIPTEXTW = 0x0439;
