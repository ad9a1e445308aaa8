// What is said to lists whose items lie below one another.
#pragma once

#include "platform/Types.h"

using HTREEITEM = struct TreeItemHandle*;

inline constexpr UINT TVIF_PARAM = 0x0004, TVIF_HANDLE = 0x0010;
struct TVITEMW {
  UINT mask;
  HTREEITEM hItem;
  UINT state, stateMask;
  char16_t* pszText;
  int cchTextMax, iImage, iSelectedImage, cChildren;
  LPARAM lParam;
};
inline constexpr UINT TVM_GETITEMW = 0x113E;

// Which item is asked for: one that stands so to the item in lParam, or with the last two the one on which
// something would be dropped and the selected one.
inline constexpr WPARAM TVGN_NEXT = 1, TVGN_PARENT = 3, TVGN_CHILD = 4, TVGN_DROPHILITE = 8, TVGN_CARET = 9;
inline constexpr UINT TVM_GETNEXTITEM = 0x110A;
