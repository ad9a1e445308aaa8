/*
 * Drives a list view on an in-memory desktop and checks what it draws, where its items lie and
 * what it tells its parent. Input goes in as messages, clicks and keys; the control answers with
 * WM_NOTIFY to the page, whose Procedure writes changes into s_log or hands drawing to s_draws.
 * Told lets pending messages run and then takes the log, so each expectation covers what has
 * happened since the one before. Make has to come first in a test, as the other helpers send to
 * m_list.
 */
#include "platform/controls/ListView.h"

#include <gtest/gtest.h>

#include <utility>

#include "platform/desktop/MemoryDesktop.h"
#include "platform/gdi/Bitmaps.h"
#include "platform/gdi/Brushes.h"
#include "platform/gdi/DeviceContexts.h"
#include "platform/gdi/Shapes.h"
#include "platform/text/Format.h"
#include "platform/text/Unicode.h"
#include "platform/window/Input.h"
#include "platform/window/Messages.h"
#include "platform/window/Repaint.h"
#include "platform/window/SystemSettings.h"
#include "platform/window/Windows.h"

namespace {

// A list on a page. What it tells is kept as text: "2+" is selected, "2-" no longer.
class ListViewTest : public testing::Test {
 protected:
  void SetUp() override {
    WNDCLASSEXW description = {};
    description.cbSize = sizeof(description);
    description.lpfnWndProc = Procedure;
    description.lpszClassName = u"ListViewPage";
    RegisterClassExW(&description);
    // The log and the drawing function are static, since a window procedure has no fixture to
    // reach, so they outlast a test and must be emptied here, before the page exists.
    s_log.clear();
    s_draws = nullptr;
    m_page = CreateWindowExW(0, u"ListViewPage", u"", WS_POPUP | WS_VISIBLE, 0, 0, 500, 400, nullptr, nullptr,
                             nullptr, nullptr);
  }
  void TearDown() override { DestroyWindow(m_page); }

  void Make(DWORD style, int width, int height, int items) {
    m_list = CreateWindowExW(0, WC_LISTVIEWW, u"", WS_CHILD | WS_VISIBLE | style, 0, 0, width, height, m_page,
                             nullptr, nullptr, nullptr);
    // Fixes the cells of the icon view at 100 x 80, on which the places and counts in the tests
    // rest.
    SendMessageW(m_list, LVM_SETICONSPACING, 0, MAKELPARAM(100, 80));
    // An item carries ten times its first index. The log divides by ten again, so it names an item
    // by its first index even after others were deleted.
    for (int i = 0; i < items; ++i) Insert(i, i * 10);
  }
  int Insert(int index, LPARAM data) {
    LVITEMW item = {};
    item.mask = LVIF_PARAM;
    item.iItem = index;
    item.lParam = data;
    return static_cast<int>(SendMessageW(m_list, LVM_INSERTITEMW, 0, reinterpret_cast<LPARAM>(&item)));
  }
  void Select(int index, UINT state = LVIS_SELECTED) {
    LVITEMW item = {};
    item.state = state;
    // The mask limits the change to the selection, so the focus stays where it was. A state of 0
    // deselects.
    item.stateMask = LVIS_SELECTED;
    SendMessageW(m_list, LVM_SETITEMSTATE, static_cast<WPARAM>(index), reinterpret_cast<LPARAM>(&item));
  }
  RECT Place(int index) {
    // LVM_GETITEMRECT reads from the left field which rectangle is wanted, then overwrites it.
    RECT place = {LVIR_BOUNDS, 0, 0, 0};
    SendMessageW(m_list, LVM_GETITEMRECT, static_cast<WPARAM>(index), reinterpret_cast<LPARAM>(&place));
    return place;
  }
  // The item is told in three ways, as result, as field and by the flags, and they must agree.
  int HitTest(int x, int y) {
    LVHITTESTINFO test = {{x, y}, 0, 0, 0};
    int item = static_cast<int>(SendMessageW(m_list, LVM_HITTEST, 0, reinterpret_cast<LPARAM>(&test)));
    EXPECT_EQ(item, test.iItem);
    EXPECT_EQ(item >= 0, (test.flags & LVHT_ONITEM) != 0);
    return item;
  }
  void Click(int index) {
    RECT place = Place(index);
    m_desktop.Click(m_list, {place.left + 20, (place.top + place.bottom) / 2});
  }
  std::string Told() {
    m_desktop.RunUntilIdle();
    return std::exchange(s_log, "");
  }

