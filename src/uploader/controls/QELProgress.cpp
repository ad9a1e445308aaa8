/*
 * Keeps a shown value and a target, and draws the bar from the shown one. A timer set at creation
 * moves the shown value up to the target; a second one, in busy mode, counts it round and round
 * instead. Both modes use the same fields, so SetRange and SetPos are ignored until StopAnimation.
 * Painting goes through a back buffer that is made anew when the size changes.
 */
#include "uploader/controls/QELProgress.h"

#include <algorithm>

#include "platform/gdi/Bitmaps.h"
#include "platform/gdi/Blits.h"
#include "platform/gdi/Shapes.h"

namespace {

constexpr UINT_PTR kBusyTimer = 0, kGlideTimer = 1;
constexpr int kBusySteps = 30;

}  // namespace

struct CQELProgress::Entries {
  static constexpr MessageEntry kEntries[] = {
      OnMessage<&CQELProgress::OnPaint>(WM_PAINT),
      OnMessage<&CQELProgress::OnTimer>(WM_TIMER),
      OnMessage<&CQELProgress::OnDestroy>(WM_DESTROY),
      OnMessage<&CQELProgress::OnSize>(WM_SIZE),
  };
};
constinit const MessageMap CQELProgress::messageMap = {&CWnd::messageMap, Entries::kEntries};

BOOL CQELProgress::Create(const RECT& place, CWnd* parent, UINT id) {
  if (!CWnd::Create(nullptr, u"", WS_CHILD, place, parent, id)) return FALSE;
  SetTimer(m_hWnd, kGlideTimer, 100, nullptr);
  RecreateBackBuffer();
  return TRUE;
}

void CQELProgress::SetBarColor(COLORREF color) {
  m_crBar = color;
  Invalidate(FALSE);
}

void CQELProgress::SetTrackColor(COLORREF color) {
  m_crTrack = color;
  Invalidate(FALSE);
}

// Bounds in the wrong order are refused, because std::clamp in SetPos needs them sorted. Target
// and shown value are pulled down to a smaller upper bound.
void CQELProgress::SetRange(int lower, int upper) {
  if (m_bBusy || lower > upper) return;
  m_nLower = lower;
  m_nUpper = upper;
  m_nTarget = std::min(m_nTarget, upper);
  m_nShown = std::min(m_nShown, m_nTarget);
  Invalidate(FALSE);
}

void CQELProgress::SetPos(int position) {
  if (m_bBusy) return;
  m_nTarget = std::clamp(position, m_nLower, m_nUpper);
  if (m_nTarget > m_nShown) return;  // the timer glides there
  m_nShown = m_nTarget;
  Invalidate(FALSE);
}

void CQELProgress::StartAnimation() {
  m_nShown = 0;
  Invalidate(FALSE);
  // A second start only sends the piece back to the left; the timer is already running.
  if (m_bBusy) return;
  m_bBusy = true;
  m_nUpper = kBusySteps;
  SetTimer(m_hWnd, kBusyTimer, 90, nullptr);
}

void CQELProgress::StopAnimation() {
  if (!m_bBusy) return;
  m_nShown = 0;
  m_bBusy = false;
  if (!m_hWnd) return;
  KillTimer(m_hWnd, kBusyTimer);
  Invalidate(FALSE);
}

LRESULT CQELProgress::OnTimer(WPARAM id, LPARAM) {
  if (id == kBusyTimer && m_bBusy) {
    // With a lower bound of 0 there are 31 places at 90 ms, about 2.8 seconds for one run.
    m_nShown = m_nShown < m_nUpper ? m_nShown + 1 : m_nLower;
    Invalidate(FALSE);
  } else if (id == kGlideTimer && !m_bBusy) {
    if (m_nShown >= m_nTarget) return 0;
    // About a fifth of the range per tick, but not past the target: from 0 to 50 in a range of 0
    // to 100 it goes 20, 40, 50.
    m_nShown = std::min(m_nShown + (m_nUpper - m_nLower + 1) / 5, m_nTarget);
    Invalidate(FALSE);
  } else {
    return Default();
  }
  return 0;
}

