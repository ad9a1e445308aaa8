// How the button draws itself.
#include <algorithm>
#include <utility>

#include "platform/gdi/Bitmaps.h"
#include "platform/gdi/Blits.h"
#include "platform/gdi/Shapes.h"
#include "platform/gdi/Text.h"
#include "platform/window/SystemSettings.h"
#include "ui/buttons/ButtonST.h"

// Sets the state members first, because DrawFace, DrawFrame, the image methods and DrawCaption
// read them. DrawFace may shrink area, while captionArea starts as the whole item and is narrowed
// by the image, so the caption has to come after the image.
void CButtonST::DrawItem(DRAWITEMSTRUCT* item) {
  HDC context = item->hDC;
  bool isSelected = item->itemState & ODS_SELECTED;
  // A check box counts as pressed while it is checked. Another button also counts as pressed while
  // its menu is open, which keeps it down during ShowMenu.
  m_bIsPressed = isSelected || (m_bIsCheckBox ? m_nCheck != 0 : m_menuPopup && m_bMenuDisplayed);
  m_bIsFocused = (item->itemState & ODS_FOCUS) != 0;
  m_bIsDisabled = (item->itemState & ODS_DISABLED) != 0;
  CRect area = item->rcItem, captionArea = area;
  SetBkMode(context, TRANSPARENT);

  // While pressed, a transparent button still gets a real face if m_bPressedBackground is set.
  if (m_bTransparent && !(m_bIsPressed && m_bPressedBackground))
    PaintParent(context);
  else
    DrawFace(context, area);
  DrawFrame(context, area);

  CString caption = GetWindowText();
  bool hasCaption = !caption.empty();
  if (m_bDrawArrow)
    DrawArrow(context,
              area.Width() > 16 ? CRect(area.right - 16, area.top, area.right, area.bottom) : CRect());
  // The disabled icon replaces both icon and bitmap. It is drawn with both states false, so it is
  // neither shifted nor given the system's disabled look.
  if (m_bIsDisabled && m_disabledIcon.hIcon) {
    DrawDisabledIconImage(context, hasCaption, area, captionArea, false, false);
  } else {
    if (m_icons[0].hIcon) DrawIconImage(context, hasCaption, area, captionArea, m_bIsPressed, m_bIsDisabled);
    if (m_bitmaps[0].bitmap) {
      // GDI turns the set bits of a monochrome source into the background colour. White there lets
      // SRCAND leave the ground as it is.
      SetBkColor(context, RGB(255, 255, 255));
      DrawBitmapImage(context, hasCaption, area, captionArea, m_bIsPressed, m_bIsDisabled);
    }
  }
  if (hasCaption) DrawCaption(context, caption, area, captionArea, m_bIsPressed, m_bIsDisabled);
  if (m_bIsFocused && (!m_bIsFlat || m_bDrawFlatFocus)) {
    CRect inside = area;
    // Counted from area after DrawFace: where that took one pixel for the black frame, the focus
    // rectangle lies 4 pixels inside the item, else 3.
    inside.DeflateRect(3, 3);
    DrawFocusRect(context, &inside);
  }
}

DWORD CButtonST::DrawFace(HDC context, CRect& area) {
  if (!m_bIsFlat && (m_bIsFocused || m_bIsDefault)) {
    FrameRect(context, &area, static_cast<HBRUSH>(GetStockObject(BLACK_BRUSH)));
    // area belongs to the caller, so the frame drawn next moves inside the black one: 0, 0, 75, 23
    // becomes 1, 1, 74, 22.
    area.DeflateRect(1, 1);
  }
  // GetStateColor gives the index of a face colour; DrawCaption takes the text colour from the
  // index behind it.
  FillSolidRect(context, area, m_crColors[GetStateColor()]);
  return 0;
}

namespace {

// Draws one connected line through the points, of which there must be at least one. LineTo leaves
// out its end point, so the last point itself stays unpainted. The pen is declared before its
// selection and therefore outlives it.
void DrawLines(HDC context, int color, std::initializer_list<POINT> points) {
  CPen pen(CreatePen(PS_SOLID, 1, GetSysColor(color)));
  SelectedObject used(context, pen);
  const POINT* point = points.begin();
  MoveToEx(context, point->x, point->y, nullptr);
  while (++point != points.end()) LineTo(context, point->x, point->y);
}

}  // namespace

DWORD CButtonST::DrawFrame(HDC context, const RECT& area) {
  const auto& [l, t, r, b] = area;
  COLORREF light = GetSysColor(COLOR_3DHIGHLIGHT), shadow = GetSysColor(COLOR_3DSHADOW);
  if (m_bIsFlat) {
    // The first colour is for the top and left edges. Shadow there looks sunken, light there looks
    // raised.
    if (m_bIsPressed && m_bDrawBorder) Draw3dRect(context, area, shadow, light);
    if (!m_bIsPressed && m_bMouseOnButton && m_bDrawBorder) Draw3dRect(context, area, light, shadow);
  } else if (m_bIsPressed) {
    FrameRect(context, &area, GetSysColorBrush(COLOR_3DSHADOW));
  } else {
    DrawLines(context, COLOR_3DHIGHLIGHT, {{l, b - 1}, {l, t}, {r, t}});
    DrawLines(context, COLOR_3DLIGHT, {{l + 1, b - 1}, {l + 1, t + 1}, {r, t + 1}});
    // Drawn after the light lines, so the dark edge wins at the corners they share. Since the end
    // point is left out, the line has to aim at t - 1 to paint the pixel at t.
    DrawLines(context, COLOR_3DDKSHADOW, {{l, b - 1}, {r - 1, b - 1}, {r - 1, t - 1}});
    DrawLines(context, COLOR_3DSHADOW, {{l + 1, b - 2}, {r - 2, b - 2}, {r - 2, t}});
  }
  return 0;
}