  static LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message != WM_NOTIFY) return DefWindowProcW(window, message, wParam, lParam);
    const auto& header = *reinterpret_cast<const NMHDR*>(lParam);
    if (header.code == LVN_ITEMCHANGED) {
      const auto& change = *reinterpret_cast<const NMLISTVIEW*>(lParam);
      EXPECT_EQ(change.uChanged, LVIF_STATE);
      // Only a bit that differs between the old and new state is logged, so a mere change of focus
      // leaves no trace.
      if ((change.uNewState ^ change.uOldState) & LVIS_SELECTED)
        s_log += std::to_string(change.lParam / 10) + (change.uNewState & LVIS_SELECTED ? "+ " : "- ");
    }
    if (header.code == LVN_ITEMCHANGED) {
      const auto& change = *reinterpret_cast<const NMLISTVIEW*>(lParam);
      // The state image lies in bits 12 to 15: 0x1000 is the empty box and 0x2000 the ticked one.
      if ((change.uNewState ^ change.uOldState) & LVIS_STATEIMAGEMASK)
        s_log += std::to_string(change.lParam / 10) +
                 (change.uNewState & INDEXTOSTATEIMAGEMASK(2) ? " ticked " : " cleared ");
    }
    if (header.code == NM_DBLCLK) s_log += "double ";
    if (header.code == LVN_GETDISPINFOW) {
      const LVITEMW& item = reinterpret_cast<const NMLVDISPINFOW*>(lParam)->item;
      EXPECT_EQ(item.pszText[0], 0);
      // cchTextMax limits the text to the buffer that came with the request.
      _snwprintf(item.pszText, static_cast<size_t>(item.cchTextMax), u"text %d of %d", item.iSubItem,
                 static_cast<int>(item.lParam));
    }
    if (header.code == NM_CUSTOMDRAW && s_draws)
      return s_draws(reinterpret_cast<const NMLVCUSTOMDRAW*>(lParam)->nmcd);
    return 0;
  }

  platform::MemoryDesktop m_desktop;
  HWND m_page, m_list;
  static inline std::string s_log;
  static inline std::function<LRESULT(const NMCUSTOMDRAW&)> s_draws;
};

TEST_F(ListViewTest, LetsTheParentDrawWhatIsVisible) {
  std::string drawn;
  // Items are announced one by one only if the first stage asks for it with CDRF_NOTIFYITEMDRAW.
  // CDRF_SKIPDEFAULT then keeps the control from drawing over the colour filled in here.
  s_draws = [&](const NMCUSTOMDRAW& draw) -> LRESULT {
    if (draw.dwDrawStage == CDDS_PREPAINT) return CDRF_NOTIFYITEMDRAW;
    EXPECT_EQ(draw.dwDrawStage, CDDS_ITEMPREPAINT);
    EXPECT_EQ(draw.lItemlParam, static_cast<LPARAM>(draw.dwItemSpec) * 10);
    drawn += std::to_string(draw.dwItemSpec) + " ";
    HBRUSH brush = CreateSolidBrush(RGB(1, 2, 3));
    FillRect(draw.hdc, &draw.rc, brush);
    DeleteObject(brush);
    return CDRF_SKIPDEFAULT;
  };
  Make(LVS_ICON | LVS_SINGLESEL, 320, 150, 20);
  m_desktop.RunUntilIdle();
  EXPECT_EQ(drawn, "0 1 2 3 4 5 ") << "three in a row beside the scroll bar, two rows";
  // The last pixel of the third column, in the second row that is cut off at 150. The desktop
  // gives red in the highest byte, whereas RGB(1, 2, 3) as a COLORREF is 0x030201.
  EXPECT_EQ(m_desktop.GetPixel(m_list, 299, 149), 0x010203u);
  EXPECT_EQ(m_desktop.GetPixel(m_list, 301, 10), 0xFFFFFFu);

  drawn.clear();
  SendMessageW(m_list, LVM_REDRAWITEMS, 4, 4);
  m_desktop.RunUntilIdle();
  EXPECT_EQ(drawn, "4 ");
}

