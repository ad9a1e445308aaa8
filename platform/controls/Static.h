// Labels, plain areas and icons: windows of the class "Static".
#pragma once

#include "platform/Types.h"

// The kind is in the style's low five bits.
inline constexpr DWORD SS_LEFT = 0x00;
inline constexpr DWORD SS_CENTER = 0x01;
inline constexpr DWORD SS_RIGHT = 0x02;
inline constexpr DWORD SS_ICON = 0x03;
inline constexpr DWORD SS_BLACKRECT = 0x04;
inline constexpr DWORD SS_OWNERDRAW = 0x0D;
inline constexpr DWORD SS_TYPEMASK = 0x1F;
inline constexpr DWORD SS_NOPREFIX = 0x80;
inline constexpr DWORD SS_PATHELLIPSIS =
    0x8000;                                 // one line; dots stand for the middle of a path that is too long
inline constexpr DWORD SS_NOTIFY = 0x0100;  // else the mouse sees what lies below

inline constexpr UINT STM_SETICON = 0x0170;  // the icon stays the caller's; answers the old one
inline constexpr int STN_CLICKED = 0;
