/*
 * Drives windows, dialogs and controls with real mouse and keyboard input, then judges them by
 * screen pixels, window texts and counted clicks. A dialog test hands ShowDialog a script, which
 * DialogProcedure runs inside the modal loop, so the script can click and type while the dialog is
 * open. WaitUntil keeps messages flowing until an effect shows, while direct pixel reads check
 * what must be visible without a turning loop. The window procedure and the GTK handler share
 * g_clicks, so a test sets it to zero before the clicks it wants to count.
 */
#include <gtest/gtest.h>
#include <gtk/gtk.h>

#include <chrono>
#include <thread>

#include "platform/controls/Button.h"
#include "platform/controls/ComboBox.h"
#include "platform/controls/Static.h"
#include "platform/desktop/Desktop.h"
#include "platform/dialog/Dialogs.h"
#include "platform/dialog/MessageBox.h"
#include "platform/gdi/DeviceContexts.h"
#include "platform/gdi/Shapes.h"
#include "platform/text/Unicode.h"
#include "platform/window/Messages.h"
#include "platform/window/Repaint.h"
#include "platform/window/SystemSettings.h"
#include "platform/window/Windows.h"
#include "tests/MissingMemory.h"
#include "tests/desktop/TestScreen.h"

using namespace tests;

namespace {

constexpr UINT kScript = WM_APP;
using Script = std::function<void(HWND dialog)>;

// The script is posted, not called, from WM_INITDIALOG, so that it runs from the dialog's own loop
// once initialization has returned. Its address travels from lParam to lParam.
INT_PTR DialogProcedure(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
  if (message == WM_INITDIALOG) {
    SetWindowPos(dialog, nullptr, 300, 300, 300, 300, SWP_NOZORDER);
    PostMessageW(dialog, kScript, 0, lParam);
  } else if (message == kScript) {
    (*reinterpret_cast<const Script*>(lParam))(dialog);
    // A failed ASSERT leaves the function it stands in and may skip the key press that closes the
    // dialog. Ending the dialog here keeps the modal loop from running on.
    if (testing::Test::HasFatalFailure()) EndDialog(dialog, IDCANCEL);
  } else if (message == WM_COMMAND && LOWORD(wParam) == IDOK) {
    EndDialog(dialog, IDOK);
  } else {
    return FALSE;
  }
  return TRUE;
}

// An empty dialog that lasts until the script presses Enter.
INT_PTR ShowDialog(HWND owner, const Script& script) {
  // Lays out a DLGTEMPLATE with the three words that must follow it in memory. Zeros there mean no
  // menu, the standard dialog class and an empty title; zero items means that no control
  // descriptions follow.
  static constexpr struct {
    DWORD style, exStyle;
    WORD items, x, y, width, height, menu, windowClass, title;
  } kEmpty = {WS_POPUP | WS_CAPTION, 0, 0, 0, 0, 100, 50, 0, 0, 0};
  // Passing the script's address is enough, since this call blocks until the dialog ends and the
  // caller's script outlives it.
  return DialogBoxIndirectParamW(nullptr, reinterpret_cast<const DLGTEMPLATE*>(&kEmpty), owner,
                                 DialogProcedure, reinterpret_cast<LPARAM>(&script));
}

HWND Add(HWND parent, const char16_t* name, DWORD style, RECT place) {
  return CreateWindowExW(0, name, u"", WS_CHILD | WS_VISIBLE | WS_TABSTOP | style, place.left, place.top,
                         place.right - place.left, place.bottom - place.top, parent, nullptr, nullptr,
                         nullptr);
}

// Waits for the text, because typed keys arrive through the message loop. The buffer lies outside
// the lambda so that a failure can report the last text read.
testing::AssertionResult Shows(HWND window, const std::string& text) {
  char16_t now[100];
  auto isSo = [&] {
    GetWindowTextW(window, now, 100);
    return platform::Utf8(now) == text;
  };
  if (WaitUntil(isSo)) return testing::AssertionSuccess();
  return testing::AssertionFailure() << "but \"" << platform::Utf8(now) << '"';
}

void UseListAndField(HWND dialog) {
  HWND list = Add(dialog, u"ComboBox", CBS_DROPDOWNLIST, {20, 20, 220, 50});
  for (auto text : {u"公共", u"朋友", u"仅自己"})
    SendMessageW(list, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(text));
  auto isOpen = [=] { return SendMessageW(list, CB_GETDROPPEDSTATE, 0, 0) != 0; };
  auto isClosed = [=] { return !isOpen(); };

  Click(list);
  ASSERT_TRUE(WaitUntil(isOpen));
  RECT field;
  GetClientRect(list, &field);
  // The open list hangs below the field, so with rows as high as the field the second one has its
  // middle at two and a half heights: a height of 30 gives 30 + 45 = 75. That row has index 1.
  Click(list, {20, field.bottom + field.bottom * 3 / 2});
  ASSERT_TRUE(WaitUntil(isClosed));
  EXPECT_EQ(SendMessageW(list, CB_GETCURSEL, 0, 0), 1);
  Click(list);
  ASSERT_TRUE(WaitUntil(isOpen));
  // The point is near the lower right corner of the 1280 by 1024 screen, far from the dialog
  // placed at 300, 300. It must close the list without choosing anything or reaching another
  // control.
  Use({"mousemove", "1270", "1000", "click", "1"});
  ASSERT_TRUE(WaitUntil(isClosed)) << "by a click outside";

  HWND edit = Add(dialog, u"Edit", WS_BORDER, {20, 160, 220, 184});
  Click(edit);
  Use({"type", "Album 7, 相片"});
  EXPECT_TRUE(Shows(edit, "Album 7, 相片"));
  // End drops the selection before pasting. Without it the pasted text would replace the selected
  // text and the field would look unchanged.
  Use({"key", "ctrl+a", "ctrl+c", "End", "ctrl+v"});
  EXPECT_TRUE(Shows(edit, "Album 7, 相片Album 7, 相片"));
}

int g_clicks;

// Counts every WM_COMMAND, which is how a child button reports its click to the parent.
LRESULT OwnerProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
  if (message == WM_COMMAND) ++g_clicks;
  return DefWindowProcW(window, message, wParam, lParam);
}

