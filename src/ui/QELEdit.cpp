/*
 * Paints an edit control's border in colours taken from the parent and, when asked, holds one line
 * of text in the middle of a taller field. OnNcCalcSize sets the client area around the text and
 * records the strips above and below it; OnNcPaint fills those strips and draws the frame.
 * m_hasBands links the two: while it is false, the next erase or dialog query has Windows
 * calculate the area again through ComputeBands.
 */
#include "ui/QELEdit.h"

#include <algorithm>

#include "platform/classlib/GdiObjects.h"
#include "platform/gdi/Shapes.h"
#include "platform/gdi/Text.h"
#include "platform/window/Input.h"
#include "ui/BlendColor.h"

constinit const CRuntimeClass CQELEdit::classCQELEdit = {"CQELEdit", &CEdit::classCEdit};

struct CQELEdit::Entries {
  static constexpr MessageEntry kEntries[] = {
      OnMessage<&CQELEdit::OnNcPaint>(WM_NCPAINT),       OnMessage<&CQELEdit::OnSetText>(WM_SETTEXT),
      OnMessage<&CQELEdit::OnFocus>(WM_KILLFOCUS),       OnMessage<&CQELEdit::OnFocus>(WM_SETFOCUS),
      OnMessage<&CQELEdit::OnEraseBkgnd>(WM_ERASEBKGND), OnMessage<&CQELEdit::OnNcCalcSize>(WM_NCCALCSIZE),
      OnMessage<&CQELEdit::OnGetDlgCode>(WM_GETDLGCODE),
  };
};
constinit const MessageMap CQELEdit::messageMap = {&CEdit::messageMap, Entries::kEntries};

void CQELEdit::ResetBands() {
  m_rcBandBottom = m_rcBandTop = {};
  m_hasBands = false;
}

// The parent sets text and background colour in the context while it answers, and the caller reads
// them from there. The brush it returns isn't used.
void CQELEdit::AskColors(HDC context) const {
  bool isFixed = GetStyle() & (ES_READONLY | WS_DISABLED);
  SendMessageW(::GetParent(m_hWnd), isFixed ? WM_CTLCOLORSTATIC : WM_CTLCOLOREDIT,
               reinterpret_cast<WPARAM>(context), reinterpret_cast<LPARAM>(m_hWnd));
}

LRESULT CQELEdit::OnNcPaint(WPARAM, LPARAM) {
  bool hasEdge = GetWindowLongPtrW(m_hWnd, GWL_EXSTYLE) & WS_EX_CLIENTEDGE;
  bool hasBars = GetStyle() & (WS_VSCROLL | WS_HSCROLL), drawsFrame = hasEdge && m_bDrawFrame;
  // Scroll bars belong to the default painting, so it still has to run for them; the frame then
  // goes over the edge it drew.
  LRESULT result = !drawsFrame || hasBars ? Default() : 0;

  HDC context = GetWindowDC(m_hWnd);
  AskColors(context);
  COLORREF background = GetBkColor(context);
  if (m_bVCenter && m_hasBands) {
    FillSolidRect(context, m_rcBandBottom, background);
    FillSolidRect(context, m_rcBandTop, background);
  }
  if (drawsFrame) {
    CRect window = GetWindowRect(), frame = {0, 0, window.Width(), window.Height()};
    COLORREF color =
        m_crFrame != 0xFFFFFFFF ? m_crFrame : BlendColor(GetTextColor(context), background, 0.75);
    // Two rings, each one pixel thick: the frame's colour outside, the background inside. Together
    // they cover an edge of two pixels.
    FrameRect(context, &frame, CBrush(CreateSolidBrush(color)));
    frame.DeflateRect(1, 1);
    FrameRect(context, &frame, CBrush(CreateSolidBrush(background)));
  }
  ReleaseDC(m_hWnd, context);
  return result;
}

