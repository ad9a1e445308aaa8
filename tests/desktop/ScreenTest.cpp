#include <gtest/gtest.h>

#include "platform/Unicode.h"
#include "platform/controls/Button.h"
#include "platform/controls/ComboBox.h"
#include "platform/desktop/Desktop.h"
#include "platform/dialog/Dialogs.h"
#include "platform/dialog/MessageBox.h"
#include "platform/window/Input.h"
#include "platform/window/Messages.h"
#include "platform/window/SystemSettings.h"
#include "platform/window/Windows.h"
#include "tests/desktop/TestScreen.h"

using namespace tests;

namespace {

constexpr UINT kScript = WM_APP;

HWND Add(HWND parent, const char16_t* name, DWORD style, RECT place, int id = 0) {
  return CreateWindowExW(0, name, u"", WS_CHILD | WS_VISIBLE | WS_TABSTOP | style, place.left, place.top,
                         place.right - place.left, place.bottom - place.top, parent,
                         reinterpret_cast<HMENU>(static_cast<intptr_t>(id)), nullptr, nullptr);
}

std::string TextOf(HWND window) {
  char16_t text[100];
  GetWindowTextW(window, text, 100);
  return platform::Utf8(text);
}

// A window with a button, and a dialog above it with a list and a field.
struct Scene {
  HWND owner = nullptr, button = nullptr, list = nullptr, field = nullptr;
  int clicks = 0;
} g_scene;

bool WaitForList(bool isOpen) {
  return WaitUntil([=] { return (SendMessageW(g_scene.list, CB_GETDROPPEDSTATE, 0, 0) != 0) == isOpen; });
}

void UseDialog() {
  Click(g_scene.button);
  Click(g_scene.list);
  ASSERT_TRUE(WaitForList(true));
  RECT list;
  GetClientRect(g_scene.list, &list);
  Click(g_scene.list, {20, list.bottom + list.bottom * 3 / 2});
  ASSERT_TRUE(WaitForList(false));
  EXPECT_EQ(SendMessageW(g_scene.list, CB_GETCURSEL, 0, 0), 1);

  Click(g_scene.list);
  ASSERT_TRUE(WaitForList(true));
  Use({"mousemove", "1270", "1000", "click", "1"});
  ASSERT_TRUE(WaitForList(false));

  Click(g_scene.field);
  Use({"type", "Album 7, 相片"});
  EXPECT_TRUE(WaitUntil([] { return TextOf(g_scene.field) == "Album 7, 相片"; })) << TextOf(g_scene.field);
  Use({"key", "ctrl+a", "ctrl+c", "End", "ctrl+v"});
  EXPECT_TRUE(WaitUntil([] { return TextOf(g_scene.field) == "Album 7, 相片Album 7, 相片"; }));
  EXPECT_EQ(g_scene.clicks, 0);
  Use({"key", "Return"});
}

INT_PTR DialogProcedure(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
  if (message == WM_INITDIALOG) {
    SetWindowPos(dialog, nullptr, 300, 300, 300, 300, SWP_NOZORDER);
    g_scene.list = Add(dialog, u"ComboBox", CBS_DROPDOWNLIST, {20, 20, 220, 50});
    for (auto text : {u"公共", u"朋友", u"仅自己"})
      SendMessageW(g_scene.list, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(text));
    g_scene.field = Add(dialog, u"Edit", WS_BORDER, {20, 160, 220, 184});
    PostMessageW(dialog, kScript, 0, 0);
  } else if (message == kScript) {
    UseDialog();
    if (testing::Test::HasFatalFailure()) EndDialog(dialog, IDCANCEL);
  } else if (message == WM_COMMAND && LOWORD(wParam) == IDOK) {
    EndDialog(dialog, IDOK);
  } else {
    return FALSE;
  }
  return TRUE;
}

LRESULT OwnerProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
  if (message == WM_COMMAND) ++g_scene.clicks;
  return DefWindowProcW(window, message, wParam, lParam);
}

TEST(OnScreen, ListsDropOverModalDialogs) {
  WNDCLASSEXW description = {};
  description.cbSize = sizeof(description);
  description.lpfnWndProc = OwnerProcedure;
  description.lpszClassName = u"Owner";
  description.hbrBackground = GetSysColorBrush(COLOR_HIGHLIGHT);
  RegisterClassExW(&description);
  g_scene.owner = CreateWindowExW(0, u"Owner", u"", WS_CAPTION | WS_VISIBLE, 100, 100, 500, 400, nullptr,
                                  nullptr, nullptr, nullptr);
  ASSERT_TRUE(g_scene.owner);
  g_scene.button = Add(g_scene.owner, u"Button", BS_PUSHBUTTON, {20, 20, 120, 50});
  POINT corner = {5, 5};
  ClientToScreen(g_scene.owner, &corner);
  EXPECT_TRUE(WaitUntil([&] { return ScreenPixel(corner) == 0x0078D7; }));

  static constexpr struct {
    DWORD style, exStyle;
    WORD items, x, y, width, height, menu, windowClass, title;
  } kEmpty = {WS_POPUP | WS_CAPTION, 0, 0, 0, 0, 100, 50, 0, 0, 0};
  EXPECT_EQ(DialogBoxIndirectParamW(nullptr, reinterpret_cast<const DLGTEMPLATE*>(&kEmpty), g_scene.owner,
                                    DialogProcedure, 0),
            IDOK);
  Click(g_scene.button);
  EXPECT_TRUE(WaitUntil([] { return g_scene.clicks == 1; }));
  // The screen shows at once that a window is gone.
  DestroyWindow(g_scene.owner);
  EXPECT_EQ(ScreenPixel(corner), 0u);
}

}  // namespace
