/*
 * Paints a combo box in flat colours of its own, or leaves the work to the base class when it
 * isn't flat. OnPaint fills the background, then draws the text, the border and the button, each
 * over what came before. An edit child paints itself and gets its colours through OnCtlColor.
 * Where the background is kNoColor, the parent is asked for a brush instead. A display text takes
 * the place of the selected entry until SetCurSel or a choice by the user clears it.
 */
#include "ui/FlatComboBox.h"

#include <algorithm>

#include "platform/gdi/Bitmaps.h"
#include "platform/gdi/Shapes.h"
#include "platform/gdi/Text.h"
#include "platform/window/Input.h"
#include "platform/window/SystemSettings.h"
#include "ui/DpiInfo.h"
#include "ui/theme/ThemeApi.h"

struct CFlatComboBox::Entries {
  static constexpr MessageEntry kEntries[] = {
      OnMessage<&CFlatComboBox::OnPaint>(WM_PAINT),
      OnMessage<&CFlatComboBox::OnSize>(WM_SIZE),
      OnMessage<&CFlatComboBox::OnCtlColor>(WM_CTLCOLOR),
      OnMessage<&CFlatComboBox::OnEraseBkgnd>(WM_ERASEBKGND),
  };
};
constinit const MessageMap CFlatComboBox::messageMap = {&CComboBox::messageMap, Entries::kEntries};

namespace {

// One of 64 steps from the first colour to the second, which is never quite reached.
COLORREF StepColor(COLORREF from, COLORREF to, int step) {
  // The two weights add up to 64, which the shift divides out again. From 0 to 255, the last step,
  // 63, gives 251.
  auto mix = [&](uint8_t a, uint8_t b) { return static_cast<uint8_t>((a * (64 - step) + b * step) >> 6); };
  return RGB(mix(GetRValue(from), GetRValue(to)), mix(GetGValue(from), GetGValue(to)),
             mix(GetBValue(from), GetBValue(to)));
}

// From the lower edge upwards, or from the left to the right.
void FillSteps(HDC context, const RECT& area, COLORREF from, COLORREF to, bool isVertical) {
  int extent = isVertical ? area.bottom - area.top : area.right - area.left;
  for (int i = 0; i < 64; ++i) {
    // Each band begins where the one before ended, so rounding leaves no gaps. In an area of 20
    // pixels most of the 64 bands are empty and are skipped; in one of 128 each has 2 pixels.
    int begin = i * extent >> 6, end = (i + 1) * extent >> 6;
    if (begin == end) continue;
    RECT band = isVertical ? RECT{area.left, area.bottom - end, area.right, area.bottom - begin}
                           : RECT{area.left + begin, area.top, area.left + end, area.bottom};
    FillSolidRect(context, band, StepColor(from, to, i));
  }
}

}  // namespace

CFlatComboBox::CFlatComboBox() : m_brBackground(CreateSolidBrush(m_colors.background)) {}

void CFlatComboBox::SetColors(const FlatComboColors* colors) {
  // `colors` must not be null. The brush has to follow the colour, as OnCtlColor hands it out.
  // Nothing is redrawn here.
  m_colors = *colors;
  m_brBackground.Attach(CreateSolidBrush(m_colors.background));
}

// Where there are visual styles, they would shine through the flat painting.
void CFlatComboBox::ApplyTheme() {
  CThemeApi theme;
  if (m_bFlat)
    theme.SetWindowTheme(m_hWnd, u"", u"");
  else if (CThemeApi::IsThemeLibraryAvailable())
    theme.SetWindowTheme(m_hWnd, u"", u"ComboBox");
}

void CFlatComboBox::SetFlat(BOOL flat) {
  m_bFlat = flat;
  ApplyTheme();
  // A null window would make RedrawWindow repaint the desktop, hence the test.
  if (m_hWnd) RedrawWindow(m_hWnd, nullptr, nullptr, RDW_INVALIDATE | RDW_ERASE | RDW_UPDATENOW | RDW_FRAME);
}

