#include "platform/window/Windows.h"

#include <gtest/gtest.h>

#include <atomic>
#include <map>
#include <thread>

#include "platform/Errors.h"
#include "platform/desktop/MemoryDesktop.h"
#include "platform/dialog/Dialogs.h"
#include "platform/dialog/MessageBox.h"
#include "platform/gdi/Bitmaps.h"
#include "platform/gdi/Brushes.h"
#include "platform/gdi/DeviceContexts.h"
#include "platform/gdi/Shapes.h"
#include "platform/text/Unicode.h"
#include "platform/window/Input.h"
#include "platform/window/Messages.h"
#include "platform/window/Repaint.h"
#include "platform/window/SystemSettings.h"
#include "tests/TestWindows.h"

namespace {

// What the windows were told is kept as text.
class WindowTest : public tests::TestWindows {
 protected:
  void TearDown() override {
    TestWindows::TearDown();
    s_log.clear();
  }
  static inline std::string s_log;
};

TEST_F(WindowTest, TellsOfTheLifeOfAWindowInOrder) {
  static const std::map<UINT, const char*> kNames = {
      {WM_NCCREATE, "nccreate "}, {WM_NCCALCSIZE, "calcsize "}, {WM_CREATE, "create "}, {WM_SIZE, "size "},
      {WM_SHOWWINDOW, "show "},   {WM_DESTROY, "destroy "},     {WM_NCDESTROY, "gone "}};
  auto log = [](std::string name) {
    return [name](HWND, UINT message, WPARAM, LPARAM) {
      if (auto known = kNames.find(message); known != kNames.end()) s_log += name + known->second;
      return LRESULT{0};
    };
  };
  HWND top = Make(nullptr, {0, 0, 100, 100}, log("top."));
  Make(top, {0, 0, 50, 50}, log("child."), 0);
  DestroyWindow(top);
  EXPECT_EQ(s_log,
            "top.nccreate top.calcsize top.create top.size top.show "
            "child.nccreate child.calcsize child.create child.size "
            "top.show top.destroy child.destroy child.gone top.gone ");
}

TEST_F(WindowTest, SurvivesWindowsThatEndInsideTheirOwnMessages) {
  struct Case {
    UINT message;
    bool endsParent;
  };
  for (auto [message, endsParent] :
       {Case{WM_CREATE, false}, Case{WM_SIZE, true}, Case{WM_DESTROY, true}, Case{WM_PAINT, false},
        Case{WM_LBUTTONDOWN, true}, Case{WM_SETFOCUS, true}}) {
    HWND top = Make(nullptr, {0, 0, 100, 100});
    HWND child = Make(top, {0, 0, 100, 100}, [=](HWND self, UINT m, WPARAM, LPARAM) -> LRESULT {
      if (m == message) DestroyWindow(endsParent ? top : self);
      return 0;
    });
    m_desktop.Click(top, {10, 10});
    m_desktop.RunUntilIdle();
    SetFocus(child);
    DestroyWindow(child);
    EXPECT_FALSE(IsWindow(child)) << message;
    EXPECT_EQ(IsWindow(top), !endsParent) << message;
    DestroyWindow(top);
    EXPECT_EQ(SendMessageW(child, WM_USER, 0, 0), 0);
    EXPECT_FALSE(PostMessageW(child, WM_USER, 0, 0));
    EXPECT_EQ(SetTimer(child, 1, 10, nullptr), 0u);
  }
}

TEST_F(WindowTest, PaintsParentsFirstAndOnlyWhatShows) {
  auto fill = [](COLORREF color) {
    return [color](HWND window, UINT message, WPARAM, LPARAM) -> LRESULT {
      if (message != WM_PAINT) return 0;
      PAINTSTRUCT paint;
      HDC context = BeginPaint(window, &paint);
      HBRUSH brush = CreateSolidBrush(color);
      RECT everything = {-1000, -1000, 1000, 1000};
      FillRect(context, &everything, brush);
      DeleteObject(brush);
      EndPaint(window, &paint);
      return 1;
    };
  };
  HWND top = Make(nullptr, {10, 10, 110, 110}, fill(RGB(255, 0, 0)));
  HWND child = Make(top, {20, 20, 60, 60}, fill(RGB(0, 255, 0)));
  HWND inner = Make(child, {30, 30, 90, 90}, fill(RGB(0, 0, 255)));
  m_desktop.RunUntilIdle();
  auto colors = [&] {
    std::vector<uint32_t> seen;
    for (int place : {5, 25, 55, 65}) seen.push_back(m_desktop.GetPixel(top, place, place));
    return seen;
  };
  EXPECT_EQ(colors(), (std::vector<uint32_t>{0xFF0000, 0x00FF00, 0x0000FF, 0xFF0000}));

  ShowWindow(inner, SW_HIDE);
  m_desktop.RunUntilIdle();
  EXPECT_EQ(colors(), (std::vector<uint32_t>{0xFF0000, 0x00FF00, 0x00FF00, 0xFF0000}));
  MoveWindow(child, 50, 50, 40, 40, TRUE);
  m_desktop.RunUntilIdle();
  EXPECT_EQ(colors(), (std::vector<uint32_t>{0xFF0000, 0xFF0000, 0x00FF00, 0x00FF00}));
}

TEST_F(WindowTest, HasNothingToPaintOutsideOfItself) {
  HWND window = Make(nullptr, {0, 0, 100, 100});
  MoveWindow(window, 0, 0, 50, 50, TRUE);
  ValidateRect(window, nullptr);
  MSG message;
  EXPECT_FALSE(PeekMessageW(&message, window, WM_PAINT, WM_PAINT, PM_REMOVE));
}

TEST_F(WindowTest, SendsTheMouseToTheWindowBelowIt) {
  auto log = [](std::string name) {
    return [name](HWND, UINT message, WPARAM, LPARAM place) -> LRESULT {
      if (message >= WM_MOUSEMOVE && message <= WM_MOUSELAST && message != WM_MOUSEMOVE)
        s_log +=
            name + std::to_string(message - WM_MOUSEMOVE) + "@" + std::to_string(GET_X_LPARAM(place)) + " ";
      if (message == WM_MOUSELEAVE) s_log += name + "left ";
      return 0;
    };
  };
  HWND top = Make(nullptr, {100, 100, 300, 300}, log("top"));
  HWND child = Make(top, {50, 50, 100, 100}, log("child"));
  m_desktop.Click(child, {5, 5});
  m_desktop.Click(child, {6, 5});
  m_desktop.RunUntilIdle();
  EXPECT_EQ(std::exchange(s_log, ""), "child1@5 child2@5 child3@6 child2@6 ");

  TRACKMOUSEEVENT leave = {sizeof(leave), TME_LEAVE, child, 0};
  EXPECT_TRUE(_TrackMouseEvent(&leave));
  m_desktop.Click(top, {5, 5});
  m_desktop.RunUntilIdle();
  EXPECT_EQ(std::exchange(s_log, ""), "childleft top1@5 top2@5 ");

  SetCapture(child);
  m_desktop.Click(top, {20, 20});
  m_desktop.RunUntilIdle();
  EXPECT_EQ(std::exchange(s_log, ""), "child1@-30 child2@-30 ");
  ReleaseCapture();

  _TrackMouseEvent(&leave);
  EnableWindow(child, FALSE);
  m_desktop.Click(child, {5, 5});
  m_desktop.RunUntilIdle();
  EXPECT_EQ(s_log, "childleft top1@55 top2@55 ");
}

TEST_F(WindowTest, HandsTheKeyboardFromWindowToWindow) {
  auto log = [](std::string name) {
    return [name](HWND, UINT message, WPARAM wParam, LPARAM) -> LRESULT {
      if (message == WM_SETFOCUS) s_log += name + "+ ";
      if (message == WM_KILLFOCUS) s_log += name + "- ";
      if (message == WM_CHAR) s_log += name + std::to_string(wParam) + " ";
      if (message == WM_ACTIVATE) s_log += name + (LOWORD(wParam) ? "active " : "idle ");
      return 0;
    };
  };
  HWND first = Make(nullptr, {0, 0, 100, 100}, log("a"));
  HWND field = Make(first, {0, 0, 10, 10}, log("b"));
  SetFocus(field);
  m_desktop.PressKey(VK_RETURN);
  m_desktop.Type(u"x");
  m_desktop.RunUntilIdle();
  EXPECT_EQ(std::exchange(s_log, ""), "aactive a+ a- b+ b13 b120 ");

  HWND second = Make(nullptr, {0, 0, 100, 100}, log("c"));
  EXPECT_EQ(GetActiveWindow(), second);
  DestroyWindow(second);
  EXPECT_EQ(std::exchange(s_log, ""), "aidle cactive b- c+ cidle c- ");
  EXPECT_EQ(GetFocus(), nullptr);
}

TEST_F(WindowTest, PutsPostedMessagesBeforePaintingAndTimers) {
  HWND window =
      Make(nullptr, {0, 0, 100, 100}, [](HWND self, UINT message, WPARAM wParam, LPARAM) -> LRESULT {
        if (message == WM_USER) s_log += "posted ";
        if (message == WM_PAINT) s_log += "paint ";
        if (message == WM_TIMER) {
          s_log += "timer" + std::to_string(wParam) + " ";
          KillTimer(self, wParam);
          PostQuitMessage(7);
        }
        return 0;
      });
  SetTimer(window, 0, 10, nullptr);
  std::this_thread::sleep_for(std::chrono::milliseconds(15));
  PostMessageW(window, WM_USER, 0, 0);
  MSG message;
  while (GetMessageW(&message, nullptr, 0, 0) > 0) DispatchMessageW(&message);
  EXPECT_EQ(message.wParam, 7u);
  EXPECT_EQ(s_log, "posted paint timer0 ");
}

// Eight threads post and send while dialogs open and close: nothing hangs, nothing that a living window
// should get is lost, and the order holds.
TEST_F(WindowTest, TakesMessagesFromEightThreads) {
  constexpr int kThreads = 8, kMessages = 2000, kDialogEvery = 50;
  static std::atomic<HWND> s_dialog;
  std::array<int, kThreads> next = {};
  int arrived = 0, dialogs = 0;
  bool isInOrder = true;
  HWND window =
      Make(nullptr, {0, 0, 10, 10}, [&](HWND, UINT message, WPARAM thread, LPARAM number) -> LRESULT {
        if (message == WM_USER) {
          isInOrder &= next[thread]++ == number;
          if (++arrived % kDialogEvery == 0) EndDialog(s_dialog, 1);
        }
        return message == WM_USER + 1 ? number + 1 : 0;
      });
  std::atomic<int> finished = 0;
  std::vector<std::jthread> threads;
  for (int thread = 0; thread < kThreads; ++thread) {
    threads.emplace_back([&, thread] {
      for (int i = 0; i < kMessages; ++i) {
        PostMessageW(window, WM_USER, static_cast<WPARAM>(thread), i);
        PostMessageW(s_dialog, WM_USER, 0, 0);
        if (i % kDialogEvery == 0) {
          EXPECT_EQ(SendMessageW(window, WM_USER + 1, 0, i), i + 1);
          SendMessageW(s_dialog, WM_USER + 1, 0, i);
          SetTimer(s_dialog, 5, 10, nullptr);
        }
      }
      if (++finished == kThreads) PostMessageW(window, WM_CLOSE, 0, 0);
    });
  }
  static constexpr struct {
    DWORD style, exStyle;
    WORD items, x, y, width, height, menu, windowClass, title;
  } kEmpty = {WS_POPUP | WS_CAPTION, 0, 0, 0, 0, 100, 50, 0, 0, 0};
  auto procedure = [](HWND dialog, UINT message, WPARAM, LPARAM) -> INT_PTR {
    if (message == WM_INITDIALOG) s_dialog = dialog;
    return FALSE;
  };
  // The last one goes with its owner.
  for (; IsWindow(window); ++dialogs)
    DialogBoxIndirectParamW(nullptr, reinterpret_cast<const DLGTEMPLATE*>(&kEmpty), window, procedure, 0);
  threads.clear();
  EXPECT_TRUE(isInOrder);
  EXPECT_EQ(arrived, kThreads * kMessages);
  EXPECT_GT(dialogs, 100);
}

TEST_F(WindowTest, RefusesWhatCannotBe) {
  HWND stale = Make(nullptr, {0, 0, 10, 10});
  DestroyWindow(stale);
  RECT rect = {1, 1, 1, 1};
  EXPECT_FALSE(GetClientRect(stale, &rect));
  EXPECT_EQ(rect, RECT{});
  EXPECT_FALSE(DestroyWindow(stale));
  EXPECT_EQ(GetDC(stale), nullptr);
  EXPECT_EQ(Make(stale, {0, 0, 10, 10}), nullptr);
  EXPECT_EQ(CreateWindowExW(0, u"NoSuchClass", u"", 0, 0, 0, 1, 1, nullptr, nullptr, nullptr, nullptr),
            nullptr);
  HWND window = Make(nullptr, {0, 0, 10, 10});
  std::thread([&] { EXPECT_FALSE(DestroyWindow(window)); }).join();
}

TEST(Windows, NeedAScreen) {
  setenv("DISPLAY", "", 1);
  EXPECT_EQ(CreateWindowExW(0, u"Static", u"", WS_POPUP, 0, 0, 9, 9, nullptr, nullptr, nullptr, nullptr),
            nullptr);
  EXPECT_EQ(GetLastError(), ERROR_REQUIRES_INTERACTIVE_WINDOWSTATION);
  EXPECT_EQ(MessageBoxW(nullptr, u"", u"", MB_OK), 0);
}

}  // namespace
