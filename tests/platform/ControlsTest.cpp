/*
 * Drives buttons, statics, edit fields, lists, tips and combo boxes as a user would, on a desktop
 * in memory. Mouse and keys go to the desktop, controls answer with messages to a parent page, and
 * the page's procedure writes those into a shared log. Reading the log first lets the queue run
 * dry and then empties it, so each check sees just what happened since the previous one. Direct
 * messages to a control set up or read its state between such steps.
 */
#include <gtest/gtest.h>

#include <map>

#include "platform/controls/Button.h"
#include "platform/controls/ComboBox.h"
#include "platform/controls/Edit.h"
#include "platform/controls/ListBox.h"
#include "platform/controls/OwnerDraw.h"
#include "platform/controls/Static.h"
#include "platform/controls/ToolTip.h"
#include "platform/desktop/MemoryDesktop.h"
#include "platform/text/Unicode.h"
#include "platform/window/Input.h"
#include "platform/window/Messages.h"
#include "platform/window/SystemSettings.h"
#include "platform/window/Windows.h"

using platform::Utf8;

namespace {

// A page with controls on it. What they tell it is kept as text: "5:clicked ".
class ControlsTest : public testing::Test {
 protected:
  void SetUp() override {
    WNDCLASSEXW description = {};
    description.cbSize = sizeof(description);
    description.lpfnWndProc = Procedure;
    description.hbrBackground = GetSysColorBrush(COLOR_3DFACE);
    description.lpszClassName = u"TestPage";
    RegisterClassExW(&description);
    // The log and the callback are static and outlast a test, so they are cleared before the new
    // page can receive its first message.
    s_log.clear();
    s_whenTold = nullptr;
    m_page = CreateWindowExW(0, u"TestPage", u"", WS_POPUP | WS_VISIBLE, 100, 100, 400, 300, nullptr, nullptr,
                             nullptr, nullptr);
  }
  void TearDown() override { DestroyWindow(m_page); }

  HWND Add(const char16_t* name, DWORD style, RECT place, int id = 5, const char16_t* text = u"") {
    return CreateWindowExW(0, name, text, WS_CHILD | WS_VISIBLE | style, place.left, place.top,
                           place.right - place.left, place.bottom - place.top, m_page,
                           reinterpret_cast<HMENU>(intptr_t{id}), nullptr, nullptr);
  }

  // The buffer has one place more than the text for the terminator, which the second resize cuts
  // off again by the count actually copied.
  static std::string Text(HWND window) {
    std::u16string text(static_cast<size_t>(GetWindowTextLengthW(window)) + 1, u'\0');
    text.resize(static_cast<size_t>(GetWindowTextW(window, text.data(), static_cast<int>(text.size()))));
    return Utf8(text);
  }
  static LRESULT Send(HWND window, UINT message, WPARAM wParam = 0, const char16_t* text = nullptr) {
    return SendMessageW(window, message, wParam, reinterpret_cast<LPARAM>(text));
  }
  // The queue has to run first, since clicks and painting may still be waiting in it.
  std::string Told() {
    m_desktop.RunUntilIdle();
    return std::exchange(s_log, "");
  }

  // A window procedure gets no object, which is why the log and the callback it uses are static.
  static LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_COMMAND) {
      // The low word is the control's id and the high word its notification code, so a click on
      // control 5 reads "5:0 ".
      s_log += std::to_string(LOWORD(wParam)) + ":" + std::to_string(HIWORD(wParam)) + " ";
      if (s_whenTold) s_whenTold(reinterpret_cast<HWND>(lParam));
    }
    if (message == WM_DRAWITEM) {
      const auto& item = *reinterpret_cast<const DRAWITEMSTRUCT*>(lParam);
      s_log += "draw" + std::to_string(item.itemState) + " ";
    }
    return DefWindowProcW(window, message, wParam, lParam);
  }

  // As a member, the desktop exists before SetUp makes the page and is still there when TearDown
  // destroys it.
  platform::MemoryDesktop m_desktop;
  HWND m_page;
  static inline std::string s_log;
  static inline std::function<void(HWND)> s_whenTold;
};