int CFlatComboBox::SetCurSel(int index) {
  // A display text left in place would hide the new selection.
  m_strDisplayText.clear();
  SendMessage(WM_SETREDRAW, FALSE);
  int result = CComboBox::SetCurSel(index);
  SendMessage(WM_SETREDRAW, TRUE);
  Invalidate();
  return result;
}

void CFlatComboBox::ResetContent() {
  SendMessage(WM_SETREDRAW, FALSE);
  CComboBox::ResetContent();
  SendMessage(WM_SETREDRAW, TRUE);
  Invalidate();
}

BOOL CFlatComboBox::SetCueBanner(const char16_t* text) {
  // The text is also kept, because a flat box without an edit child draws it itself in PaintText.
  SendMessage(CB_SETCUEBANNER, 0, reinterpret_cast<LPARAM>(text));
  m_strCueBanner = text;
  return TRUE;
}

namespace {

COMBOBOXINFO GetInfo(HWND combo) {
  COMBOBOXINFO info = {};
  // GetComboBoxInfo fails unless the size is set. The rectangles then stay empty.
  info.cbSize = sizeof(info);
  GetComboBoxInfo(combo, &info);
  return info;
}

}  // namespace

int CFlatComboBox::GetButtonWidth() const {
  RECT button = GetInfo(m_hWnd).rcButton;
  return button.right - button.left + 3;
}

// The parent may also set text and background colours in the context while it answers, so this has
// to come before the drawing that uses them.
HBRUSH CFlatComboBox::AskParent(HDC context) const {
  return reinterpret_cast<HBRUSH>(SendMessageW(::GetParent(m_hWnd), WM_CTLCOLOREDIT,
                                               reinterpret_cast<WPARAM>(context),
                                               reinterpret_cast<LPARAM>(m_hWnd)));
}

LRESULT CFlatComboBox::OnPaint(WPARAM, LPARAM) {
  if (!m_bFlat) return Default();
  const CRect client = GetClientRect();
  COMBOBOXINFO info = GetInfo(m_hWnd);
  HWND edit = GetWindow(m_hWnd, GW_CHILD);
  // Marks the whole window as painted. Without an edit child the base class isn't called, and
  // WM_PAINT would otherwise come again without end. With one, only the item's area is made
  // invalid again, so the base paints there and nowhere else.
  ValidateRect(m_hWnd, nullptr);
  if (edit) {
    InvalidateRect(m_hWnd, &info.rcItem, TRUE);
    Default();
  }

  CClientDC context(m_hWnd);
  // Holds only a brush made here. One that comes from the parent stays the parent's and must not
  // be deleted.
  CBrush own;
  HBRUSH background;
  if (m_colors.background == kNoColor) {
    background = AskParent(context);
  } else {
    own.Attach(CreateSolidBrush(m_colors.background));
    background = own;
    SetBkColor(context, m_colors.background);
  }
  if (m_colors.text != kNoColor) SetTextColor(context, m_colors.text);

  // Saved after the colours are set and restored after the fill: the colours remain for PaintText,
  // while the clipping that spares the edit child is gone before the border is drawn.
  SaveDC(context);
  if (edit)
    ExcludeClipRect(context, info.rcItem.left, info.rcItem.top, info.rcItem.right, info.rcItem.bottom);
  RECT inside = {client.left + 1, client.top + 1, info.rcItem.right + 1, client.bottom - 1};
  FillRect(context, &inside, background);
  RestoreDC(context, -1);

  if (!edit) PaintText(context, info.rcItem);
  FrameRect(context, &client, CBrush(CreateSolidBrush(m_colors.border)));
  const RECT& button = info.rcButton;
  PaintButton(context, {button.left, button.top - 1, button.right + 1, button.bottom + 1});
  return 0;
}