LRESULT CQELProgress::OnDestroy(WPARAM, LPARAM) {
  if (m_bBusy) KillTimer(m_hWnd, kBusyTimer);
  KillTimer(m_hWnd, kGlideTimer);
  return Default();
}

LRESULT CQELProgress::OnSize(WPARAM, LPARAM) {
  RecreateBackBuffer();
  return Default();
}

void CQELProgress::RecreateBackBuffer() {
  CRect window = GetWindowRect();
  CClientDC context(m_hWnd);
  // At least one pixel each way, since for a zero size GDI returns a monochrome bitmap.
  m_bmpBack.Attach(
      CreateCompatibleBitmap(context, std::max(1, window.Width()), std::max(1, window.Height())));
}

// Fills the left cap, the middle and the right cap in turn. In bounds of 100 by 20, a length of 95
// is split into 10, 80 and 5.
void CQELProgress::DrawBar(HDC context, const CRect& bounds, int length, COLORREF color) const {
  CBrush brush(CreateSolidBrush(color));
  CPen pen(CreatePen(PS_SOLID, 1, color));
  SelectedObject usedBrush(context, brush), usedPen(context, pen);
  const int height = bounds.Height(), radius = height / 2;
  const auto& [left, top, right, bottom] = static_cast<const RECT&>(bounds);
  int first = std::min(length, radius);
  if (first > 0) Chord(context, left, top, left + height, bottom, left + first, top, left + first, bottom);
  int middle = std::min(length - first, bounds.Width() - 2 * radius);
  if (middle > 0) Rectangle(context, left + radius, top, left + radius + middle, bottom);
  int last = std::min(length - first - middle, radius);
  if (last < 1) return;
  int center = right - height + height / 2;
  Chord(context, right - height, top, right, bottom, center, bottom, center, top);
  if (last == radius) return;
  // What lies beyond the length is track again.
  CBrush track(CreateSolidBrush(m_crTrack));
  SelectedObject usedTrack(context, track);
  Chord(context, right - height, top, right, bottom, center + last, bottom, center + last, top);
}

LRESULT CQELProgress::OnPaint(WPARAM, LPARAM) {
  CPaintDC paint(m_hWnd);
  CMemoryDC context(paint);
  SelectedObject usedBack(context, m_bmpBack);
  const CRect client = GetClientRect();
  HDC target = paint;
  // Asks the parent for its ground as a static control does; it shows around the round ends.
  auto ground = reinterpret_cast<HBRUSH>(SendMessageW(::GetParent(m_hWnd), WM_CTLCOLORSTATIC,
                                                      reinterpret_cast<WPARAM>(target),
                                                      reinterpret_cast<LPARAM>(m_hWnd)));
  FillRect(context, &client, ground ? ground : static_cast<HBRUSH>(GetStockObject(BLACK_BRUSH)));

  // An upper bound of 0 would divide by zero below.
  const int width = client.Width(), upper = std::max(1, m_nUpper);
  DrawBar(context, client, width, m_crTrack);
  if (m_bBusy) {
    // Bar color is laid up to the head, then track over all but the last piece. At width 300 and
    // step 15 of 30 the head is at 200, and the bar shows from 100 to 200.
    int piece = width / 3, head = (piece + width) * m_nShown / upper;
    DrawBar(context, client, std::min(head, width), m_crBar);
    DrawBar(context, client, std::max(0, head - piece), m_crTrack);
  } else {
    DrawBar(context, client, static_cast<int>(int64_t{m_nShown} * width / upper), m_crBar);
  }
  BitBlt(target, 0, 0, width, client.Height(), context, 0, 0, SRCCOPY);
  return 0;
}
