// How a window comes into being, and its end.
#include <algorithm>
#include <utility>

#include "platform/gdi/Objects.h"
#include "platform/system/Debug.h"
#include "platform/window/Input.h"
#include "platform/window/MessageQueue.h"
#include "platform/window/Messages.h"
#include "platform/window/SystemSettings.h"
#include "platform/window/WindowClasses.h"

using namespace platform;

namespace {

// Holds a listener for one creation only. The object is never deleted, so it stays usable while
// the program's statics are being torn down.
std::function<void(HWND)>& NextWindowTold() {
  static auto* told = new std::function<void(HWND)>;
  return *told;
}

}  // namespace

void platform::WhenNextWindowIsMade(std::function<void(HWND)> told) { NextWindowTold() = std::move(told); }

namespace {

// Where a window of its own goes when the caller doesn't say.
void PlaceByDefault(CREATESTRUCTW& create) {
  bool isChild = create.style & WS_CHILD;
  // The size comes first because centring below subtracts it: on a screen of 1920 by 1080,
  // defaults in both give 960 by 540 at 480, 270. A default in cx decides for cy as well, whatever
  // cy held, and x does the same for y.
  if (create.cx == CW_USEDEFAULT) {
    create.cx = isChild ? 0 : GetSystemMetrics(SM_CXSCREEN) / 2;
    create.cy = isChild ? 0 : GetSystemMetrics(SM_CYSCREEN) / 2;
  }
  if (create.x == CW_USEDEFAULT) {
    create.x = isChild ? 0 : (GetSystemMetrics(SM_CXSCREEN) - create.cx) / 2;
    create.y = isChild ? 0 : (GetSystemMetrics(SM_CYSCREEN) - create.cy) / 2;
  }
}

// The parent's list shares ownership of the child while the child points back with a bare pointer,
// so both change together here and in RemoveFromParent. The list runs from the uppermost window
// down, which DeepestAt relies on.
void AddToParent(const std::shared_ptr<Window>& window, Window& parent) {
  window->parent = &parent;
  // A new child lies below its older sisters, a new window of its own above the others.
  parent.children.insert(&parent == &Screen() ? parent.children.begin() : parent.children.end(), window);
}

// Callers hold a shared_ptr to the window, since the erased entry may be the last other one and
// the window is still written to afterwards.
void RemoveFromParent(Window& window) {
  if (!window.parent) return;
  std::erase_if(window.parent->children, [&](const auto& one) { return one.get() == &window; });
  window.parent = nullptr;
}

}  // namespace