TEST_F(ControlsTest, ButtonsClickWhereTheyWerePressed) {
  HWND button = Add(u"Button", BS_PUSHBUTTON, {10, 10, 90, 35});
  m_desktop.Click(button);
  EXPECT_EQ(Told(), "5:0 ");
  m_desktop.PressKey(VK_SPACE);
  EXPECT_EQ(Told(), "5:0 ") << "space bar";

  // A click needs both press and release on the button. The first half lets go over the page, the
  // second presses on the page and lets go over the button.
  m_desktop.MoveMouse(button);
  m_desktop.Press();
  m_desktop.MoveMouse(m_page, {300, 200});
  m_desktop.Release();
  EXPECT_EQ(Told(), "") << "let go outside";
  m_desktop.Click(m_page, {300, 200});
  m_desktop.MoveMouse(button);
  m_desktop.Release();
  EXPECT_EQ(Told(), "") << "pressed outside";
  EnableWindow(button, FALSE);
  m_desktop.Click(button);
  EXPECT_EQ(Told(), "") << "disabled";
}

TEST_F(ControlsTest, OwnerDrawnButtonsTellTheirState) {
  HWND button = Add(u"Button", BS_OWNERDRAW, {10, 10, 90, 35});
  EXPECT_EQ(Told(), "draw0 ");
  m_desktop.MoveMouse(button);
  m_desktop.Press();
  EXPECT_EQ(Told(), "draw" + std::to_string(ODS_SELECTED | ODS_FOCUS) + " ");
  m_desktop.Release();
  // The click is told before the button is drawn again, and that one drawing already shows it
  // released but still focused.
  EXPECT_EQ(Told(), "5:0 draw" + std::to_string(ODS_FOCUS) + " ");
  EnableWindow(button, FALSE);
  EXPECT_EQ(Told(), "draw" + std::to_string(ODS_DISABLED) + " ");
}

TEST_F(ControlsTest, OneRadioButtonOfAGroupIsChecked) {
  HWND buttons[4];
  for (int i = 0; i < 4; ++i)
    buttons[i] = Add(u"Button", BS_AUTORADIOBUTTON | (i == 0 || i == 3 ? WS_GROUP : 0),
                     {0, i * 20, 90, i * 20 + 20}, i);
  auto checked = [&] {
    std::string all;
    for (HWND button : buttons) all += std::to_string(SendMessageW(button, BM_GETCHECK, 0, 0));
    return all;
  };
  // WS_GROUP on buttons 0 and 3 makes two groups, 0 to 2 and 3 alone. The steps build on each
  // other: button 3, chosen first, stays checked while the choice moves within the other group.
  for (auto [clicked, expected] : {std::pair{3, "0001"}, {0, "1001"}, {2, "0011"}, {1, "0101"}}) {
    m_desktop.Click(buttons[clicked]);
    m_desktop.RunUntilIdle();
    EXPECT_EQ(checked(), expected);
  }
}

TEST_F(ControlsTest, ControlsMayGoWhileTheyTellOfSomething) {
  for (auto name : {u"Button", u"Edit", u"ListBox", u"ComboBox"}) {
    HWND control = Add(name, LBS_NOTIFY, {10, 10, 90, 60});
    // Both messages go to each control, and a list box or combo box takes the one meant for it, so
    // these two have an item to choose.
    for (UINT message : {LB_ADDSTRING, CB_ADDSTRING}) Send(control, message, 0, u"one");
    // The control is destroyed inside its own notification, so its code must not touch its state
    // once that call returns. The input that follows may find no control at all.
    s_whenTold = [](HWND window) { DestroyWindow(window); };
    m_desktop.Click(control, {5, 5});
    m_desktop.Type(u"x");
    m_desktop.PressKey(VK_DOWN);
    m_desktop.RunUntilIdle();
    EXPECT_FALSE(IsWindow(control)) << Utf8(name);
  }
}

