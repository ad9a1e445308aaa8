/*
 * Stands in for a screen by keeping each window's look and last picture in m_windows, and by
 * posting scripted mouse and keyboard input as a real desktop would. RunUntilIdle alternates
 * between handling messages and RunAction, which lets web views work before it takes one scripted
 * action. Wait does the same single step when a loop of the program is in charge, and sleeps when
 * there is none left. The mouse functions share m_mouseOver and m_mouse, so a press lands where
 * the last move went.
 */
#include "platform/desktop/MemoryDesktop.h"

#include <cairo.h>

#include <algorithm>

#include "platform/dialog/ModalLoop.h"
#include "platform/gdi/Objects.h"
#include "platform/web/MemoryWebView.h"
#include "platform/window/Input.h"
#include "platform/window/InputEvents.h"
#include "platform/window/Messages.h"
#include "platform/window/Windows.h"

namespace platform {

MemoryDesktop::MemoryDesktop(SIZE screen) : m_screen(screen) { UseDesktop(this); }
MemoryDesktop::~MemoryDesktop() { UseDesktop(nullptr); }

void MemoryDesktop::WhenIdle(std::function<void()> action) { m_actions.push_back(std::move(action)); }

// Does one piece of work at most and tells whether there was any. any_of stops at the first view
// that worked, so an action has its turn once no view has anything to do.
bool MemoryDesktop::RunAction() {
  // A page may take others with it.
  if (std::ranges::any_of(std::vector(m_webViews), &MemoryWebView::Work)) return true;
  if (m_actions.empty()) return false;
  // Off the queue before it runs: an action may add others, or start a loop that comes back here
  // and must not find the same one again.
  auto action = std::move(m_actions.front());
  m_actions.pop_front();
  action();
  return true;
}

void MemoryDesktop::RunUntilIdle() {
  MSG message;
  // Messages are handled before each action, so an action finds the windows settled after the one
  // before it. The loop ends when the queue is empty and RunAction had nothing.
  do {
    while (PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE)) HandleMessage(message);
  } while (RunAction());
}

void MemoryDesktop::MoveMouse(HWND window) {
  RECT client;
  GetClientRect(window, &client);
  MoveMouse(window, {client.right / 2, client.bottom / 2});
}

// Input goes to the top window, in its coordinates. With the window at (100, 50) and a child's
// client area at (110, 70) on the screen, place (5, 5) in the child becomes (15, 25).
void MemoryDesktop::MoveMouse(HWND window, POINT place) {
  ClientToScreen(window, &place);
  HWND top = GetAncestor(window, GA_ROOT);
  const Shown* shown = Find(top);
  if (!shown) return;
  // The window that loses the mouse hears of it before the new one gets its move.
  if (m_mouseOver && m_mouseOver != top) PostMouse(m_mouseOver, {MouseAction::Leave});
  m_mouseOver = top;
  m_mouse = {place.x - shown->look.place.left, place.y - shown->look.place.top};
  PostMouse(top, {MouseAction::Move, m_mouse});
}

void MemoryDesktop::MoveMouseTo(POINT place) {
  HWND window = WindowFromPoint(place);
  if (ScreenToClient(window, &place)) MoveMouse(window, place);
}

// Needs a MoveMouse first: m_mouseOver is null until then, and again once that window is closed.
void MemoryDesktop::Press(int button) { PostMouse(m_mouseOver, {MouseAction::Press, m_mouse, button}); }
void MemoryDesktop::Release(int button) { PostMouse(m_mouseOver, {MouseAction::Release, m_mouse, button}); }

void MemoryDesktop::Click(HWND window) {
  MoveMouse(window);
  Press();
  Release();
}

void MemoryDesktop::Click(HWND window, POINT place) {
  MoveMouse(window, place);
  Press();
  Release();
}

void MemoryDesktop::HoldKey(int key, bool down) {
  if (HWND window = GetActiveWindow()) PostKey(window, key, down);
}

void MemoryDesktop::PressKey(int key) {
  HoldKey(key, true);
  HoldKey(key, false);
}

void MemoryDesktop::Type(const std::u16string& text) {
  if (HWND window = GetActiveWindow()) PostText(window, text);
}

