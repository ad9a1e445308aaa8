// The class library's view of a menu.
#pragma once

#include "platform/classlib/Wnd.h"
#include "platform/controls/OwnerDraw.h"
#include "platform/menu/PopupMenu.h"

class CMenu {
 public:
  CMenu() = default;
  // Ends the menu if it still stands.
  virtual ~CMenu();
  CMenu(const CMenu&) = delete;
  CMenu& operator=(const CMenu&) = delete;

  static const CRuntimeClass classCMenu;
  virtual const CRuntimeClass* GetRuntimeClass() const { return &classCMenu; }

  // A menu without an object of its own gets one that lasts as long as the menu.
  static CMenu* FromHandle(HMENU menu);
  // Null for a menu without an object of its own.
  static CMenu* FromHandlePermanent(HMENU menu);
  operator HMENU() const { return m_hMenu; }

  // False for no menu, and when there is one already.
  BOOL Attach(HMENU menu);
  HMENU Detach();
  virtual BOOL DestroyMenu();

  // For the items that their owner draws.
  virtual void DrawItem(DRAWITEMSTRUCT*) {}
  virtual void MeasureItem(MEASUREITEMSTRUCT*) {}

  HMENU m_hMenu = nullptr;
};