HWND CreateWindowExW(DWORD exStyle, const char16_t* className, const char16_t* text, DWORD style, int x,
                     int y, int width, int height, HWND parentHandle, HMENU menu, HINSTANCE module,
                     void* parameter) {
  auto windowClass = FindClass(module, className);
  if (!windowClass) return nullptr;
  std::shared_ptr<Window> parent;
  if (parentHandle && !(parent = FindWindowObject(parentHandle))) return nullptr;
  if ((style & WS_CHILD) && !parent) return Fail(ERROR_INVALID_PARAMETER, nullptr);
  if (!GetDesktop()) {
    OutputDebugStringW(u"There is no screen to show a window on.");
    return Fail(ERROR_REQUIRES_INTERACTIVE_WINDOWSTATION, nullptr);
  }
  if (!GetDesktop()->TakeThread() || !MessageQueue::Get().TakeThread())
    return Fail(ERROR_ACCESS_DENIED, nullptr);

  // A captioned window has the frame that goes with it.
  if (!(style & (WS_CHILD | WS_POPUP))) style |= WS_CAPTION;
  // WS_VISIBLE is held back here and in the window itself; showing waits for ShowWindow at the
  // end, after WM_CREATE has been accepted.
  CREATESTRUCTW create = {
      parameter, module,    menu,   parentHandle, height, width, y, x, static_cast<LONG>(style & ~WS_VISIBLE),
      text,      className, exStyle};
  PlaceByDefault(create);

  auto window = std::make_shared<Window>();
  window->windowClass = windowClass;
  window->procedure = windowClass->description.lpfnWndProc;
  window->classBytes.resize(static_cast<size_t>(std::max(0, windowClass->description.cbWndExtra)));
  window->style = style & ~WS_VISIBLE;
  window->exStyle = exStyle;
  window->module = module;
  // For a child the menu argument carries its number; other windows keep 0.
  window->id = style & WS_CHILD ? reinterpret_cast<LONG_PTR>(menu) : 0;
  // A negative size counts as 0: x = 10 with cx = -5 spans 10 to 10. Client and frame are equal
  // until ComputeClient runs.
  window->frame = window->client = {create.x, create.y, create.x + std::max(0, create.cx),
                                    create.y + std::max(0, create.cy)};
  // The owner is the top window even if the caller named a child in it. DestroyWindow finds owned
  // windows by comparing with that handle.
  if (parent && !(style & WS_CHILD)) window->owner = parent->Top().handle;
  AddToParent(window, style & WS_CHILD ? *parent : Screen());
  // The handle must exist before the first message, because DefWindowProcW looks the window up by
  // it and would otherwise answer 0 to WM_NCCREATE, which means refusal.
  window->handle = NewHandle<HWND>(window);
  MessageQueue::Get().CountWindow();

  // The listener is cleared before it is called, so a window made inside it doesn't set it off
  // again. It hears of the handle ahead of WM_NCCREATE.
  if (auto told = std::exchange(NextWindowTold(), nullptr)) told(window->handle);

  auto createParameter = reinterpret_cast<LPARAM>(&create);
  // A window refused here is undone by hand and gets no WM_DESTROY. One refused at WM_CREATE goes
  // through DestroyWindow and hears the usual messages.
  if (!Call(*window, WM_NCCREATE, 0, createParameter)) {
    RemoveFromParent(*window);
    TakeObject(window->handle);
    MessageQueue::Get().Forget(window->handle);
    return nullptr;
  }
  ComputeClient(*window, nullptr);
  if (Call(*window, WM_CREATE, 0, createParameter) == -1) {
    DestroyWindow(window->handle);
    return nullptr;
  }
  // A handler may have destroyed the window during WM_CREATE; the shared_ptr held here keeps the
  // object readable.
  if (!window->isEnding) {
    const RECT& client = window->client;
    Call(*window, WM_SIZE, 0, MAKELPARAM(client.right - client.left, client.bottom - client.top));
    Call(*window, WM_MOVE, 0, MAKELPARAM(client.left, client.top));
  }
  if (!window->isEnding && (style & WS_VISIBLE)) ShowWindow(window->handle, SW_SHOW);
  return IsWindow(window->handle) ? window->handle : nullptr;
}

namespace {

// Tells the window and all that lies in it, and takes each out once its children are gone.
void End(Window& window) {
  // Set before WM_DESTROY goes out, so that a handler calling DestroyWindow on the same window
  // gets FALSE instead of starting a second end.
  window.isEnding = true;
  Call(window, WM_DESTROY);
  // The front is fetched anew each time because handlers may change the list. Both branches take
  // the child out, so the loop comes to an end.
  while (!window.children.empty()) {
    std::shared_ptr<Window> child = window.children.front();
    if (child->isEnding)
      RemoveFromParent(*child);  // it is what ends its parent; the rest follows when it gets on
    else
      End(*child);
  }
  Call(window, WM_NCDESTROY);
  ForgetInput(window);
  // The handle goes only after WM_NCDESTROY and ForgetInput, which both still look windows up by
  // it.
  TakeObject(window.handle);
  MessageQueue::Get().Forget(window.handle);
  RemoveFromParent(window);
}

}  // namespace

BOOL DestroyWindow(HWND handle) {
  auto window = FindWindowObject(handle);
  if (!window || window.get() == &Screen()) return FALSE;
  if (!MessageQueue::Get().IsMyThread()) return Fail(ERROR_ACCESS_DENIED, FALSE);
  if (window->isEnding) return FALSE;

  if (window->IsTop()) {
    // Works on a copy, as each nested DestroyWindow erases from the screen's own list. Owned
    // windows end before their owner.
    auto tops = Screen().children;
    for (const auto& other : tops)
      if (other->owner == handle && !other->isEnding) DestroyWindow(other->handle);
  }
  if (window->style & WS_VISIBLE) ShowWindow(handle, SW_HIDE);
  if (window->isEnding) return TRUE;  // by itself, when it was told
  // Read before End takes the window out of its parent.
  bool isTop = window->IsTop();
  End(*window);
  if (isTop && window->isShown) GetDesktop()->Close(handle);
  return TRUE;
}

// A handle may belong to another kind of object, so finding one isn't enough; the cast has to
// succeed too.
BOOL IsWindow(HWND window) { return std::dynamic_pointer_cast<Window>(FindObject(window)) != nullptr; }