void CFlatComboBox::PaintText(HDC context, const RECT& item) {
  int selected = GetCurSel();
  bool isDropped = SendMessage(CB_GETDROPPEDSTATE) != 0;
  if (GetFocus() == m_hWnd && !isDropped && m_bHighlightFocus) {
    FillRect(context, &item, GetSysColorBrush(COLOR_HIGHLIGHT));
    SetTextColor(context, GetSysColor(COLOR_HIGHLIGHTTEXT));
    SetBkColor(context, GetSysColor(COLOR_HIGHLIGHT));
  }

  CString text = !m_strDisplayText.empty() ? m_strDisplayText
                 : selected >= 0           ? GetLBText(selected)
                                           : m_strCueBanner;
  CFont italic;
  HFONT font = m_pFont ? m_pFont : GetFont();
  // The cue banner is drawn in an italic form of the window's own font, even where m_pFont is set.
  if (m_strDisplayText.empty() && selected < 0) {
    LOGFONTW description = {};
    GetObjectW(GetFont(), sizeof(description), &description);
    description.lfItalic = 1;
    italic.Attach(CreateFontIndirectW(&description));
    font = italic;
  }
  // Without a colour for disabled text, the text is mixed half and half with the background set in
  // the context: black on white gives 127 in each channel. This also dims a display text when no
  // entry is selected.
  if (!IsWindowEnabled() || selected < 0)
    SetTextColor(context, m_colors.disabledText != kNoColor
                              ? m_colors.disabledText
                              : BlendColor(GetTextColor(context), GetBkColor(context), 0.5));

  // Declared after `italic`, so it is destroyed first and the font is out of the context before it
  // is deleted.
  SelectedObject usedFont(context, font);
  RECT place = {item.left + g_dpiInfo.ScaleX(1), item.top, item.right - g_dpiInfo.ScaleX(1), item.bottom};
  DrawTextW(context, text.c_str(), -1, &place, DT_NOPREFIX | DT_SINGLELINE | DT_VCENTER);
}

void CFlatComboBox::PaintButton(HDC context, RECT button) {
  if (m_colors.buttonBottom == m_colors.buttonTop)
    FillSolidRect(context, button, m_colors.buttonBottom);
  else
    FillSteps(context, button, m_colors.buttonBottom, m_colors.buttonTop, true);
  Draw3dRect(context, button, m_colors.buttonFrame, m_colors.buttonFrame);

  int x = (button.left + button.right) / 2, y = (button.top + button.bottom) / 2;
  // At 96 dpi the arrow reaches 2 pixels to each side, from one above the middle to one below. At
  // 144 dpi `half` and `drop` are 3, while `top` is still one above, since 1.5 is cut.
  int dpi = g_dpiInfo.GetDpiY(), drop = dpi < 120 ? 1 : dpi < 144 ? 2 : g_dpiInfo.ScaleY(2);
  int half = g_dpiInfo.ScaleX(2), top = y - g_dpiInfo.ScaleY(1);
  const POINT triangle[] = {{x - half, top}, {x, y + drop}, {x + half, top}};
  CPen pen(CreatePen(PS_SOLID, 1, m_colors.arrow));
  CBrush brush(CreateSolidBrush(m_colors.arrow));
  SelectedObject usedPen(context, pen), usedBrush(context, brush);
  Polygon(context, triangle, 3);
}

LRESULT CFlatComboBox::OnSize(WPARAM, LPARAM) {
  LRESULT result = Default();
  // A flat style chosen before there was a window reaches it here.
  ApplyTheme();
  return result;
}

LRESULT CFlatComboBox::OnCtlColor(WPARAM wParam, LPARAM) {
  if (!m_bFlat) return Default();
  auto context = reinterpret_cast<HDC>(wParam);
  if (m_colors.background == kNoColor) return reinterpret_cast<LRESULT>(AskParent(context));
  if (m_colors.text != kNoColor) SetTextColor(context, m_colors.text);
  SetBkColor(context, m_colors.background);
  // The brush is used after this returns, so it has to be a member and not a local.
  return reinterpret_cast<LRESULT>(static_cast<HBRUSH>(m_brBackground));
}

