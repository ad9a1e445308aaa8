/*
 * Creates, places and runs the popup list of a combo box. Open sizes it, shows it above or below
 * the field and captures the mouse, so that clicks elsewhere also reach Handle. A release on an
 * entry, a press outside or the loss of the mouse is sent as kDropListClosed to the combo box,
 * which hides the list and settles the selection.
 */
#include "platform/controls/DropList.h"

#include <algorithm>

#include "platform/controls/ListBox.h"
#include "platform/gdi/LoadImages.h"
#include "platform/window/Input.h"
#include "platform/window/Messages.h"
#include "platform/window/SystemSettings.h"

namespace platform {

namespace {

constexpr char16_t kClass[] = u"ComboLBox";

}  // namespace

HWND DropList::Make(HWND combo) {
  // The last argument comes back in WM_NCCREATE, where Handle takes m_combo from it.
  return CreateWindowExW(WS_EX_NOACTIVATE | WS_EX_TOPMOST, kClass, u"", WS_POPUP | WS_BORDER | WS_VSCROLL, 0,
                         0, 0, 0, combo, nullptr, nullptr, combo);
}

void DropList::Open(HWND list, const RECT& field, int width) {
  constexpr int kMostEntries = 30;
  RECT item = {0, 0, 0, 0};
  int entries = static_cast<int>(SendMessageW(list, LB_GETCOUNT, 0, 0));
  if (SendMessageW(list, LB_GETITEMRECT, 0, reinterpret_cast<LPARAM>(&item)) == LB_ERR) item.bottom = 16;
  // An empty list still gets one row. Five entries of 16 with borders of 1 make 82.
  int height =
      (item.bottom - item.top) * std::clamp(entries, 1, kMostEntries) + 2 * GetSystemMetrics(SM_CYBORDER);
  int below = GetSystemMetrics(SM_CYSCREEN) - field.bottom;
  // On a screen 1080 high, a field from 1000 to 1024 leaves 56 below, so a list of 200 goes above,
  // at 800. If it fits neither way, it takes the larger side and is cut to that.
  bool isAbove = height > below && field.top > below;
  height = std::min(height, std::max(below, static_cast<int>(field.top)));
  SetWindowPos(list, HWND_TOPMOST, field.left, isAbove ? field.top - height : field.bottom, width, height,
               SWP_NOACTIVATE | SWP_SHOWWINDOW);
  SetCapture(list);
}

void DropList::End(bool isChosen) { SendMessageW(m_combo, kDropListClosed, isChosen, 0); }

LRESULT DropList::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
  POINT place = {GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)};
  switch (message) {
    case WM_NCCREATE:
      m_combo = static_cast<HWND>(reinterpret_cast<const CREATESTRUCTW*>(lParam)->lpCreateParams);
      break;
    case WM_SIZE: ScrollUp(); return 0;
    case WM_MOUSEACTIVATE: return MA_NOACTIVATE;
    case WM_CAPTURECHANGED:
      m_bars.Handle(message, wParam, lParam);
      // Losing the mouse while the list shows counts as cancelling; once it is hidden there is
      // nothing to report.
      if (IsWindowVisible(m_window)) End(false);
      return 0;
    case WM_MOUSEMOVE:
      if (m_bars.Handle(message, wParam, lParam)) return 0;
      // Pointing at an entry selects it in the list only; the combo box hears of it at the end.
      if (int item = FindItem(place); item >= 0 && item != GetSelected()) Select(item);
      return 0;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK: {
      // Pressing on an entry does nothing yet, as the release decides.
      if (FindItem(place) >= 0) return 0;
      // With the mouse taken, the scroll bar's clicks come here, too.
      POINT screen = place;
      ClientToScreen(m_window, &screen);
      LRESULT hit = SendMessageW(m_window, WM_NCHITTEST, 0, MAKELPARAM(screen.x, screen.y));
      RECT window = {};
      GetWindowRect(m_window, &window);
      bool isInside = screen.x >= window.left && screen.y >= window.top && screen.x < window.right &&
                      screen.y < window.bottom;
      if (!isInside) End(false);
      if (isInside) m_bars.Handle(WM_NCLBUTTONDOWN, static_cast<WPARAM>(hit), MAKELPARAM(screen.x, screen.y));
      return 0;
    }
    case WM_LBUTTONUP:
      if (m_bars.Handle(message, wParam, lParam)) return 0;
      // The click that opened the list ends outside.
      if (int item = FindItem(place); item >= 0) {
        // Must come before End, because the combo box reads the list's selection when it closes.
        Select(item);
        End(true);
      }
      return 0;
    default: break;
  }
  return ListBoxControl::Handle(message, wParam, lParam);
}

void RegisterDropList() { RegisterControlClass(kClass, ControlProcedure<DropList>, CS_DBLCLKS, IDC_ARROW); }

}  // namespace platform
