// How windows lie in and above each other, and where that puts them on the screen.
#include <algorithm>
#include <cstring>

#include "platform/gdi/Objects.h"
#include "platform/window/Input.h"
#include "platform/window/MessageQueue.h"
#include "platform/window/Messages.h"
#include "platform/window/WindowObject.h"

using namespace platform;

// False for the screen itself, whose parent is null.
bool Window::IsTop() const { return parent == &Screen(); }

// Redraw that is switched off doesn't matter here, unlike when painting. The screen counts as
// visible.
bool Window::IsVisible() const {
  for (const Window* w = this; w->parent; w = w->parent)
    if (!(w->style & WS_VISIBLE)) return false;
  return true;
}

// A window counts as under itself, and nothing is under null.
bool Window::IsUnder(const Window* ancestor) const {
  for (const Window* w = this; w; w = w->parent)
    if (w == ancestor) return true;
  return false;
}

// For the screen this is the screen itself.
Window& Window::Top() {
  Window* w = this;
  while (w->parent && !w->IsTop()) w = w->parent;
  return *w;
}

// Each client area is given in its parent's client coordinates, so the corners add up: a control
// at (10, 20) in a top window whose client area is at (100, 80) lies at (110, 100).
POINT Window::ClientOnScreen() const {
  POINT place = {0, 0};
  for (const Window* w = this; w->parent; w = w->parent) {
    place.x += w->client.left;
    place.y += w->client.top;
  }
  return place;
}

namespace {

RECT Moved(const RECT& r, POINT by) { return {r.left + by.x, r.top + by.y, r.right + by.x, r.bottom + by.y}; }

}  // namespace

RECT Window::FrameOnScreen() const { return parent ? Moved(frame, parent->ClientOnScreen()) : frame; }

RECT Window::PictureOnScreen() const {
  // Where the desktop draws the frame, the picture holds only what is inside it; otherwise it
  // holds the whole window.
  if (!HasDesktopFrame(style)) return frame;
  RECT widths = FrameWidths(style, exStyle);
  // A frame from 100 to 500 with widths of 8 gives 108 to 492. For a very small window the far
  // edges stop at the frame's near ones.
  return {frame.left + widths.left, frame.top + widths.top, std::max(frame.left, frame.right - widths.right),
          std::max(frame.top, frame.bottom - widths.bottom)};
}

std::shared_ptr<Window> platform::FindWindowObject(HWND handle) {
  // A handle of some other object, such as a brush, fails just like an unknown one.
  auto window = std::dynamic_pointer_cast<Window>(FindObject(handle));
  if (!window) SetLastError(ERROR_INVALID_WINDOW_HANDLE);
  return window;
}

Window& platform::Screen() {
  // Made at the first use. It has no parent, which ends every walk up the tree, and no class,
  // which GetClassNameW allows for.
  static Window& screen = [&]() -> Window& {
    auto window = std::make_shared<Window>();
    window->procedure = DefWindowProcW;
    window->style = WS_VISIBLE;
    SIZE size = GetDesktop() ? GetDesktop()->GetScreenSize() : SIZE{0, 0};
    window->frame = window->client = {0, 0, size.cx, size.cy};
    // The local pointer goes when the lambda ends; from then on the window lives through its
    // handle.
    window->handle = NewHandle<HWND>(window);
    return *window;
  }();
  return screen;
}

// Goes straight to the procedure, past any queue. The handler may end the window, so a caller that
// uses it afterwards must hold a shared pointer to it.
LRESULT platform::Call(Window& window, UINT message, WPARAM wParam, LPARAM lParam) {
  return window.procedure(window.handle, message, wParam, lParam);
}

LRESULT CallWindowProcW(WNDPROC procedure, HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
  return procedure ? procedure(window, message, wParam, lParam) : 0;
}

HWND GetDesktopWindow() { return Screen().handle; }

HWND GetParent(HWND handle) {
  auto window = FindWindowObject(handle);
  if (!window || !window->parent) return nullptr;
  // For a top window the parent is the screen, which callers don't get to see: they get the owner,
  // which may be null.
  return window->IsTop() ? window->owner : window->parent->handle;
}

