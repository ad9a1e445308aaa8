// What a menu knows of one of its items. The item's own data leads to it.
#pragma once

#include "platform/classlib/GdiObjects.h"
#include "platform/menu/Menus.h"
#include "ui/menu/MenuText.h"

class BCMenuData {
 public:
  BCMenuData();
  ~BCMenuData();
  BCMenuData(const BCMenuData&) = delete;
  BCMenuData& operator=(const BCMenuData&) = delete;

  // Null for the data of an item that somebody else added, and of a record that is gone.
  static BCMenuData* FromItemData(UINT_PTR data);
  const char16_t* ToItemData() const { return reinterpret_cast<const char16_t*>(this); }

  CString GetText() const { return m_pszText.value_or(CString()); }
  bool IsSeparator() const { return m_nFlags & MF_SEPARATOR; }
  // Leaves the item without an image, its own or a shared one.
  void DropImage();

  MenuText m_pszText;            // with "&" before its letter, and an accelerator behind a tab
  int m_nImageIndex = -1;        // in its own list
  int m_nSharedImageIndex = -1;  // the first of the command's images in the list that all menus share
  int m_nImageSource = -1;       // the resource that the own image came from, 0 for an object
  UINT m_nFlags = 0;             // MF_, as the menu last got them
  UINT m_nID = 0;                // the command, or the menu below; 0 for a separator
  CImageList m_pImageList;
};
