/*
 * Paints a push button with a shaded face, a glow and an outline, in colours derived from four
 * base colours. SetColors is the centre: it stores the four, fills the colour table of CButtonST
 * and computes ten shades. SetGradient and SetHoverBorderColor go through it again.
 * CButtonST::DrawItem sets the state members and then calls the overridden drawing methods, which
 * just read what the setters left. SetShades replaces the computed shades until the next
 * SetColors, so it has to be called after the setters that lead there.
 */
#include "ui/buttons/QELButtonST.h"

#include <algorithm>

#include "platform/gdi/Bitmaps.h"
#include "platform/gdi/Gradients.h"
#include "platform/gdi/Shapes.h"
#include "platform/gdi/Text.h"
#include "platform/window/SystemSettings.h"
#include "ui/BlendColor.h"

// Nested in the class, so that the table can name its private handlers.
struct CQELButtonST::Entries {
  static constexpr MessageEntry kEntries[] = {
      OnMessage<&CQELButtonST::OnMouseButton>(WM_LBUTTONDOWN),
      OnMessage<&CQELButtonST::OnMouseButton>(WM_LBUTTONUP),
      OnReflectedMessage<&CQELButtonST::OnCtlColor>(WM_CTLCOLOR),
      OnMessage<&CQELButtonST::OnEraseBkgnd>(WM_ERASEBKGND),
  };
};
constinit const MessageMap CQELButtonST::messageMap = {&CButtonST::messageMap, Entries::kEntries};

namespace {

// COLORREF keeps red in the lowest byte, ARGB keeps blue there, so the channels change places and
// full opacity is added: 0x000080FF becomes 0xFFFF8000.
DWORD ToArgb(COLORREF color) {
  return 0xFF000000u | static_cast<DWORD>(GetRValue(color) << 16 | GetGValue(color) << 8 | GetBValue(color));
}

// Stops at the ends of the range instead of wrapping: 250 moved by 32 gives 255, and 10 moved by
// -32 gives 0.
COLORREF Shifted(COLORREF color, int by) {
  auto shift = [&](uint8_t channel) { return std::clamp(channel + by, 0, 255); };
  return RGB(shift(GetRValue(color)), shift(GetGValue(color)), shift(GetBValue(color)));
}

}  // namespace

CQELButtonST::CQELButtonST() {
  // Image and caption stay where they are when the button is pressed; the face alone shows it.
  m_ptPressedOffset = {0, 0};
  SetColors(GetSysColor(COLOR_3DFACE), GetSysColor(COLOR_BTNTEXT), GetSysColor(COLOR_3DSHADOW),
            GetSysColor(COLOR_3DHIGHLIGHT), FALSE);
}

void CQELButtonST::SetColors(COLORREF face, COLORREF text, COLORREF border, COLORREF hoverBorder,
                             BOOL repaint) {
  m_crBorder = border;
  m_crHoverBorder = hoverBorder;
  m_crFace = face;
  m_crText = text;
  // Pairs of a face and its text colour, so a face has an even index and its text the next one.
  // The first face is halfway between hover border and plain face.
  m_crColors = {BlendColor(hoverBorder, face, 0.5), text, face, text, face, text};
  for (size_t set = 0; set < 2; ++set) {
    COLORREF base = set == 0 ? hoverBorder : face;
    int way = m_bGradient ? 32 : 0;
    // Glow, top and bottom at rest, top and bottom when pressed. A channel of 100 gives 164, 132,
    // 68, 68 and 132. Without a gradient the last four are all 100, and the glow stays at 164.
    const int shifts[] = {64, way, -way, -way, way};
    for (size_t i = 0; i < 5; ++i) m_argbShades[set * 5 + i] = ToArgb(Shifted(base, shifts[i]));
  }
  Repaint(repaint);
}

void CQELButtonST::SetHoverBorderColor(COLORREF color, BOOL repaint) {
  SetColors(m_crFace, m_crText, m_crBorder, color, repaint);
}

