// Menus from resources, and finding what a menu holds.
#include <algorithm>

#include "platform/gdi/Fonts.h"
#include "platform/window/SystemSettings.h"
#include "ui/menu/BCMenu.h"

// Copies a menu resource into a tree of BCMenu objects, and finds items again by command, text or
// position. LoadMenu gives up the old menu once the resource is loaded; CopyItems then goes
// through the levels and lines up the accelerators of each, and ShowTextsInBar puts plain texts
// into the top level. Much of the code takes a position in the Windows menu as an index into
// m_itemList, so the two must stay in the same order.
BOOL BCMenu::LoadMenu(const char16_t* name) {
  HMENU source = LoadMenuW(AfxFindResourceHandle(name, RT_MENU), name);
  if (!source) return FALSE;
  DestroyMenu();
  Attach(CreateMenu());
  CopyItems(source);
  ::DestroyMenu(source);
  ShowTextsInBar();
  // Lets CountLeadingForeignItems compare the bar with the records; without it that count is 0.
  m_bLoadedFromResource = true;
  return TRUE;
}

void BCMenu::CopyItems(HMENU source) {
  for (int i = 0; i < GetMenuItemCount(source); ++i) {
    CString text = GetMenuString(source, i);
    UINT state = GetMenuState(source, static_cast<UINT>(i), MF_BYPOSITION);
    if (HMENU below = ::GetSubMenu(source, i)) {
      BCMenu* made = MakeSubMenu();
      // For a submenu, GetMenuState puts the number of items above the low byte, so that part is
      // cut off. The handle serves as the item's ID and stays the same while the submenu is filled
      // afterwards.
      AppendItem(text, state & 0xFF, static_cast<UINT>(reinterpret_cast<uintptr_t>(made->m_hMenu)));
      made->CopyItems(below);
    } else {
      AppendItem(text, state, GetMenuItemID(source, i));
    }
  }
  // Has to wait for the last item, as the widest label of this level sets the column.
  AlignAcceleratorText();
}

namespace {

// A record's text up to its first tab.
CString LabelOf(const CString& text) { return text.substr(0, text.find(u'\t')); }

}  // namespace

void BCMenu::AlignAcceleratorText() {
  NONCLIENTMETRICSW metrics = {.cbSize = sizeof(metrics)};
  SystemParametersInfoW(SPI_GETNONCLIENTMETRICS, sizeof(metrics), &metrics, 0);
  CFont font(CreateFontIndirectW(&metrics.lfMenuFont));
  CClientDC screen(nullptr);
  SelectedObject used(screen, font);
  auto measure = [&](const CString& text) {
    SIZE size = {};
    GetTextExtentPoint32W(screen, text.c_str(), static_cast<int>(text.size()), &size);
    return static_cast<int>(size.cx);
  };
  int widest = 0;
  for (const Record& record : m_itemList)
    widest = std::max(widest, measure(LabelOf(record->GetText()) + u' '));
  // The width of a blank between letters, at least 1 because it divides below. With a widest of
  // 100, a label of 62 and a blank of 4, 38 / 4 - 1 = 8 blanks reach 94, and two single ones end
  // at 102.
  int blank = std::max(1, measure(u"x x") - measure(u"xx"));
  for (const Record& record : m_itemList) {
    CString text = record->GetText(), label = LabelOf(text);
    if (label.size() == text.size()) continue;
    // Still begins with the tab.
    CString accelerator = text.substr(label.size());
    // Nearly all blanks at once, the last ones as they fit.
    label.append(static_cast<size_t>(std::max(0, (widest - measure(label)) / blank - 1)), u' ');
    while (measure(label) < widest) label += u' ';
    record->m_pszText = label + accelerator;
  }
}

// Needs a record for every item of the menu, in the same order, as the index isn't checked.
void BCMenu::ShowTextsInBar() {
  for (int i = 0; i < GetMenuItemCount(m_hMenu); ++i) {
    BCMenuData& record = *m_itemList[static_cast<size_t>(i)];
    record.m_nFlags = MF_BYPOSITION | (::GetSubMenu(m_hMenu, i) ? MF_POPUP : 0);
    ModifyMenuW(m_hMenu, static_cast<UINT>(i), record.m_nFlags, record.m_nID, record.GetText().c_str());
  }
}

void BCMenu::RestoreMenuBarPopups() {
  int first = CountLeadingForeignItems(), count = GetMenuItemCount(m_hMenu);
  // With one foreign item in front, position 3 belongs to record 2. The second bound stops before
  // items that have no record.
  for (int i = first; i < count && static_cast<size_t>(i - first) < m_itemList.size(); ++i) {
    BCMenuData& record = *m_itemList[static_cast<size_t>(i - first)];
    HMENU below = ::GetSubMenu(m_hMenu, i);
    if (!below) continue;
    record.m_nFlags = MF_POPUP | MF_BYPOSITION;
    ModifyMenuW(m_hMenu, static_cast<UINT>(i), record.m_nFlags, reinterpret_cast<UINT_PTR>(below),
                record.GetText().c_str());
  }
}