TEST_F(ControlsTest, StaticsLetTheMouseThrough) {
  HWND label = Add(u"Static", 0, {10, 10, 90, 30});
  HWND link = Add(u"Static", SS_NOTIFY, {10, 40, 90, 60}, 6);
  // The page's corner is at (100, 100), so (120, 120) is (20, 20) on the page, inside the label.
  // Without SS_NOTIFY the page gets the mouse there.
  EXPECT_EQ(WindowFromPoint({120, 120}), m_page);
  EXPECT_EQ(WindowFromPoint({120, 150}), link);
  m_desktop.Click(label);
  m_desktop.Click(link);
  EXPECT_EQ(Told(), "6:0 ");
}

// Keys as a user presses them: < > arrows, [ ] home and end, ^ v up and down, b backspace, d delete; a
// capital letter S or C before one holds Shift or Control. What is in quotes is typed.
void Play(platform::MemoryDesktop& desktop, std::string_view script) {
  static const std::map<char, int> kKeys = {
      {'<', VK_LEFT}, {'>', VK_RIGHT}, {'[', VK_HOME},   {']', VK_END},    {'^', VK_UP},
      {'v', VK_DOWN}, {'b', VK_BACK},  {'d', VK_DELETE}, {'c', 'C'},       {'x', 'X'},
      {'p', 'V'},     {'z', 'Z'},      {'a', 'A'},       {'\n', VK_RETURN}};
  int held = 0;
  for (size_t i = 0; i < script.size(); ++i) {
    if (script[i] == '\'') {
      size_t end = script.find('\'', i + 1);
      desktop.Type(platform::Utf16(script.substr(i + 1, end - i - 1)));
      i = end;
    } else if (script[i] == 'S' || script[i] == 'C') {
      held = script[i] == 'S' ? VK_SHIFT : VK_CONTROL;
      desktop.HoldKey(held, true);
    } else {
      // at() throws for a character that is not in the table, so a slip in a script does not pass
      // unnoticed.
      desktop.PressKey(kKeys.at(script[i]));
      // A modifier lasts for one key: "CaCc" is Control+A and then Control+C, with Control
      // released in between.
      if (held) desktop.HoldKey(std::exchange(held, 0), false);
    }
  }
  desktop.RunUntilIdle();
}

TEST_F(ControlsTest, FieldsTakeKeysAsUsersExpect) {
  constexpr DWORD kMany = ES_MULTILINE | ES_AUTOHSCROLL | ES_WANTRETURN;
  struct {
    const char* name;
    DWORD style;
    const char16_t* before;
    // The caret starts before the first character. For "abcd", ">S>S>'x'" steps past a, selects b
    // and c and types over them, leaving "axd". In the row that takes back, three backspaces leave
    // "ab", and each undo returns one character: c, then d.
    const char* keys;
    const char* after;
  } rows[] = {
      {"typing", 0, u"", "'上传 ab'", "上传 ab"},
      {"in the middle", 0, u"ad", ">'bc'", "abcd"},
      {"backspace and delete", 0, u"abcd", ">>bd", "ad"},
      {"over a selection", 0, u"abcd", ">S>S>'x'", "axd"},
      {"selection ends at the arrow", 0, u"abcd", "S>S><'x'", "xabcd"},
      {"word by word", 0, u"one two three", "C>C>'x'", "one two xthree"},
      {"delete a word", 0, u"one two three", "]Cb", "one two "},
      {"a pair is one character", 0, u"a\U0001F600b", "]<b", "ab"},
      {"copy and paste", 0, u"abc", "CaCc]Cp", "abcabc"},
      {"cut and paste", 0, u"abc", "S>Cx]Cp", "bca"},
      {"take back", 0, u"abc", "]'de'bbbCzCz", "abcd"},
      {"nothing to take back", 0, u"abc", "Cz", "abc"},
      {"Enter in one line", 0, u"ab", ">\n", "ab"},
      {"Enter", kMany, u"ab", ">\n", "a\r\nb"},
      {"a line end is one step", kMany, u"a\r\nb", ">>b", "ab"},
      {"delete a line end", kMany, u"a\r\nb", ">d", "ab"},
      {"lines up and down", kMany, u"abcd\r\n\r\nefgh", ">>>vv'x'^^'y'", "abcyd\r\n\r\nefgxh"},
      {"read only", ES_READONLY, u"abc", "'x'bdCxCpCz", "abc"},
  };
  for (auto& row : rows) {
    HWND field = Add(u"Edit", row.style, {10, 10, 200, 100}, 5, row.before);
    SetFocus(field);
    // Cleared so that a row cannot paste what an earlier one copied.
    m_desktop.SetClipboardText(u"");
    Play(m_desktop, row.keys);
    EXPECT_EQ(Text(field), row.after) << row.name;
    DestroyWindow(field);
  }
}