// A blue window that counts clicks on its buttons.
HWND OpenOwner(int x, int y, int width, int height) {
  WNDCLASSEXW description = {};
  description.cbSize = sizeof(description);
  description.lpfnWndProc = OwnerProcedure;
  description.lpszClassName = u"Owner";
  description.hbrBackground = GetSysColorBrush(COLOR_HIGHLIGHT);
  RegisterClassExW(&description);  // once; the others are refused
  return CreateWindowExW(0, u"Owner", u"", WS_CAPTION | WS_VISIBLE, x, y, width, height, nullptr, nullptr,
                         nullptr, nullptr);
}

TEST(OnScreen, DialogsHaveTheMouseAndTheKeyboard) {
  HWND owner = OpenOwner(100, 100, 500, 400);
  ASSERT_TRUE(owner);
  HWND button = Add(owner, u"Button", BS_PUSHBUTTON, {20, 20, 120, 50});
  POINT corner = {5, 5};
  ClientToScreen(owner, &corner);
  // The blue background has to be on the screen before the first click, since a click that comes
  // earlier would miss the window.
  EXPECT_TRUE(WaitUntil([&] { return ScreenPixel(corner) == 0x0078D7; }));

  g_clicks = 0;
  INT_PTR result = ShowDialog(owner, [&](HWND dialog) {
    // The owner is disabled while the dialog is modal, so this click must not be counted. The same
    // button has to work again once the dialog has closed.
    Click(button);
    UseListAndField(dialog);
    EXPECT_EQ(g_clicks, 0) << "on the owner";
    Use({"key", "Return"});
  });
  EXPECT_EQ(result, IDOK);
  Click(button);
  EXPECT_TRUE(WaitUntil([] { return g_clicks == 1; })) << g_clicks;
  DestroyWindow(owner);
  // Read at once, without WaitUntil: destroying the window must clear it from the screen by
  // itself. Zero is the bare background.
  EXPECT_EQ(ScreenPixel(corner), 0u) << "without a loop that goes on";

  // The screen belongs to this thread from now on.
  std::thread([] {
    EXPECT_FALSE(
        CreateWindowExW(0, u"Owner", u"", WS_CAPTION, 0, 0, 9, 9, nullptr, nullptr, nullptr, nullptr));
  }).join();
}

TEST(OnScreen, WindowsHearTheMouseAgainAfterAMomentWithoutMemory) {
  HWND owner = OpenOwner(100, 100, 500, 400);
  HWND button = Add(owner, u"Button", BS_PUSHBUTTON, {20, 20, 120, 50});
  POINT corner = {5, 5}, place = {50, 15};
  ClientToScreen(owner, &corner);
  ClientToScreen(button, &place);
  EXPECT_TRUE(WaitUntil([&] { return ScreenPixel(corner) == 0x0078D7; }));

  using Clock = std::chrono::steady_clock;
  // Makes a condition that turns true once the given time has passed, counted from this call and
  // not from the first check.
  const auto lastsFor = [](auto time) { return [end = Clock::now() + time] { return Clock::now() >= end; }; };
  constexpr std::chrono::milliseconds kMoment(300);
  // So many that what holds them has to grow.
  UseAtOnce({"mousemove", std::to_string(place.x), std::to_string(place.y), "click", "--repeat", "99",
             "--delay", "1", "1"});
  const auto isOver = lastsFor(kMoment);
  // From here on allocations fail in this thread. The loop calls Look directly, since an exception
  // must end just one attempt and not the whole wait.
  t_blocksLeft = 0;
  while (!isOver()) {
    try {
      platform::GetDesktop()->Look();
    } catch (const std::bad_alloc&) {
    }
  }
  t_blocksLeft = INT32_MAX;
  WaitUntil(lastsFor(kMoment));  // for those that were heard
  // Clicks that survived the shortage were handled in the wait above. Starting from zero now makes
  // the count of 1 belong to the click that follows.
  g_clicks = 0;
  Click(button);
  EXPECT_TRUE(WaitUntil([] { return g_clicks == 1; }));
  DestroyWindow(owner);
}