void CQELButtonST::SetRoundedCorners(BOOL rounded, BOOL repaint) {
  m_bRoundedCorners = rounded;
  Repaint(repaint);
}

void CQELButtonST::SetGradient(BOOL gradient, BOOL repaint) {
  m_bGradient = gradient;
  // The shades depend on m_bGradient, so they have to be computed again.
  SetColors(m_crFace, m_crText, m_crBorder, m_crHoverBorder, repaint);
}

void CQELButtonST::SetOutlineOnly(BOOL outlineOnly, BOOL repaint) {
  m_bOutlineOnly = outlineOnly;
  // Makes DrawItem call DrawFace for a pressed button even if it is transparent, so that the
  // outline appears.
  SetPressedBackground(TRUE, FALSE);
  Repaint(repaint);
}

void CQELButtonST::SetShades(const std::array<COLORREF, 10>& colors) {
  std::ranges::transform(colors, m_argbShades.begin(), ToArgb);
}

// The parent is told before the button itself handles the click, and gets the control's ID with
// it. It has to leave the button alive, since Default() still needs it.
LRESULT CQELButtonST::OnMouseButton(WPARAM, LPARAM) {
  if (m_nNotifyMessage)
    SendMessageW(::GetParent(m_hWnd), m_nNotifyMessage, static_cast<WPARAM>(GetDlgCtrlID(m_hWnd)),
                 GetCurrentMessage().message == WM_LBUTTONDOWN);
  return Default();
}

void CQELButtonST::Outline(HDC context, const RECT& area, COLORREF color) const {
  CPen pen(CreatePen(PS_SOLID, 1, color));
  // The hollow brush keeps what is inside the outline.
  SelectedObject usedPen(context, pen), hollow(context, GetStockObject(NULL_BRUSH));
  if (m_bRoundedCorners)
    RoundRect(context, area.left, area.top, area.right, area.bottom, 5, 5);
  else
    Rectangle(context, area.left, area.top, area.right, area.bottom);
}

namespace {

// Five pixels from each side inwards, over what is there.
void DrawGlow(Gdiplus::Graphics& graphics, const Gdiplus::RectF& area, DWORD color) {
  using namespace Gdiplus;
  constexpr REAL kWidth = 5;
  // The same colour with an alpha of 0, so the glow fades in opacity and not towards black.
  Color bright(color), clear(color & 0xFFFFFF);
  RectF left(area.X, area.Y, kWidth, area.Height), top(area.X, area.Y, area.Width, kWidth);
  RectF right(area.X + area.Width - kWidth, area.Y, kWidth, area.Height);
  RectF bottom(area.X, area.Y + area.Height - kWidth, area.Width, kWidth);
  auto point = [](REAL x, REAL y) { return Point(static_cast<int>(x), static_cast<int>(y)); };

  LinearGradientBrush fromLeft(left, bright, clear, LinearGradientModeHorizontal);
  graphics.FillRectangle(&fromLeft, left);
  // A gradient brush repeats beyond its ends. Starting one pixel before the strip keeps the seam,
  // a bright line, out of it.
  LinearGradientBrush toRight(point(right.X - 1, area.Y), point(right.X + kWidth, area.Y), clear, bright);
  graphics.FillRectangle(&toRight, right);
  LinearGradientBrush fromTop(top, bright, clear, LinearGradientModeVertical);
  graphics.FillRectangle(&fromTop, top);
  LinearGradientBrush toBottom(point(area.X, bottom.Y - 1), point(area.X, bottom.Y + kWidth), clear, bright);
  graphics.FillRectangle(&toBottom, bottom);
}

}  // namespace

