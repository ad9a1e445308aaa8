// Changing and removing items, and catching up with what others did to the menu.
#include <algorithm>

#include "platform/text/CaseFold.h"
#include "ui/menu/BCMenu.h"

namespace {

constexpr UINT kMissing = static_cast<UINT>(-1);

MENUITEMINFOW InfoOf(HMENU menu, int position) {
  MENUITEMINFOW info{.cbSize = sizeof(info), .fMask = MIIM_DATA | MIIM_ID};
  GetMenuItemInfoW(menu, static_cast<UINT>(position), TRUE, &info);
  return info;
}

}  // namespace

// The one that the item carries. One without data, such as a text in a bar, has the first of its command that
// no other item carries.
BCMenuData* BCMenu::GetRecord(int position) const {
  MENUITEMINFOW info = InfoOf(m_hMenu, position);
  auto isMine = [&](const Record& record) {
    return record.get() == BCMenuData::FromItemData(info.dwItemData);
  };
  if (auto found = std::ranges::find_if(m_itemList, isMine); found != m_itemList.end()) return found->get();
  auto isCarried = [&](const BCMenuData* record) {
    for (int i = 0; i < GetMenuItemCount(m_hMenu); ++i)
      if (BCMenuData::FromItemData(InfoOf(m_hMenu, i).dwItemData) == record) return true;
    return false;
  };
  for (const Record& record : m_itemList)
    if (record->m_nID == info.wID && !isCarried(record.get())) return record.get();
  return nullptr;
}

// Shows what the record says. What others did to the item's state meanwhile stays.
BOOL BCMenu::ShowRecord(int position, BCMenuData& record) {
  constexpr UINT kStates = MF_GRAYED | MF_DISABLED | MF_CHECKED;
  UINT state = GetMenuState(m_hMenu, static_cast<UINT>(position), MF_BYPOSITION);
  record.m_nFlags = (record.m_nFlags & ~(kStates | MF_BYPOSITION)) | (state & kStates) | MF_OWNERDRAW;
  return ModifyMenuW(m_hMenu, static_cast<UINT>(position), record.m_nFlags | MF_BYPOSITION, record.m_nID,
                     record.ToItemData());
}

BCMenuData& BCMenu::AddRecord(int position, UINT command) {
  auto record = std::make_unique<BCMenuData>();
  record->m_nID = command;
  CString text = position < 0 ? CString() : GetMenuString(m_hMenu, position);
  if (!text.empty()) record->m_pszText = text;
  int count = static_cast<int>(m_itemList.size()), index = position < 0 ? count : std::min(position, count);
  return **m_itemList.insert(m_itemList.begin() + index, std::move(record));
}

BOOL BCMenu::ModifyEach(const MenuText& text, UINT command,
                        const std::function<void(BCMenuData&)>& setImage) {
  BOOL result = FALSE;
  std::vector<Place> visited;
  int position = -1;
  auto change = [&](BCMenuData& record) {
    if (text) record.m_pszText = text;
    setImage(record);
  };
  while (BCMenu* menu = FindNextItemMenu(command, position, visited)) {
    BCMenuData* record = menu->GetRecord(position);
    if (!record) record = &menu->AddRecord(position, command);
    change(*record);
    BOOL isShown = menu->ShowRecord(position, *record);
    if (visited.empty()) result = isShown;
    visited.push_back({menu, position});
  }
  if (visited.empty()) change(AddRecord(-1, command));
  return result;
}

BOOL BCMenu::ModifyItem(const MenuText& text, UINT command, int imageSource) {
  return ModifyEach(text, command, [&](BCMenuData& record) {
    record.DropImage();
    record.m_nSharedImageIndex = ShareResourceImage(imageSource, command);
  });
}

BOOL BCMenu::ModifyItem(const MenuText& text, UINT command, HIMAGELIST images, int index) {
  return ModifyEach(text, command, [&](BCMenuData& record) {
    if (!images) return;
    record.DropImage();
    record.m_nSharedImageIndex = AddToSharedImages(images, index, command);
  });
}

BOOL BCMenu::ModifyItem(const MenuText& text, UINT command, HBITMAP image) {
  return ModifyItem(text, command, ListOf(image), 0);
}

BOOL BCMenu::ModifyItem(const MenuText& text, UINT command, COLORREF fill, COLORREF frame, int hatch,
                        const SIZE* swatch) {
  SIZE size = {m_look->m_nIconWidth, m_look->m_nIconHeight};
  CBitmap bitmap;
  PaintSwatch(CClientDC(nullptr), bitmap, swatch ? *swatch : size, size, fill, frame, hatch);
  return ModifyItem(text, command, static_cast<HBITMAP>(bitmap));
}

BOOL BCMenu::ModifyItemByText(const MenuText& text, const MenuText& find, int imageSource) {
  BCMenuData* record = find ? FindItemDataByText(*find) : nullptr;
  if (!record) return FALSE;
  if (text) record->m_pszText = text;
  record->m_nImageSource = record->m_nImageIndex = -1;
  if (imageSource >= 0) UseOwnImage(*record, imageSource, 0);
  return TRUE;
}

