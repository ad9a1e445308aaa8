// Windows in memory whose procedure is a function of the test.
#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <utility>

#include "platform/desktop/MemoryDesktop.h"
#include "platform/window/SystemSettings.h"
#include "platform/window/Windows.h"

namespace tests {

// Make leaves the handler in s_next, and the first message that arrives while CreateWindowExW
// still runs files it under the new window's handle. From then on Procedure looks it up for each
// message. Both are static because a window procedure has no object to belong to.
class TestWindows : public testing::Test {
 protected:
  // What it answers counts, unless it is 0.
  using Handler = std::function<LRESULT(HWND, UINT, WPARAM, LPARAM)>;

  void SetUp() override {
    WNDCLASSEXW description = {.cbSize = sizeof(description),
                               .style = CS_DBLCLKS,
                               .lpfnWndProc = Procedure,
                               .hbrBackground = GetSysColorBrush(COLOR_WINDOW),
                               .lpszClassName = u"TestWindow"};
    RegisterClassExW(&description);
  }

  void TearDown() override {
    // The windows go first, so that their handlers still see the messages of being destroyed.
    for (HWND window : m_desktop.GetWindows()) DestroyWindow(window);
    s_handlers.clear();
  }

  static HWND Make(HWND parent, RECT place, Handler handler = {}, DWORD style = WS_VISIBLE) {
    s_next = std::move(handler);
    style |= parent ? WS_CHILD : WS_POPUP;
    // The rectangle holds edges, the call wants a size: {10, 20, 110, 70} becomes 100 by 50 at
    // (10, 20).
    return CreateWindowExW(0, u"TestWindow", u"", style, place.left, place.top, place.right - place.left,
                           place.bottom - place.top, parent, nullptr, nullptr, nullptr);
  }

  platform::MemoryDesktop m_desktop;

 private:
  static LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    // The exchange empties s_next, so the handler is filed once and not again for the next
    // message.
    if (s_next) s_handlers[window] = std::exchange(s_next, {});
    auto handler = s_handlers.find(window);
    // A copy of the function is called, which stays whole even if its entry is replaced while it
    // runs.
    if (handler != s_handlers.end())
      if (LRESULT answer = Handler(handler->second)(window, message, wParam, lParam)) return answer;
    return DefWindowProcW(window, message, wParam, lParam);
  }

  static inline Handler s_next;
  static inline std::map<HWND, Handler> s_handlers;
};

}  // namespace tests
