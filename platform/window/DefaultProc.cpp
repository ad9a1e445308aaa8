// What windows do with the messages that nobody else wants.
#include <algorithm>

#include "platform/gdi/Blits.h"
#include "platform/gdi/DeviceContexts.h"
#include "platform/gdi/LoadImages.h"
#include "platform/gdi/Painting.h"
#include "platform/gdi/Text.h"
#include "platform/window/Input.h"
#include "platform/window/InputEvents.h"
#include "platform/window/Messages.h"
#include "platform/window/Repaint.h"
#include "platform/window/SystemSettings.h"
#include "platform/window/WindowObject.h"

using namespace platform;

namespace {

// The area comes in as the frame and leaves as the client area. With borders of 1 and a vertical
// bar 17 wide, 0 to 200 becomes 1 to 182.
void ComputeDefaultClient(const Window& window, RECT& area) {
  RECT widths = FrameWidths(window.style, window.exStyle);
  area = {area.left + widths.left, area.top + widths.top, area.right - widths.right,
          area.bottom - widths.bottom};
  if (window.style & WS_VSCROLL) area.right -= GetSystemMetrics(SM_CXVSCROLL);
  if (window.style & WS_HSCROLL) area.bottom -= GetSystemMetrics(SM_CYHSCROLL);
}

// The thin line around edit fields and lists. The desktop draws the frame of a captioned window.
void PaintFrame(Window& window) {
  // The left width stands for all four sides.
  RECT widths = FrameWidths(window.style, window.exStyle);
  if (HasDesktopFrame(window.style) || widths.left == 0) return;
  HDC context = GetWindowDC(window.handle);
  // A window context has its origin at the corner of the frame, so the frame is moved to 0, 0.
  RECT frame = {0, 0, window.frame.right - window.frame.left, window.frame.bottom - window.frame.top};
  FrameRect(context, &frame, GetSysColorBrush(COLOR_3DSHADOW));
  // The outermost line is already drawn, hence the start at 1. A width of 2 gives one shadow line
  // and one inside it in the window colour.
  for (int i = 1; i < widths.left; ++i) {
    frame = {frame.left + 1, frame.top + 1, frame.right - 1, frame.bottom - 1};
    FrameRect(context, &frame, GetSysColorBrush(COLOR_WINDOW));
  }
  ReleaseDC(window.handle, context);
}

// Takes a place on the screen and measures it from the client's corner. With a client of 100 by 50
// and both bars, 105, 20 is the vertical bar, 20, 55 the horizontal one, and 105, 55, where they
// meet, falls through to the border.
LRESULT HitTest(const Window& window, POINT place) {
  POINT corner = window.ClientOnScreen();
  int width = window.client.right - window.client.left, height = window.client.bottom - window.client.top;
  int x = place.x - corner.x, y = place.y - corner.y;
  if (x >= 0 && y >= 0 && x < width && y < height) return HTCLIENT;
  if ((window.style & WS_VSCROLL) && x >= width && y >= 0 && y < height) return HTVSCROLL;
  if ((window.style & WS_HSCROLL) && y >= height && x >= 0 && x < width) return HTHSCROLL;
  return HTBORDER;
}

// FALSE tells the sender that nothing was erased, which happens when the class has no brush.
LRESULT Erase(const Window& window, HDC context) {
  HBRUSH brush = window.windowClass ? window.windowClass->description.hbrBackground : nullptr;
  auto number = reinterpret_cast<uintptr_t>(brush);
  if (!brush) return FALSE;
  // A class may give a system colour's number plus one instead of a brush; the extra one keeps
  // colour 0 apart from no brush at all.
  if (number <= 31) brush = GetSysColorBrush(static_cast<int>(number) - 1);
  RECT client;
  GetClientRect(window.handle, &client);
  FillRect(context, &client, brush);
  return TRUE;
}

// The colour behind the letters and the brush for the rest of the control come from the same
// number, otherwise text would stand in boxes of another shade.
LRESULT ChooseColors(UINT message, HDC context) {
  bool isField = message == WM_CTLCOLOREDIT || message == WM_CTLCOLORLISTBOX;
  int background = isField ? COLOR_WINDOW : COLOR_3DFACE;
  SetTextColor(context, GetSysColor(COLOR_WINDOWTEXT));
  SetBkColor(context, GetSysColor(background));
  return reinterpret_cast<LRESULT>(GetSysColorBrush(background));
}

// A set flag silences its message. A procedure that handles WM_WINDOWPOSCHANGED without passing it
// on gets neither WM_MOVE nor WM_SIZE from here.
void TellNewPlace(const Window& window, const WINDOWPOS& pos) {
  constexpr UINT kSameClientSize = 0x0800, kSameClientPlace = 0x1000;
  // A reference, so WM_SIZE carries the size as it stands after the WM_MOVE handler has run.
  const RECT& client = window.client;
  if (!(pos.flags & kSameClientPlace))
    SendMessageW(window.handle, WM_MOVE, 0, MAKELPARAM(client.left, client.top));
  if (!(pos.flags & kSameClientSize))
    SendMessageW(window.handle, WM_SIZE, 0,
                 MAKELPARAM(client.right - client.left, client.bottom - client.top));
}

LRESULT CopyText(const std::u16string& text, char16_t* buffer, WPARAM size) {
  // Without this the subtraction below would wrap round to a huge length and the zero would be
  // written into a buffer with no room.
  if (size == 0) return 0;
  // The size includes the closing zero: six characters into a size of 4 copies three, ends them
  // with 0 and answers 3.
  size_t length = std::min(text.size(), static_cast<size_t>(size - 1));
  std::copy_n(text.begin(), length, buffer);
  buffer[length] = 0;
  return static_cast<LRESULT>(length);
}

}  // namespace

