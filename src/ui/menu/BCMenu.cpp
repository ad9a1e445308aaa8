/*
 * Builds owner-drawn menus: for an added item it keeps a BCMenuData record of text, flags and
 * image, and gives Windows a pointer to it as the item's data. The append and insert methods work
 * out position, flags and image, and then meet in AddItem. Two static lists are shared by all
 * menus: s_records tells whether item data is a live record, and s_allSubMenus whether a handle is
 * a known sub menu. DestroyMenu takes sub menus, records and the Windows menu down in that order.
 * The rest finds out the Windows version and theme and mixes colours.
 */
#include "ui/menu/BCMenu.h"

#include <algorithm>
#include <unordered_set>

#include "foundation/StartOrder.h"
#include "platform/registry/Registry.h"
#include "platform/system/SystemVersion.h"
#include "platform/text/CaseFold.h"

constinit const CRuntimeClass BCMenu::classBCMenu = {"BCMenu", &CMenu::classCMenu};

namespace {

// Every record that there is, of all menus: an item's data may belong to somebody else.
START_ORDER(kStartMenus) std::unordered_set<const BCMenuData*> s_records;

}  // namespace

START_ORDER(kStartMenus) std::vector<HMENU> BCMenu::s_allSubMenus;
int BCMenu::s_nClassicDrawMode = 0, BCMenu::s_nThemedDrawMode = 1;
int BCMenu::s_nWindowsVersionCode = GetWindowsVersionCode();

// Constructor and destructor keep the list exact, so an address in it is a living record.
BCMenuData::BCMenuData() { s_records.insert(this); }
BCMenuData::~BCMenuData() { s_records.erase(this); }

// The pointer is just compared, not followed, as foreign item data could be any number. The result
// is null for data that is no record.
BCMenuData* BCMenuData::FromItemData(UINT_PTR data) {
  auto* record = reinterpret_cast<BCMenuData*>(data);
  return s_records.contains(record) ? record : nullptr;
}

void BCMenuData::DropImage() {
  m_nImageSource = m_nImageIndex = m_nSharedImageIndex = -1;
  m_pImageList = {};
}

BCMenu::~BCMenu() { BCMenu::DestroyMenu(); }

BOOL BCMenu::IsRegisteredMenu(HMENU menu) {
  return std::ranges::find(s_allSubMenus, menu) != s_allSubMenus.end();
}

void BCMenu::Unregister(HMENU menu) { std::erase(s_allSubMenus, menu); }

BOOL BCMenu::DestroyMenu() {
  Unregister(m_hMenu);
  // The list is emptied before its menus are deleted, so a second call finds nothing left to
  // delete.
  for (HMENU below : std::exchange(m_subMenuList, {})) {
    Unregister(below);
    // The destructor of the sub menu calls DestroyMenu in turn, which clears the whole tree. A
    // handle without a BCMenu gives null, and deleting null does nothing.
    delete dynamic_cast<BCMenu*>(FromHandlePermanent(below));
  }
  m_itemList.clear();
  // Sub menus share m_look with the menu that made them, so they must leave the check images to
  // the topmost one.
  if (!m_isBelow) m_look->m_pCheckImages = {};
  return CMenu::DestroyMenu();
}

namespace {

HMENU ToMenu(UINT command) { return reinterpret_cast<HMENU>(uintptr_t{command}); }

UINT ItemFlags(UINT flags, UINT command) {
  // Command 0 always makes a separator, and of the given flags only MF_BYPOSITION survives. An
  // ordinary item therefore needs an ID other than 0.
  return command ? flags | MF_OWNERDRAW : (flags & MF_BYPOSITION) | MF_SEPARATOR | MF_OWNERDRAW;
}

}  // namespace

// `index` is the record's place in the list.
BOOL BCMenu::AddItem(int position, int index, Record record, const MenuText& text, UINT flags, UINT command) {
  auto at = [](auto& list, int place) {
    // A place outside the list moves to its nearest end: 5 in a list of 2 appends.
    return list.begin() + std::clamp(place, 0, static_cast<int>(list.size()));
  };
  if (flags & MF_POPUP) {
    // For a popup, the command is the handle of the menu below.
    s_allSubMenus.push_back(ToMenu(command));
    m_subMenuList.insert(at(m_subMenuList, position), ToMenu(command));
  }
  record->m_pszText = text;
  record->m_nFlags = flags;
  record->m_nID = command;
  // Has to be taken before the move, which leaves record empty. The record itself stays at its
  // address when the list grows, so Windows can keep the pointer.
  const char16_t* data = record->ToItemData();
  m_itemList.insert(at(m_itemList, index), std::move(record));
  return InsertMenuW(m_hMenu, static_cast<UINT>(position), flags | MF_BYPOSITION, command, data);
}