TEST_F(ControlsTest, FieldsKeepTheirLimit) {
  struct {
    const char* name;
    // Counts UTF-16 units in the whole text, and 0 lifts the limit. With "xx" in the field, 5
    // leaves room for three letters, while 3 leaves one unit, too little for a pair, so nothing is
    // pasted.
    int limit;
    const char16_t* pasted;
    const char* after;
  } rows[] = {
      {"cut", 5, u"abcdefgh", "xxabc"},
      {"not half a character", 3, u"\U0001F600", "xx"},
      {"no limit", 0, u"abcdefgh", "xxabcdefgh"},
      {"one line", 0, u"ab\r\ncd", "xxab"},
  };
  for (auto& row : rows) {
    HWND field = Add(u"Edit", 0, {10, 10, 200, 33}, 5, u"xx");
    SendMessageW(field, EM_LIMITTEXT, static_cast<WPARAM>(row.limit), 0);
    SendMessageW(field, EM_SETSEL, 2, 2);
    m_desktop.SetClipboardText(row.pasted);
    SendMessageW(field, WM_PASTE, 0, 0);
    EXPECT_EQ(Text(field), row.after) << row.name;
    DestroyWindow(field);
  }
  // What is typed comes in halves.
  HWND field = Add(u"Edit", 0, {10, 10, 200, 33}, 5, u"");
  SetFocus(field);
  SendMessageW(field, EM_LIMITTEXT, 4, 0);
  // The letter and the first pair use 3 of 4 units. Only half of the second pair would fit, so
  // both halves are dropped, and b takes the last place.
  m_desktop.Type(u"a\U0001F600\U0001F600b");
  m_desktop.RunUntilIdle();
  EXPECT_EQ(Text(field), "a😀b");
  SendMessageW(field, WM_UNDO, 0, 0);
  EXPECT_EQ(Text(field), "") << "typed in one go";
}

TEST_F(ControlsTest, FieldsPlaceTheCaretByMouse) {
  HWND field = Add(u"Edit", 0, {10, 10, 200, 33}, 5, u"mmmm mmmm");
  m_desktop.Click(field, {1, 10});
  m_desktop.Type(u"<");
  m_desktop.Click(field, {180, 10});
  m_desktop.Type(u">");
  m_desktop.RunUntilIdle();
  EXPECT_EQ(Text(field), "<mmmm mmmm>");
  m_desktop.MoveMouse(field, {160, 10});
  m_desktop.Press();
  // The mouse ends outside the field, which must still follow it as long as the button is down.
  // The selection then reaches back to the start, and x replaces the whole text.
  m_desktop.MoveMouse(field, {-50, 10});
  m_desktop.Release();
  m_desktop.Type(u"x");
  m_desktop.RunUntilIdle();
  EXPECT_EQ(Text(field), "x") << "dragged over all of it";
}

std::string Items(HWND list) {
  std::string all;
  for (WPARAM i = 0; i < static_cast<WPARAM>(SendMessageW(list, LB_GETCOUNT, 0, 0)); ++i) {
    // LB_GETTEXT is told no size, so the texts used here must stay below 100 characters with their
    // terminator.
    char16_t text[100];
    SendMessageW(list, LB_GETTEXT, i, reinterpret_cast<LPARAM>(text));
    all += Utf8(text) + " ";
  }
  return all;
}

