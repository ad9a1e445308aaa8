// The real screen, shown by GTK.
#pragma once

#include <atomic>
#include <map>
#include <thread>

#include "platform/desktop/Desktop.h"
#include "platform/desktop/ScreenDrawing.h"
#include "platform/desktop/ScreenWindow.h"

namespace platform {

// Answers for the screen through GTK: each handle leads to a ScreenWindow in m_windows, while
// m_drawing shows what is drawn on the screen itself. Wake reaches GLib's default main context.
class GtkDesktop : public Desktop {
 public:
  GtkDesktop();

  bool TakeThread() override;
  SIZE GetScreenSize() override { return m_size; }
  bool Show(HWND window, const WindowLook& look) override;
  void Close(HWND window) override;
  void Present(HWND window, std::shared_ptr<Bitmap> picture, const RECT& changed) override;
  void Finish(HWND window) override;
  void ShowDrawing(std::shared_ptr<Bitmap> screen, const RECT& drawn) override;
  void Activate(HWND window) override;
  void SetCursor(HCURSOR cursor) override;
  void MoveMouseTo(POINT screen) override;
  void SetCapture(HWND window) override;
  std::u16string GetClipboardText() override;
  void SetClipboardText(const std::u16string& text) override;
  std::unique_ptr<WebView> MakeWebView(HWND window, WebViewListener& listener) override;
  void Wait(Time deadline) override;
  // Null stands for the default context. GLib lets any thread call this, and a call that comes
  // before the loop blocks still counts: the next iteration then returns without blocking.
  void Wake() override { g_main_context_wakeup(nullptr); }
  void Look() override;

 private:
  ScreenWindow* Find(HWND window);
  GtkWindow* FindOwner(HWND owner);
  void BlockCaller();

  GdkPoint m_origin;
  SIZE m_size;
  int m_scale = 1;  // of our pixels in each of GTK's
  // A map, since its entries stay where they are while others come and go: a ScreenWindow gives
  // its own address to GTK's signals and must not move.
  std::map<HWND, ScreenWindow> m_windows;
  ScreenDrawing m_drawing;
  GdkCursor* m_cursor = nullptr;
  std::u16string m_copied;
  GSource* m_alarm;
  std::atomic<std::thread::id> m_thread;

  // The windows of the program that called us from its own loop have to wait.
  GtkWidget* m_block;
  GtkWindow* m_caller = nullptr;
};

}  // namespace platform