void BCMenu::DropRecord(const BCMenuData* record) {
  std::erase_if(m_itemList, [&](const Record& one) { return one.get() == record; });
}

BOOL BCMenu::Take(UINT item, UINT flags, TakeItem* take) {
  if (!(flags & MF_BYPOSITION)) {
    int found = -1;
    BCMenu* menu = FindItemMenu(item, found);
    return menu ? menu->Take(static_cast<UINT>(found), flags | MF_BYPOSITION, take)
                : take(m_hMenu, item, flags);
  }
  UINT state = GetMenuState(m_hMenu, item, MF_BYPOSITION);
  if (state == kMissing) return FALSE;
  int position = static_cast<int>(item);
  BCMenuData* record = GetRecord(position);
  if (HMENU below = ::GetSubMenu(m_hMenu, position)) {
    std::erase(m_subMenuList, below);
    Unregister(below);
    if (BCMenu* menu = GetSubMenuObject(position)) {
      for (int i = GetMenuItemCount(below); i-- > 0;) menu->Take(static_cast<UINT>(i), MF_BYPOSITION, take);
      delete menu;
    }
  } else if (record && (state & MF_SEPARATOR) && take == ::DeleteMenu && !record->GetText().empty()) {
    record = nullptr;  // stays, as it has a text
  }
  if (record) DropRecord(record);
  return take(m_hMenu, item, flags);
}

int BCMenu::TakeByText(const MenuText& text, int separators, TakeItem* take) {
  int index = GetItemIndexByText(text);
  if (index < 0) return -1;
  const BCMenuData* record = m_itemList[static_cast<size_t>(index)].get();
  int position = 0, count = GetMenuItemCount(m_hMenu);
  while (position < count && GetRecord(position) != record) ++position;
  if (position == count) return -1;
  auto takeAt = [&](int place) { Take(static_cast<UINT>(place), MF_BYPOSITION, take); };
  takeAt(position);
  // What stood behind it first, as that moves nothing.
  if (separators == 3) takeAt(position);
  if (separators >= 1 && separators <= 3 && position > 0) takeAt(position - 1);
  return position;
}

void BCMenu::SyncMenu(CMenu* menu) {
  if (auto* drawn = dynamic_cast<BCMenu*>(menu)) drawn->SyncItems();
}

void BCMenu::SyncItems() {
  std::vector<Record> synced;
  for (int i = 0; i < GetMenuItemCount(m_hMenu); ++i) {
    auto item = static_cast<UINT>(i);
    UINT state = GetMenuState(m_hMenu, item, MF_BYPOSITION);
    HMENU below = ::GetSubMenu(m_hMenu, i);
    bool isLine = !below && (state & MF_SEPARATOR);
    CString text = isLine ? CString() : GetMenuString(m_hMenu, i);

    BCMenuData* found = GetRecord(i);
    auto place = std::ranges::find_if(m_itemList, [&](const Record& one) { return one.get() == found; });
    Record record = found ? std::move(*place) : std::make_unique<BCMenuData>();
    if (found) m_itemList.erase(place);
    if (!text.empty() || !found) record->m_pszText = text;
    BCMenuData& kept = *record;
    synced.push_back(std::move(record));
    if (found && below) continue;

    kept.m_nID = isLine ? 0 : InfoOf(m_hMenu, i).wID;
    if (below)
      kept.m_nFlags = (state & 0xFF) | MF_OWNERDRAW;
    else if (!isLine || !found)
      kept.m_nFlags = state | MF_OWNERDRAW;
    kept.m_nFlags |= MF_BYPOSITION;
    ModifyMenuW(m_hMenu, item, kept.m_nFlags, kept.m_nID, kept.ToItemData());
  }
  // Those that are left belong to no item any more.
  m_itemList = std::move(synced);
}

// Whether every item carries the record of its place.
bool BCMenu::IsInStep() const {
  int count = GetMenuItemCount(m_hMenu);
  for (int i = 0; i < count && static_cast<size_t>(i) < m_itemList.size(); ++i)
    if (BCMenuData::FromItemData(InfoOf(m_hMenu, i).dwItemData) != m_itemList[static_cast<size_t>(i)].get())
      return false;
  return count == static_cast<int>(m_itemList.size());
}

LRESULT BCMenu::FindMnemonicItem(UINT letter, UINT flags, CMenu* menu) {
  auto* drawn = dynamic_cast<BCMenu*>(menu);
  if (!drawn || !(flags & MF_POPUP)) return 0;
  CString key = platform::FoldCase(CString{u'&', static_cast<char16_t>(letter)});
  if (!drawn->IsInStep()) drawn->SyncItems();
  for (size_t i = 0; i < drawn->m_itemList.size(); ++i)
    if (platform::FoldCase(drawn->m_itemList[i]->GetText()).find(key) != CString::npos)
      return MAKELPARAM(static_cast<int>(i), MNC_EXECUTE);
  return 0;
}
