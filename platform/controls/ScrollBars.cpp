/*
 * Keeps total, page and position for the two scroll bars of a window, paints them into its frame
 * and turns mouse messages into wanted positions. Presses, drags and wheel turns end in MoveTo,
 * which limits the target and tells the callback but doesn't store it. The position changes only
 * through SetRange, so whoever gets the callback has to call that for the thumb to follow. The
 * thumb is worked out afresh from range and track each time, so painting and mouse handling agree.
 */
#include "platform/controls/ScrollBars.h"

#include <algorithm>

#include "platform/controls/SoftShapes.h"
#include "platform/gdi/Brushes.h"
#include "platform/gdi/DeviceContexts.h"
#include "platform/gdi/Painting.h"
#include "platform/gdi/Shapes.h"
#include "platform/text/Numbers.h"
#include "platform/window/Input.h"
#include "platform/window/Messages.h"
#include "platform/window/Repaint.h"
#include "platform/window/SystemSettings.h"
#include "platform/window/Windows.h"

namespace platform {

ScrollBars::ScrollBars(HWND window, std::function<void(Bar, int)> move)
    : m_window(window), m_move(std::move(move)) {}

namespace {

DWORD StyleOf(ScrollBars::Bar bar) { return bar == ScrollBars::kVertical ? WS_VSCROLL : WS_HSCROLL; }

bool Has(HWND window, ScrollBars::Bar bar) { return GetWindowLongPtrW(window, GWL_STYLE) & StyleOf(bar); }

}  // namespace

void ScrollBars::SetRange(Bar bar, int total, int page, int position) {
  Range& range = m_ranges[bar];
  if (range.total == total && range.page == page && range.position == position) return;
  range = {total, page, position};
  // The empty rectangle keeps the content out of the repaint; what is wanted is the frame, where
  // the bars lie.
  RECT nothing = {};
  if (Has(m_window, bar)) RedrawWindow(m_window, &nothing, nullptr, RDW_INVALIDATE | RDW_FRAME);
}

void ScrollBars::Show(Bar bar, bool isShown) {
  if (Has(m_window, bar) == isShown) return;
  // Flipping the bit is right only because the check above has shown that it differs from what is
  // wanted.
  SetWindowLongPtrW(m_window, GWL_STYLE, GetWindowLongPtrW(m_window, GWL_STYLE) ^ StyleOf(bar));
  // A new style alone doesn't move the edge of the client area; SWP_FRAMECHANGED has it worked out
  // again.
  SetWindowPos(m_window, nullptr, 0, 0, 0, 0,
               SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE | SWP_FRAMECHANGED);
}

// The bars lie just outside the client area, right of it and below it. With the window at (100,
// 100), the client corner at (101, 101) and a client area of 200 by 150, the vertical track starts
// at x = 201 and goes from y = 1 to 151.
RECT ScrollBars::GetTrack(Bar bar) const {
  RECT window = {}, client = {};
  POINT corner = {0, 0};
  GetWindowRect(m_window, &window);
  GetClientRect(m_window, &client);
  ClientToScreen(m_window, &corner);
  int left = corner.x - window.left, top = corner.y - window.top;
  int right = left + client.right, bottom = top + client.bottom;
  return bar == kVertical ? RECT{right, top, right + GetSystemMetrics(SM_CXVSCROLL), bottom}
                          : RECT{left, bottom, right, bottom + GetSystemMetrics(SM_CYHSCROLL)};
}

int ScrollBars::GetLength(Bar bar) const {
  RECT track = GetTrack(bar);
  return bar == kVertical ? track.bottom - track.top : track.right - track.left;
}

// A length of 0 means that everything fits and there is no thumb. With a track of 200, total 1000,
// page 250 and position 375, the length is 50 and the start (200 - 50) * 375 / 750 = 75. The lower
// limit keeps the thumb big enough to grab, and the track's length caps it.
ScrollBars::Thumb ScrollBars::GetThumb(Bar bar) const {
  const Range& range = m_ranges[bar];
  int track = GetLength(bar);
  if (range.Last() == 0) return {0, 0};
  int length = std::min(track, std::max(Scaled(24), MulDiv(track, range.page, range.total)));
  return {MulDiv(track - length, std::min(range.position, range.Last()), range.Last()), length};
}

void ScrollBars::Paint(COLORREF background, COLORREF text) const {
  HDC context = GetWindowDC(m_window);
  HBRUSH brush = CreateSolidBrush(background);
  Argb thumbColor = Mix(ToArgb(background), ToArgb(text), 60);
  for (Bar bar : {kHorizontal, kVertical}) {
    if (!Has(m_window, bar)) continue;
    RECT track = GetTrack(bar);
    // The corner between the two.
    if (bar == kVertical && Has(m_window, kHorizontal)) track.bottom += GetSystemMetrics(SM_CYHSCROLL);
    FillRect(context, &track, brush);
    Thumb thumb = GetThumb(bar);
    if (thumb.length == 0) continue;
    int gap = Scaled(4), start = (bar == kVertical ? track.top : track.left) + thumb.start;
    RECT shape = bar == kVertical
                     ? RECT{track.left + gap, start + 2, track.right - gap, start + thumb.length - 2}
                     : RECT{start + 2, track.top + gap, start + thumb.length - 2, track.bottom - gap};
    COLORREF color = RGB(thumbColor >> 16 & 0xFF, thumbColor >> 8 & 0xFF, thumbColor & 0xFF);
    FillRound(context, shape, ScaledSize(5), color);
  }
  DeleteObject(brush);
  ReleaseDC(m_window, context);
}

int ScrollBars::PlaceOnTrack(Bar bar, POINT screen) const {
  RECT window = {}, track = GetTrack(bar);
  GetWindowRect(m_window, &window);
  return bar == kVertical ? screen.y - window.top - track.top : screen.x - window.left - track.left;
}

void ScrollBars::Press(Bar bar, POINT screen) {
  Thumb thumb = GetThumb(bar);
  const Range& range = m_ranges[bar];
  int place = PlaceOnTrack(bar, screen);
  if (thumb.length == 0) return;
  if (place < thumb.start) return MoveTo(bar, range.position - range.page);
  if (place >= thumb.start + thumb.length) return MoveTo(bar, range.position + range.page);
  m_dragged = bar;
  // Keeping the distance from the thumb's start stops the thumb from jumping to the mouse at the
  // first move.
  m_grip = place - thumb.start;
  // Notes whether this press took the capture, so that the release gives back only what was taken
  // here.
  m_hasCapture = GetCapture() != m_window;
  if (m_hasCapture) SetCapture(m_window);
}

void ScrollBars::MoveTo(Bar bar, int position) {
  position = std::clamp(position, 0, m_ranges[bar].Last());
  if (position != m_ranges[bar].position) m_move(bar, position);
}

bool ScrollBars::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
  POINT place = {GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)};
  switch (message) {
    case WM_NCLBUTTONDOWN:
      if (wParam != HTVSCROLL && wParam != HTHSCROLL) return false;
      Press(wParam == HTVSCROLL ? kVertical : kHorizontal, place);
      return true;
    case WM_MOUSEMOVE: {
      if (m_dragged < 0) return false;
      auto bar = static_cast<Bar>(m_dragged);
      // Moves come in client coordinates, while the presses in the frame come in screen
      // coordinates, which PlaceOnTrack expects.
      ClientToScreen(m_window, &place);
      int room = GetLength(bar) - GetThumb(bar).length;
      // The reverse of GetThumb: with 150 pixels of room and a last position of 750, a thumb start
      // of 30 means position 150. Without room there would be a division by zero.
      if (room > 0) MoveTo(bar, MulDiv(PlaceOnTrack(bar, place) - m_grip, m_ranges[bar].Last(), room));
      return true;
    }
    case WM_LBUTTONUP:
      if (m_dragged < 0) return false;
      m_dragged = -1;
      if (m_hasCapture) ReleaseCapture();
      return true;
    case WM_CAPTURECHANGED: m_dragged = -1; return false;
    case WM_MOUSEWHEEL: {
      constexpr int kLines = 3, kStep = 120;
      if (m_ranges[kVertical].Last() == 0) return false;
      // A full notch is 120 and goes three lines; turning away from the user is positive and
      // lowers the position. With lines of 16, a notch moves 48 and half a notch 24, since the
      // division comes last. The cast keeps the sign of the high word.
      MoveTo(kVertical,
             m_ranges[kVertical].position - kLines * m_line * static_cast<int16_t>(HIWORD(wParam)) / kStep);
      return true;
    }
    default: return false;
  }
}

}  // namespace platform
