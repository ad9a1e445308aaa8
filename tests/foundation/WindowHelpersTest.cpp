/*
 * Calls the window helpers on windows of a test desktop and compares what they leave behind:
 * rectangles, style bits, the order of messages, and pixels. Handlers given to the windows write
 * down what reaches them, and each test compares that record after the call. The expected places
 * are for a screen of 1920 by 1080.
 */
#include "foundation/windows/WindowHelpers.h"

#include "platform/gdi/Blits.h"
#include "platform/gdi/DeviceContexts.h"
#include "platform/window/Messages.h"
#include "platform/window/Repaint.h"
#include "tests/TestWindows.h"

namespace {

class WindowHelpers : public tests::TestWindows {
 protected:
  static RECT Place(HWND window) {
    RECT place;
    GetWindowRect(window, &place);
    return place;
  }
};

TEST_F(WindowHelpers, CentreOnTheParentAndStayOnTheScreen) {
  HWND parent = Make(nullptr, {100, 100, 500, 400}), edge = Make(nullptr, {1800, 0, 2000, 20}),
       minimized = Make(nullptr, {100, 100, 500, 400});
  ShowWindow(minimized, SW_MINIMIZE);
  // The parent's centre is (300, 250), so a window of 101 by 25 goes to 300 - 50.5 and 250 - 12.5,
  // cut to (249, 237). At the edge the right side ends one pixel before 1920, hence 102, and a top
  // of -2 becomes 0. For a minimised parent the middle of the screen counts: 960 - 50.5 and 540 -
  // 12.5 give (909, 527). A window wider than the screen starts at 0.
  struct {
    const char* name;
    HWND parent;
    int width;
    POINT place;
  } rows[] = {{"inside", parent, 101, {249, 237}},
              {"over the edge", edge, 101, {1920 - 102, 0}},
              {"minimised", minimized, 101, {909, 527}},
              {"none: the owner", nullptr, 101, {249, 237}},
              {"wider than the screen", parent, 2000, {0, 237}}};
  for (auto& row : rows) {
    // The popup is owned by parent, which the row with a null parent falls back on.
    HWND window = CreateWindowExW(0, u"TestWindow", u"", WS_POPUP, 7, 7, row.width, 25, parent, nullptr,
                                  nullptr, nullptr);
    CenterWindowOnParent(window, row.parent);
    EXPECT_EQ(Place(window), (RECT{row.place.x, row.place.y, row.place.x + row.width, row.place.y + 25}))
        << row.name << " " << Place(window).left << " " << Place(window).top;
  }
}

TEST_F(WindowHelpers, ChangeOnlyTheBitsInTheMask) {
  HWND window = Make(nullptr, {0, 0, 10, 10});
  // The second argument is the mask and the third the new bits: WS_VISIBLE is cleared, WS_GROUP is
  // set, and WS_TABSTOP is ignored because the mask lacks it.
  EXPECT_TRUE(SetWindowStyleBits(window, WS_VISIBLE | WS_GROUP, WS_GROUP | WS_TABSTOP));
  EXPECT_EQ(GetWindowLongPtrW(window, GWL_STYLE), WS_POPUP | WS_GROUP);
  // The answer is false although the bit gets set, so a caller can't read it as a failure.
  EXPECT_FALSE(SetWindowExStyleBits(window, WS_EX_TOPMOST, WS_EX_TOPMOST));
  EXPECT_EQ(GetWindowLongPtrW(window, GWL_EXSTYLE), WS_EX_TOPMOST);
}

TEST_F(WindowHelpers, FillTheScreenWithoutAFrame) {
  HWND window = Make(nullptr, {0, 0, 100, 100}, {}, WS_CAPTION | WS_THICKFRAME | WS_VISIBLE);
  MaximizeWithoutFrame(window);
  RECT client;
  GetClientRect(window, &client);
  EXPECT_EQ(client, (RECT{0, 0, 1920, 1080}));
}

TEST_F(WindowHelpers, TellChildrenAndOwnedWindows) {
  std::string told;
  auto log = [&](std::string name) {
    // The name is copied because the handler outlives the call to log, while told is shared by all
    // of them.
    return [&told, name](HWND self, UINT message, WPARAM ends, LPARAM) -> LRESULT {
      if (message != WM_USER) return 0;
      told += name;
      if (ends) DestroyWindow(self);
      return 1;
    };
  };
  HWND top = Make(nullptr, {0, 0, 100, 100}, log("top ")), child = Make(top, {0, 0, 50, 50}, log("child "));
  Make(child, {0, 0, 50, 50}, log("grandchild "));
  Make(top, {0, 0, 50, 50}, log("sister "));
  Make(nullptr, {0, 0, 9, 9}, log("stranger "));
  HWND owned = Make(nullptr, {0, 0, 9, 9}, log("owned "));
  SetWindowLongPtrW(owned, GWLP_HWNDPARENT, reinterpret_cast<LONG_PTR>(top));

  SendMessageToOwnedWindows(top, WM_USER, FALSE, 0);
  EXPECT_EQ(std::exchange(told, ""), "owned ");
  SendMessageToChildren(top, WM_USER, FALSE, 0);
  EXPECT_EQ(std::exchange(told, ""), "child grandchild sister ");
  // Now each window destroys itself when told. The child takes the grandchild with it, so that one
  // hears nothing, but the walk must still reach the sister.
  SendMessageToChildren(top, WM_USER, TRUE, 0);
  EXPECT_EQ(told, "child sister ");
}

// Each pixel tells the place that it was painted for, and the round of painting.
TEST_F(WindowHelpers, ScrollAndPaintOnlyWhatIsNew) {
  // The digits of middle are the x, the y and the round. After a move by 10 to the right, (30, 30)
  // shows what was painted at (20, 30): 0x14, 0x1E and 00 for the first round. FF at the end means
  // that the place was painted anew.
  struct {
    const char* name;
    int dx, dy;
    const RECT part;
    bool isCovered;  // the right half, by a child
    std::vector<RECT> painted;
    uint32_t middle;  // what shows at (30, 30) then
  } rows[] = {{"right", 10, 0, {}, false, {{0, 0, 10, 60}}, 0x141E00},
              {"up", 0, -10, {}, false, {{0, 50, 80, 60}}, 0x1E2800},
              {"both", -10, 20, {}, false, {{70, 0, 80, 60}, {0, 0, 80, 20}}, 0x280A00},
              {"a part", 0, 10, {20, 20, 40, 50}, false, {{20, 20, 40, 30}}, 0x1E1400},
              {"away", 100, 0, {}, false, {{0, 0, 80, 60}}, 0x1E1EFF},
              {"from below a child", -10, 0, {}, true, {{30, 0, 40, 60}}, 0x1E1EFF}};
  for (auto& row : rows) {
    std::vector<RECT> painted;
    HWND window = Make(
        nullptr, {0, 0, 80, 60},
        [&](HWND self, UINT message, WPARAM, LPARAM) -> LRESULT {
          if (message != WM_PAINT) return 0;
          PAINTSTRUCT paint;
          HDC context = BeginPaint(self, &paint);
          for (int y = paint.rcPaint.top; y < paint.rcPaint.bottom; ++y)
            for (int x = paint.rcPaint.left; x < paint.rcPaint.right; ++x)
              SetPixel(context, x, y, static_cast<COLORREF>(x | y << 8 | (painted.empty() ? 0 : 0xFF0000)));
          // Comes after the pixels, which tell the first round by the list being empty.
          painted.push_back(paint.rcPaint);
          EndPaint(self, &paint);
          return 1;
        },
        WS_VISIBLE | WS_CLIPCHILDREN);
    if (row.isCovered) Make(window, {40, 0, 80, 60});
    // The first painting has to be done before the scroll, or there would be no pixels to move.
    m_desktop.RunUntilIdle();
    // No messages are pumped between this call and the comparison, so the painting must happen
    // inside it.
    ScrollWindowAndRepaint(window, row.dx, row.dy, row.part.right ? &row.part : nullptr);
    ASSERT_FALSE(painted.empty());
    painted.erase(painted.begin());
    EXPECT_EQ(painted, row.painted) << row.name;
    EXPECT_EQ(m_desktop.GetPixel(window, 30, 30), row.middle) << row.name;
    DestroyWindow(window);
  }
}

}  // namespace
