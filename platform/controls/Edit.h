// Fields to type in: windows of the class "Edit". Line ends are CR LF.
#pragma once

#include "platform/Types.h"

inline constexpr DWORD ES_MULTILINE = 0x0004;
inline constexpr DWORD ES_AUTOVSCROLL = 0x0040;
inline constexpr DWORD ES_AUTOHSCROLL = 0x0080;  // several lines break at the edge without it
inline constexpr DWORD ES_READONLY = 0x0800;
inline constexpr DWORD ES_WANTRETURN = 0x1000;

inline constexpr UINT EM_GETSEL = 0x00B0;
inline constexpr UINT EM_SETSEL = 0x00B1;  // 0, -1 is all of it; a first -1 selects nothing
inline constexpr UINT EM_SCROLLCARET = 0x00B7;
inline constexpr UINT EM_LIMITTEXT = 0x00C5;  // what the user may type; 0 is no limit

inline constexpr int EN_SETFOCUS = 0x0100;
inline constexpr int EN_KILLFOCUS = 0x0200;
inline constexpr int EN_CHANGE = 0x0300;
inline constexpr int EN_UPDATE = 0x0400;
