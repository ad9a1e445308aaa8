/*
 * Sends the control helpers to small windows whose procedures are lambdas, so that a test decides
 * what a list, tree or toolbar answers. The lambdas capture locals of the test by reference;
 * changing such a local changes the control's next answer, and a message the helper sends can be
 * recorded the same way. The extended style and the combo box are tested on windows of the
 * system's own classes instead, where the result is read back by message. Mouse tests move the
 * real cursor, so positions are in screen coordinates.
 */
#include "foundation/windows/ControlHelpers.h"

#include "platform/controls/ComboBox.h"
#include "platform/controls/ListBox.h"
#include "platform/controls/ListView.h"
#include "platform/controls/ToolBar.h"
#include "platform/modules/Modules.h"
#include "platform/text/Unicode.h"
#include "platform/window/Input.h"
#include "platform/window/Messages.h"
#include "tests/TestWindows.h"

namespace {

class ControlHelpers : public tests::TestWindows {};

TEST_F(ControlHelpers, FindTheItemUnderTheMouse) {
  struct {
    const char* name;
    int count, top, width, height;
    POINT mouse;
    // Items run down a column before the next one starts. The list is 50 high, so 5 items of
    // height 10 fit; the mouse at (31, 25) is in column 31 / 30 = 1 and row 25 / 10 = 2, which
    // gives 1 * 5 + 2 = 7. A top index of 5 makes that 12, and with 7 items index 7 is already
    // past the end. Zero width or height must give -1 and not a division by zero.
    int item;
  } rows[] = {{"first", 20, 0, 30, 10, {0, 0}, 0},         {"second column", 20, 0, 30, 10, {31, 25}, 7},
              {"scrolled", 20, 5, 30, 10, {31, 25}, 12},   {"behind the last", 7, 0, 30, 10, {31, 25}, -1},
              {"outside", 20, 0, 30, 10, {150, 25}, -1},   {"empty", 0, 0, 30, 10, {0, 0}, -1},
              {"without width", 20, 0, 0, 10, {0, 0}, -1}, {"without height", 20, 0, 30, 0, {0, 0}, -1}};
  for (auto& row : rows) {
    HWND top = Make(nullptr, {0, 0, 200, 100});
    HWND list = Make(top, {50, 20, 150, 70}, [&](HWND, UINT message, WPARAM, LPARAM item) -> LRESULT {
      if (message == LB_GETCOUNT) return row.count;
      if (message == LB_GETTOPINDEX) return row.top;
      // The same rectangle is given for whatever index is asked, so only its size can lead to the
      // expected item.
      if (message == LB_GETITEMRECT) *reinterpret_cast<RECT*>(item) = {0, 0, row.width, row.height};
      return message == LB_GETITEMRECT;
    });
    SetCursorPos(50 + row.mouse.x, 20 + row.mouse.y);
    EXPECT_EQ(ListBoxItemFromCursor(list), row.item) << row.name;
    DestroyWindow(top);
  }
}

// A(B(C) D)
TEST_F(ControlHelpers, WalkThroughATree) {
  constexpr struct {
    // Letters serve as item handles and 0 means no such relative. After C the walk finds neither
    // child nor sibling, climbs to B and goes on with B's sibling D.
    char item, next, parent, child;
  } kTree[] = {{'A', 0, 0, 'B'}, {'B', 'D', 'A', 'C'}, {'C', 0, 'B', 0}, {'D', 0, 'A', 0}};
  WPARAM drop = 0;
  HWND tree = Make(nullptr, {0, 0, 9, 9}, [&](HWND, UINT message, WPARAM relation, LPARAM lParam) -> LRESULT {
    if (message == TVM_GETITEMW) {
      auto& asked = *reinterpret_cast<TVITEMW*>(lParam);
      asked.lParam = reinterpret_cast<LPARAM>(asked.hItem) + 100;
      // For a null handle lParam has already become 100, so the 0 expected below cannot be that
      // field passed on.
      return asked.hItem && (asked.mask & TVIF_PARAM);
    }
    if (message != TVM_GETNEXTITEM) return 0;
    if (relation == TVGN_DROPHILITE) return static_cast<LRESULT>(drop);
    if (relation == TVGN_CARET) return 'B';
    for (auto& row : kTree)
      if (row.item == lParam)
        return relation == TVGN_NEXT ? row.next : relation == TVGN_PARENT ? row.parent : row.child;
    return 0;
  });
  auto item = [](char letter) { return reinterpret_cast<HTREEITEM>(intptr_t{letter}); };
  std::string walked;
  for (HTREEITEM at = item('A'); at; at = GetNextTreeItemPreorder(tree, at))
    walked += static_cast<char>(reinterpret_cast<intptr_t>(at));
  EXPECT_EQ(walked, "ABCD");
  EXPECT_EQ(GetTreeItemData(tree, item('C')), 'C' + 100);
  EXPECT_EQ(GetTreeItemData(tree, nullptr), 0);
  EXPECT_EQ(GetTreeDropOrCaretItem(tree), item('B'));
  // As long as drop was 0 the caret item B was the answer; a drop target goes before it.
  drop = 'D';
  EXPECT_EQ(GetTreeDropOrCaretItem(tree), item('D'));
}

TEST_F(ControlHelpers, PutTheMouseOnAButton) {
  HWND bar =
      Make(nullptr, {100, 100, 300, 130}, [](HWND, UINT message, WPARAM command, LPARAM button) -> LRESULT {
        // Only command 5 has a rectangle. For 6 the answer is 0 and the caller's RECT stays
        // unwritten.
        if (message != TB_GETRECT || command != 5) return 0;
        *reinterpret_cast<RECT*>(button) = {20, 0, 40, 30};
        return TRUE;
      });
  SetCursorPos(0, 0);
  EXPECT_FALSE(IsCursorOverToolbarButton(bar, 5));
  MoveCursorToToolbarButton(bar, 6);
  MoveCursorToToolbarButton(bar, 5);
  EXPECT_TRUE(IsCursorOverToolbarButton(bar, 5));
  EXPECT_FALSE(IsCursorOverToolbarButton(bar, 6));
  POINT mouse;
  GetCursorPos(&mouse);
  // The middle of the button is (30, 15) within the bar, and the bar begins at (100, 100). The
  // earlier move to button 6 has no part in this.
  EXPECT_EQ(mouse, (POINT{130, 115}));
}

TEST_F(ControlHelpers, ScrollToTheItemWithTheFocus) {
  struct {
    DWORD style;
    // Half a page of 10 is added to the focus in report view: 3 becomes 8, and 17 would become 22
    // but stops at the last item, 19. Icon view shows the focused item itself, and without a focus
    // nothing is asked to scroll.
    int focused, shown;
  } rows[] = {{LVS_REPORT, 3, 8}, {LVS_REPORT, 17, 19}, {LVS_ICON, 3, 3}, {LVS_REPORT, -1, -5}};
  for (auto& row : rows) {
    // No item has the index -5, so finding it afterwards means LVM_ENSUREVISIBLE never came.
    LRESULT shown = -5;
    HWND list = Make(
        nullptr, {0, 0, 9, 9},
        [&](HWND, UINT message, WPARAM item, LPARAM) -> LRESULT {
          if (message == LVM_ENSUREVISIBLE) shown = static_cast<LRESULT>(item);
          return message == LVM_GETNEXTITEM       ? row.focused
                 : message == LVM_GETCOUNTPERPAGE ? 10
                 : message == LVM_GETITEMCOUNT    ? 20
                                                  : 0;
        },
        row.style);
    CentreFocusedListViewItem(list);
    EXPECT_EQ(shown, row.shown) << row.focused;
    DestroyWindow(list);
  }
}

TEST_F(ControlHelpers, AddToTheExtendedStyle) {
  HWND list = CreateWindowExW(0, WC_LISTVIEWW, u"", WS_POPUP | WS_VISIBLE, 0, 0, 9, 9, nullptr, nullptr,
                              nullptr, nullptr);
  AddListViewExtendedStyle(list, 0x21);
  // The second call must keep the bits of the first: 0x21 | 0x04 = 0x25.
  AddListViewExtendedStyle(list, 0x04);
  EXPECT_EQ(SendMessageW(list, LVM_GETEXTENDEDLISTVIEWSTYLE, 0, 0), 0x25);
}

TEST_F(ControlHelpers, FillComboBoxesFromResources) {
  HWND combo = CreateWindowExW(0, u"ComboBox", u"", WS_POPUP | WS_VISIBLE | CBS_DROPDOWNLIST, 0, 0, 9, 9,
                               nullptr, nullptr, GetModuleHandleW(nullptr), nullptr);
  // String 99 does not exist and is passed over, while -1 ends the arguments, so 3012 is not
  // added.
  AddResourceStringsToCombo(combo, 3011, 99, 3010, -1, 3012);  // in resources.rc
  EXPECT_EQ(AddResourceStringToCombo(combo, GetModuleHandleW(nullptr), 99), 0);
  EXPECT_EQ(AddResourceStringToCombo(combo, GetModuleHandleW(nullptr), 3009), 1);
  std::string entries;
  for (WPARAM i = 0; i < static_cast<WPARAM>(SendMessageW(combo, CB_GETCOUNT, 0, 0)); ++i) {
    char16_t text[256];
    SendMessageW(combo, CB_GETLBTEXT, i, reinterpret_cast<LPARAM>(text));
    entries += platform::Utf8(text) + " ";
  }
  EXPECT_EQ(entries, "MB KB bytes ");
}

}  // namespace
