/*
 * Paints a button from up to four icons and a caption. The style found when the window is attached
 * decides whether it acts as a check box, and that governs the choice of icon, the frame and the
 * layout of the caption. Changes to icons or transparency are stored and followed by a repaint.
 * DrawItem then builds the picture in memory, ground first, then icon, then text, and copies it to
 * the screen in one go.
 */
#include "uploader/controls/GGButton.h"

#include "platform/classlib/Dialog.h"
#include "platform/gdi/Bitmaps.h"
#include "platform/gdi/Blits.h"
#include "platform/gdi/LoadImages.h"
#include "platform/gdi/Shapes.h"
#include "platform/gdi/Text.h"
#include "platform/window/SystemSettings.h"
#include "resources/UploaderNumbers.h"
#include "ui/DpiInfo.h"

namespace {

constexpr int kCaptionGap = 4, kRadioSize = 15;

}  // namespace

CGGButton::CGGButton()
    : m_crDisabledText(GetSysColor(COLOR_GRAYTEXT)),
      m_font(CreateFontW(g_dpiInfo.ScaleYStepped(14), 0, 0, 0, 400, 0, 0, 0, DEFAULT_CHARSET, 3, 2, 2, 0,
                         u"Arial")) {
  m_bDrawBorder = FALSE;
}

void CGGButton::PreSubclassWindow() {
  // Read ahead of the base call, so nothing the base does to the style can change the kind judged
  // below.
  UINT kind = GetStyle() & BS_TYPEMASK;
  CButtonST::PreSubclassWindow();
  // Radio buttons keep their state as check boxes do; their page knows which belong together.
  m_bIsCheckBox = kind != BS_PUSHBUTTON && kind != BS_DEFPUSHBUTTON && kind != BS_OWNERDRAW;
}

// Returns 0 when the icons were taken and 1 when a size could not be read, in which case all four
// are let go. A null `checked` clears the button and still counts as success.
int CGGButton::SetIcons(HICON checked, HICON unchecked, HICON checkedDisabled, HICON uncheckedDisabled) {
  const HICON icons[] = {checked, unchecked, checkedDisabled, uncheckedDisabled};
  bool isRead = true;
  for (size_t i = 0; i < m_stateIcons.size(); ++i) {
    m_stateIcons[i].Release();
    m_stateIcons[i].hIcon = icons[i];
    isRead &= !checked || !icons[i] || GetIconSize(icons[i], &m_stateIcons[i].size);
  }
  if (!isRead || !checked)
    for (ButtonIcon& icon : m_stateIcons) icon.Release();
  Invalidate();
  return isRead ? 0 : 1;
}

void CGGButton::LoadRadioIcons() {
  auto load = [size = g_dpiInfo.ScaleX(kRadioSize)](int number) {
    return static_cast<HICON>(
        LoadImageW(AfxGetResourceHandle(), MAKEINTRESOURCEW(number), IMAGE_ICON, size, size, 0));
  };
  // Should the first icon fail to load, SetIcons clears all four and the button shows its caption
  // alone.
  SetIcons(load(IDI_RADIO_ON), load(IDI_RADIO_OFF), load(IDI_RADIO_ON_DISABLED),
           load(IDI_RADIO_OFF_DISABLED));
}

int CGGButton::SetColor(uint8_t index, COLORREF color) {
  if (index != kColors) return static_cast<int>(CButtonST::SetColor(index, color));
  m_crDisabledText = color;
  Invalidate();
  return 0;
}

void CGGButton::SetDefaultColors() {
  ResetColors();
  SetColor(kColors, GetSysColor(COLOR_GRAYTEXT));
}

void CGGButton::SetDrawTransparent(BOOL transparent) {
  m_bTransparent = transparent;
  Invalidate();
}

int CGGButton::SetCheck(int state) { return static_cast<int>(SetChecked(state)); }