TEST_F(ControlsTest, ListsSortWhatIsAddedAndNotWhatIsInserted) {
  HWND list = Add(u"ListBox", LBS_SORT | LBS_NOTIFY, {10, 10, 200, 100});
  for (auto text : {u"pear", u"Apple", u"fig", u"apple"}) Send(list, LB_ADDSTRING, 0, text);
  EXPECT_EQ(Send(list, LB_INSERTSTRING, 1, u"zebra"), 1);
  EXPECT_EQ(Send(list, LB_INSERTSTRING, 9, u"x"), LB_ERR);
  EXPECT_EQ(Items(list), "Apple zebra apple fig pear ");
  // The search begins after the given index and wraps round, and case is ignored: from 0 it meets
  // "apple" at 2, from 2 it comes back to "Apple" at 0. With -1 it begins at the first item, but
  // "app" is only part of a text.
  EXPECT_EQ(Send(list, LB_FINDSTRINGEXACT, 0, u"APPLE"), 2) << "after the first";
  EXPECT_EQ(Send(list, LB_FINDSTRINGEXACT, 2, u"APPLE"), 0) << "round to it again";
  EXPECT_EQ(Send(list, LB_FINDSTRINGEXACT, WPARAM(-1), u"app"), LB_ERR);

  Send(list, LB_SETCURSEL, 3);
  Send(list, LB_DELETESTRING, 0);
  // "fig" was at 3 and moves to 2 when the first item goes; the selection follows the text, not
  // the number.
  EXPECT_EQ(Send(list, LB_GETCURSEL), 2) << "the same text stays chosen";
  // Changes made by messages are not told to the page; the two keys below are a user's, and of
  // those just the one that moves the selection is reported.
  EXPECT_EQ(Told(), "");
  SetFocus(list);
  m_desktop.PressKey(VK_DOWN);
  m_desktop.PressKey(VK_DOWN);
  EXPECT_EQ(Told(), "5:1 ") << "the second one leads nowhere";
  EXPECT_EQ(Send(list, LB_GETCURSEL), 3);
}

TEST_F(ControlsTest, ListsScrollToWhatIsChosenAndHideIdleBars) {
  HWND list = Add(u"ListBox", WS_VSCROLL | WS_HSCROLL, {10, 10, 200, 110});
  // A bar that is not needed loses its bit in the window's style, so the style tells which bars
  // are showing.
  auto hasBar = [&](DWORD bar) { return (GetWindowLongPtrW(list, GWL_STYLE) & bar) != 0; };
  EXPECT_FALSE(hasBar(WS_VSCROLL));
  for (int i = 0; i < 50; ++i) Send(list, LB_ADDSTRING, 0, u"item");
  EXPECT_TRUE(hasBar(WS_VSCROLL));
  EXPECT_FALSE(hasBar(WS_HSCROLL));
  Send(list, LB_SETHORIZONTALEXTENT, 500);
  EXPECT_TRUE(hasBar(WS_HSCROLL));

  Send(list, LB_SETCURSEL, 49);
  RECT item = {}, client = {};
  GetClientRect(list, &client);
  SendMessageW(list, LB_GETITEMRECT, 49, reinterpret_cast<LPARAM>(&item));
  EXPECT_GT(item.top, 0);
  EXPECT_LE(item.bottom, client.bottom);
  // The thumb, pulled to the top.
  m_desktop.MoveMouse(list, {client.right + 5, client.bottom - 6});
  m_desktop.Press();
  // Far above the list, so the thumb stops at its upper end whatever its size. The bar lies
  // outside the client area, hence the points past client.right.
  m_desktop.MoveMouse(list, {client.right + 5, -100});
  m_desktop.Release();
  m_desktop.RunUntilIdle();
  EXPECT_EQ(Send(list, LB_GETTOPINDEX), 0);
}

