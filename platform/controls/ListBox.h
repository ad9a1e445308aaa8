// Lists of texts to choose from: windows of the class "ListBox".
#pragma once

#include "platform/Types.h"

// Without it, the owner hears of neither selections nor double clicks.
inline constexpr DWORD LBS_NOTIFY = 0x0001;
// Orders by text without regard to case, and matters only to LB_ADDSTRING.
inline constexpr DWORD LBS_SORT = 0x0002;
inline constexpr DWORD LBS_NOINTEGRALHEIGHT = 0x0100;

inline constexpr UINT LB_ADDSTRING = 0x0180;
inline constexpr UINT LB_INSERTSTRING = 0x0181;  // never sorts
inline constexpr UINT LB_DELETESTRING = 0x0182;
inline constexpr UINT LB_RESETCONTENT = 0x0184;
inline constexpr UINT LB_SETSEL = 0x0185;
inline constexpr UINT LB_SETCURSEL = 0x0186;
inline constexpr UINT LB_GETCURSEL = 0x0188;
inline constexpr UINT LB_GETTEXT = 0x0189;
inline constexpr UINT LB_GETTEXTLEN = 0x018A;
inline constexpr UINT LB_GETCOUNT = 0x018B;
inline constexpr UINT LB_GETTOPINDEX = 0x018E;
inline constexpr UINT LB_SETHORIZONTALEXTENT = 0x0194;
inline constexpr UINT LB_GETITEMRECT = 0x0198;
inline constexpr UINT LB_GETCARETINDEX = 0x019F;
inline constexpr UINT LB_GETITEMHEIGHT = 0x01A1;
inline constexpr UINT LB_FINDSTRINGEXACT = 0x01A2;  // in any case of letters

// Also what LB_GETCURSEL returns while nothing is selected.
inline constexpr int LB_ERR = -1;
// LBN_SELCHANGE follows only a choice by the user that changes the selection; LB_SETCURSEL doesn't
// cause it.
inline constexpr int LBN_SELCHANGE = 1, LBN_DBLCLK = 2;
