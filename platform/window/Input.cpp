/*
 * Keeps one shared record of focus, activation, capture, keys and mouse, and turns raw desktop
 * events into window messages. The Post functions queue an event; TranslateInput picks the
 * Translate overload for its kind, which updates the record and answers the messages to deliver,
 * or acts at once and answers none. Key and mouse state thus follow the event being translated,
 * not the moment it was queued. Sending a message runs window procedures in the middle of these
 * functions, and they may change the record or end a window, so it is often checked again
 * afterwards. ForgetInput lets go of a window that ends.
 */
#include "platform/window/Input.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <optional>
#include <utility>

#include "platform/window/MessageQueue.h"
#include "platform/window/WindowObject.h"

using namespace platform;

namespace {

// Milliseconds between two presses, and below it pixels in each direction. Exactly 500 and exactly
// 4 still count.
constexpr DWORD kDoubleClickTime = 500;
constexpr int kDoubleClickDistance = 4;

struct InputState {
  HWND active = nullptr, focus = nullptr, capture = nullptr;
  HWND tracked = nullptr;  // wants to know when the mouse leaves it
  // In screen coordinates, already held within the limits.
  POINT mouse = {0, 0};
  std::optional<RECT> limits;  // of where the mouse can be
  HCURSOR cursor = nullptr;
  // Indexed by virtual key code; the mouse buttons have codes too and share the table.
  std::array<bool, 256> isDown = {};

  // The last press that can still become the first half of a double click. A null window means
  // there is none.
  struct Click {
    HWND window = nullptr;
    int button = 0;
    DWORD time = 0;
    POINT place = {0, 0};
  } lastClick;
};

InputState& State() {
  static auto* state = new InputState;
  return *state;
}

// Null and handles of windows already gone answer false.
bool IsOrIsUnder(HWND window, const Window& ancestor) {
  auto found = window ? FindWindowObject(window) : nullptr;
  return found && found->IsUnder(&ancestor);
}

// The record changes before either message goes out, so GetFocus in a WM_KILLFOCUS handler already
// answers the new window.
void MoveFocus(HWND window) {
  HWND old = std::exchange(State().focus, window);
  if (old == window) return;
  if (IsWindow(old)) SendMessageW(old, WM_KILLFOCUS, reinterpret_cast<WPARAM>(window), 0);
  // Whoever lost it may have passed it on.
  if (window && State().focus == window) SendMessageW(window, WM_SETFOCUS, reinterpret_cast<WPARAM>(old), 0);
}

// The old window hears first, then the new one, and the focus follows last. Setting the same
// window again sends nothing.
void Activate(HWND window, int how) {
  HWND old = std::exchange(State().active, window);
  if (old == window) return;
  if (IsWindow(old)) SendMessageW(old, WM_ACTIVATE, WA_INACTIVE, reinterpret_cast<LPARAM>(window));
  if (!window) return MoveFocus(nullptr);
  // The window just deactivated may have activated another one in its handler; that choice stands.
  if (State().active != window) return;
  SendMessageW(window, WM_ACTIVATE, static_cast<WPARAM>(how), reinterpret_cast<LPARAM>(old));
  auto active = FindWindowObject(window);
  // DefWindowProcW sets the focus during WM_ACTIVATE. This serves procedures that don't, and
  // leaves alone a focus that is already somewhere inside the window.
  if (active && State().active == window && !IsOrIsUnder(State().focus, *active)) MoveFocus(window);
}

}  // namespace

HWND GetFocus() { return State().focus; }
HWND GetActiveWindow() { return MessageQueue::Get().IsMyThread() ? State().active : nullptr; }
HWND GetCapture() { return State().capture; }

HWND SetFocus(HWND handle) {
  // Read first, because activating the top window below can already move the focus.
  HWND old = State().focus;
  if (!handle) {
    MoveFocus(nullptr);
    return old;
  }
  auto window = FindWindowObject(handle);
  if (!window || !window->parent) return nullptr;
  // One disabled window anywhere on the way up bars the focus from all that lies in it.
  for (Window* w = window.get(); w->parent; w = w->parent)
    if (w->style & WS_DISABLED) return Fail(ERROR_INVALID_PARAMETER, nullptr);
  // Activation has to come before the focus moves: the default answer to WM_ACTIVATE puts the
  // focus on the top window and would take it away from the child again.
  if (HWND top = window->Top().handle; top != State().active) SetActiveWindow(top);
  MoveFocus(handle);
  return old;
}

