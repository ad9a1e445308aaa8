#include "platform/controls/Button.h"

#include "platform/controls/Control.h"
#include "platform/controls/DialogCodes.h"
#include "platform/controls/OwnerDraw.h"
#include "platform/controls/SoftShapes.h"
#include "platform/gdi/LoadImages.h"
#include "platform/gdi/Shapes.h"
#include "platform/gdi/Text.h"
#include "platform/window/Input.h"
#include "platform/window/Messages.h"
#include "platform/window/SystemSettings.h"

namespace platform {
namespace {

struct ButtonColors {
  COLORREF line, inside, text;
};
constexpr ButtonColors kResting = {RGB(200, 200, 200), RGB(253, 253, 253), RGB(26, 26, 26)};
constexpr ButtonColors kHovered = {RGB(130, 180, 225), RGB(240, 247, 253), RGB(26, 26, 26)};
constexpr ButtonColors kPressed = {RGB(0, 120, 215), RGB(213, 231, 246), RGB(26, 26, 26)};
constexpr ButtonColors kDisabled = {RGB(217, 217, 217), RGB(245, 245, 245), RGB(155, 155, 155)};
// The one that Enter presses.
constexpr ButtonColors kDefault = {RGB(0, 103, 184), RGB(0, 120, 215), RGB(255, 255, 255)};
constexpr ButtonColors kDefaultHovered = {RGB(0, 103, 184), RGB(26, 134, 219), RGB(255, 255, 255)};
constexpr ButtonColors kDefaultPressed = {RGB(0, 84, 153), RGB(0, 97, 173), RGB(255, 255, 255)};

class Button : public Control {
 public:
  using Control::Control;
  LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

 private:
  DWORD GetKind() const { return GetStyle() & BS_TYPEMASK; }
  bool IsBox() const { return GetKind() == BS_CHECKBOX || GetKind() == BS_AUTOCHECKBOX; }
  bool IsRadio() const { return GetKind() == BS_RADIOBUTTON || GetKind() == BS_AUTORADIOBUTTON; }

  void Paint(HDC context) override;
  void PaintPush(HDC context, RECT area);
  void PaintMark(HDC context, const RECT& mark);
  void PaintGroup(HDC context, RECT area);
  void PaintText(HDC context, RECT area, UINT format);

  void SetPressed(bool isPressed);
  void SetHovered(bool isHovered);
  void SetCheck(int check);
  void Click();
  void UncheckNeighbours();
  LRESULT GetDialogCode() const;

  bool m_isPressed = false, m_isHovered = false;
  bool m_isHeld = false;  // by the mouse or by the space bar; letting go outside changes nothing
  int m_check = BST_UNCHECKED;
};

LRESULT Button::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
  POINT place = {GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)};
  auto isInside = [&] {
    RECT client = GetClient();
    return place.x >= 0 && place.y >= 0 && place.x < client.right && place.y < client.bottom;
  };
  switch (message) {
    case WM_NCHITTEST:
      return GetKind() == BS_GROUPBOX ? HTTRANSPARENT : DefWindowProcW(m_window, message, wParam, lParam);
    case WM_GETDLGCODE: return GetDialogCode();

    case WM_MOUSEMOVE:
      if (m_isHeld && GetCapture() == m_window) SetPressed(isInside());
      SetHovered(true);
      return 0;
    case WM_MOUSELEAVE: SetHovered(false); return 0;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
      SetFocus(m_window);
      if (!IsEnabled()) return 0;
      m_isHeld = true;
      SetCapture(m_window);
      SetPressed(true);
      return 0;
    case WM_LBUTTONUP: {
      bool isClick = m_isHeld && m_isPressed;
      m_isHeld = false;
      SetPressed(false);
      if (GetCapture() == m_window) ReleaseCapture();
      if (isClick) Click();
      return 0;
    }
    case WM_KEYDOWN:
      if (wParam != VK_SPACE) break;
      m_isHeld = true;
      SetPressed(true);
      return 0;
    case WM_KEYUP:
      if (wParam != VK_SPACE || !m_isHeld) break;
      m_isHeld = false;
      SetPressed(false);
      Click();
      return 0;
    case WM_CAPTURECHANGED:
    case WM_KILLFOCUS:
      m_isHeld = false;
      SetPressed(false);
      break;

    case BM_CLICK: Click(); return 0;
    case BM_GETCHECK: return m_check;
    case BM_SETCHECK: SetCheck(static_cast<int>(wParam)); return 0;
    case BM_SETSTYLE: {
      constexpr DWORD kOwn = 0xFFFF;
      SetWindowLongPtrW(m_window, GWL_STYLE, (GetStyle() & ~kOwn) | (wParam & kOwn));
      if (lParam) Repaint();
      return 0;
    }
    case WM_ERASEBKGND:
      // The background of the others is part of their picture; here, whoever draws decides about it.
      if (GetKind() == BS_OWNERDRAW) {
        auto context = reinterpret_cast<HDC>(wParam);
        RECT client = GetClient();
        FillRect(context, &client, AskColors(WM_CTLCOLORBTN, context));
      }
      return TRUE;
    default: break;
  }
  return Control::Handle(message, wParam, lParam);
}