std::vector<HWND> MemoryDesktop::GetWindows() const {
  std::vector<HWND> visible;
  for (const Shown& shown : m_windows)
    if (shown.look.isVisible) visible.push_back(shown.window);
  return visible;
}

// Null finds the drawing on the screen, whose look lies at (0, 0). A pointer into m_windows holds
// until the next Show or Close.
const MemoryDesktop::Shown* MemoryDesktop::Find(HWND window) const {
  if (!window) return &m_drawing;
  auto found = std::ranges::find(m_windows, window, &Shown::window);
  return found == m_windows.end() ? nullptr : &*found;
}

const WindowLook* MemoryDesktop::GetLook(HWND window) const {
  const Shown* shown = Find(window);
  return shown ? &shown->look : nullptr;
}

// Black and "no such pixel" both give 0.
uint32_t MemoryDesktop::GetPixel(HWND window, int x, int y) const {
  const Shown* shown = Find(GetAncestor(window, GA_ROOT));
  POINT place = {x, y};
  ClientToScreen(window, &place);
  if (!shown || !shown->picture) return 0;
  const Surface& surface = shown->picture->surface;
  place = {place.x - shown->look.place.left, place.y - shown->look.place.top};
  if (place.x < 0 || place.y < 0 || place.x >= surface.width || place.y >= surface.height) return 0;
  Argb color = 0;
  ReadPixels(surface, place.x, place.y, {&color, 1});
  // Drops the alpha byte: 0xFF102030 becomes 0x102030.
  return color & 0xFFFFFF;
}

bool MemoryDesktop::SavePicture(HWND window, const std::string& pngFile) const {
  const Shown* shown = Find(GetAncestor(window, GA_ROOT));
  if (!shown || !shown->picture) return false;
  const Surface& surface = shown->picture->surface;
  // Cairo uses these pixels without copying them, so its surface has to go before the picture
  // does.
  cairo_surface_t* picture = cairo_image_surface_create_for_data(
      surface.top, CAIRO_FORMAT_RGB24, surface.width, surface.height, static_cast<int>(surface.stride));
  cairo_status_t status = cairo_surface_write_to_png(picture, pngFile.c_str());
  cairo_surface_destroy(picture);
  return status == CAIRO_STATUS_SUCCESS;
}

// A known window keeps its picture and its rank in GetWindows.
bool MemoryDesktop::Show(HWND window, const WindowLook& look) {
  auto found = std::ranges::find(m_windows, window, &Shown::window);
  if (found == m_windows.end())
    m_windows.push_back({window, look, nullptr});
  else
    found->look = look;
  return true;
}

void MemoryDesktop::Close(HWND window) {
  std::erase_if(m_windows, [&](const Shown& shown) { return shown.window == window; });
  // Otherwise the next move would post a Leave to a window that is gone.
  if (m_mouseOver == window) m_mouseOver = nullptr;
}

void MemoryDesktop::Present(HWND window, std::shared_ptr<Bitmap> picture, const RECT&) {
  auto found = std::ranges::find(m_windows, window, &Shown::window);
  if (found != m_windows.end()) found->picture = std::move(picture);
}

std::unique_ptr<WebView> MemoryDesktop::MakeWebView(HWND window, WebViewListener& listener) {
  return std::make_unique<MemoryWebView>(*this, window, listener);
}

MemoryWebView* MemoryDesktop::GetWebView(HWND window) const {
  auto found = std::ranges::find(m_webViews, window, &MemoryWebView::GetWindow);
  return found == m_webViews.end() ? nullptr : *found;
}

// After an action it returns at once, so that the caller can handle the messages it left. The
// action runs before the lock is taken, since it may call Wake, which takes the same one.
void MemoryDesktop::Wait(Time deadline) {
  if (RunAction()) return;
  std::unique_lock guard(m_lock);
  auto isAwake = [&] { return m_isAwake; };
  if (deadline == Time::max())
    m_woken.wait(guard, isAwake);
  else
    m_woken.wait_until(guard, deadline, isAwake);
  // Several calls of Wake before this count as one.
  m_isAwake = false;
}

void MemoryDesktop::Wake() {
  std::lock_guard guard(m_lock);
  // Set under the lock, so a call just before the other thread falls asleep is not lost; one that
  // comes before Wait ends that wait immediately.
  m_isAwake = true;
  m_woken.notify_one();
}

}  // namespace platform
