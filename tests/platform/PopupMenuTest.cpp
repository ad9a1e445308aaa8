/*
 * Drives popup menus on a simulated desktop. TrackPopupMenu returns when the menu has closed, so
 * the input has to be queued before the call, and each queued step runs once the windows have
 * settled. The return value is the chosen command, or 0 if there was none. Apart from keys and
 * mouse, the tests cover the edges of the screen, menus that lose their owner or their items while
 * open, and items drawn by the owner.
 */
#include "platform/menu/PopupMenu.h"

#include "platform/controls/OwnerDraw.h"
#include "platform/window/Input.h"
#include "platform/window/Messages.h"
#include "tests/TestWindows.h"

namespace {

// Sets up an owner window and a menu of four items: command 1, a separator, the disabled command
// 2, and a submenu with the commands 3 and 4.
class PopupMenuTest : public tests::TestWindows {
 protected:
  void SetUp() override {
    TestWindows::SetUp();
    m_owner = Make(nullptr, {100, 100, 500, 400}, [this](HWND, UINT message, WPARAM w, LPARAM l) {
      // m_handler is looked up for each message, so a test can set it after the window was made.
      return m_handler ? m_handler(message, w, l) : 0;
    });
    SetActiveWindow(m_owner);
    AppendMenuW(m_menu, MF_STRING, 1, u"打开(&O)\tCtrl+O");
    AppendMenuW(m_menu, MF_SEPARATOR, 0, nullptr);
    AppendMenuW(m_menu, MF_GRAYED, 2, u"保存(&S)");
    AppendMenuW(m_menu, MF_POPUP, reinterpret_cast<UINT_PTR>(m_below), u"更多(&M)");
    AppendMenuW(m_below, MF_STRING, 3, u"打印(&P)");
    AppendMenuW(m_below, MF_CHECKED, 4, u"删除(&D)");
  }
  void TearDown() override {
    // Ends m_below as well, since it hangs below m_menu.
    DestroyMenu(m_menu);
    TestWindows::TearDown();
  }

  int Track(int x = 200, int y = 200) {
    int command = TrackPopupMenu(m_menu, TPM_RETURNCMD, x, y, 0, m_owner, nullptr);
    // Checked after each menu: no menu window may be left, nor the mouse capture. If a test has
    // destroyed the owner, no window at all remains.
    EXPECT_EQ(m_desktop.GetWindows().size(), IsWindow(m_owner) ? 1u : 0u) << "the menus are gone";
    EXPECT_EQ(GetCapture(), nullptr);
    return command;
  }
  // Each key once the windows have done what the one before led to.
  int Press(std::initializer_list<int> keys) {
    // The key is copied into the step, because the loop is over when the step runs inside Track.
    for (int key : keys) m_desktop.WhenIdle([this, key] { m_desktop.PressKey(key); });
    return Track();
  }
  // Window 0 is the owner, so the outermost menu is window 1. at() throws if that level isn't
  // open.
  HWND Level(size_t level) { return m_desktop.GetWindows().at(level + 1); }
  // The middle of an item, when all are equally high.
  POINT ItemAt(HWND window, int item, int items) {
    RECT client = {};
    GetClientRect(window, &client);
    // Item 1 of 2 has its middle at 3/4 of the height. A separator would break the equal heights.
    return {client.right / 2, client.bottom * (2 * item + 1) / (2 * items)};
  }

