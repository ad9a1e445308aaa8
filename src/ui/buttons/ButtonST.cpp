#include "ui/buttons/ButtonST.h"

#include <algorithm>
#include <utility>

#include "foundation/text/ResourceStrings.h"
#include "platform/classlib/Dialog.h"
#include "platform/controls/DialogCodes.h"
#include "platform/dialog/Dialogs.h"
#include "platform/gdi/Bitmaps.h"
#include "platform/gdi/Blits.h"
#include "platform/gdi/LoadImages.h"
#include "platform/shell/ShellExecute.h"
#include "platform/system/Sound.h"
#include "platform/window/Input.h"
#include "platform/window/SystemSettings.h"

struct CButtonST::Entries {
  static constexpr MessageEntry kEntries[] = {
      OnMessage<&CButtonST::OnSetCursor>(WM_SETCURSOR),
      OnMessage<&CButtonST::OnLeaveState>(WM_KILLFOCUS),
      OnMessage<&CButtonST::OnMouseMove>(WM_MOUSEMOVE),
      OnMessage<&CButtonST::OnSysColorChange>(WM_SYSCOLORCHANGE),
      OnMessage<&CButtonST::OnActivate>(WM_ACTIVATE),
      OnMessage<&CButtonST::OnEnable>(WM_ENABLE),
      OnMessage<&CButtonST::OnLeaveState>(WM_CANCELMODE),
      OnMessage<&CButtonST::OnGetDlgCode>(WM_GETDLGCODE),
      OnReflectedMessage<&CButtonST::OnNoBrush>(WM_CTLCOLOR),
      OnMessage<&CButtonST::OnSetStyle>(BM_SETSTYLE),
      OnMessage<&CButtonST::OnMouseLeave>(WM_MOUSELEAVE),
      OnMessage<&CButtonST::OnMenuChar>(WM_MENUCHAR),
      OnMessage<&CButtonST::OnMeasureItem>(WM_MEASUREITEM),
      OnMessage<&CButtonST::OnSetCheck>(BM_SETCHECK),
      OnMessage<&CButtonST::OnGetCheck>(BM_GETCHECK),
  };
};
constinit const MessageMap CButtonST::messageMap = {&CButton::messageMap, Entries::kEntries};

CButtonST::CButtonST() { ResetColors(FALSE); }

CButtonST::~CButtonST() {
  if (m_hCursor) DestroyCursor(m_hCursor);
  DropBackground();
}

DWORD CButtonST::Repaint(BOOL wanted, DWORD result) {
  if (wanted) Invalidate();
  return result;
}

void CButtonST::PreSubclassWindow() {
  UINT kind = GetStyle() & 0x1F;
  // An owner-drawn button has that bit, too, and is no check box.
  if ((kind & 2) && kind != BS_OWNERDRAW) m_bIsCheckBox = TRUE;
  if (kind == BS_DEFPUSHBUTTON) m_bIsDefault = TRUE;
  ModifyStyle(0x1F, BS_OWNERDRAW, SWP_FRAMECHANGED);
  CButton::PreSubclassWindow();
}

DWORD CButtonST::ResetColors(BOOL repaint) {
  for (size_t i = 0; i < kColors; i += 2) {
    m_crColors[i] = GetSysColor(COLOR_3DFACE);
    m_crColors[i + 1] = GetSysColor(COLOR_BTNTEXT);
  }
  return Repaint(repaint);
}

DWORD CButtonST::SetColor(uint8_t index, COLORREF color, BOOL repaint) {
  if (index >= kColors) return kWrongColor;
  m_crColors[index] = color;
  return Repaint(repaint);
}

DWORD CButtonST::GetColor(uint8_t index, COLORREF* color) const {
  if (index >= kColors) return kWrongColor;
  *color = m_crColors[index];
  return kOk;
}

DWORD CButtonST::ShiftColor(uint8_t index, short shift, BOOL repaint) {
  if (index >= kColors) return kWrongColor;
  if (shift < -255 || shift > 255) return kWrongArgument;
  COLORREF& color = m_crColors[index];
  int r = GetRValue(color), g = GetGValue(color), b = GetBValue(color);
  // No channel may reach its end before the others.
  int way = shift > 0 ? std::min<int>(shift, 255 - std::max({r, g, b}))
                      : std::max<int>(shift, -std::min({r, g, b}));
  color = RGB(r + way, g + way, b + way);
  return Repaint(repaint);
}

