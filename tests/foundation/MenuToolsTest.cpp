/*
 * Checks the functions that tidy, search and thin out menus. Build turns a short text into a real
 * menu, a function under test changes or searches it, and Show turns the menu back into a text of
 * the same form to compare. TestMenu holds the menu for the length of a test.
 */
#include "foundation/windows/MenuTools.h"

#include <gtest/gtest.h>

#include <string>

#include "platform/menu/Menus.h"

namespace {

// A menu as a text: a letter is a command, "-" a separator, and a menu below stands in brackets.
HMENU Build(const char*& text) {
  HMENU menu = CreatePopupMenu();
  for (; *text && *text != ')'; ++text) {
    if (*text == '(') {
      // The position in the text is shared with the inner call, which stops at the closing
      // bracket; the loop's own step then passes it. In "A(B)D" the inner call ends on ")" and the
      // outer one goes on with D.
      ++text;
      AppendMenuW(menu, MF_POPUP, reinterpret_cast<UINT_PTR>(Build(text)), u"more");
    } else {
      // A command's id is the code of its letter and a separator has id 0, which is how Show tells
      // them apart.
      AppendMenuW(menu, *text == '-' ? MF_SEPARATOR : MF_STRING, *text == '-' ? 0 : *text, nullptr);
    }
  }
  return menu;
}

std::string Show(HMENU menu) {
  std::string text;
  for (int i = 0; i < GetMenuItemCount(menu); ++i) {
    HMENU below = GetSubMenu(menu, i);
    char id = static_cast<char>(GetMenuItemID(menu, i));
    // The submenu is tested first, since such an entry has no command id of its own.
    text += below ? "(" + Show(below) + ")" : std::string(1, id ? id : '-');
  }
  return text;
}

struct TestMenu {
  explicit TestMenu(const char* text) : handle(Build(text)) {}
  // Destroys the menus below as well, so handles from GetSubMenu must not be destroyed separately
  // or used afterwards.
  ~TestMenu() { DestroyMenu(handle); }
  HMENU handle;
};

TEST(MenuTools, SeparatorsOnlyBetweenItems) {
  // The text before, then after the flat and after the recursive call. Only the last row has a
  // submenu: the flat call leaves "-C--D-" in it alone, the recursive one makes it "C-D".
  const char* rows[][3] = {{"-A--B-", "A-B", "A-B"},
                           {"---", "", ""},
                           {"--A", "A", "A"},
                           {"A--", "A", "A"},
                           {"A-B", "A-B", "A-B"},
                           {"", "", ""},
                           {"-(-C--D-)-", "(-C--D-)", "(C-D)"}};
  for (auto& [before, after, afterAll] : rows) {
    TestMenu flat(before), deep(before);
    RemoveRedundantMenuSeparators(flat.handle);
    EXPECT_EQ(Show(flat.handle), after) << before;
    TidyMenuSeparatorsRecursive(deep.handle);
    EXPECT_EQ(Show(deep.handle), afterAll) << before;
  }
  RemoveRedundantMenuSeparators(nullptr);
}

TEST(MenuTools, FindsTheInnermostMenuOfACommand) {
  TestMenu menu("A(B(C))D");
  HMENU second = GetSubMenu(menu.handle, 1), third = GetSubMenu(second, 1);
  struct {
    char command;
    HMENU found;
    // Where the found submenu stands in its parent: the one with B comes after A, at 1. It is -1
    // for the top menu, which has no parent, and for a command that isn't found.
    int position;
  } rows[] = {
      {'A', menu.handle, -1}, {'B', second, 1}, {'C', third, 1}, {'D', menu.handle, -1}, {'E', nullptr, -1}};
  for (auto& row : rows) {
    // Starts at a value no row expects, so a position left unset is noticed.
    int position = 7;
    EXPECT_EQ(FindSubMenuHoldingCommand(menu.handle, row.command, &position), row.found) << row.command;
    EXPECT_EQ(position, row.position) << row.command;
  }
}

TEST(MenuTools, RemovesTheSubmenuOfACommand) {
  // True only for a command in the top menu itself, where nothing is removed. B takes its whole
  // submenu along, C included, while C takes just the innermost one.
  struct {
    char command;
    bool found;
    const char* after;
  } rows[] = {{'A', true, "A(B(C))D"}, {'B', false, "AD"}, {'C', false, "A(B)D"}, {'E', false, "A(B(C))D"}};
  for (auto& row : rows) {
    TestMenu menu("A(B(C))D");
    EXPECT_EQ(RemoveSubMenuHoldingCommand(menu.handle, row.command), row.found) << row.command;
    EXPECT_EQ(Show(menu.handle), row.after) << row.command;
  }
}

TEST(MenuTools, CommandsOfFeaturesThatAreOffGo) {
  TestMenu menu("A(BC)(BC)");
  // The second number picks a submenu by position: B goes from the one at 1, C from the one at 2.
  // The row with 3 removes nothing. A stays too, as 0 is no submenu and 9 lies past the end.
  FeatureMenuRow rows[] = {{94, 1, 'B'}, {3, 1, 'C'}, {94, 2, 'C'}, {94, 0, 'A'}, {94, 9, 'A'}};
  RemoveDisabledFeatureMenuItems(menu.handle, rows, 5);
  EXPECT_EQ(Show(menu.handle), "A(C)(B)");
}

}  // namespace