DWORD CQELButtonST::DrawFace(HDC context, CRect& area) {
  if (m_bOutlineOnly) {
    Outline(context, area, m_crHoverBorder);
    return 0;
  }
  CRect client = GetClientRect();
  // Leaves a rim of one pixel for the outline that DrawFrame draws.
  client.DeflateRect(1, 1);
  Gdiplus::RectF inside(static_cast<float>(client.left), static_cast<float>(client.top),
                        static_cast<float>(client.Width()), static_cast<float>(client.Height()));
  const DWORD* shades = &m_argbShades[m_bHoverColorFace ? 0 : 5];
  // The plain face always reacts to mouse and press; the one in the hover colour does so only with
  // m_bStateEffects.
  bool hasEffects = !m_bHoverColorFace || m_bStateEffects;
  // Points at a pair, top and then bottom. With a gradient, the pressed pair is the resting one
  // upside down.
  const DWORD* face = m_bIsPressed && hasEffects ? shades + 3 : shades + 1;

  Gdiplus::Graphics graphics(context);
  Gdiplus::LinearGradientBrush brush(inside, face[0], face[1], Gdiplus::LinearGradientModeVertical);
  graphics.FillRectangle(&brush, inside);
  if (!m_bIsPressed && m_bMouseOnButton && hasEffects && !m_bNoGlow) DrawGlow(graphics, inside, shades[0]);
  return 0;
}

DWORD CQELButtonST::DrawFrame(HDC context, const RECT& area) {
  bool isHighlighted = (m_bIsPressed && m_bPressedHighlight) || (m_bIsFocused && m_bFocusHighlight) ||
                       (m_bMouseOnButton && m_bHoverHighlight);
  // A highlight draws the frame even when the button has no border otherwise.
  if (isHighlighted || m_bDrawBorder) Outline(context, area, isHighlighted ? m_crHoverBorder : m_crBorder);
  constexpr UINT kHovered = 4982, kNotHovered = 4983;
  if (m_pHoverNotifyWnd)
    m_pHoverNotifyWnd->SendMessage(m_bMouseOnButton ? kHovered : kNotHovered, reinterpret_cast<WPARAM>(this));
  return 0;
}

namespace {

// A blank behind the first hyphen of a word of more than 15 letters, so that the word can break there.
void BreakHyphenated(CString& text) {
  size_t hyphen = text.find(u'-');
  // Leaves the text alone if the hyphen is missing, comes last or has fewer than two characters
  // before it, as in "e-mail".
  if (hyphen == CString::npos || hyphen <= 1 || hyphen + 1 >= text.size()) return;
  size_t before = text.rfind(u' ', hyphen), after = text.find(u' ', hyphen);
  size_t first = before == CString::npos ? 0 : before + 1, end = after == CString::npos ? text.size() : after;
  // "drag-and-droppable" has 18 characters and becomes "drag- and-droppable"; words of up to 15
  // stay whole.
  if (end - first > 15) text.insert(hyphen + 1, 1, u' ');
}

}  // namespace

void CQELButtonST::DrawCaption(HDC context, const CString& caption, const CRect&, CRect& area, bool isPressed,
                               bool isDisabled) {
  if (isPressed && !m_bIsCheckBox) area.OffsetRect(m_ptPressedOffset.x, m_ptPressedOffset.y);
  CString text = caption;
  if (m_bBreakLongHyphenated) BreakHyphenated(text);
  const CRect whole = area;
  DrawTextW(context, text.c_str(), -1, &area, DT_WORDBREAK | DT_CENTER | DT_CALCRECT);
  area.OffsetRect(0, (whole.Height() - area.Height()) / 2);
  // Measuring may have narrowed the rectangle, so the full width comes back for DT_CENTER to work
  // in. Text that is too high is cut: 32 pixels in a height of 20 would run from -6 to 26 and are
  // held to 0 to 20.
  area = {whole.left, std::max(LONG{0}, area.top), whole.right, std::min(whole.bottom, area.bottom)};

  SetBkMode(context, TRANSPARENT);
  if (isDisabled) {
    // Halfway between text and face, so the caption looks faded on any pair of colours.
    SetTextColor(context, BlendColor(m_crColors[kNormalText], m_crColors[kNormalFace], 0.5));
  } else {
    uint8_t face = GetStateColor();
    SetTextColor(context, m_crColors[face + 1u]);
    SetBkColor(context, m_crColors[face]);
  }
  DrawTextW(context, text.c_str(), -1, &area, DT_WORDBREAK | DT_CENTER);
}