HWND GetWindow(HWND handle, UINT relation) {
  auto window = FindWindowObject(handle);
  if (!window) return nullptr;
  if (relation == GW_OWNER) return window->owner;
  if (relation == GW_CHILD) return window->children.empty() ? nullptr : window->children.front()->handle;
  // What follows asks for siblings, and the screen has none.
  if (!window->parent) return nullptr;
  const auto& siblings = window->parent->children;
  auto place = std::ranges::find(siblings, window);
  switch (relation) {
    case GW_HWNDFIRST: return siblings.front()->handle;
    // With the topmost first in the list, the next window is the one below and the previous one
    // the one above.
    case GW_HWNDNEXT:
      return place == siblings.end() || ++place == siblings.end() ? nullptr : (*place)->handle;
    case GW_HWNDPREV: return place == siblings.begin() ? nullptr : (*--place)->handle;
    default: return Fail(ERROR_INVALID_PARAMETER, nullptr);
  }
}

BOOL IsChild(HWND parent, HWND handle) {
  auto window = FindWindowObject(handle), above = FindWindowObject(parent);
  // IsUnder is also true for the window itself, so that is ruled out here. Top windows don't count
  // as children of the screen.
  return window && above && window != above && window->IsUnder(above.get()) && above.get() != &Screen();
}

namespace {

// When it goes deep, each child is followed by all that lies in it before its next sibling comes.
void Collect(const Window& above, bool deep, std::vector<HWND>& found) {
  for (const auto& child : above.children) {
    found.push_back(child->handle);
    if (deep) Collect(*child, true, found);
  }
}

}  // namespace

BOOL EnumChildWindows(HWND parent, WNDENUMPROC function, LPARAM parameter) {
  auto above = parent ? FindWindowObject(parent) : nullptr;
  if (parent && !above) return FALSE;
  std::vector<HWND> found;
  // Without a parent only the top windows are listed, with one everything inside it. The handles
  // are gathered before the first call, so the function may change the tree; the first zero it
  // answers ends the round and makes the result false.
  Collect(above ? *above : Screen(), parent != nullptr, found);
  // Some may end others.
  return std::ranges::all_of(found, [&](HWND one) { return !IsWindow(one) || function(one, parameter); });
}

HWND GetAncestor(HWND handle, UINT kind) {
  auto window = FindWindowObject(handle);
  if (!window || kind != GA_ROOT) return nullptr;
  return window->Top().handle;
}

HWND GetDlgItem(HWND parent, int id) {
  auto window = FindWindowObject(parent);
  if (!window) return nullptr;
  // Looks only at direct children; if two have the same number, the upper one is found.
  for (const auto& child : window->children)
    if (static_cast<int>(child->id) == id) return child->handle;
  return nullptr;
}

int GetDlgCtrlID(HWND handle) {
  auto window = FindWindowObject(handle);
  return window ? static_cast<int>(window->id) : 0;
}

int GetClassNameW(HWND handle, char16_t* name, int size) {
  auto window = FindWindowObject(handle);
  if (!window || size <= 0) return 0;
  static const std::u16string s_screenName = u"#32769";
  const std::u16string& full = window->windowClass ? window->windowClass->name : s_screenName;
  // Leaves room for the ending zero: "Button" with a size of 5 gives "Butt" and the answer 4.
  size_t length = std::min(full.size(), static_cast<size_t>(size - 1));
  std::copy_n(full.begin(), length, name);
  name[length] = 0;
  return static_cast<int>(length);
}

namespace {

// A value of the window by its published index, or null for the bytes that the class keeps.
LONG_PTR ReadValue(const Window& window, int index) {
  switch (index) {
    case GWLP_WNDPROC: return reinterpret_cast<LONG_PTR>(window.procedure);
    case GWLP_HINSTANCE: return reinterpret_cast<LONG_PTR>(window.module);
    case GWLP_HWNDPARENT: return reinterpret_cast<LONG_PTR>(GetParent(window.handle));
    case GWLP_ID: return window.id;
    case GWL_STYLE: return static_cast<LONG_PTR>(window.style);
    case GWL_EXSTYLE: return static_cast<LONG_PTR>(window.exStyle);
    case GWLP_USERDATA: return window.userData;
    default: break;
  }
  LONG_PTR value = 0;
  // The test for negative numbers has to come first: as a size_t, -1 plus 8 bytes would wrap round
  // to 7 and seem to fit. With 16 bytes kept, 8 is the last index that works for a value of 8
  // bytes.
  if (index < 0 || static_cast<size_t>(index) + sizeof(value) > window.classBytes.size())
    return Fail(ERROR_INVALID_PARAMETER, 0);
  // Copied byte by byte, as the index needn't be aligned for the type.
  std::memcpy(&value, window.classBytes.data() + index, sizeof(value));
  return value;
}

}  // namespace

