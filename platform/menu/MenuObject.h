// What stands behind a menu's handle. For the layer's own files.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "platform/Handles.h"
#include "platform/menu/Menus.h"

namespace platform {

struct MenuItem {
  UINT flags = 0;  // MF_, without those that only say how an item is found
  UINT id = 0;
  HMENU below = nullptr;
  std::u16string text;
  UINT_PTR data = 0;
  HBITMAP uncheckedMark = nullptr, checkedMark = nullptr;

  bool IsSeparator() const { return flags & MF_SEPARATOR; }
  bool IsOwnerDrawn() const { return flags & MF_OWNERDRAW; }
  bool IsEnabled() const { return !(flags & (MF_GRAYED | MF_DISABLED)); }
};

struct Menu : Object {
  std::vector<MenuItem> items;
};

// From the form in which resources hold menus. Null for one that reaches over the end.
HMENU ReadMenuTemplate(std::span<const BYTE> bytes);

}  // namespace platform
