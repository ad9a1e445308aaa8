// What stands behind a window handle. For the layer's own files, on the windows' thread.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "platform/Handles.h"
#include "platform/desktop/Desktop.h"
#include "platform/gdi/RectList.h"
#include "platform/window/Windows.h"

namespace platform {

struct WindowClass {
  std::u16string name;
  WNDCLASSEXW description;
};

struct Window : Object {
  HWND handle = nullptr;
  std::shared_ptr<const WindowClass> windowClass;
  WNDPROC procedure = nullptr;
  std::u16string text;
  DWORD style = 0, exStyle = 0;
  HINSTANCE module = nullptr;
  LONG_PTR id = 0, userData = 0;
  std::vector<BYTE> classBytes;
  std::map<std::u16string, HANDLE> properties;

  Window* parent = nullptr;  // the screen for a window of its own; null only for the screen
  HWND owner = nullptr;
  std::vector<std::shared_ptr<Window>> children;  // the topmost first

  RECT frame = {};   // in the parent's client area
  RECT client = {};  // in the same coordinates
  bool isEnding = false;

  RectList outdated;  // in client coordinates
  bool isFrameOutdated = false, mustErase = false;
  bool isRedrawOff = false;

  // Only for windows of their own.
  RECT normalFrame = {};  // while it is maximised
  std::shared_ptr<Bitmap> picture;
  RECT changed = {};  // since the desktop saw the picture
  WindowLook shownLook = {};
  bool isQuiet = false;  // as it was last shown
  bool isShown = false;

  bool IsTop() const;
  bool IsVisible() const;  // with all that it lies in
  bool IsUnder(const Window* ancestor) const;
  Window& Top();
  POINT ClientOnScreen() const;
  RECT FrameOnScreen() const;
  // Where the picture lies on the screen: the desktop draws what is around it.
  RECT PictureOnScreen() const;
};

std::shared_ptr<Window> FindWindowObject(HWND handle);
Window& Screen();

// Runs the window's procedure, on this thread.
LRESULT Call(Window& window, UINT message, WPARAM wParam = 0, LPARAM lParam = 0);

// Told of the next window that is made, before its first message.
void WhenNextWindowIsMade(std::function<void(HWND)> told);

// The frame that this style has: how far the client area lies inside.
RECT FrameWidths(DWORD style, DWORD exStyle);
bool HasDesktopFrame(DWORD style);
// Sends WM_NCCALCSIZE for the frame as it is now.
void ComputeClient(Window& window, const RECT* oldFrame);
// Tells the desktop how a window of its own looks now. One that was never visible isn't there yet, unless
// something has to live in it already.
bool ShowOnDesktop(Window& window, bool evenHidden = false);

// Painting.
void Invalidate(Window& window, RECT clientArea, bool erase, bool frame = false);
void InvalidateAll(Window& window);
// The part of a window's surroundings that shows through when it goes.
void InvalidateBehind(Window& window);
// The next window to be painted, null when all is up to date. Parents come before their children.
std::shared_ptr<Window> FindOutdated(Window& from);
void PresentChanges();

// Input.
void ForgetInput(Window& window);  // it goes, or can't be used any more
HWND DeepestAt(Window& window, POINT screen);

}  // namespace platform