HWND SetActiveWindow(HWND handle) {
  HWND old = State().active;
  auto window = FindWindowObject(handle);
  // Children can't be active, and a window on its way out mustn't become so again.
  if (!window || !window->IsTop() || window->isEnding) return nullptr;
  if (old != handle) {
    Activate(handle, WA_ACTIVE);
    // The desktop hears of it only if the handlers left this window active.
    if (window->isShown && State().active == handle) GetDesktop()->Activate(handle);
  }
  return old;
}

HWND SetCapture(HWND window) {
  if (window && !IsWindow(window)) return nullptr;
  HWND old = std::exchange(State().capture, window);
  if (old == window) return old;
  // The desktop deals in top windows, so it is given the root; which child gets the messages is
  // known only here.
  GetDesktop()->SetCapture(GetAncestor(window, GA_ROOT));
  // The loser is told last, when GetCapture already answers the new window.
  if (IsWindow(old)) SendMessageW(old, WM_CAPTURECHANGED, 0, reinterpret_cast<LPARAM>(window));
  return old;
}

BOOL ReleaseCapture() {
  if (State().capture) SetCapture(nullptr);
  return TRUE;
}

int16_t GetKeyState(int key) {
  // Only the sign carries meaning here. Codes outside the table count as up.
  return key >= 0 && key < 256 && State().isDown[static_cast<size_t>(key)] ? INT16_MIN : 0;
}

BOOL GetCursorPos(POINT* point) {
  *point = State().mouse;
  return TRUE;
}

namespace {

POINT WithinLimits(POINT place) {
  const auto& limits = State().limits;
  if (!limits) return place;
  // Right and bottom are outside the limits: with 0 to 100, a place at 150 becomes 99. In an empty
  // rectangle the left and top edges win.
  return {std::max(limits->left, std::min(place.x, limits->right - 1)),
          std::max(limits->top, std::min(place.y, limits->bottom - 1))};
}

}  // namespace

BOOL SetCursorPos(int x, int y) {
  State().mouse = WithinLimits({x, y});
  if (Desktop* desktop = GetDesktop()) desktop->MoveMouseTo(State().mouse);
  return TRUE;
}

BOOL ClipCursor(const RECT* limits) {
  State().limits = limits ? std::optional(*limits) : std::nullopt;
  State().mouse = WithinLimits(State().mouse);
  return TRUE;
}

HCURSOR SetCursor(HCURSOR cursor) {
  HCURSOR old = std::exchange(State().cursor, cursor);
  Desktop* desktop = GetDesktop();
  // WM_SETCURSOR comes with mouse moves, so the desktop is called only when the cursor really
  // changes.
  if (old != cursor && desktop) desktop->SetCursor(cursor);
  return old;
}

BOOL _TrackMouseEvent(TRACKMOUSEEVENT* request) {
  if (!request || request->cbSize != sizeof(TRACKMOUSEEVENT) || !IsWindow(request->hwndTrack))
    return Fail(ERROR_INVALID_PARAMETER, FALSE);
  // One window is tracked at a time; a later request replaces the earlier one.
  if (request->dwFlags & TME_LEAVE) State().tracked = request->hwndTrack;
  return TRUE;
}

// End calls this while the handle can still be looked up, which the tests below need.
void platform::ForgetInput(Window& window) {
  InputState& state = State();
  if (IsOrIsUnder(state.capture, window)) ReleaseCapture();
  // The mouse may be gone before the window can be used again.
  if (IsOrIsUnder(state.tracked, window))
    PostMessageW(std::exchange(state.tracked, nullptr), WM_MOUSELEAVE, 0, 0);
  // Giving up activation clears the focus as well, so the focus needs a look of its own only when
  // another window is active.
  if (state.active == window.handle)
    Activate(nullptr, WA_INACTIVE);
  else if (IsOrIsUnder(state.focus, window))
    MoveFocus(nullptr);
}