  std::function<LRESULT(UINT, WPARAM, LPARAM)> m_handler;
  HWND m_owner = nullptr;
  HMENU m_menu = CreatePopupMenu(), m_below = CreatePopupMenu();
};

TEST_F(PopupMenuTest, IsUsedByKeys) {
  EXPECT_EQ(Press({VK_DOWN, VK_RETURN}), 1);
  // Up wraps round to the last item, Right opens its submenu with the first item selected, and
  // Down moves on to command 4.
  EXPECT_EQ(Press({VK_UP, VK_RIGHT, VK_DOWN, VK_RETURN}), 4);
  EXPECT_EQ(Press({VK_UP, VK_RIGHT, VK_LEFT, VK_HOME, VK_RETURN}), 1);
  // The second Down skips the separator and stops at the disabled item. Return leaves the menu
  // open there, so Escape is what ends it.
  EXPECT_EQ(Press({VK_DOWN, VK_DOWN, VK_RETURN, VK_ESCAPE}), 0) << "a disabled item can't be chosen";
  EXPECT_EQ(Press({VK_END, VK_RETURN, VK_ESCAPE, VK_ESCAPE}), 0) << "one level at a time";
  // The letters marked by & choose items in either case: "m" opens the submenu, "D" takes command
  // 4 in it.
  m_desktop.WhenIdle([this] { m_desktop.Type(u"m"); });
  m_desktop.WhenIdle([this] { m_desktop.Type(u"D"); });
  EXPECT_EQ(Track(), 4);
}

TEST_F(PopupMenuTest, IsUsedByMouse) {
  m_desktop.WhenIdle([this] { m_desktop.Click(Level(0), {10, 10}); });
  EXPECT_EQ(Track(), 1);
  m_desktop.WhenIdle([this] {
    RECT client = {};
    GetClientRect(Level(0), &client);
    // Five pixels above the bottom lies the last item, and clicking it opens the submenu for the
    // next step.
    m_desktop.Click(Level(0), {10, client.bottom - 5});
  });
  m_desktop.WhenIdle([this] { m_desktop.Click(Level(1), ItemAt(Level(1), 1, 2)); });
  EXPECT_EQ(Track(), 4);
  m_desktop.WhenIdle([this] { m_desktop.Click(m_owner, {5, 5}); });
  EXPECT_EQ(Track(), 0) << "a click elsewhere closes it";

  // It opens below the mouse, whose button is released only then.
  m_desktop.MoveMouse(m_owner, {105, 105});
  m_desktop.Press(VK_RBUTTON);
  m_desktop.RunUntilIdle();
  // The late release must choose nothing. The menu stays open until Escape, hence the result 0.
  m_desktop.WhenIdle([this] { m_desktop.Release(VK_RBUTTON); });
  m_desktop.WhenIdle([this] { m_desktop.PressKey(VK_ESCAPE); });
  EXPECT_EQ(Track(), 0);
}

TEST_F(PopupMenuTest, StaysOnTheScreen) {
  RECT place = {}, below = {};
  // The commands run from 100 to 1099, far more than fit on the screen, so reaching the last one
  // with End also needs scrolling.
  for (int i = 0; i < 1000; ++i) AppendMenuW(m_below, MF_STRING, 100u + i, u"相片");
  for (POINT corner : {POINT{-50, -50}, POINT{1915, 1075}}) {
    m_desktop.WhenIdle([&] {
      GetWindowRect(Level(0), &place);
      m_desktop.PressKey(VK_END);
      m_desktop.PressKey(VK_RIGHT);
      m_desktop.PressKey(VK_END);
    });
    m_desktop.WhenIdle([&] {
      GetWindowRect(Level(1), &below);
      m_desktop.PressKey(VK_RETURN);
    });
    EXPECT_EQ(Track(corner.x, corner.y), 1099);
    for (const RECT& r : {place, below}) {
      EXPECT_GE(r.left, 0);
      EXPECT_GE(r.top, 0);
      EXPECT_LE(r.right, 1920);
      EXPECT_LE(r.bottom, 1080);
    }
    // The frames of the two menus may overlap by one pixel.
    EXPECT_TRUE(below.left >= place.right - 1 || below.right <= place.left + 1) << "beside, not over it";
  }
  // A text wider than the screen must not make the menu wider than its 1920 pixels.
  AppendMenuW(m_menu, MF_STRING, 5, std::u16string(5000, u'长').c_str());
  m_desktop.WhenIdle([&] {
    GetWindowRect(Level(0), &place);
    m_desktop.PressKey(VK_ESCAPE);
  });
  Track();
  EXPECT_EQ(place.right - place.left, 1920);
}

TEST_F(PopupMenuTest, EndsWithWhatItBelongsTo) {
  m_desktop.WhenIdle([this] { DestroyMenu(m_menu); });
  EXPECT_EQ(Track(), 0);
  // The old handle is gone. TearDown will destroy this one.
  m_menu = CreatePopupMenu();
  EXPECT_EQ(Track(), 0) << "without items there is nothing to show";
  AppendMenuW(m_menu, MF_STRING, 1, u"打开");
  HWND other = Make(nullptr, {0, 0, 50, 50});
  m_desktop.WhenIdle([&] { SetActiveWindow(other); });
  m_desktop.WhenIdle([&] { DestroyWindow(other); });
  // Called directly, because Track expects no window but the owner, and other may still exist when
  // the call returns. The RunUntilIdle below carries out what is left in the queue.
  EXPECT_EQ(TrackPopupMenu(m_menu, TPM_RETURNCMD, 0, 0, 0, m_owner, nullptr), 0);
  m_desktop.RunUntilIdle();
  SetActiveWindow(m_owner);
  m_desktop.WhenIdle([this] { DestroyWindow(m_owner); });
  EXPECT_EQ(Track(), 0);
}

TEST_F(PopupMenuTest, AsksItsOwnerAboutTheItemsThatItDraws) {
  HMENU menu = CreatePopupMenu();
  AppendMenuW(menu, MF_OWNERDRAW, 7, u"seven");
  AppendMenuW(menu, MF_OWNERDRAW | MF_CHECKED, 8, u"eight");
  int measured = 0;
  RECT client = {};
  std::map<UINT, DRAWITEMSTRUCT> drawn;
  m_handler = [&](UINT message, WPARAM wParam, LPARAM lParam) -> LRESULT {
    if (message == WM_MEASUREITEM) {
      auto& request = *reinterpret_cast<MEASUREITEMSTRUCT*>(lParam);
      // MEASUREITEMSTRUCT has no field for the menu, so the owner can ask for it while it handles
      // the message.
      EXPECT_EQ(platform::GetMeasuredMenu(), menu);
      request.itemWidth = 100, request.itemHeight = 30;
      return ++measured;
    }
    if (message == WM_DRAWITEM) {
      const auto& request = *reinterpret_cast<DRAWITEMSTRUCT*>(lParam);
      // A later drawing replaces an earlier one, so the checks below see each item's last state.
      drawn[request.itemID] = request;
    }
    if (message != WM_MENUCHAR) return 0;
    EXPECT_EQ(reinterpret_cast<HMENU>(lParam), menu);
    // The high word of the answer says what to do, the low word at which position: item 1 is
    // command 8. The "y" typed first gets 0, which leaves the menu open for the "x".
    return wParam == MAKEWPARAM('x', MF_POPUP) ? MAKELPARAM(1, MNC_EXECUTE) : 0;
  };
  m_desktop.WhenIdle([&] { GetClientRect(Level(0), &client), m_desktop.PressKey(VK_DOWN); });
  m_desktop.WhenIdle([&] { m_desktop.Type(u"yx"); });
  EXPECT_EQ(TrackPopupMenu(menu, TPM_RETURNCMD | TPM_NONOTIFY, 0, 0, 0, m_owner, nullptr), 8);
  EXPECT_EQ(measured, 2);
  EXPECT_EQ(client, (RECT{0, 0, 115, 60})) << "with the room of a check mark";
  EXPECT_EQ(drawn[7].itemState, ODS_SELECTED);
  EXPECT_EQ(drawn[8].itemState, ODS_CHECKED);
  EXPECT_EQ(drawn[8].rcItem, (RECT{0, 30, 115, 60}));
  EXPECT_EQ(reinterpret_cast<HMENU>(drawn[8].hwndItem), menu);
  // An owner-drawn item keeps the pointer itself as its data, so it still leads to the literal
  // given to AppendMenuW.
  EXPECT_EQ(std::u16string(reinterpret_cast<const char16_t*>(drawn[8].itemData)), u"eight");
  DestroyMenu(menu);
}

}  // namespace