// No loop turns in between: nothing else is to be seen while a module takes its time.
TEST(OnScreen, UpdatedWindowsAreSeenWhileTheProgramWorksOn) {
  constexpr DWORD kStyle = WS_POPUP | WS_CAPTION | WS_VISIBLE;
  HWND window = CreateWindowExW(0, u"Static", u"", kStyle | SS_BLACKRECT, 200, 200, 300, 200, nullptr,
                                nullptr, nullptr, nullptr);
  POINT place = {50, 50};
  ClientToScreen(window, &place);
  // Paints at once instead of leaving WM_PAINT to a loop, so the pixel can be read on the next
  // line.
  UpdateWindow(window);
  EXPECT_EQ(ScreenPixel(place), 0x000000u);
  // Without SS_BLACKRECT the control is a plain static one, and the erased background shows in the
  // light grey of dialogs. The change shows only after the invalidation and the update that
  // follow.
  SetWindowLongPtrW(window, GWL_STYLE, kStyle);
  InvalidateRect(window, nullptr, TRUE);
  UpdateWindow(window);
  EXPECT_EQ(ScreenPixel(place), 0xF0F0F0u);
  DestroyWindow(window);
}

// A program with GTK windows of its own calls the module when its button is clicked.
TEST(OnScreen, TheCallersWindowsWait) {
  ASSERT_TRUE(GetDesktopWindow());
  GtkWidget *program = gtk_window_new(GTK_WINDOW_TOPLEVEL), *button = gtk_button_new();
  gtk_container_add(GTK_CONTAINER(program), button);
  gtk_window_resize(GTK_WINDOW(program), 200, 100);
  gtk_window_move(GTK_WINDOW(program), 800, 100);
  gtk_widget_show_all(program);
  g_clicks = 0;
  // The middle of the GTK window, which is moved to 800, 100 and sized 200 by 100. The click
  // orders below repeat these numbers as text.
  constexpr POINT kButton = {900, 150};
  auto clickProgram = [] { Use({"mousemove", "900", "150", "click", "1"}); };
  // What is clicked before the window is there hits nothing.
  ASSERT_TRUE(WaitUntil([=] { return ScreenPixel(kButton) != 0; }));
  // Runs inside the click handler. Its own click on the program's button must be swallowed while
  // the dialog is open, so the count stays at the 1 that opened it.
  Script script = [&](HWND dialog) {
    clickProgram();
    UseListAndField(dialog);
    EXPECT_EQ(g_clicks, 1);
    Use({"key", "Return"});
  };
  // The plus sign turns the lambda into a plain function pointer, which G_CALLBACK can cast.
  auto onClick = +[](GtkButton*, const Script* todo) {
    // The second click, after the dialog has closed, is just counted. It proves that the button
    // hears the mouse again, and opens no second dialog.
    if (++g_clicks > 1) return;
    EXPECT_EQ(ShowDialog(nullptr, *todo), IDOK);
  };
  g_signal_connect(button, "clicked", G_CALLBACK(onClick), &script);
  clickProgram();
  EXPECT_TRUE(WaitUntil([] { return g_clicks == 1; })) << g_clicks;
  clickProgram();
  EXPECT_TRUE(WaitUntil([] { return g_clicks == 2; }));
  gtk_widget_destroy(program);
}

// From a thread without windows, while theirs stands still.
TEST(OnScreen, DrawingsOnTheScreenLieAboveWindowsAndLetClicksThrough) {
  HWND window = OpenOwner(900, 600, 300, 200);
  HWND button = Add(window, u"Button", BS_PUSHBUTTON, {20, 20, 120, 50});
  UpdateWindow(window);
  POINT corner = {20, 20};
  ClientToScreen(window, &corner);
  std::thread([&] {
    HDC screen = GetDC(nullptr);
    // Covers the same 100 by 30 pixels as the button, so the later click on its middle lands on
    // the drawing and has to pass through.
    RECT area = {corner.x, corner.y, corner.x + 100, corner.y + 30};
    FillRect(screen, &area, static_cast<HBRUSH>(GetStockObject(BLACK_BRUSH)));
    ReleaseDC(nullptr, screen);
  }).join();
  EXPECT_EQ(ScreenPixel({corner.x - 1, corner.y}), 0x0078D7u) << "beside it";
  EXPECT_EQ(ScreenPixel(corner), 0x000000u);
  // Right and bottom edges are excluded from a filled rectangle, so offsets 99 and 29 name its
  // last pixel.
  EXPECT_EQ(ScreenPixel({corner.x + 99, corner.y + 29}), 0x000000u);
  g_clicks = 0;
  Click(button);
  EXPECT_TRUE(WaitUntil([] { return g_clicks == 1; })) << g_clicks;
  DestroyWindow(window);
}

}  // namespace