LONG_PTR GetWindowLongPtrW(HWND handle, int index) {
  auto window = FindWindowObject(handle);
  return window ? ReadValue(*window, index) : 0;
}

LONG_PTR SetWindowLongPtrW(HWND handle, int index, LONG_PTR value) {
  auto window = FindWindowObject(handle);
  if (!window) return 0;
  // Read before anything is written. For an index that doesn't fit, this also reports the error,
  // and the same test below then skips the write.
  LONG_PTR old = ReadValue(*window, index);
  // Only the stored value changes: nothing is moved, repainted or told to the window from here.
  switch (index) {
    case GWLP_WNDPROC: window->procedure = reinterpret_cast<WNDPROC>(value); break;
    case GWLP_HINSTANCE: window->module = reinterpret_cast<HINSTANCE>(value); break;
    case GWLP_HWNDPARENT: window->owner = reinterpret_cast<HWND>(value); break;
    case GWLP_ID: window->id = value; break;
    case GWL_STYLE: window->style = static_cast<DWORD>(value); break;
    case GWL_EXSTYLE: window->exStyle = static_cast<DWORD>(value); break;
    case GWLP_USERDATA: window->userData = value; break;
    default:
      if (index >= 0 && static_cast<size_t>(index) + sizeof(value) <= window->classBytes.size())
        std::memcpy(window->classBytes.data() + index, &value, sizeof(value));
  }
  return old;
}

HANDLE GetPropW(HWND handle, const char16_t* name) {
  auto window = FindWindowObject(handle);
  if (!window) return nullptr;
  auto found = window->properties.find(name);
  return found == window->properties.end() ? nullptr : found->second;
}

BOOL SetPropW(HWND handle, const char16_t* name, HANDLE value) {
  auto window = FindWindowObject(handle);
  if (window) window->properties[name] = value;
  return window != nullptr;
}

HANDLE RemovePropW(HWND handle, const char16_t* name) {
  HANDLE old = GetPropW(handle, name);
  // Only the entry goes. What the handle stands for isn't freed, so the caller gets it back.
  if (auto window = FindWindowObject(handle)) window->properties.erase(name);
  return old;
}

BOOL SetWindowTextW(HWND window, const char16_t* text) {
  return IsWindow(window) && SendMessageW(window, WM_SETTEXT, 0, reinterpret_cast<LPARAM>(text));
}

int GetWindowTextW(HWND window, char16_t* text, int size) {
  // Without room not even the ending zero could be written. After that the text is emptied first,
  // so it is a valid string even if the window's procedure writes nothing.
  if (size <= 0) return 0;
  *text = 0;
  return static_cast<int>(
      SendMessageW(window, WM_GETTEXT, static_cast<WPARAM>(size), reinterpret_cast<LPARAM>(text)));
}

int GetWindowTextLengthW(HWND window) {
  return static_cast<int>(SendMessageW(window, WM_GETTEXTLENGTH, 0, 0));
}

std::u16string platform::TextOf(HWND window) {
  // One character more for the ending zero. A text of 5 gets a buffer of 6 and is then cut to the
  // length that was really copied.
  std::u16string text(static_cast<size_t>(GetWindowTextLengthW(window)) + 1, u'\0');
  text.resize(static_cast<size_t>(GetWindowTextW(window, text.data(), static_cast<int>(text.size()))));
  return text;
}

BOOL IsWindowVisible(HWND handle) {
  auto window = FindWindowObject(handle);
  return window && window->IsVisible();
}

BOOL IsWindowEnabled(HWND handle) {
  auto window = FindWindowObject(handle);
  return window && !(window->style & WS_DISABLED);
}

// Answers whether the window was disabled before, not whether the call worked.
BOOL EnableWindow(HWND handle, BOOL enable) {
  auto window = FindWindowObject(handle);
  if (!window) return FALSE;
  bool wasDisabled = window->style & WS_DISABLED;
  // Already as asked for: no messages are sent then.
  if (wasDisabled == !enable) return wasDisabled;
  // Sent while the window is still enabled, so it can end what it is in the middle of, such as a
  // drag, before input stops.
  if (!enable) Call(*window, WM_CANCELMODE);
  window->style = enable ? window->style & ~WS_DISABLED : window->style | WS_DISABLED;
  // The desktop knows only top windows; one inside another learns of the change by WM_ENABLE
  // alone.
  if (window->IsTop()) ShowOnDesktop(*window);
  Call(*window, WM_ENABLE, enable ? TRUE : FALSE);
  // It may have passed the focus on.
  if (!enable) ForgetInput(*window);
  return wasDisabled;
}