DWORD CButtonST::SetChecked(int checked, BOOL repaint) {
  if (!m_bIsCheckBox) return kOk;
  m_nCheck = checked != 0;
  return Repaint(repaint);
}

DWORD CButtonST::SetFlat(BOOL flat, BOOL repaint) {
  m_bIsFlat = flat;
  return Repaint(repaint);
}

DWORD CButtonST::SetImageAlignment(uint8_t alignment, BOOL repaint) {
  if (alignment > 3) return kWrongAlignment;
  m_byAlign = alignment;
  return Repaint(repaint);
}

DWORD CButtonST::SetPressedShift(uint8_t style, BOOL repaint) {
  if (style > 1) return kWrongPressedStyle;
  m_ptPressedOffset = style == 0 ? POINT{1, 1} : POINT{0, 2};
  return Repaint(repaint);
}

DWORD CButtonST::SetDrawBorder(BOOL draw, BOOL repaint) {
  m_bDrawBorder = draw;
  return Repaint(repaint);
}

DWORD CButtonST::SetFocusRectInFlat(BOOL draw, BOOL repaint) {
  m_bDrawFlatFocus = draw;
  return Repaint(repaint);
}

DWORD CButtonST::SetTrackWhenInactive(BOOL track) {
  m_bTrackWhenInactive = track;
  return kOk;
}

DWORD CButtonST::SetLink(const char16_t* link) {
  m_szLink = CString(link ? link : u"").substr(0, MAX_PATH - 1);
  return kOk;
}

DWORD CButtonST::SetCursorResource(int number, BOOL repaint) {
  if (m_hCursor) DestroyCursor(std::exchange(m_hCursor, nullptr));
  if (number == 0) return kOk;
  m_hCursor = static_cast<HCURSOR>(
      LoadImageW(AfxGetResourceHandle(), MAKEINTRESOURCEW(number), IMAGE_CURSOR, 0, 0, 0));
  return m_hCursor ? Repaint(repaint) : DWORD{kNoImage};
}

DWORD CButtonST::SetSound(const char16_t* sound, HMODULE module, BOOL onClick, BOOL async) {
  Sound& record = m_sounds[onClick ? 1 : 0];
  record = {};
  if (!sound) return kOk;
  if (IS_INTRESOURCE(sound))
    record.resource = sound;
  else if (module || CString(sound).size() < MAX_PATH)
    record.name = sound;
  record.module = module;
  record.flags =
      SND_NODEFAULT | SND_NOWAIT | (module ? SND_RESOURCE : SND_FILENAME) | (async ? SND_ASYNC : 0);
  return kOk;
}

void CButtonST::Sound::Play() const {
  const char16_t* sound = resource ? resource : name.c_str();
  if (resource || !name.empty()) PlaySoundW(sound, module, flags);
}

void CButtonST::EnsureTip() {
  if (m_tipCtrl.m_hWnd || !m_tipCtrl.Create(this, m_dwTipStyle)) return;
  m_tipCtrl.Activate(FALSE);
  m_tipCtrl.SetMaxTipWidth(400);
}

void CButtonST::SetTipText(const char16_t* text, BOOL activate) {
  if (!text) return;
  EnsureTip();
  if (m_tipCtrl.GetToolCount() == 0) m_tipCtrl.AddTool(this, text, nullptr, 1);
  m_tipCtrl.UpdateTipText(text, this, 1);
  m_tipCtrl.Activate(activate);
}

void CButtonST::SetTipText(int number, BOOL activate) {
  CString text;
  LoadResourceString(text, number, AfxGetResourceHandle());
  if (!text.empty()) SetTipText(text.c_str(), activate);
}

void CButtonST::ActivateTip(BOOL active) {
  if (m_tipCtrl.m_hWnd && m_tipCtrl.GetToolCount() > 0) m_tipCtrl.Activate(active);
}

DWORD CButtonST::UseBalloonTip() {
  m_dwTipStyle |= TTS_BALLOON;
  return kOk;
}

BOOL CButtonST::PreTranslateMessage(MSG* message) {
  EnsureTip();
  m_tipCtrl.RelayEvent(message);
  // A quick second click presses the button again.
  if (message->message == WM_LBUTTONDBLCLK) message->message = WM_LBUTTONDOWN;
  return CButton::PreTranslateMessage(message);
}

void CButtonST::CancelHover() {
  if (!m_bIsFlat || !m_bMouseOnButton) return;
  m_bMouseOnButton = FALSE;
  Invalidate();
  UpdateWindow(m_hWnd);
}