BOOL BCMenu::AppendItem(const MenuText& text, UINT flags, UINT command, int imageSource) {
  auto record = std::make_unique<BCMenuData>();
  record->m_nSharedImageIndex = ShareResourceImage(imageSource, command);
  BOOL result = AddItem(GetMenuItemCount(m_hMenu), static_cast<int>(m_itemList.size()), std::move(record),
                        text, ItemFlags(flags, command), command);
  if (m_bLoadedFromResource) RestoreMenuBarPopups();
  return result;
}

BOOL BCMenu::AppendItem(const MenuText& text, UINT flags, UINT command, HIMAGELIST images, int index) {
  auto record = std::make_unique<BCMenuData>();
  // The picture is copied into the record's own list, hence index 0 whatever index it had in
  // images.
  if (images && CopyImageToList(images, index, record->m_pImageList))
    record->m_nImageSource = record->m_nImageIndex = 0;
  return AddItem(GetMenuItemCount(m_hMenu), static_cast<int>(m_itemList.size()), std::move(record), text,
                 ItemFlags(flags, command), command);
}

BOOL BCMenu::AppendMenuEntry(UINT flags, UINT command, const MenuText& text, int imageSource) {
  return AppendItem(text, flags, command, imageSource);
}
BOOL BCMenu::AppendMenuEntry(UINT flags, UINT command, const MenuText& text, HIMAGELIST images, int index) {
  return AppendItem(text, flags, command, images, index);
}
BOOL BCMenu::AppendMenuEntry(UINT flags, UINT command, const MenuText& text, HBITMAP image) {
  return AppendItem(text, flags, command, ListOf(image), 0);
}

// The new menu belongs to the caller until its handle is in a m_subMenuList; from then on
// DestroyMenu deletes it.
BCMenu* BCMenu::MakeSubMenu() const {
  auto* below = new BCMenu(m_look);
  below->Attach(CreatePopupMenu());
  return below;
}

namespace {

UINT ToCommand(HMENU menu) { return static_cast<UINT>(reinterpret_cast<uintptr_t>(menu)); }

}  // namespace

// The pointer is for filling the sub menu. This menu owns it, so the caller must not delete it.
BCMenu* BCMenu::AppendPopup(const MenuText& text) {
  BCMenu* below = MakeSubMenu();
  AppendItem(text, MF_POPUP, ToCommand(below->m_hMenu));
  return below;
}

BOOL BCMenu::InsertItem(UINT position, const MenuText& text, UINT flags, UINT command, int imageSource) {
  // Without MF_BYPOSITION, position is a command ID. The item may be in a sub menu, so the call
  // goes on to the menu that has it, now by position. An unknown ID gives FALSE.
  if (!(flags & MF_BYPOSITION)) {
    int found = -1;
    BCMenu* menu = FindItemMenu(position, found);
    return menu &&
           menu->InsertItem(static_cast<UINT>(found), text, flags | MF_BYPOSITION, command, imageSource);
  }
  // A failed count of -1 is taken as 0, and a position past the end appends: 99 in a menu of 5
  // items becomes 5.
  int place = static_cast<int>(std::min(position, static_cast<UINT>(std::max(0, GetMenuItemCount(m_hMenu)))));
  int index = place;
  // Leading foreign items have no record, so the list is shorter than the menu. With one of them,
  // place 3 in the menu is index 2 in the list.
  if (flags & MF_POPUP)
    if (int foreign = CountLeadingForeignItems(); place >= foreign) index -= foreign;
  auto record = std::make_unique<BCMenuData>();
  record->m_nSharedImageIndex = ShareResourceImage(imageSource, command);
  BOOL result = AddItem(place, index, std::move(record), text, ItemFlags(flags, command), command);
  if (m_bLoadedFromResource) RestoreMenuBarPopups();
  return result;
}