LRESULT DefWindowProcW(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
  // Held for the whole call, since cases such as WM_CLOSE can end the window while it is still in
  // use here.
  auto window = FindWindowObject(handle);
  if (!window) return 0;
  switch (message) {
    case WM_NCCREATE: {
      const auto& create = *reinterpret_cast<const CREATESTRUCTW*>(lParam);
      // A number is the name of a picture, not a text.
      if (!IS_INTRESOURCE(create.lpszName)) window->text = create.lpszName;
      // CreateWindowExW goes on only if this isn't 0.
      return TRUE;
    }
    case WM_NCCALCSIZE: ComputeDefaultClient(*window, *reinterpret_cast<RECT*>(lParam)); return 0;
    case WM_NCPAINT: PaintFrame(*window); return 0;
    // The coordinates are signed, so places left of or above the main screen come out negative.
    case WM_NCHITTEST: return HitTest(*window, {GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)});
    case WM_PAINT: {
      PAINTSTRUCT paint;
      // Nothing is drawn, but the pair marks the area as painted; without it WM_PAINT would keep
      // coming.
      BeginPaint(handle, &paint);
      EndPaint(handle, &paint);
      return 0;
    }
    case WM_ERASEBKGND: return Erase(*window, reinterpret_cast<HDC>(wParam));
    case WM_SETREDRAW: window->isRedrawOff = !wParam; return 0;

    case WM_SETTEXT:
      window->text = lParam ? reinterpret_cast<const char16_t*>(lParam) : u"";
      if (window->IsTop()) ShowOnDesktop(*window);
      return TRUE;
    case WM_GETTEXT: return CopyText(window->text, reinterpret_cast<char16_t*>(lParam), wParam);
    case WM_GETTEXTLENGTH: return static_cast<LRESULT>(window->text.size());

    case WM_WINDOWPOSCHANGED: TellNewPlace(*window, *reinterpret_cast<const WINDOWPOS*>(lParam)); return 0;
    case WM_CLOSE: DestroyWindow(handle); return 0;
    case WM_SYSCOMMAND:
      // The low four bits of the command are reserved for the system and must be masked before
      // comparing. Going through WM_CLOSE lets the window's procedure refuse.
      if ((wParam & 0xFFF0) == SC_CLOSE) SendMessageW(handle, WM_CLOSE, 0, 0);
      return 0;
    case WM_SYSKEYDOWN:
      // Alt+F4 in a child is meant for its top window. It takes the same path as a close from the
      // desktop and is therefore dropped while that window is disabled.
      if (wParam == VK_F4) PostCloseRequest(window->Top().handle);
      return 0;

    case WM_ACTIVATE:
      // Activate has recorded the window as active by now, so SetFocus doesn't activate it a
      // second time.
      if (LOWORD(wParam) != WA_INACTIVE) SetFocus(handle);
      return 0;
    case WM_MOUSEACTIVATE:
      // The question climbs until some procedure answers it or the top window is reached, which
      // agrees to be activated.
      return window->IsTop() || !window->parent
                 ? MA_ACTIVATE
                 : SendMessageW(window->parent->handle, message, wParam, lParam);
    case WM_SETCURSOR: {
      // Those above decide first: a page that is busy shows it everywhere.
      if (!window->IsTop() && window->parent && SendMessageW(window->parent->handle, message, wParam, lParam))
        return TRUE;
      // wParam names the window under the mouse. A parent asked by its child sees a handle that
      // isn't its own and declines, which leaves the cursor to the child.
      if (reinterpret_cast<HWND>(wParam) != handle) return FALSE;
      HCURSOR cursor = window->windowClass ? window->windowClass->description.hCursor : nullptr;
      SetCursor(cursor ? cursor : LoadCursorW(nullptr, IDC_ARROW));
      return TRUE;
    }
    case WM_HELP:
    case WM_MOUSEWHEEL:
      // Unwanted ones climb parent by parent and end with 0 at the top window.
      return window->IsTop() || !window->parent
                 ? 0
                 : SendMessageW(window->parent->handle, message, wParam, lParam);
    case WM_CANCELMODE:
      if (GetCapture() == handle) ReleaseCapture();
      return 0;

    case WM_CTLCOLORMSGBOX:
    case WM_CTLCOLOREDIT:
    case WM_CTLCOLORLISTBOX:
    case WM_CTLCOLORBTN:
    case WM_CTLCOLORDLG:
    case WM_CTLCOLORSCROLLBAR:
    case WM_CTLCOLORSTATIC: return ChooseColors(message, reinterpret_cast<HDC>(wParam));
    default: return 0;
  }
}