// Missing icons fall back towards `checked`, the one that DrawItem tests for. A disabled,
// unchecked box with only the first two icons shows `unchecked`.
const ButtonIcon& CGGButton::ChooseIcon() const {
  auto& [checked, unchecked, checkedDisabled, uncheckedDisabled] = m_stateIcons;
  if (!m_bIsCheckBox) return !IsHot() && unchecked.hIcon ? unchecked : checked;
  if (IsChecked()) return m_bIsDisabled && checkedDisabled.hIcon ? checkedDisabled : checked;
  return m_bIsDisabled && uncheckedDisabled.hIcon ? uncheckedDisabled : unchecked.hIcon ? unchecked : checked;
}

void CGGButton::DrawItem(DRAWITEMSTRUCT* item) {
  // Starts at 0,0, since it measures the memory picture; the final BitBlt adds the item's place.
  const CRect area(0, 0, item->rcItem.right - item->rcItem.left, item->rcItem.bottom - item->rcItem.top);
  // Made from the item's context, as a fresh memory context would give a monochrome bitmap.
  CBitmap picture(CreateCompatibleBitmap(item->hDC, area.Width(), area.Height()));
  CMemoryDC context(item->hDC);
  SelectedObject usedPicture(context, picture), usedFont(context, m_font);
  m_bIsPressed = (item->itemState & ODS_SELECTED) || (m_bIsCheckBox && IsChecked());
  m_bIsFocused = (item->itemState & ODS_FOCUS) != 0;
  m_bIsDisabled = (item->itemState & ODS_DISABLED) != 0;
  SetBkMode(context, TRANSPARENT);

  CRect inside = area;
  if (m_bTransparent)
    PaintParent(context);
  else
    DrawFace(context, inside);
  if (!m_bIsCheckBox) DrawFrame(context, inside);
  CString text = GetWindowText();
  CRect caption = area;
  if (m_stateIcons[0].hIcon) DrawImage(context, !text.empty(), area, caption);
  if (!text.empty()) DrawText(context, text, caption);
  BitBlt(item->hDC, item->rcItem.left, item->rcItem.top, area.Width(), area.Height(), context, 0, 0, SRCCOPY);
}

void CGGButton::DrawImage(HDC context, bool hasCaption, const CRect& item, CRect& caption) const {
  const ButtonIcon& icon = ChooseIcon();
  int x = hasCaption ? item.left : item.left + (item.Width() - icon.size.cx) / 2;
  int y = item.top + (item.Height() - icon.size.cy) / 2;
  // The caption starts where the icon ends, and DrawItem hands the moved rectangle to DrawText.
  if (hasCaption) caption.left += icon.size.cx;
  // The other kinds have icons of their own for that.
  bool isGrey = m_bIsDisabled && !m_bIsCheckBox;
  DrawStateW(context, nullptr, nullptr, reinterpret_cast<LPARAM>(icon.hIcon), 0, x, y, item.Width(),
             item.Height(), DST_ICON | (isGrey ? DSS_DISABLED : 0));
}

void CGGButton::DrawText(HDC context, const CString& text, CRect area) {
  if (!m_bIsCheckBox) return DrawCaption(context, text, area, area, m_bIsPressed, m_bIsDisabled);
  const CRect whole = area;
  // Measures without drawing and fits `area` to the text, which is then centred: 16 high in 40
  // moves down by 12.
  DrawTextW(context, text.c_str(), -1, &area, DT_WORDBREAK | DT_CALCRECT);
  area.OffsetRect(kCaptionGap, (whole.Height() - area.Height()) / 2);
  SetTextColor(context, m_bIsDisabled ? m_crDisabledText : m_crColors[GetStateColor() + 1u]);
  DrawTextW(context, text.c_str(), -1, &area, DT_WORDBREAK);
  // A negative deflation widens the focus rectangle by 2 on both sides.
  area.DeflateRect(-2, 0);
  if (m_bIsFocused && m_bDrawFlatFocus) DrawFocusRect(context, &area);
}
