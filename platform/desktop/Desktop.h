// Where windows of their own are shown: on a real screen, or in memory for tests.
#pragma once

#include <chrono>
#include <memory>
#include <string>

#include "platform/Types.h"

namespace platform {

struct Bitmap;
class WebView;
class WebViewListener;

// What the desktop shows of a window. It draws the frame; the picture inside is ours.
struct WindowLook {
  std::u16string title;
  RECT place;  // of the picture, on the screen
  HWND owner;
  bool isVisible, isEnabled;
  bool isMinimized;  // put away, but the user can bring it back
  bool isQuiet;      // it appears without taking the keyboard
  bool hasFrame;     // else a list, menu or tip that lies above everything and never gets the keyboard
  bool canResize, canClose;
  bool operator==(const WindowLook&) const = default;
};

// All on the windows' thread, except Wake, GetScreenSize and ShowDrawing. What the user does comes back
// through InputEvents.h.
class Desktop {
 public:
  using Time = std::chrono::steady_clock::time_point;

  virtual ~Desktop() = default;

  // Whether windows can live on the calling thread: a real screen belongs to the first one for good.
  virtual bool TakeThread() { return true; }
  virtual SIZE GetScreenSize() = 0;

  // Opens a window or changes it. False when there is no place to show it.
  virtual bool Show(HWND window, const WindowLook& look) = 0;
  virtual void Close(HWND window) = 0;
  // The picture, which is kept until the next call, has changed there.
  virtual void Present(HWND window, std::shared_ptr<Bitmap> picture, const RECT& changed) = 0;
  // Returns once the user can see what was presented: whoever works on may let nothing else through for long.
  virtual void Finish(HWND) {}
  // The part that programs have drawn of a picture of the whole screen. It lies above all windows.
  virtual void ShowDrawing(std::shared_ptr<Bitmap> screen, const RECT& drawn) = 0;
  virtual void Activate(HWND window) = 0;
  virtual void SetCursor(HCURSOR cursor) = 0;
  virtual void MoveMouseTo(POINT screen) = 0;
  // While a window has the mouse, its clicks outside come to it, too. Null gives it back.
  virtual void SetCapture(HWND window) = 0;

  virtual std::u16string GetClipboardText() = 0;
  virtual void SetClipboardText(const std::u16string& text) = 0;

  // Opens a file or an address with the user's program for it, and doesn't wait for that.
  virtual bool Open(const std::string& target);

  // A browser inside a window of its own that Show has opened, or null where there is none.
  virtual std::unique_ptr<WebView> MakeWebView(HWND window, WebViewListener& listener) = 0;

  // Waits until something comes from the user, somebody calls Wake, or it is time.
  virtual void Wait(Time deadline) = 0;
  virtual void Wake() = 0;
  // Takes in what came from the user meanwhile, without waiting.
  virtual void Look() {}
};

// The desktop in use; the real one is loaded when it is first asked for. Null when there is no screen.
Desktop* GetDesktop();
// In place of the real one; must outlive all windows. Null goes back.
void UseDesktop(Desktop* desktop);

// What the library of the real desktop exports: "CreateDesktop". Null when there is no screen.
using CreateDesktopFunction = Desktop*();

}  // namespace platform