// A tip comes once the mouse has rested on its tool, and goes when the mouse does.
TEST_F(ControlsTest, TipsFollowTheMouse) {
  HWND button = Add(u"Button", BS_PUSHBUTTON, {10, 10, 90, 35});
  HWND tip = CreateWindowExW(0, TOOLTIPS_CLASSW, nullptr, WS_POPUP | TTS_NOPREFIX, 0, 0, 0, 0, button,
                             nullptr, nullptr, nullptr);
  char16_t text[] = u"上传 & 分享";
  TOOLINFOW tool = {};
  tool.cbSize = sizeof(tool);
  tool.hwnd = button;
  tool.uId = 1;
  tool.rect = {0, 0, 80, 25};
  tool.lpszText = text;
  SendMessageW(tip, TTM_ADDTOOLW, 0, reinterpret_cast<LPARAM>(&tool));
  EXPECT_EQ(SendMessageW(tip, TTM_GETTOOLCOUNT, 0, 0), 1);

  // The relayed event carries no position, so the tip has to ask where the mouse is; it must be
  // moved before this is called.
  auto tell = [&](UINT message) {
    m_desktop.RunUntilIdle();
    MSG event = {};
    event.hwnd = button;
    event.message = message;
    SendMessageW(tip, TTM_RELAYEVENT, 0, reinterpret_cast<LPARAM>(&event));
  };
  // Sends the timer's message by hand, so the test need not wait for the delay.
  auto rest = [&] { SendMessageW(tip, WM_TIMER, 1, 0); };
  struct {
    const char* name;
    POINT mouse;
    UINT event;
    bool isShown;
  } rows[] = {
      {"on the button", {20, 20}, WM_MOUSEMOVE, true},     {"still there", {30, 20}, WM_MOUSEMOVE, true},
      {"pressed", {30, 20}, WM_LBUTTONDOWN, false},        {"after the click", {31, 20}, WM_MOUSEMOVE, false},
      {"gone", {300, 200}, WM_MOUSEMOVE, false},           {"back again", {20, 20}, WM_MOUSEMOVE, true},
      {"gone once more", {300, 200}, WM_MOUSEMOVE, false},
  };
  // The rows form one story and cannot be reordered. After a press the tip stays away while the
  // mouse remains on the button, and it may come again once the mouse has left and returned.
  for (auto& row : rows) {
    m_desktop.MoveMouse(m_page, row.mouse);
    tell(row.event);
    rest();
    EXPECT_EQ(IsWindowVisible(tip), row.isShown) << row.name;
  }
  SendMessageW(tip, TTM_ACTIVATE, FALSE, 0);
  m_desktop.MoveMouse(m_page, {20, 20});
  tell(WM_MOUSEMOVE);
  rest();
  EXPECT_FALSE(IsWindowVisible(tip)) << "switched off";
}

class ComboBoxTest : public ControlsTest {
 protected:
  HWND AddCombo(DWORD style, std::initializer_list<const char16_t*> items) {
    // The height of 60 is only asked for: closed, the box takes the height its text needs, as the
    // last test checks.
    HWND combo = Add(u"ComboBox", style, {10, 10, 150, 60});
    for (auto item : items) Send(combo, CB_ADDSTRING, 0, item);
    return combo;
  }
  static COMBOBOXINFO Info(HWND combo) {
    COMBOBOXINFO info = {};
    info.cbSize = sizeof(info);
    EXPECT_TRUE(GetComboBoxInfo(combo, &info));
    return info;
  }
  static RECT Item(HWND list, int index) {
    RECT item = {};
    SendMessageW(list, LB_GETITEMRECT, static_cast<WPARAM>(index), reinterpret_cast<LPARAM>(&item));
    return item;
  }
};

