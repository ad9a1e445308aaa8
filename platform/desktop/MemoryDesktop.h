// A desktop without a screen: windows have their pictures in memory, and a script sits at the mouse and the
// keyboard. For tests, and for looking at dialogs as files.
#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <map>
#include <mutex>
#include <vector>

#include "platform/desktop/Desktop.h"

namespace platform {

class MemoryWebView;

class MemoryDesktop : public Desktop {
 public:
  // In use from here on, until it is destroyed; all windows must be gone by then.
  explicit MemoryDesktop(SIZE screen = {1920, 1080});
  ~MemoryDesktop() override;

  // Each runs once the windows have nothing left to do, one at a time: the way into a modal dialog.
  void WhenIdle(std::function<void()> action);
  // Handles all messages and scripted actions that there are.
  void RunUntilIdle();

  // On the middle of a window, or on a place in its client area.
  void MoveMouse(HWND window);
  void MoveMouse(HWND window, POINT place);
  void Press(int button = 1);
  void Release(int button = 1);
  void Click(HWND window);
  void Click(HWND window, POINT place);
  // To whatever has the keyboard.
  void PressKey(int key);
  void HoldKey(int key, bool down);
  void Type(const std::u16string& text);

  // Those that can be seen, in the order in which they came.
  std::vector<HWND> GetWindows() const;
  const WindowLook* GetLook(HWND window) const;
  // 0xRRGGBB at a place in the window's client area, child windows included. A null window stands for what
  // was drawn on the screen itself.
  uint32_t GetPixel(HWND window, int x, int y) const;
  // How far that reaches.
  const RECT& GetDrawnArea() const { return m_drawn; }
  bool SavePicture(HWND window, const std::string& pngFile) const;

  SIZE GetScreenSize() override { return m_screen; }
  bool Show(HWND window, const WindowLook& look) override;
  void Close(HWND window) override;
  void Present(HWND window, std::shared_ptr<Bitmap> picture, const RECT& changed) override;
  void ShowDrawing(std::shared_ptr<Bitmap> screen, const RECT& drawn) override {
    m_drawing.picture = std::move(screen);
    m_drawn = drawn;
  }
  void Activate(HWND) override {}
  void SetCursor(HCURSOR cursor) override { m_cursor = cursor; }
  void MoveMouseTo(POINT screen) override;
  void SetCapture(HWND) override {}
  std::u16string GetClipboardText() override { return m_clipboard; }
  void SetClipboardText(const std::u16string& text) override { m_clipboard = text; }
  std::unique_ptr<WebView> MakeWebView(HWND window, WebViewListener& listener) override;
  void Wait(Time deadline) override;
  void Wake() override;

  // Nothing is started; what would have been is kept.
  bool Open(const std::string& target) override {
    m_opened.push_back(target);
    return true;
  }
  const std::vector<std::string>& GetOpened() const { return m_opened; }

  // The browser in a window of its own, null when there is none. Its pages load before scripted actions run.
  MemoryWebView* GetWebView(HWND window) const;

  HCURSOR GetCursor() const { return m_cursor; }

 private:
  friend MemoryWebView;
  struct Shown {
    HWND window;
    WindowLook look;
    std::shared_ptr<Bitmap> picture;
  };
  const Shown* Find(HWND window) const;
  bool RunAction();

  SIZE m_screen;
  std::vector<Shown> m_windows;
  Shown m_drawing = {};
  RECT m_drawn = {};
  std::deque<std::function<void()>> m_actions;
  HCURSOR m_cursor = nullptr;
  std::u16string m_clipboard;
  std::vector<std::string> m_opened;
  std::vector<MemoryWebView*> m_webViews;
  HWND m_mouseOver = nullptr;
  POINT m_mouse = {0, 0};

  std::mutex m_lock;
  std::condition_variable m_woken;
  bool m_isAwake = false;
};

}  // namespace platform