HWND platform::DeepestAt(Window& window, POINT place) {
  // A hidden or disabled window rules out its children too.
  if (!(window.style & WS_VISIBLE) || (window.style & WS_DISABLED)) return nullptr;
  RECT frame = window.FrameOnScreen();
  // The place is taken as a square of one pixel, so the right and bottom edges of the frame lie
  // outside.
  if (IsEmpty(Common(frame, {place.x, place.y, place.x + 1, place.y + 1}))) return nullptr;
  // Hit tests further down run window procedures that may change the list, hence the copy. The
  // front is uppermost, so the first find wins.
  auto children = window.children;
  for (const auto& child : children)
    if (HWND found = DeepestAt(*child, place)) return found;
  // The root of the tree is searched through but is no target itself.
  if (!window.parent) return nullptr;
  bool isThrough = Call(window, WM_NCHITTEST, 0, MAKELPARAM(place.x, place.y)) == HTTRANSPARENT;
  // Null lets the caller go on to the sisters below and then to the parent. A top window is
  // answered even if it calls itself transparent.
  return isThrough && !window.IsTop() ? nullptr : window.handle;
}

HWND WindowFromPoint(POINT screen) { return DeepestAt(Screen(), screen); }

namespace {

// Left button and Shift held together give 0x01 | 0x04 = 0x05.
int HeldButtons() {
  auto held = [](int key, int flag) { return GetKeyState(key) < 0 ? flag : 0; };
  return held(VK_LBUTTON, MK_LBUTTON) | held(VK_RBUTTON, MK_RBUTTON) | held(VK_MBUTTON, MK_MBUTTON) |
         held(VK_SHIFT, MK_SHIFT) | held(VK_CONTROL, MK_CONTROL);
}

// Whether a press is the second one of a double click; the third begins anew.
bool IsDoubleClick(HWND target, int button) {
  InputState& state = State();
  // The message is made only for its time stamp.
  InputState::Click click = {target, button, MakeMessage(target, 0).time, state.mouse};
  const auto& last = state.lastClick;
  bool isDouble = last.window == target && last.button == button &&
                  click.time - last.time <= kDoubleClickTime &&
                  std::abs(last.place.x - click.place.x) <= kDoubleClickDistance &&
                  std::abs(last.place.y - click.place.y) <= kDoubleClickDistance;
  // A double click uses up the record. Three presses on one spot at 0, 200 and 400 ms are a
  // single, a double and a single one.
  state.lastClick = isDouble ? InputState::Click{} : click;
  return isDouble;
}

// Relies on the order of the message numbers: for the left button 0x201 is down, 0x202 up and
// 0x203 double. Buttons other than left and right count as the middle one.
UINT ButtonMessage(int button, bool isPress, bool isDouble) {
  UINT down = button == VK_LBUTTON ? WM_LBUTTONDOWN : button == VK_RBUTTON ? WM_RBUTTONDOWN : WM_MBUTTONDOWN;
  return down + (isPress ? (isDouble ? 2 : 0) : 1);
}

void TellLeaving(HWND now, std::vector<MSG>& messages) {
  HWND tracked = State().tracked;
  if (!tracked || tracked == now) return;
  // Cleared before telling, so each request yields one message and the window must ask again.
  State().tracked = nullptr;
  if (IsWindow(tracked)) messages.push_back(MakeMessage(tracked, WM_MOUSELEAVE));
}

// A click brings the window forward, unless one of those that it hits is against it.
void ActivateByClick(HWND target, int hit, UINT message) {
  HWND top = GetAncestor(target, GA_ROOT);
  if (top == GetActiveWindow() || GetWindowLongPtrW(top, GWL_EXSTYLE) & WS_EX_NOACTIVATE) return;
  LRESULT answer = SendMessageW(target, WM_MOUSEACTIVATE, reinterpret_cast<WPARAM>(top),
                                MAKELPARAM(hit, static_cast<int>(message)));
  // The handler may have destroyed the top window while answering.
  if (answer != MA_NOACTIVATE && IsWindow(top)) {
    Activate(top, WA_CLICKACTIVE);
    GetDesktop()->Activate(top);
  }
}

std::vector<MSG> Translate(Window& top, const MouseEvent& event) {
  InputState& state = State();
  std::vector<MSG> messages;
  if (event.action == MouseAction::Leave) {
    // A window that holds the capture still gets the mouse outside, so nobody is told of leaving
    // yet.
    if (!state.capture) TellLeaving(nullptr, messages);
    return messages;
  }
  RECT picture = top.PictureOnScreen();
  // The event counts from the corner of the window's picture: with that at 100, 50, a place of 20,
  // 10 is 120, 60 on the screen.
  state.mouse = WithinLimits({picture.left + event.place.x, picture.top + event.place.y});
  bool isPress = event.action == MouseAction::Press,
       isButton = isPress || event.action == MouseAction::Release;
  // Done before any message is made, so a press includes its own button among those held and a
  // release no longer does. The mask keeps the index inside the table.
  if (isButton) state.isDown[static_cast<size_t>(event.button & 0xFF)] = isPress;

  HWND target = state.capture ? state.capture : DeepestAt(top, state.mouse);
  // Comes before the check for a target, because the mouse may have left the tracked window for a
  // place where there is none.
  TellLeaving(target, messages);
  if (!target) return messages;
  LPARAM onScreen = MAKELPARAM(state.mouse.x, state.mouse.y);
  if (event.action == MouseAction::Wheel) {
    // The wheel keeps screen coordinates, unlike the client messages below.
    messages.push_back(MakeMessage(target, WM_MOUSEWHEEL, MAKEWPARAM(HeldButtons(), event.wheel), onScreen));
    return messages;
  }

  UINT message = isButton ? ButtonMessage(event.button, isPress, false) : WM_MOUSEMOVE;
  // With a capture, places outside the window count as its client area too, and neither activation
  // nor the cursor is touched.
  int hit = state.capture ? HTCLIENT : static_cast<int>(SendMessageW(target, WM_NCHITTEST, 0, onScreen));
  if (isPress && !state.capture) ActivateByClick(target, hit, message);
  if (!state.capture)
    SendMessageW(target, WM_SETCURSOR, reinterpret_cast<WPARAM>(target),
                 MAKELPARAM(hit, static_cast<int>(message)));
  // Any of the messages sent above may have ended the target.
  if (!IsWindow(target)) return messages;
  if (hit != HTCLIENT) {
    // Messages for the frame are numbered in parallel: 0x201 - 0x200 + 0xA0 gives 0xA1, the left
    // press outside the client area.
    UINT outside = message - WM_MOUSEMOVE + WM_NCMOUSEMOVE;
    messages.push_back(MakeMessage(target, outside, static_cast<WPARAM>(hit), onScreen));
    return messages;
  }
  if (isPress) {
    WNDCLASSEXW windowClass = FindWindowObject(target)->windowClass->description;
    // IsDoubleClick goes first because it also records the press, which has to happen whatever the
    // class wants.
    if (IsDoubleClick(target, event.button) && (windowClass.style & CS_DBLCLKS))
      message = ButtonMessage(event.button, true, true);
  }
  POINT place = state.mouse;
  ScreenToClient(target, &place);
  messages.push_back(
      MakeMessage(target, message, static_cast<WPARAM>(HeldButtons()), MAKELPARAM(place.x, place.y)));
  return messages;
}

// Typing goes to the focus, and to the active window when nothing has it.
HWND TypingTarget() { return State().focus ? State().focus : State().active; }

std::vector<MSG> Translate(Window&, const KeyEvent& event) {
  auto& isDown = State().isDown[static_cast<size_t>(event.key & 0xFF)];
  // The state is updated even when there is no target, so GetKeyState stays right. The former
  // value tells a repeat from a first press.
  bool wasDown = std::exchange(isDown, event.isDown);
  HWND target = TypingTarget();
  if (!target) return {};
  // Alt together with Control is how AltGr arrives, which types characters and so isn't a system
  // key.
  bool isAlt = GetKeyState(VK_MENU) < 0 && GetKeyState(VK_CONTROL) >= 0;
  bool isSystem = isAlt || event.key == VK_F10 || event.key == VK_MENU;
  UINT message =
      isSystem ? (event.isDown ? WM_SYSKEYDOWN : WM_SYSKEYUP) : (event.isDown ? WM_KEYDOWN : WM_KEYUP);
  // A repeat count of 1, then bit 29 for Alt, bit 30 for a key that was down before and bit 31 for
  // a release. Letting go of a held key without Alt gives 0xC0000001.
  LPARAM details = 1 | LPARAM{isAlt} << 29 | LPARAM{wasDown} << 30 | LPARAM{!event.isDown} << 31;
  return {MakeMessage(target, message, static_cast<WPARAM>(event.key), details)};
}

std::vector<MSG> Translate(Window&, const TextEvent& event) {
  std::vector<MSG> messages;
  if (HWND target = TypingTarget())
    for (char16_t c : event.text) messages.push_back(MakeMessage(target, WM_CHAR, c, 1));
  return messages;
}

std::vector<MSG> Translate(Window& top, const PlaceEvent& event) {
  RECT shown = top.PictureOnScreen(), wanted = event.picture;
  // The desktop need not be told what it told us.
  top.shownLook.place = wanted;
  const RECT& frame = top.frame;
  // Picture and frame can differ in size and corner, and the difference is kept. If the picture is
  // 110 wide and the frame 100, a wanted picture of 210 makes a frame of 200.
  int width = wanted.right - wanted.left + frame.right - frame.left - (shown.right - shown.left);
  int height = wanted.bottom - wanted.top + frame.bottom - frame.top - (shown.bottom - shown.top);
  SetWindowPos(top.handle, nullptr, wanted.left - (shown.left - frame.left),
               wanted.top - (shown.top - frame.top), width, height, SWP_NOZORDER | SWP_NOACTIVATE);
  return {};
}

std::vector<MSG> Translate(Window& top, const MinimizedEvent& event) {
  top.style = event.isMinimized ? top.style | WS_MINIMIZE : top.style & ~WS_MINIMIZE;
  top.shownLook.isMinimized = event.isMinimized;
  return {};
}

// The dialog that a window waits for.
HWND DialogAbove(HWND owner) {
  // A dialog may itself wait for another, so a disabled one leads on to the one above it. Null if
  // the chain ends without an enabled one.
  for (const auto& other : Screen().children)
    if (other->owner == owner && (other->style & WS_VISIBLE) && HasDesktopFrame(other->style))
      return other->style & WS_DISABLED ? DialogAbove(other->handle) : other->handle;
  return nullptr;
}

std::vector<MSG> Translate(Window& top, const CloseEvent&) {
  // A disabled window waits for a dialog and can't be closed from outside until that is done.
  if (top.style & WS_DISABLED) return {};
  return {MakeMessage(top.handle, WM_SYSCOMMAND, SC_CLOSE)};
}

std::vector<MSG> Translate(Window& top, const ActivationEvent& event) {
  if (event.isActive && (top.style & WS_DISABLED)) {
    // Clicking a window that waits brings its dialog forward instead.
    if (HWND dialog = DialogAbove(top.handle)) SetActiveWindow(dialog);
  } else if (event.isActive && !(top.exStyle & WS_EX_NOACTIVATE)) {
    // Called directly, as SetActiveWindow would tell the desktop what it has just told us.
    Activate(top.handle, WA_ACTIVE);
  } else if (!event.isActive && State().active == top.handle) {
    // Keys let go while another program has the keyboard are never reported here, so all count as
    // up from now on; otherwise they would seem stuck on return.
    State().isDown = {};
    Activate(nullptr, WA_INACTIVE);
  }
  return {};
}

}  // namespace