void CButtonST::DrawCaption(HDC context, const CString& caption, const CRect&, CRect& area, bool isPressed,
                            bool isDisabled) {
  // Same shift as in PlaceImage, so caption and image move together.
  if (isPressed && !m_bIsCheckBox) area.OffsetRect(m_ptPressedOffset.x, m_ptPressedOffset.y);
  const CRect whole = area;
  auto draw = [&](UINT more = 0) {
    DrawTextW(context, caption.c_str(), -1, &area, DT_WORDBREAK | DT_CENTER | more);
  };
  // Only measures: area shrinks to the text and nothing is painted yet.
  draw(DT_CALCRECT);
  // Centres the measured text in both directions: text of 60 by 16 in a space of 100 by 40 moves
  // by 20 and 12.
  area.OffsetRect((whole.Width() - area.Width()) / 2, (whole.Height() - area.Height()) / 2);
  SetBkMode(context, TRANSPARENT);
  if (isDisabled) {
    // As if pressed into the face.
    area.OffsetRect(1, 1);
    SetTextColor(context, GetSysColor(COLOR_3DHIGHLIGHT));
    // The light copy, one pixel down and to the right, has to come first so that the
    // shadow-coloured text covers it.
    draw();
    area.OffsetRect(-1, -1);
    SetTextColor(context, GetSysColor(COLOR_3DSHADOW));
  } else {
    uint8_t face = GetStateColor();
    SetTextColor(context, m_crColors[face + 1u]);
    SetBkColor(context, m_crColors[face]);
  }
  draw();
}

void CButtonST::DrawArrow(HDC context, const CRect& box) const {
  int x = (box.left + box.right) / 2, y = (box.top + box.bottom) / 2;
  CPen pen(CreatePen(PS_SOLID, 1, m_crArrow));
  SelectedObject used(context, pen);
  for (int i = 0; i < 3; ++i) {
    // Three rows, each one pixel shorter at both ends. With the end point left out they are 5, 3
    // and 1 pixels wide, a triangle pointing down.
    MoveToEx(context, x - 2 + i, y - 1 + i, nullptr);
    LineTo(context, x + 3 - i, y - 1 + i);
  }
}

void CButtonST::DropBackground() {
  if (!m_dcBk) return;
  // GDI does not delete a bitmap that is still selected, so the old one goes back in before the
  // context and our bitmap are deleted. Clearing m_dcBk makes a second call harmless.
  SelectObject(m_dcBk, m_pbmpOldBk);
  DeleteDC(std::exchange(m_dcBk, nullptr));
  m_bmpBk.DeleteObject();
}

// Keeps the context and bitmap while the client size stays the same, and builds new ones after a
// change. The contents are left to the caller to paint.
bool CButtonST::MakeBackground(HDC like) {
  CRect client = GetClientRect();
  SIZE size = {client.Width(), client.Height()};
  if (m_dcBk && size.cx == m_backgroundSize.cx && size.cy == m_backgroundSize.cy) return true;
  DropBackground();
  m_dcBk = CreateCompatibleDC(like);
  // Made like the given context, as a bitmap made like the new memory context would be monochrome.
  // A zero side would also give a monochrome one, hence at least 1.
  m_bmpBk.Attach(CreateCompatibleBitmap(like, std::max(1, client.Width()), std::max(1, client.Height())));
  m_pbmpOldBk = SelectObject(m_dcBk, m_bmpBk);
  m_backgroundSize = size;
  return m_dcBk != nullptr;
}

void CButtonST::EnableTransparency(BOOL repaint) {
  m_bTransparent = TRUE;
  DropBackground();
  Repaint(repaint);
}

void CButtonST::SetPressedBackground(BOOL paint, BOOL repaint) {
  m_bPressedBackground = paint;
  Repaint(repaint);
}

void CButtonST::SetTransparentFill(COLORREF color) {
  m_crTransparentFill = color;
  m_bTransparentFill = TRUE;
}

DWORD CButtonST::CaptureBackground(HDC context) {
  if (!m_bTransparent || !context) return kWrongArgument;
  DropBackground();
  if (!MakeBackground(context)) return kWrongArgument;
  CRect place = GetParent()->ScreenToClient(GetWindowRect());
  // The context has to use the parent's client coordinates: a button at 20, 30 copies from there
  // to 0, 0.
  BitBlt(m_dcBk, 0, 0, m_backgroundSize.cx, m_backgroundSize.cy, context, place.left, place.top, SRCCOPY);
  return kOk;
}

void CButtonST::PaintParent(HDC context) {
  if (!MakeBackground(context)) return;
  const auto& [width, height] = m_backgroundSize;
  if (m_bTransparentFill) {
    FillSolidRect(m_dcBk, {0, 0, width, height}, m_crTransparentFill);
  } else {
    // The parent paints there itself: what stands on its window may be an old picture of this button.
    HWND parent = ::GetParent(m_hWnd);
    CRect place = FromHandle(parent)->ScreenToClient(GetWindowRect());
    POINT old;
    // With the origin at the button's place, what the parent paints at 20, 30 lands at 0, 0 for a
    // button standing there. The old origin must return before the BitBlt below, which reads from
    // 0, 0.
    SetWindowOrgEx(m_dcBk, place.left, place.top, &old);
    SendMessageW(parent, WM_ERASEBKGND, reinterpret_cast<WPARAM>(m_dcBk), 0);
    SetWindowOrgEx(m_dcBk, old.x, old.y, nullptr);
  }
  BitBlt(context, 0, 0, width, height, m_dcBk, 0, 0, SRCCOPY);
}