TEST_F(ListViewTest, FindsItemsWhereTheyAre) {
  Make(LVS_ICON, 320, 150, 20);
  EXPECT_EQ(Place(4), (RECT{100, 80, 200, 160}));
  EXPECT_EQ(HitTest(0, 0), 0);
  EXPECT_EQ(HitTest(150, 100), 4);
  EXPECT_EQ(HitTest(301, 10), -1);
  SendMessageW(m_list, LVM_ENSUREVISIBLE, 19, FALSE);
  // Item 19 is in row 6, column 1, and ends at 7 * 80 = 560. Scrolling by 560 - 150 = 410 just
  // shows it, with its top at 480 - 410 = 70. Row 5 then lies at the upper edge, hence item 15
  // below.
  EXPECT_EQ(Place(19), (RECT{100, 70, 200, 150}));
  EXPECT_EQ(HitTest(0, 0), 15);
  SendMessageW(m_list, LVM_DELETEALLITEMS, 0, 0);
  EXPECT_EQ(HitTest(0, 0), -1);
  EXPECT_FALSE(GetWindowLongPtrW(m_list, GWL_STYLE) & WS_VSCROLL);
}

TEST_F(ListViewTest, TellsOfEachChangeOfTheSelection) {
  Make(LVS_ICON | LVS_SINGLESEL, 320, 300, 7);
  Click(1);
  EXPECT_EQ(Told(), "1+ ");
  // The second click on the same item counts as a double click and changes no selection.
  Click(1);
  EXPECT_EQ(Told(), "double ");
  Select(5);
  EXPECT_EQ(Told(), "1- 5+ ");
  m_desktop.PressKey(VK_DOWN);
  // Select moved the selection to 5 but not the focus, which the click left at 1. One row down
  // from there is 1 + 3 = 4.
  EXPECT_EQ(Told(), "5- 4+ ") << "from where the user was";
  m_desktop.PressKey(VK_RIGHT);
  EXPECT_EQ(Told(), "4- 5+ ");
  m_desktop.PressKey(VK_DOWN);
  EXPECT_EQ(Told(), "") << "there is none below";
  // Beyond the third column, which ends at 300, there is no item, and a click there clears the
  // selection.
  m_desktop.Click(m_list, {310, 290});
  EXPECT_EQ(Told(), "5- ");
  EXPECT_EQ(SendMessageW(m_list, LVM_GETNEXTITEM, static_cast<WPARAM>(-1), LVNI_SELECTED), -1);
}