TEST_F(ComboBoxTest, ChoosesByMouse) {
  HWND combo = AddCombo(CBS_DROPDOWNLIST | CBS_SORT | WS_VSCROLL, {u"b", u"c", u"a"});
  HWND list = Info(combo).hwndList;
  m_desktop.Click(combo, {137, 10});  // its last pixels
  EXPECT_EQ(Told(), "5:3 5:7 ") << "focus, drop down";
  EXPECT_TRUE(Send(combo, CB_GETDROPPEDSTATE));
  // The open list counts as a window of the desktop beside the page, and it is gone from the count
  // once something is chosen.
  EXPECT_EQ(m_desktop.GetWindows().size(), 2u);

  // The items are sorted, so index 1 is "b", although "c" was added second.
  m_desktop.Click(list, {10, Item(list, 1).top + 5});
  EXPECT_EQ(Told(), "5:1 ");
  EXPECT_EQ(Text(combo), "b");
  EXPECT_EQ(m_desktop.GetWindows().size(), 1u);

  m_desktop.Click(combo);
  m_desktop.Click(m_page, {390, 290});
  EXPECT_EQ(Told(), "5:7 ") << "a click elsewhere only closes the list";
  EXPECT_FALSE(Send(combo, CB_GETDROPPEDSTATE));
  EXPECT_EQ(Text(combo), "b");
}

TEST_F(ComboBoxTest, ChoosesByKeys) {
  HWND combo = AddCombo(CBS_DROPDOWNLIST, {u"pear", u"fig", u"apple"});
  SetFocus(combo);
  m_desktop.PressKey(VK_DOWN);
  EXPECT_EQ(Told(), "5:3 5:1 ");
  m_desktop.Type(u"A");
  EXPECT_EQ(Told(), "5:1 ");
  EXPECT_EQ(Text(combo), "apple");
  m_desktop.PressKey(VK_F4);
  m_desktop.PressKey(VK_UP);
  // Escape undoes the move made in the open list, and the page hears of the opening alone. Further
  // down, Enter keeps the same move, and only then is a change told.
  m_desktop.PressKey(VK_ESCAPE);
  EXPECT_EQ(Told(), "5:7 ");
  EXPECT_EQ(Text(combo), "apple") << "as before the list opened";
  m_desktop.PressKey(VK_F4);
  m_desktop.PressKey(VK_UP);
  m_desktop.PressKey(VK_RETURN);
  EXPECT_EQ(Told(), "5:7 5:1 ");
  EXPECT_EQ(Text(combo), "fig");
}

TEST_F(ComboBoxTest, TakesTextInItsField) {
  HWND combo = AddCombo(CBS_DROPDOWN, {u"one", u"two"});
  SetFocus(combo);
  m_desktop.Type(u"new");
  EXPECT_EQ(Told(), "5:3 ");
  EXPECT_EQ(Text(combo), "new");
  // "new" matches no item, so the arrow begins at the first one, and its text replaces what was
  // typed.
  m_desktop.PressKey(VK_DOWN);
  EXPECT_EQ(Told(), "5:1 ");
  EXPECT_EQ(Text(combo), "one");
}

TEST_F(ComboBoxTest, HasTheSizeOfItsText) {
  HWND combo = AddCombo(CBS_DROPDOWNLIST, {});
  RECT client = {};
  GetClientRect(combo, &client);
  EXPECT_LT(client.bottom, 30);
  COMBOBOXINFO info = Info(combo);
  EXPECT_EQ(info.rcButton.right, client.right - 2);
  EXPECT_EQ(info.rcButton.right - info.rcButton.left, GetSystemMetrics(SM_CXVSCROLL));
  EXPECT_EQ(info.rcItem.right, info.rcButton.left);

  for (int i = 0; i < 40; ++i) Send(combo, CB_ADDSTRING, 0, u"item");
  Send(combo, CB_SETDROPPEDWIDTH, 300);
  Send(combo, CB_SETCURSEL, 5);
  Send(combo, CB_SHOWDROPDOWN, TRUE);
  // Item 5 is already in view, so the list opens unscrolled.
  EXPECT_EQ(Send(info.hwndList, LB_GETTOPINDEX), 0);
  RECT list = {}, item = Item(info.hwndList, 0);
  GetClientRect(info.hwndList, &list);
  // Of 40 items 30 are shown at once, whatever height the box was created with.
  EXPECT_EQ(list.bottom / item.bottom, 30);
  GetWindowRect(info.hwndList, &list);
  EXPECT_EQ(list.right - list.left, 300);
}

}  // namespace
