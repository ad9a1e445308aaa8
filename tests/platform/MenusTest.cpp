/*
 * Checks menus as trees that are built by hand, loaded from a resource or changed in place.
 * Describe walks a menu recursively and flattens it into one string, so a single comparison covers
 * flags, identifiers, texts and nesting. The tests also pin down how long a submenu lives: it
 * survives being removed from its parent, but not being deleted or replaced there.
 */
#include "platform/menu/Menus.h"

#include <gtest/gtest.h>

#include "platform/menu/MenuObject.h"
#include "platform/modules/Resources.h"
#include "platform/text/Unicode.h"

TEST(Menus, RemovingLeavesTheMenuBelowDeletingEndsIt) {
  HMENU menu = CreatePopupMenu(), below[2] = {CreatePopupMenu(), CreatePopupMenu()};
  for (HMENU each : below) AppendMenuW(menu, MF_POPUP, reinterpret_cast<UINT_PTR>(each), u"more");
  AppendMenuW(below[1], MF_STRING, 5, u"上传");

  MENUITEMINFOW info{.fMask = MIIM_STRING};
  char16_t text[10];
  info.dwTypeData = text;
  info.cch = 10;
  EXPECT_TRUE(GetMenuItemInfoW(menu, 5, FALSE, &info)) << "by command, in the menus below, too";
  EXPECT_EQ(platform::Utf8(text), "上传");

  // The items behind a removed one move up, so the next call finds below[1] at position 0 as well.
  EXPECT_TRUE(RemoveMenu(menu, 0, MF_BYPOSITION));
  EXPECT_EQ(GetMenuItemCount(below[0]), 0);
  EXPECT_TRUE(DeleteMenu(menu, 0, MF_BYPOSITION));
  EXPECT_EQ(GetMenuItemCount(below[1]), -1);
  EXPECT_FALSE(RemoveMenu(menu, 0, MF_BYPOSITION));
  // It no longer hangs below menu, so it has to be destroyed by itself.
  DestroyMenu(below[0]);
  DestroyMenu(menu);
}

namespace {

// Each item's flags, identifier and text, and what lies below it in brackets.
std::string Describe(HMENU menu) {
  std::string all;
  for (int i = 0; i < GetMenuItemCount(menu); ++i) {
    char16_t text[40];
    GetMenuStringW(menu, static_cast<UINT>(i), text, 40, MF_BYPOSITION);
    HMENU below = GetSubMenu(menu, i);
    // For an item with a submenu, the state holds the number of items below in its second byte:
    // 784 is 0x310, three items and MF_POPUP (0x10). A separator shows as 2048.
    all += std::to_string(GetMenuState(menu, static_cast<UINT>(i), MF_BYPOSITION)) + " " +
           (below ? "(" + Describe(below) + ")" : std::to_string(GetMenuItemID(menu, i))) + " " +
           platform::Utf8(text) + ";";
  }
  return all;
}

}  // namespace

TEST(Menus, ComeFromResources) {
  HMENU menu = LoadMenuW(nullptr, MAKEINTRESOURCEW(400));
  EXPECT_EQ(Describe(menu),
            "784 (0 101 打开(&O)\tCtrl+O;2048 0 ;272 (9 102 打印;) 更多;) 文件(&F);0 103 帮助;");
  DestroyMenu(menu);
  EXPECT_EQ(LoadMenuW(nullptr, MAKEINTRESOURCEW(399)), nullptr);

  HRSRC resource = FindResourceW(nullptr, MAKEINTRESOURCEW(400), RT_MENU);
  std::span whole(static_cast<const BYTE*>(LockResource(LoadResource(nullptr, resource))),
                  SizeofResource(nullptr, resource));
  // Tries each length short of the full one. A template that ends early has to give null, wherever
  // the cut falls.
  for (size_t size = 0; size < whole.size(); ++size)
    EXPECT_EQ(platform::ReadMenuTemplate(whole.first(size)), nullptr) << "cut after " << size;
}

TEST(Menus, ItemsAreInsertedAndChanged) {
  HMENU menu = CreateMenu(), below = CreatePopupMenu();
  AppendMenuW(menu, MF_POPUP, reinterpret_cast<UINT_PTR>(below), u"more");
  AppendMenuW(below, MF_STRING, 5, u"five");
  // Command 5 is in the submenu, so "four" lands there although the call names the outer menu.
  EXPECT_TRUE(InsertMenuW(menu, 5, MF_BYCOMMAND, 4, u"four")) << "before the command, wherever it is";
  EXPECT_TRUE(InsertMenuW(menu, static_cast<UINT>(-1), MF_BYPOSITION, 6, u"six"));
  EXPECT_EQ(Describe(menu), "528 (0 4 four;0 5 five;) more;0 6 six;");
  // The return value is the state before the call, hence unchecked first and checked the second
  // time.
  EXPECT_EQ(CheckMenuItem(menu, 5, MF_CHECKED), MF_UNCHECKED);
  EXPECT_EQ(CheckMenuItem(menu, 5, MF_CHECKED), MF_CHECKED);
  EXPECT_EQ(CheckMenuItem(menu, 7, MF_CHECKED), static_cast<DWORD>(-1));
  // For an owner-drawn item the last argument is data for the owner, not text. State 256 is
  // MF_OWNERDRAW, and the 8 of "five" is the check mark set above.
  EXPECT_TRUE(ModifyMenuW(menu, 4, MF_OWNERDRAW, 4, u"data"));
  EXPECT_EQ(Describe(menu), "528 (256 4 ;8 5 five;) more;0 6 six;") << "what the owner draws has no text";
  EXPECT_TRUE(ModifyMenuW(menu, 0, MF_BYPOSITION, 9, u"nine"));
  EXPECT_FALSE(IsMenu(below)) << "nothing else holds it";
  DestroyMenu(menu);
}