TEST_F(ListViewTest, SelectsSeveralRows) {
  Make(LVS_REPORT, 320, 300, 7);
  Click(1);
  m_desktop.HoldKey(VK_SHIFT, true);
  Click(3);
  m_desktop.HoldKey(VK_SHIFT, false);
  // Shift selects the whole range from the item clicked before.
  EXPECT_EQ(Told(), "1+ 2+ 3+ ");
  m_desktop.HoldKey(VK_CONTROL, true);
  Click(2);
  Click(6);
  m_desktop.HoldKey(VK_CONTROL, false);
  // Control turns over single items and leaves the rest, so 1, 3 and 6 are selected now.
  EXPECT_EQ(Told(), "2- 6+ ");
  EXPECT_EQ(SendMessageW(m_list, LVM_GETNEXTITEM, 1, LVNI_SELECTED), 3);
  // Without item 1 the later ones move up: the selected 3 and 6 are now at 2 and 5. The log still
  // calls them 3 and 6.
  SendMessageW(m_list, LVM_DELETEITEM, 1, 0);
  EXPECT_EQ(SendMessageW(m_list, LVM_GETSELECTEDCOUNT, 0, 0), 2);
  EXPECT_EQ(SendMessageW(m_list, LVM_GETNEXTITEM, static_cast<WPARAM>(-1), LVNI_SELECTED), 2);
  Click(0);
  EXPECT_EQ(Told(), "3- 6- 0+ ");
}

TEST_F(ListViewTest, FitsColumnsToWhatIsInThem) {
  Make(LVS_REPORT, 320, 100, 0);
  for (int i = 0; i < 2; ++i) {
    char16_t title[] = u"Title";
    LVCOLUMNW column = {LVCF_TEXT | LVCF_WIDTH | LVCF_FMT, LVCFMT_LEFT, 100, title, 0, 0};
    EXPECT_EQ(
        SendMessageW(m_list, LVM_INSERTCOLUMNW, static_cast<WPARAM>(i), reinterpret_cast<LPARAM>(&column)),
        i);
  }
  Insert(0, 0);
  char16_t text[] = u"C:\\home\\ann\\a long way down to the folder\\that holds the pictures of the summer";
  LVITEMW item = {};
  item.iSubItem = 1;
  item.pszText = text;
  SendMessageW(m_list, LVM_SETITEMTEXTW, 0, reinterpret_cast<LPARAM>(&item));
  for (WPARAM i : {0, 1}) SendMessageW(m_list, LVM_SETCOLUMNWIDTH, i, LVSCW_AUTOSIZE);
  int first = static_cast<int>(SendMessageW(m_list, LVM_GETCOLUMNWIDTH, 0, 0));
  int second = static_cast<int>(SendMessageW(m_list, LVM_GETCOLUMNWIDTH, 1, 0));
  // The item has no text in this column, so the title alone sets the width, which must shrink from
  // 100.
  EXPECT_GT(first, 20) << "the title";
  EXPECT_LT(first, 100);
  EXPECT_GT(second, 300);
  // Both columns together are wider than the 320 of the list.
  EXPECT_TRUE(GetWindowLongPtrW(m_list, GWL_STYLE) & WS_HSCROLL);

  char16_t read[10];
  item = {LVIF_TEXT | LVIF_PARAM, 0, 1, 0, 0, read, 10, 0, 0};
  EXPECT_TRUE(SendMessageW(m_list, LVM_GETITEMW, 0, reinterpret_cast<LPARAM>(&item)));
  // Ten characters hold nine of the text and the closing zero.
  EXPECT_EQ(platform::Utf8(read), "C:\\home\\a");
}

TEST_F(ListViewTest, TicksTheBoxesOfItsRows) {
  Make(LVS_REPORT | LVS_SINGLESEL, 320, 300, 0);
  SendMessageW(m_list, LVM_SETEXTENDEDLISTVIEWSTYLE, 0, LVS_EX_CHECKBOXES);
  for (int i = 0; i < 3; ++i) Insert(i, i * 10);
  // 12 from the left is within the box and 90 is on the text, where a click selects without
  // ticking.
  auto clickBox = [&](int row) { m_desktop.Click(m_list, {12, (Place(row).top + Place(row).bottom) / 2}); };
  auto clickText = [&](int row) { m_desktop.Click(m_list, {90, (Place(row).top + Place(row).bottom) / 2}); };
  clickBox(1);
  EXPECT_EQ(Told(), "1+ 1 ticked ") << "with the focus already there";
  EXPECT_EQ(SendMessageW(m_list, LVM_GETNEXTITEM, static_cast<WPARAM>(-1), LVNI_FOCUSED), 1);
  clickBox(1);
  EXPECT_EQ(Told(), "1 cleared ") << "the second click of two opens nothing";
  m_desktop.PressKey(VK_SPACE);
  EXPECT_EQ(Told(), "1 ticked ");
  clickText(2);
  clickText(2);
  EXPECT_EQ(Told(), "1- 2+ double ");
}