LRESULT Button::GetDialogCode() const {
  switch (GetKind()) {
    case BS_PUSHBUTTON: return DLGC_BUTTON | DLGC_UNDEFPUSHBUTTON;
    case BS_DEFPUSHBUTTON: return DLGC_BUTTON | DLGC_DEFPUSHBUTTON;
    case BS_GROUPBOX: return DLGC_STATIC;
    default: return DLGC_BUTTON | (IsRadio() ? DLGC_RADIOBUTTON : 0);
  }
}

void Button::SetPressed(bool isPressed) {
  if (m_isPressed == isPressed) return;
  m_isPressed = isPressed;
  Repaint();
}

void Button::SetHovered(bool isHovered) {
  if (m_isHovered == isHovered || GetKind() == BS_OWNERDRAW) return;
  m_isHovered = isHovered;
  TRACKMOUSEEVENT leave = {sizeof(leave), TME_LEAVE, m_window, 0};
  if (isHovered) _TrackMouseEvent(&leave);
  Repaint();
}

void Button::SetCheck(int check) {
  if (m_check == check) return;
  m_check = check;
  Repaint();
}

void Button::Click() {
  if (GetKind() == BS_AUTOCHECKBOX) SetCheck(m_check == BST_CHECKED ? BST_UNCHECKED : BST_CHECKED);
  if (GetKind() == BS_AUTORADIOBUTTON) {
    SetCheck(BST_CHECKED);
    UncheckNeighbours();
  }
  Tell(BN_CLICKED);
}

// A group reaches from one window with WS_GROUP up to the next.
void Button::UncheckNeighbours() {
  auto startsGroup = [](HWND window) { return GetWindowLongPtrW(window, GWL_STYLE) & WS_GROUP; };
  auto uncheck = [](HWND window) {
    if (SendMessageW(window, WM_GETDLGCODE, 0, 0) & DLGC_RADIOBUTTON)
      SendMessageW(window, BM_SETCHECK, BST_UNCHECKED, 0);
  };
  for (HWND one = m_window; !startsGroup(one) && (one = GetWindow(one, GW_HWNDPREV));) uncheck(one);
  for (HWND one = m_window; (one = GetWindow(one, GW_HWNDNEXT)) && !startsGroup(one);) uncheck(one);
}

void Button::Paint(HDC context) {
  RECT area = GetClient();
  if (GetKind() == BS_OWNERDRAW) return LetParentDraw(context, ODT_BUTTON, m_isPressed ? ODS_SELECTED : 0);

  bool isPush = GetKind() == BS_PUSHBUTTON || GetKind() == BS_DEFPUSHBUTTON;
  HBRUSH background = AskColors(isPush ? WM_CTLCOLORBTN : WM_CTLCOLORSTATIC, context);
  SetBkMode(context, TRANSPARENT);
  if (GetKind() == BS_GROUPBOX) return PaintGroup(context, area);
  FillRect(context, &area, background);
  if (isPush) return PaintPush(context, area);

  int size = Scaled(13), top = (area.bottom - size) / 2;
  PaintMark(context, {0, top, size, top + size});
  area.left = size + Scaled(5);
  PaintText(context, area, DT_SINGLELINE | DT_VCENTER);
}