LRESULT CQELEdit::OnSetText(WPARAM, LPARAM) {
  LRESULT result = Default();
  int id = GetDlgCtrlID(m_hWnd);
  HWND parent = ::GetParent(m_hWnd);
  // Comes after Default, so that a parent which reads the field in answer gets the new text.
  if (m_bNotifyOnSetText && (GetStyle() & ES_MULTILINE) && parent && id)
    SendMessageW(parent, WM_COMMAND, MAKEWPARAM(id, EN_UPDATE), reinterpret_cast<LPARAM>(m_hWnd));
  return result;
}

LRESULT CQELEdit::OnFocus(WPARAM, LPARAM) {
  // Only marks the window, frame included, so the painting follows once Default has dealt with the
  // change of focus.
  RedrawWindow(m_hWnd, nullptr, nullptr, RDW_INVALIDATE | RDW_FRAME);
  return Default();
}

// Has the window ask for its client area again, which finds the place of the text.
void CQELEdit::ComputeBands() {
  if (!m_bVCenter || m_hasBands) return;
  // Nothing moves; SWP_FRAMECHANGED alone brings WM_NCCALCSIZE. If the client area is empty then,
  // m_hasBands stays false and the next message tries again.
  SetWindowPos(m_hWnd, nullptr, 0, 0, 0, 0, SWP_NOSIZE | SWP_NOMOVE | SWP_NOZORDER | SWP_FRAMECHANGED);
}

LRESULT CQELEdit::OnEraseBkgnd(WPARAM, LPARAM) {
  ComputeBands();
  return m_bEraseBackground ? Default() : TRUE;
}

LRESULT CQELEdit::OnGetDlgCode(WPARAM, LPARAM) {
  ComputeBands();
  return Default();
}

int CQELEdit::MeasureText() const {
  HDC context = GetWindowDC(m_hWnd);
  RECT text = {};
  {
    // The inner block puts the old font back before the context is released.
    SelectedObject font(context, GetFont());
    DrawTextW(context, u"Ky", -1, &text, DT_CALCRECT);
  }
  ReleaseDC(m_hWnd, context);
  return text.bottom - text.top;
}

LRESULT CQELEdit::OnNcCalcSize(WPARAM, LPARAM sizes) {
  // Whichever structure the message carries, a RECT stands first in it: the window's place going
  // in, the client area coming out. Hence the copy before Default.
  RECT& area = *reinterpret_cast<RECT*>(sizes);
  const CRect window = area;
  LRESULT result = Default();
  const CRect client = area;
  if (!m_bVCenter || client.Width() <= 0 || client.Height() <= 0) return result;

  int dx = (window.Width() - client.Width()) / 2, dy = (window.Height() - client.Height()) / 2;
  int text = MeasureText(), pad = std::max(0, (client.Height() - text) / 2);
  // A window 30 high with an edge of 2 has a client height of 26. Text of 16 gives pad 5, bands
  // from 2 to 7 and 23 to 28, and a client area from 5 to 25.
  m_rcBandTop = {dx, dy, window.Width() - dx, window.Height() - dy - pad - text};
  m_rcBandBottom = {dx, dy + pad + text, window.Width() - dx, window.Height() - dy};
  m_hasBands = true;
  area = {window.left + dx, window.top + pad, window.right - dx, window.bottom - pad};
  return result;
}

BOOL CQELEdit::PreTranslateMessage(MSG* message) {
  // GetKeyState is negative while a key is down. TRUE at the end keeps the message from being
  // dispatched, so the field gets no character from it.
  bool isSelectAll = message->message == WM_KEYDOWN && message->wParam == 'A' &&
                     GetKeyState(VK_CONTROL) < 0 && GetKeyState(VK_SHIFT) >= 0;
  if (!isSelectAll) return CEdit::PreTranslateMessage(message);
  SendMessage(EM_SETSEL, 0, -1);
  SendMessage(EM_SCROLLCARET);
  return TRUE;
}
