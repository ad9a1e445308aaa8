/*
 * Ties a C++ object to each control window and handles what the controls have in common.
 * CallControl makes the object at WM_NCCREATE, keeps it in the window's extra bytes and calls its
 * virtual Handle; what a derived class passes on ends in Control::Handle and then in
 * DefWindowProcW. Painting goes from WM_PAINT to the virtual Paint, while notices and requests for
 * colours or drawing go to the window that GetListener names.
 */
#include "platform/controls/Control.h"

#include "platform/controls/OwnerDraw.h"
#include "platform/gdi/Brushes.h"
#include "platform/gdi/Fonts.h"
#include "platform/gdi/LoadImages.h"
#include "platform/gdi/Shapes.h"
#include "platform/gdi/Text.h"
#include "platform/window/Input.h"
#include "platform/window/Messages.h"
#include "platform/window/SystemSettings.h"

namespace platform {

ClientContext::ClientContext(HWND window, HFONT font) : m_window(window), m_context(GetDC(window)) {
  if (font) SelectObject(m_context, font);
}

LRESULT Control::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
  switch (message) {
    case WM_PAINT: {
      PAINTSTRUCT paint;
      if (HDC context = BeginPaint(m_window, &paint)) {
        // Paint can rely on the font being selected already; without one the context keeps its
        // default.
        if (m_font) SelectObject(context, m_font);
        Paint(context);
      }
      EndPaint(m_window, &paint);
      return 0;
    }
    // Each paints all of itself.
    case WM_ERASEBKGND: return TRUE;
    case WM_SETFONT:
      m_font = reinterpret_cast<HFONT>(wParam);
      FontChanged();
      return 0;
    case WM_GETFONT: return reinterpret_cast<LRESULT>(m_font);
    // Frames and scroll bars show it, too.
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
    case WM_ENABLE:
    case WM_SYSCOLORCHANGE:
      RedrawWindow(m_window, nullptr, nullptr, RDW_INVALIDATE | RDW_ERASE | RDW_FRAME);
      break;
    case WM_SETTEXT: {
      // The default handling stores the text, so it must run before the repaint is asked for.
      LRESULT answer = DefWindowProcW(m_window, message, wParam, lParam);
      Repaint();
      return answer;
    }
    default: break;
  }
  return DefWindowProcW(m_window, message, wParam, lParam);
}

bool Control::HasFocus() const { return GetFocus() == m_window; }

RECT Control::GetClient() const {
  RECT client = {};
  GetClientRect(m_window, &client);
  return client;
}

int Control::GetLineHeight() const {
  SIZE size = {};
  // The temporary context lasts until the end of this statement, long enough for measuring, and is
  // then released.
  GetTextExtentPoint32W(ClientContext(m_window, m_font), u"0", 1, &size);
  return size.cy;
}

void Control::Tell(int code) const {
  SendMessageW(GetListener(), WM_COMMAND, MAKEWPARAM(GetDlgCtrlID(m_window), code),
               reinterpret_cast<LPARAM>(m_window));
}

HBRUSH Control::AskColors(UINT message, HDC context) const {
  auto wParam = reinterpret_cast<WPARAM>(context);
  auto lParam = reinterpret_cast<LPARAM>(m_window);
  LRESULT brush = SendMessageW(GetListener(), message, wParam, lParam);
  // A listener that answers zero has no brush to offer, so the system's default colours are used.
  if (!brush) brush = DefWindowProcW(m_window, message, wParam, lParam);
  return reinterpret_cast<HBRUSH>(brush);
}

void Control::PaintFrame(COLORREF background) const {
  RECT window = {};
  POINT corner = {0, 0};
  GetWindowRect(m_window, &window);
  ClientToScreen(m_window, &corner);
  // The frame's width is the distance from the window's left edge to its client area. With edges
  // at 100 and 102 it is 2: one outer line in the focus or shadow colour, then one inner line in
  // the background's. Without a frame nothing is drawn.
  int width = corner.x - window.left;
  if (width <= 0) return;
  HDC context = GetWindowDC(m_window);
  HBRUSH inner = CreateSolidBrush(background);
  RECT line = {0, 0, window.right - window.left, window.bottom - window.top};
  FrameRect(context, &line, GetSysColorBrush(HasFocus() ? COLOR_HIGHLIGHT : COLOR_3DSHADOW));
  while (--width > 0) {
    line = {line.left + 1, line.top + 1, line.right - 1, line.bottom - 1};
    FrameRect(context, &line, inner);
  }
  DeleteObject(inner);
  ReleaseDC(m_window, context);
}

void Control::LetParentDraw(HDC context, UINT kind, UINT state) const {
  DRAWITEMSTRUCT request = {};
  request.CtlType = kind;
  request.CtlID = static_cast<UINT>(GetDlgCtrlID(m_window));
  request.itemAction = ODA_DRAWENTIRE;
  request.itemState = state | (IsEnabled() ? 0 : ODS_DISABLED) | (HasFocus() ? ODS_FOCUS : 0);
  request.hwndItem = m_window;
  request.hDC = context;
  request.rcItem = GetClient();
  SendMessageW(GetListener(), WM_DRAWITEM, request.CtlID, reinterpret_cast<LPARAM>(&request));
}

LRESULT CallControl(MakeControl make, HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
  using Holder = std::shared_ptr<Control>;
  // Made before the lookup below, so that WM_NCCREATE itself already reaches the object's Handle.
  if (message == WM_NCCREATE)
    SetWindowLongPtrW(window, 0, reinterpret_cast<LONG_PTR>(new Holder(make(window))));
  auto* holder = reinterpret_cast<Holder*>(GetWindowLongPtrW(window, 0));
  // Messages that come before WM_NCCREATE or after WM_NCDESTROY find no object.
  if (!holder) return DefWindowProcW(window, message, wParam, lParam);
  // This copy keeps the object alive until Handle returns. If a handler destroys its window, the
  // nested WM_NCDESTROY deletes the holder, but the outer call still has its share.
  Holder control = *holder;
  if (message == WM_NCDESTROY) {
    SetWindowLongPtrW(window, 0, 0);
    delete holder;
  }
  return control->Handle(message, wParam, lParam);
}

void RegisterControlClass(const char16_t* name, WNDPROC procedure, UINT style, const char16_t* cursor) {
  WNDCLASSEXW description = {};
  description.cbSize = sizeof(description);
  description.style = style;
  description.lpfnWndProc = procedure;
  // Room for the one pointer that CallControl keeps at index 0.
  description.cbWndExtra = sizeof(void*);
  description.hCursor = LoadCursorW(nullptr, cursor);
  description.lpszClassName = name;
  RegisterClassExW(&description);
}

}  // namespace platform
