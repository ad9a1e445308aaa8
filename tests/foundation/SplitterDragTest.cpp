/*
 * Drives TrackSplitterDrag with a simulated user and checks where the bar ends up. The call
 * returns only when the drag is over, so the user's actions are queued with WhenIdle beforehand
 * and run inside its loop. Each drag gets a new parent and bar on the in-memory desktop, and
 * capture, cursor and clipping are checked afterwards.
 */
#include "foundation/windows/SplitterDrag.h"

#include "platform/gdi/LoadImages.h"
#include "platform/window/Input.h"
#include "platform/window/Messages.h"
#include "tests/TestWindows.h"

namespace {

class SplitterDrag : public tests::TestWindows {
 protected:
  // Drags an upright bar, 10 wide, whose middle lies at 105, or a level one in its place.
  int Drag(std::function<void()> user, bool isUpright = true) {
    m_parent = Make(nullptr, {300, 200, 600, 500}, {}, WS_VISIBLE | WS_CLIPCHILDREN);
    m_splitter = Make(m_parent, isUpright ? RECT{100, 0, 110, 300} : RECT{0, 100, 300, 110});
    // The grab at (3, 3) lies off the bar's middle; the result is still 105 when nothing moves.
    m_desktop.MoveMouse(m_splitter, {3, 3});
    m_desktop.RunUntilIdle();
    m_desktop.WhenIdle(std::move(user));
    int position = TrackSplitterDrag(m_parent, m_splitter, 20, 250, LoadCursorW(nullptr, IDC_HAND),
                                     LoadCursorW(nullptr, IDC_WAIT));
    EXPECT_EQ(GetCapture(), nullptr);
    EXPECT_EQ(m_desktop.GetCursor(), LoadCursorW(nullptr, IDC_ARROW));
    // The user's action may have destroyed the parent, and then there is no style to look at.
    EXPECT_TRUE(!IsWindow(m_parent) || GetWindowLongPtrW(m_parent, GWL_STYLE) & WS_CLIPCHILDREN);
    return position;
  }

  void MoveTo(int x, int y) { m_desktop.MoveMouse(m_parent, {x, y}); }

  HWND m_parent = nullptr, m_splitter = nullptr;
};

TEST_F(SplitterDrag, EndsWhereTheUserLeavesIt) {
  // An arrow key moves the bar by 10, and only across its length: two rights make 125 for the
  // upright bar, one down makes 115 for the level one. The limits 20 and 250 come out as 30 and
  // 249 for an upright bar and as 53 and 272, each 23 more, for a level one.
  struct {
    const char* name;
    std::function<void()> user;
    int upright, level;
  } rows[] = {
      {"Enter at once", [&] { m_desktop.PressKey(VK_RETURN); }, 105, 105},
      {"mouse", [&] { MoveTo(150, 160), m_desktop.Release(); }, 150, 160},
      {"mouse too far", [&] { MoveTo(290, 299), m_desktop.Release(); }, 249, 272},
      {"mouse outside", [&] { MoveTo(-9, -9), m_desktop.Release(); }, 30, 53},
      {"keys",
       [&] {
         for (int key : {VK_RIGHT, VK_RIGHT, VK_DOWN, VK_SPACE, VK_RETURN}) m_desktop.PressKey(key);
       },
       125, 115},
      {"keys too far",
       [&] {
         for (int i = 0; i < 40; ++i) m_desktop.PressKey(VK_LEFT), m_desktop.PressKey(VK_UP);
         m_desktop.PressKey(VK_RETURN);
       },
       30, 53},
      {"somebody else takes the mouse",
       [&] { MoveTo(150, 160), m_desktop.WhenIdle([] { ReleaseCapture(); }); }, 150, 160},
      {"the window goes", [&] { DestroyWindow(m_parent); }, 105, 105},
  };
  // Losing the capture ends the drag at the last place reached, while a destroyed parent gives
  // back the starting one.
  for (auto& row : rows) {
    EXPECT_EQ(Drag(row.user, true), row.upright) << row.name;
    EXPECT_EQ(Drag(row.user, false), row.level) << row.name;
  }
}

TEST_F(SplitterDrag, LeavesTheEndOfTheProgramToOthers) {
  // WM_QUIT ends the drag but must still reach the program's own loop with its code 3, or that
  // loop would go on waiting.
  EXPECT_EQ(Drag([] { PostQuitMessage(3); }), 105);
  MSG message;
  EXPECT_FALSE(GetMessageW(&message, nullptr, 0, 0));
  EXPECT_EQ(message.wParam, 3u);
}

TEST_F(SplitterDrag, ShowsTheBarOnlyMeanwhile) {
  // The bar shows as inverted pixels of the parent, so black tells where it lies. With its middle
  // at 150 its ten pixels run from 145 to 154.
  auto isInverted = [&](int x) { return m_desktop.GetPixel(m_parent, x, 50) == 0x000000; };
  Drag([&] {
    MoveTo(150, 50);
    // The inner call waits until the move has been handled; only then is the bar at its new place.
    m_desktop.WhenIdle([&] {
      EXPECT_EQ(m_desktop.GetCursor(), LoadCursorW(nullptr, IDC_HAND));
      EXPECT_FALSE(isInverted(105));
      EXPECT_FALSE(isInverted(144));
      EXPECT_TRUE(isInverted(145));
      EXPECT_TRUE(isInverted(154));
      EXPECT_FALSE(isInverted(155));
      m_desktop.Release();
    });
  });
  // The first place and the last must both look as before once the drag is over.
  for (int x : {105, 150}) EXPECT_FALSE(isInverted(x)) << x;
}

}  // namespace