// The parent hears of all this, too.
BOOL CFlatComboBox::OnChildNotify(UINT message, WPARAM wParam, LPARAM lParam, LRESULT* result) {
  if (message != WM_COMMAND) return CComboBox::OnChildNotify(message, wParam, lParam, result);
  int code = HIWORD(wParam);
  if (code == CBN_DROPDOWN) WidenList();
  if (code == CBN_SELCHANGE) m_strDisplayText.clear();
  // The focus matters because PaintText highlights the entry only while the box has it.
  if (code == CBN_SELCHANGE || code == CBN_SETFOCUS || code == CBN_KILLFOCUS) Invalidate();
  return FALSE;
}

void CFlatComboBox::WidenList() {
  CClientDC context(m_hWnd);
  // Texts are measured in the font selected into the context, which would otherwise be the
  // system's default.
  SelectedObject font(context, GetFont());
  auto measure = [&](const CString& text) {
    SIZE size = {};
    GetTextExtentPoint32W(context, text.c_str(), static_cast<int>(text.size()), &size);
    return size.cx;
  };
  int width = 0;
  for (int i = 0; i < GetCount(); ++i)
    width = std::max(width, measure(GetLBText(i)) + GetSystemMetrics(SM_CXVSCROLL));
  // The widest text, the scroll bar and one digit to spare: 120, 17 and 7 pixels give 144. Windows
  // doesn't make the list narrower than the box.
  SendMessage(CB_SETDROPPEDWIDTH, static_cast<WPARAM>(width + measure(u"0")));
}

BOOL CFlatComboBox::PreTranslateMessage(MSG* message) {
  // Ctrl and a letter would choose by that letter.
  bool isList = (GetStyle() & CBS_DROPDOWNLIST) == CBS_DROPDOWNLIST;
  // CBS_DROPDOWNLIST shares its bits with the other two styles, so the masked value is compared as
  // a whole. TRUE ends the message here, for every key pressed with Ctrl and not just for letters.
  if (message->message == WM_KEYDOWN && GetKeyState(VK_CONTROL) < 0 && isList) return TRUE;
  return CComboBox::PreTranslateMessage(message);
}

void CFlatComboBox::GradientFill(HDC context, RECT* area, COLORREF from, COLORREF to, BOOL vertical,
                                 int startPercent, int endPercent) {
  if (from == to) return FillSolidRect(context, *area, from);
  // Measured before `area` shrinks, so both percentages refer to the whole. Of 200 pixels, 25 and
  // 10 percent take 50 and 20, and 130 are left for the steps. The caller's rectangle is left cut
  // down to that middle part.
  int extent = vertical ? area->bottom - area->top : area->right - area->left;
  if (startPercent > 0) {
    RECT band = *area;
    (vertical ? band.bottom : band.right) = (vertical ? area->top : area->left) + extent * startPercent / 100;
    // Vertical steps run upwards from the lower edge, so the band at the top takes the second
    // colour.
    FillSolidRect(context, band, vertical ? to : from);
    (vertical ? area->top : area->left) = vertical ? band.bottom : band.right;
  }
  if (endPercent > 0) {
    RECT band = *area;
    (vertical ? band.top : band.left) = (vertical ? area->bottom : area->right) - extent * endPercent / 100;
    FillSolidRect(context, band, vertical ? from : to);
    (vertical ? area->bottom : area->right) = vertical ? band.top : band.left;
  }
  // Above 100 percent the solid bands overlap and `area` is turned inside out, so there is nothing
  // to fill.
  if (startPercent + endPercent <= 100) FillSteps(context, *area, from, to, vertical);
}