LRESULT CButtonST::OnMouseMove(WPARAM flags, LPARAM place) {
  LRESULT result = Default();
  POINT point = {GET_X_LPARAM(place), GET_Y_LPARAM(place)};
  ClientToScreen(m_hWnd, &point);
  bool isPulledIn = (flags & MK_LBUTTON) && !m_bMouseOnButton;
  if (isPulledIn || !m_bIsFlat) return result;
  bool mayLightUp = m_bTrackWhenInactive || GetActiveWindow();
  if (WindowFromPoint(point) != m_hWnd || !mayLightUp) {
    CancelHover();
  } else if (!m_bMouseOnButton) {
    m_bMouseOnButton = TRUE;
    Invalidate();
    UpdateWindow(m_hWnd);
    m_sounds[0].Play();
    TRACKMOUSEEVENT leave = {sizeof(leave), TME_LEAVE, m_hWnd, 0};
    _TrackMouseEvent(&leave);
  }
  return result;
}

LRESULT CButtonST::OnMouseLeave(WPARAM, LPARAM) {
  CancelHover();
  return 0;
}

LRESULT CButtonST::OnLeaveState(WPARAM, LPARAM) {
  LRESULT result = Default();
  CancelHover();
  return result;
}

LRESULT CButtonST::OnActivate(WPARAM state, LPARAM) {
  LRESULT result = Default();
  if (LOWORD(state) == WA_INACTIVE) CancelHover();
  return result;
}

LRESULT CButtonST::OnEnable(WPARAM isEnabled, LPARAM) {
  LRESULT result = Default();
  if (isEnabled) return result;
  if (GetFocus() == m_hWnd) {
    HWND parent = ::GetParent(m_hWnd);
    HWND next = GetNextDlgTabItem(parent, m_hWnd, FALSE);
    SetFocus(next && next != m_hWnd ? next : parent);
  }
  CancelHover();
  return result;
}

LRESULT CButtonST::OnSetCursor(WPARAM, LPARAM) {
  if (!m_hCursor) return Default();
  SetCursor(m_hCursor);
  return TRUE;
}

LRESULT CButtonST::OnGetDlgCode(WPARAM, LPARAM) {
  return Default() | (m_bIsDefault ? DLGC_DEFPUSHBUTTON : DLGC_UNDEFPUSHBUTTON);
}

LRESULT CButtonST::OnSetStyle(WPARAM style, LPARAM redraw) {
  UINT kind = style & 0x1F;
  if (kind == BS_DEFPUSHBUTTON) m_bIsDefault = TRUE;
  if (kind == BS_PUSHBUTTON) m_bIsDefault = FALSE;
  return DefWindowProc(BM_SETSTYLE, (style & ~WPARAM{0x1F}) | BS_OWNERDRAW, redraw);
}

LRESULT CButtonST::OnSetCheck(WPARAM check, LPARAM) {
  if (!m_bIsCheckBox) return 0;
  m_nCheck = check == BST_CHECKED || check == BST_INDETERMINATE;
  Invalidate();
  return 0;
}

LRESULT CButtonST::OnNoBrush(WPARAM, LPARAM) { return reinterpret_cast<LRESULT>(GetStockObject(NULL_BRUSH)); }

LRESULT CButtonST::OnSysColorChange(WPARAM, LPARAM) {
  LRESULT result = Default();
  DropBackground();
  ResetColors();
  return result;
}

// The parent hears of the click, too.
BOOL CButtonST::OnChildNotify(UINT message, WPARAM wParam, LPARAM lParam, LRESULT* result) {
  if (message != WM_COMMAND || HIWORD(wParam) != BN_CLICKED)
    return CButton::OnChildNotify(message, wParam, lParam, result);
  Click();
  return FALSE;
}

void CButtonST::Click() {
  SetFocus(m_hWnd);
  m_sounds[1].Play();
  if (m_bIsCheckBox) {
    m_nCheck = !m_nCheck;
    Invalidate();
    UpdateWindow(m_hWnd);
  } else if (m_menuPopup) {
    ShowMenu();
  } else if (!m_szLink.empty()) {
    SHELLEXECUTEINFOW request = {};
    request.cbSize = sizeof(request);
    request.fMask = SEE_MASK_FLAG_NO_UI;
    request.lpVerb = u"open";
    request.lpFile = m_szLink.c_str();
    request.nShow = SW_SHOWMAXIMIZED;
    ShellExecuteExW(&request);
  }
}