void Button::PaintPush(HDC context, RECT area) {
  bool isDefault = GetKind() == BS_DEFPUSHBUTTON;
  ButtonColors colors = !IsEnabled()  ? kDisabled
                        : m_isPressed ? (isDefault ? kDefaultPressed : kPressed)
                        : m_isHovered ? (isDefault ? kDefaultHovered : kHovered)
                                      : (isDefault ? kDefault : kResting);
  double radius = ScaledSize(4);
  DrawPanel(context, area, radius, colors.line, colors.inside);
  if (HasFocus()) {
    int gap = Scaled(2);
    RECT ring = {area.left + gap, area.top + gap, area.right - gap, area.bottom - gap};
    DrawPanel(context, ring, radius - gap, isDefault ? RGB(180, 214, 242) : RGB(0, 120, 215), colors.inside);
  }
  SetTextColor(context, colors.text);
  PaintText(context, area,
            DT_CENTER | (GetStyle() & BS_MULTILINE ? DT_WORDBREAK : DT_SINGLELINE | DT_VCENTER));
}

void Button::PaintMark(HDC context, const RECT& mark) {
  bool isChecked = m_check != BST_UNCHECKED;
  double size = mark.right - mark.left, radius = IsRadio() ? size / 2 : ScaledSize(3);
  COLORREF accent = IsEnabled() ? GetSysColor(COLOR_HIGHLIGHT) : RGB(190, 190, 190);
  COLORREF line = isChecked || (IsEnabled() && (m_isHovered || HasFocus())) ? accent : RGB(138, 138, 138);
  DrawPanel(context, mark, radius, IsEnabled() ? line : RGB(190, 190, 190),
            isChecked     ? accent
            : m_isPressed ? kPressed.inside
                          : RGB(255, 255, 255));
  if (!isChecked) return;
  if (IsRadio())
    DrawStroke(context, {{mark.left + size / 2, mark.top + size / 2}}, size * 0.42, RGB(255, 255, 255));
  else
    DrawTick(context, mark, RGB(255, 255, 255));
}

// A thin line all around, interrupted by the text.
void Button::PaintGroup(HDC context, RECT area) {
  std::u16string text = GetText();
  int lineHeight = GetLineHeight();
  RECT title = {Scaled(9), 0, area.right, lineHeight};
  if (!text.empty()) {
    DrawTextW(context, text.c_str(), -1, &title, DT_SINGLELINE | DT_CALCRECT);
    int saved = SaveDC(context);
    ExcludeClipRect(context, title.left - Scaled(3), 0, title.right + Scaled(3), lineHeight);
    area.top = lineHeight / 2;
    FrameRect(context, &area, GetSysColorBrush(COLOR_3DSHADOW));
    RestoreDC(context, saved);
    PaintText(context, title, DT_SINGLELINE);
  } else {
    FrameRect(context, &area, GetSysColorBrush(COLOR_3DSHADOW));
  }
}

void Button::PaintText(HDC context, RECT area, UINT format) {
  std::u16string text = GetText();
  if (!IsEnabled()) SetTextColor(context, kDisabled.text);
  if (format & DT_WORDBREAK) {
    RECT measured = area;
    int height = DrawTextW(context, text.c_str(), -1, &measured, format | DT_CALCRECT);
    area.top += (area.bottom - area.top - height) / 2;
  }
  DrawTextW(context, text.c_str(), -1, &area, format);
}

}  // namespace

void RegisterButton() { RegisterControlClass(u"Button", ControlProcedure<Button>, CS_DBLCLKS, IDC_ARROW); }

}  // namespace platform