std::vector<MSG> platform::TranslateInput(const RawInput& input) {
  auto top = FindWindowObject(input.window);
  // The window may have ended while the event was queued; the event is then dropped. The pointer
  // keeps it alive during the translation.
  if (!top) return {};
  // The overload is chosen at compile time, so a new kind of event needs a Translate of its own
  // before this builds.
  return std::visit([&](const auto& event) { return Translate(*top, event); }, input.event);
}

void platform::PostMouse(HWND window, const MouseEvent& event) {
  MessageQueue::Get().PostInput({window, event});
}
void platform::PostKey(HWND window, int key, bool down) {
  MessageQueue::Get().PostInput({window, KeyEvent{key, down}});
}
void platform::PostText(HWND window, const std::u16string& text) {
  MessageQueue::Get().PostInput({window, TextEvent{text}});
}
void platform::PostPlace(HWND window, const RECT& picture) {
  MessageQueue::Get().PostInput({window, PlaceEvent{picture}});
}
void platform::PostMinimized(HWND window, bool minimized) {
  MessageQueue::Get().PostInput({window, MinimizedEvent{minimized}});
}
void platform::PostActivation(HWND window, bool active) {
  MessageQueue::Get().PostInput({window, ActivationEvent{active}});
}
// DefWindowProcW uses this for Alt+F4, so whether the window is disabled is judged when the event
// is translated, not now.
void platform::PostCloseRequest(HWND window) { MessageQueue::Get().PostInput({window, CloseEvent{}}); }