// Others may put items in front of a bar, such as the system menu of a window that fills it.
int BCMenu::CountLeadingForeignItems() const {
  if (!m_bLoadedFromResource) return 0;
  for (int i = 0; i < GetMenuItemCount(m_hMenu); ++i) {
    CString text = GetMenuString(m_hMenu, i);
    if (text.empty()) continue;
    auto found = std::ranges::find(m_itemList, text, &BCMenuData::GetText);
    // The first text that matches a record settles it: position 2 with record 1 means one foreign
    // item. If the record's index is the larger one, the answer is 0.
    if (found != m_itemList.end()) return std::max(0, i - static_cast<int>(found - m_itemList.begin()));
  }
  return 0;
}

CString BCMenu::GetMenuString(HMENU menu, int position) {
  int length = GetMenuStringW(menu, static_cast<UINT>(position), nullptr, 0, MF_BYPOSITION);
  // The length leaves out the closing zero, which needs room here and is taken off again below.
  CString text(static_cast<size_t>(length) + 1, u'\0');
  GetMenuStringW(menu, static_cast<UINT>(position), text.data(), length + 1, MF_BYPOSITION);
  text.pop_back();
  return text;
}

BCMenu* BCMenu::GetSubMenuObject(int position) const {
  return dynamic_cast<BCMenu*>(FromHandlePermanent(::GetSubMenu(m_hMenu, position)));
}

// Searches depth first, and position counts within the menu returned, not within this one. Places
// in visited are passed over, so a caller that adds each result to them gets the next item with
// the same command.
BCMenu* BCMenu::FindNextItemMenu(UINT command, int& position, const std::vector<Place>& visited) {
  for (int i = 0; i < GetMenuItemCount(m_hMenu); ++i) {
    if (BCMenu* below = GetSubMenuObject(i)) {
      if (BCMenu* found = below->FindNextItemMenu(command, position, visited)) return found;
    } else if (GetMenuItemID(m_hMenu, i) == command &&
               std::ranges::find(visited, Place{this, i}) == visited.end()) {
      position = i;
      return this;
    }
  }
  position = -1;
  return nullptr;
}

BCMenuData* BCMenu::FindItemData(UINT command) {
  auto found = std::ranges::find(m_itemList, command, [](const Record& record) { return record->m_nID; });
  if (found != m_itemList.end()) return found->get();
  int position = -1;
  BCMenu* menu = FindItemMenu(command, position);
  // When this menu itself holds the item but has no record for it, calling again would never end.
  return menu && menu != this ? menu->FindItemData(command) : nullptr;
}

namespace {

bool HasText(const BCMenuData& record, const CString& text) {
  return record.m_pszText.has_value() && *record.m_pszText == text;
}

}  // namespace

// The menu's own records are searched once, at the first item that isn't a BCMenu submenu.
// Submenus before that item come first and win if a text occurs twice. A menu of nothing but such
// submenus doesn't search its own records.
BCMenuData* BCMenu::FindItemDataByText(const CString& text) {
  bool isSearched = false;
  for (int i = 0; i < GetMenuItemCount(m_hMenu); ++i) {
    if (BCMenu* below = GetSubMenuObject(i)) {
      if (BCMenuData* found = below->FindItemDataByText(text)) return found;
    } else if (!std::exchange(isSearched, true)) {
      for (const Record& record : m_itemList)
        if (HasText(*record, text)) return record.get();
    }
  }
  return nullptr;
}

int BCMenu::GetItemIndexByText(const MenuText& text) const {
  bool hasPlainItem = false;
  for (int i = 0; i < GetMenuItemCount(m_hMenu); ++i) hasPlainItem |= !::GetSubMenu(m_hMenu, i);
  if (!hasPlainItem || !text) return -1;
  auto found =
      std::ranges::find_if(m_itemList, [&](const Record& record) { return HasText(*record, *text); });
  return found == m_itemList.end() ? -1 : static_cast<int>(found - m_itemList.begin());
}

CMenu* BCMenu::GetSubMenu(const CString& text) const {
  for (int i = 0; i < GetMenuItemCount(m_hMenu); ++i)
    if (GetMenuString(m_hMenu, i) == text) return GetSubMenu(i);
  return nullptr;
}

BCMenu* BCMenu::GetSubMenuObjectByText(const MenuText& text) {
  BCMenuData* record = text ? FindItemDataByText(*text) : nullptr;
  // The ID of a submenu's record is its menu handle in 32 bits, as CopyItems passes it.
  HMENU below = record ? reinterpret_cast<HMENU>(uintptr_t{record->m_nID}) : nullptr;
  return dynamic_cast<BCMenu*>(FromHandlePermanent(below));
}

BOOL BCMenu::GetItemText(UINT item, CString& text, UINT flags) {
  int position = static_cast<int>(item);
  BCMenu* menu = flags & MF_BYPOSITION ? this : FindItemMenu(item, position);
  // The cast turns a negative position into a huge number, so one comparison covers both ends.
  if (!menu || static_cast<size_t>(position) >= menu->m_itemList.size()) return FALSE;
  text = menu->m_itemList[static_cast<size_t>(position)]->GetText();
  return TRUE;
}

BOOL BCMenu::SetItemText(UINT item, const CString& text, UINT flags) {
  int position = static_cast<int>(item);
  BCMenu* menu = flags & MF_BYPOSITION ? this : FindItemMenu(item, position);
  if (!menu || static_cast<size_t>(position) >= menu->m_itemList.size()) return FALSE;
  // Changes the record alone; the text in the Windows menu stays.
  menu->m_itemList[static_cast<size_t>(position)]->m_pszText = text;
  return TRUE;
}
