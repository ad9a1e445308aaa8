#include "platform/window/Menus.h"

#include <gtest/gtest.h>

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

  EXPECT_TRUE(RemoveMenu(menu, 0, MF_BYPOSITION));
  EXPECT_EQ(GetMenuItemCount(below[0]), 0);
  EXPECT_TRUE(DeleteMenu(menu, 0, MF_BYPOSITION));
  EXPECT_EQ(GetMenuItemCount(below[1]), -1);
  EXPECT_FALSE(RemoveMenu(menu, 0, MF_BYPOSITION));
  DestroyMenu(below[0]);
  DestroyMenu(menu);
}