BOOL BCMenu::InsertItem(UINT position, const MenuText& text, UINT flags, UINT command, HIMAGELIST images,
                        int index) {
  if (!(flags & MF_BYPOSITION)) {
    int found = -1;
    BCMenu* menu = FindItemMenu(position, found);
    return menu &&
           menu->InsertItem(static_cast<UINT>(found), text, flags | MF_BYPOSITION, command, images, index);
  }
  int place = static_cast<int>(std::min(position, static_cast<UINT>(std::max(0, GetMenuItemCount(m_hMenu)))));
  auto record = std::make_unique<BCMenuData>();
  if (images) record->m_nSharedImageIndex = AddToSharedImages(images, index, command);
  return AddItem(place, place, std::move(record), text, ItemFlags(flags, command), command);
}

BOOL BCMenu::InsertMenuEntry(UINT position, UINT flags, UINT command, const MenuText& text, int imageSource) {
  return InsertItem(position, text, flags, command, imageSource);
}
BOOL BCMenu::InsertMenuEntry(UINT position, UINT flags, UINT command, const MenuText& text, HIMAGELIST images,
                             int index) {
  return InsertItem(position, text, flags, command, images, index);
}
BOOL BCMenu::InsertMenuEntry(UINT position, UINT flags, UINT command, const MenuText& text, HBITMAP image) {
  return InsertItem(position, text, flags, command, ListOf(image), 0);
}

// Version 4 gives 5, 5.0 gives 6 and 5.1 gives 7. If the query fails, the version stays all zero
// and the answer is 1.
int BCMenu::GetWindowsVersionCode() {
  OSVERSIONINFOW version = {.dwOSVersionInfoSize = sizeof(version)};
  GetVersionExW(&version);
  if (version.dwMajorVersion == 4) return 5;
  if (version.dwMajorVersion == 5 && version.dwMinorVersion <= 1) return version.dwMinorVersion ? 7 : 6;
  return 1;  // also for all later versions
}

namespace {

bool ReadClassicTheme() {
  HKEY key;
  if (RegOpenKeyExW(HKEY_CURRENT_USER, u"Software\\Microsoft\\Plus!\\Themes\\Current", 0, KEY_READ, &key))
    return false;
  char16_t theme[130];
  // Counted in bytes: the room on the way in, the length read on the way out. A value that does
  // not fit is an error, and the theme then counts as not classic.
  DWORD size = sizeof(theme);
  LSTATUS result = RegQueryValueExW(key, u"", nullptr, nullptr, reinterpret_cast<uint8_t*>(theme), &size);
  RegCloseKey(key);
  if (result) return false;
  // What is stored need not end with a zero.
  std::u16string_view name(theme, size / sizeof(char16_t));
  // Cuts at the first zero; without one, find gives npos and the whole text stays.
  name = name.substr(0, name.find(u'\0'));
  // Compares just the end, regardless of case, so a folder before the file name does not matter.
  return platform::FoldCase(name).ends_with(platform::FoldCase(u"Windows Classic.theme"));
}

}  // namespace

BOOL BCMenu::IsClassicTheme() {
  // Read once, at the first call. A theme changed later is not noticed while the program runs.
  static const bool s_isClassic = ReadClassicTheme();
  return s_isClassic;
}

namespace {

template <class Change>
COLORREF ChangeChannels(COLORREF color, double factor, Change change) {
  // Written as a negation so that NaN, too, returns the colour unchanged. Within the range the
  // results stay between 0 and 255, and the cast cuts off fractions.
  if (!(factor > 0 && factor <= 1)) return color;
  auto channel = [&](uint8_t value) { return static_cast<uint8_t>(change(double{1} * value)); };
  return RGB(channel(GetRValue(color)), channel(GetGValue(color)), channel(GetBValue(color)));
}

}  // namespace

// Moves each channel towards white by the given share of the way: 100 at 0.5 gives 177.5, stored
// as 177. A factor of 1 gives white.
COLORREF BCMenu::TintColor(COLORREF color, double factor) {
  return ChangeChannels(color, factor, [&](double c) { return (255 - c) * factor + c; });
}

// The counterpart towards black: 100 at 0.25 gives 75, and a factor of 1 gives black.
COLORREF BCMenu::ShadeColor(COLORREF color, double factor) {
  return ChangeChannels(color, factor, [&](double c) { return c - c * factor; });
}
