// The menu that drops down below a button.
#include "ui/buttons/ButtonST.h"

DWORD CButtonST::LoadDropDownMenu(int menu, HWND owner, int style, int toolbar, SIZE image,
                                  COLORREF background, BOOL repaint) {
  // The old menu goes first, so menu 0 simply takes the menu away from the button.
  if (m_menuPopup) {
    m_menuPopup.DestroyMenu();
    m_hMenuOwner = nullptr;
    m_bMenuDisplayed = FALSE;
  }
  if (menu) {
    // These are static members, so the style holds for other BCMenu objects too.
    BCMenu::s_nClassicDrawMode = BCMenu::s_nThemedDrawMode = style;
    if (!m_menuPopup.LoadMenu(menu)) return kNoImage;
    if (toolbar) {
      m_menuPopup.SetImageBackground(background);
      m_menuPopup.SetIconSize(image.cx, image.cy);
      if (!m_menuPopup.AddToolbarImages(toolbar)) {
        // Without its images the menu is not kept at all, and the button behaves as one without a
        // menu.
        m_menuPopup.DestroyMenu();
        return kNoImage;
      }
    }
    m_hMenuOwner = owner;
  }
  return Repaint(repaint);
}

DWORD CButtonST::SetMenuNotify(HWND window, UINT message, LPARAM parameter) {
  m_menuNotify = {window, message, parameter};
  return kOk;
}

void CButtonST::ShowMenu() {
  // The handle is copied because members cannot be read once the button is gone. After each call
  // that lets other code run, isGone has to be asked before a member is touched.
  const HWND button = m_hWnd;
  // Whoever hears of the menu, or of what goes on behind it, may end the button.
  auto isGone = [&] { return FromHandlePermanent(button) != this; };
  auto show = [&](BOOL isDisplayed) {
    m_bMenuDisplayed = isDisplayed;
    Invalidate();
    // Paints at once, so that the button looks pressed before the menu starts its own message
    // loop.
    UpdateWindow(button);
  };
  const CRect place = GetWindowRect();
  show(TRUE);
  if (m_menuNotify.hWnd) {
    SendMessageW(m_menuNotify.hWnd, m_menuNotify.nMessage,
                 reinterpret_cast<WPARAM>(m_menuPopup.GetSubMenu(0)), m_menuNotify.lParam);
    if (isGone()) return;
  }
  // It may be another one by now.
  int command = 0;
  if (CMenu* menu = m_menuPopup.GetSubMenu(0))
    command = TrackPopupMenu(*menu, TPM_RETURNCMD | TPM_NONOTIFY | TPM_RIGHTBUTTON, place.left, place.bottom,
                             0, button, nullptr);
  if (isGone()) return;
  show(FALSE);
  // The command is 0 when nothing was chosen. Posting lets the owner act after this method has
  // returned, even if it then destroys the button.
  if (command) PostMessageW(m_hMenuOwner, WM_COMMAND, LOWORD(static_cast<UINT>(command)), 0);
}

LRESULT CButtonST::OnMenuChar(WPARAM letter, LPARAM handle) {
  auto* menu = dynamic_cast<BCMenu*>(CMenu::FromHandlePermanent(reinterpret_cast<HMENU>(handle)));
  if (!menu || !menu->IsRegistered()) return Default();
  return BCMenu::FindMnemonicItem(LOWORD(letter), HIWORD(letter), menu);
}

LRESULT CButtonST::OnMeasureItem(WPARAM, LPARAM request) {
  auto* item = reinterpret_cast<MEASUREITEMSTRUCT*>(request);
  // For an item that opens a sub menu, the ID is that menu's handle. Other items, and menus BCMenu
  // does not know, go to Default().
  auto below = reinterpret_cast<HMENU>(uintptr_t{item->itemID});
  if (item->CtlType != ODT_MENU || !IsMenu(below) || !BCMenu::IsRegisteredMenu(below)) return Default();
  m_menuPopup.MeasureItem(item);
  return TRUE;
}