TEST_F(ListViewTest, AsksForTextsAndSortsRows) {
  Make(LVS_REPORT, 320, 300, 0);
  char16_t title[] = u"";
  // The column shows subitem 3 although it is the first one, so the texts asked for must carry
  // that number. Its width of 0 and empty title leave the measuring to the texts.
  LVCOLUMNW column = {LVCF_TEXT | LVCF_SUBITEM, 0, 0, title, 0, 3};
  SendMessageW(m_list, LVM_INSERTCOLUMNW, 0, reinterpret_cast<LPARAM>(&column));
  for (LPARAM data : {10, 30, 20}) {
    // Each goes in at index 0, so before sorting the data stand as 20, 30, 10.
    LVITEMW item = {LVIF_TEXT | LVIF_PARAM, 0, 0, 0, 0, LPSTR_TEXTCALLBACKW, 0, 0, data};
    SendMessageW(m_list, LVM_INSERTITEMW, 0, reinterpret_cast<LPARAM>(&item));
  }
  SendMessageW(m_list, LVM_SETCOLUMNWIDTH, 0, LVSCW_AUTOSIZE);
  EXPECT_GT(SendMessageW(m_list, LVM_GETCOLUMNWIDTH, 0, 0), 60) << "what it is told counts";
  // The sign comes from the message's wParam. With -1, comparing 30 and 10 gives -20, which puts
  // 30 first.
  PFNLVCOMPARE byData = [](LPARAM a, LPARAM b, LPARAM sign) { return static_cast<int>((a - b) * sign); };
  SendMessageW(m_list, LVM_SORTITEMS, static_cast<WPARAM>(-1), reinterpret_cast<LPARAM>(byData));
  std::string texts;
  for (int i = 0; i < 3; ++i) {
    char16_t text[40];
    LVITEMW item = {LVIF_TEXT, i, 3, 0, 0, text, 40, 0, 0};
    SendMessageW(m_list, LVM_GETITEMW, 0, reinterpret_cast<LPARAM>(&item));
    texts += platform::Utf8(text) + ", ";
  }
  EXPECT_EQ(texts, "text 3 of 30, text 3 of 20, text 3 of 10, ");
}

TEST_F(ListViewTest, MayLoseItemsWhileItTellsOfThem) {
  Make(LVS_ICON, 320, 300, 7);
  s_draws = [&](const NMCUSTOMDRAW& draw) -> LRESULT {
    // Takes an item away in the middle of painting, so the control can't rely on the count or
    // items it had before the call.
    if (draw.dwDrawStage == CDDS_ITEMPREPAINT) SendMessageW(m_list, LVM_DELETEITEM, 0, 0);
    return CDRF_NOTIFYITEMDRAW;
  };
  // UpdateWindow paints at once, so the deletions have happened by the time the count is read.
  InvalidateRect(m_list, nullptr, TRUE);
  UpdateWindow(m_list);
  EXPECT_LT(SendMessageW(m_list, LVM_GETITEMCOUNT, 0, 0), 7);
  s_draws = [&](const NMCUSTOMDRAW&) -> LRESULT {
    // Goes further: the window itself ends inside its own notification, and the control has to
    // return from there without its window.
    DestroyWindow(m_list);
    return CDRF_NOTIFYITEMDRAW;
  };
  m_desktop.RunUntilIdle();
  EXPECT_FALSE(IsWindow(m_list));
}

}  // namespace
