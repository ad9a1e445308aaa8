// Measuring and drawing menu items, in the classic and in the flat style.
#include <algorithm>
#include <optional>

#include "platform/gdi/Blits.h"
#include "platform/gdi/Fonts.h"
#include "platform/gdi/Shapes.h"
#include "platform/gdi/Text.h"
#include "platform/window/SystemSettings.h"
#include "ui/menu/BCMenu.h"
#include "ui/menu/MenuMarks.h"

namespace {

constexpr int kFlatPad = 7, kClassicPad = 4;  // around pictures, both sides together
constexpr int kCheckBox = 16;                 // of the flat style

CFont MakeMenuFont() {
  NONCLIENTMETRICSW metrics = {.cbSize = sizeof(metrics)};
  SystemParametersInfoW(SPI_GETNONCLIENTMETRICS, sizeof(metrics), &metrics, 0);
  return CFont(CreateFontIndirectW(&metrics.lfMenuFont));
}

// Takes what is drawn on a part of another context, in the same places, and shows it at once when it goes.
class BCMenuMemDC {
 public:
  BCMenuMemDC(HDC target, const CRect& area)
      : m_target(target),
        m_area(area),
        m_memory(target),
        m_bitmap(CreateCompatibleBitmap(target, area.Width(), area.Height())),
        m_used(m_memory, m_bitmap) {
    SetWindowOrgEx(m_memory, area.left, area.top, nullptr);
  }
  ~BCMenuMemDC() {
    BitBlt(m_target, m_area.left, m_area.top, m_area.Width(), m_area.Height(), m_memory, m_area.left,
           m_area.top, SRCCOPY);
  }
  BCMenuMemDC(const BCMenuMemDC&) = delete;
  BCMenuMemDC& operator=(const BCMenuMemDC&) = delete;
  operator HDC() const { return m_memory; }

 private:
  HDC m_target;
  CRect m_area;
  CMemoryDC m_memory;
  CBitmap m_bitmap;
  SelectedObject m_used;
};

void DrawLine(HDC context, CRect area, int left) {
  area.top += area.Height() >> 1;
  area.left = left;
  DrawEdge(context, &area, EDGE_ETCHED, BF_TOP);
}

void DrawLabel(HDC context, const CString& text, CRect area, int iconWidth, COLORREF color) {
  if (text.empty()) return;
  constexpr UINT kFormat = DT_VCENTER | DT_SINGLELINE;
  size_t first = text.find(u'\t'), last = text.rfind(u'\t');
  if (first != text.npos) area.right -= iconWidth;
  int mode = SetBkMode(context, TRANSPARENT);
  SetTextColor(context, color);
  DrawTextW(context, text.substr(0, first).c_str(), -1, &area, kFormat);
  if (first != text.npos) DrawTextW(context, text.substr(last + 1).c_str(), -1, &area, kFormat | DT_RIGHT);
  SetBkMode(context, mode);
}

// Whether the item has a picture of its own for being checked.
bool HasCheckedMark(const DRAWITEMSTRUCT& item) {
  MENUITEMINFOW info = {.cbSize = sizeof(info), .fMask = MIIM_CHECKMARKS};
  GetMenuItemInfoW(reinterpret_cast<HMENU>(item.hwndItem), item.itemID, FALSE, &info);
  return info.hbmpChecked != nullptr;
}

void DrawMark(HDC context, int x, int y, bool isDot) {
  (isDot ? DrawDot : DrawTick)(context, x, y, GetSysColor(COLOR_MENUTEXT));
}

int Middle(int room, int size) { return std::max(0, (room - size + 1) / 2); }

}  // namespace

// Which picture stands in front of the text, if any.
struct BCMenu::ItemImage {
  HIMAGELIST list = nullptr;
  int index = -1, faded = -1, shadow = -1;
  bool isCheck = false;  // in place of a tick
  bool isTick = false;

  explicit operator bool() const { return list; }
  void Draw(HDC context, int x, int y, int which) const {
    ImageList_DrawEx(list, which, context, x, y, 0, 0, CLR_NONE, CLR_NONE, ILD_TRANSPARENT);
  }
};

BCMenu::ItemImage BCMenu::FindImage(const DRAWITEMSTRUCT& item, const BCMenuData* record, bool isFlat) const {
  ItemImage image;
  if (record && record->m_nImageSource >= 0) {
    image.list = record->m_pImageList;
    image.index = record->m_nImageIndex;
    // The other forms stand at once behind a single picture.
    if (image.index == 0 && ImageList_GetImageCount(image.list) == 3) image.faded = 1, image.shadow = 2;
  } else if (record && record->m_nSharedImageIndex >= 0) {
    image.list = s_sharedImages;
    image.index = record->m_nSharedImageIndex;
    if (HasImageVariants(image.index)) image.faded = image.index + 1, image.shadow = image.index + 2;
  } else if (item.itemState & ODS_CHECKED) {
    image.list = m_look->m_pCheckImages;
    image.isCheck = image.list != nullptr;
    image.isTick = !image.isCheck;
    image.index = item.itemState & ODS_SELECTED ? 1 : 0;
  }
  if (!isFlat) image.faded = image.shadow = -1;
  return image;
}

void BCMenu::MeasureItem(MEASUREITEMSTRUCT* item) {
  const BCMenuData* record = BCMenuData::FromItemData(item->itemData);
  int width = m_look->m_nIconWidth, pad = IsFlatStyle() ? kFlatPad : kClassicPad;
  int height = m_look->m_nIconHeight + pad, line = GetSystemMetrics(SM_CYMENU);
  if (record && record->IsSeparator()) {
    item->itemWidth = 0;
    item->itemHeight = static_cast<UINT>(std::max(height / 2, line >> 1));
    return;
  }
  CFont font = MakeMenuFont();
  CClientDC screen(nullptr);
  std::optional<SelectedObject> used;
  if (HasNewShell()) used.emplace(screen, font);
  SIZE size = {};
  CString text = record ? record->GetText() : CString();
  if (!text.empty()) GetTextExtentPoint32W(screen, text.c_str(), static_cast<int>(text.size()), &size);
  item->itemWidth = static_cast<UINT>(IsFlatStyle() ? width + 8 + size.cx + pad : size.cx + 1 + 2 * width);
  item->itemHeight = static_cast<UINT>(std::max(line, height));
}

void BCMenu::DrawItem(DRAWITEMSTRUCT* item) {
  bool hasPalette = GetDeviceCaps(item->hDC, RASTERCAPS) & RC_PALETTE;
  if (IsFlatStyle() && !hasPalette)
    DrawFlatItem(item);
  else
    DrawClassicItem(item);
}

void BCMenu::DrawDisabledImage(HDC context, POINT place, const ItemImage& image, COLORREF background) const {
  CBitmap bitmap;
  GetImageBitmap(context, image.list, image.index, bitmap);
  CMemoryDC source(context);
  SelectedObject used(source, bitmap);
  SIZE size = {m_look->m_nIconWidth, m_look->m_nIconHeight};
  (m_look->m_bHdcEmboss ? EmbossImageHdc : EmbossImage)(context, place, size, source, background);
}

void BCMenu::DrawClassicItem(DRAWITEMSTRUCT* item) {
  HDC context = item->hDC;
  const CRect area = item->rcItem;
  const BCMenuData* record = BCMenuData::FromItemData(item->itemData);
  const COLORREF menu = GetSysColor(IsThemedXP() ? COLOR_3DFACE : COLOR_MENU);
  if (record && record->IsSeparator()) {
    FillSolidRect(context, area, menu);
    return DrawLine(context, area, area.left);
  }
  const bool isSelected = item->itemState & ODS_SELECTED, isGrayed = item->itemState & ODS_GRAYED;
  const bool isChecked = item->itemState & ODS_CHECKED;
  const int width = m_look->m_nIconWidth, height = m_look->m_nIconHeight;
  const ItemImage image = FindImage(*item, record, false);

  FillSolidRect(context, area, menu);
  if (isSelected) {
    CRect highlight = area;
    if (image || isChecked) highlight.left += 5 + width;
    FillSolidRect(context, highlight, GetSysColor(COLOR_HIGHLIGHT));
  }

  const int dy = std::max(0, (area.Height() - height - 4) / 2);
  const int x = area.left, y = area.top + dy;
  const CRect inner(x + 1, y + 1, x + 3 + width, y + 3 + height), outer(x, y, x + 4 + width, y + 4 + height);
  const COLORREF light = GetSysColor(COLOR_3DHIGHLIGHT), shadow = GetSysColor(COLOR_3DSHADOW);
  if (image && isGrayed && !image.isCheck) {
    DrawDisabledImage(context, {x + 2, y + 2}, image, menu);
  } else if (image) {
    const bool isPressed = isChecked && !image.isCheck, isRaised = isSelected && !isPressed && !image.isCheck;
    if (isPressed && !isSelected) FillSolidRect(context, inner, TintColor(menu, 0.6));
    if (isPressed && HasNewShell()) Draw3dRect(context, outer, shadow, light);
    if (isRaised && HasNewShell()) Draw3dRect(context, outer, light, shadow);
    image.Draw(context, x + 2, y + 2, image.index);
  }
  if (image.isTick) {
    CRect box(x + 1, y + 2, x + 1 + width, y + 2 + height);
    FillSolidRect(context, box, isSelected ? menu : TintColor(menu, 0.6));
    if (HasNewShell()) DrawEdge(context, &box, BDR_SUNKENOUTER, BF_RECT);
    bool isDot = HasCheckedMark(*item);
    // In the middle of boxes for larger pictures, too.
    DrawMark(context, box.left + (isDot ? 5 : 4) + (width - 16) / 2, box.top + 4 + (height - 15) / 2, isDot);
  }

  CRect text(area.left + width + 9, area.top - 1, area.right, area.bottom - 1);
  const CString label = record ? record->GetText() : CString();
  COLORREF color = GetSysColor(isSelected ? COLOR_HIGHLIGHTTEXT : COLOR_MENUTEXT);
  if (isGrayed && !isSelected) {
    CRect below = text;
    below.OffsetRect(1, 1);
    DrawLabel(context, label, below, width, light);
  }
  if (isGrayed) color = isSelected ? menu : GetSysColor(COLOR_GRAYTEXT);
  DrawLabel(context, label, text, width, color);
}

void BCMenu::DrawFlatItem(DRAWITEMSTRUCT* item) {
  const CRect area = item->rcItem;
  const BCMenuData* record = BCMenuData::FromItemData(item->itemData);
  const bool isXP = IsThemedXP();
  const COLORREF window = GetSysColor(COLOR_WINDOW), highlight = GetSysColor(COLOR_HIGHLIGHT);
  const COLORREF column = isXP ? GetSysColor(COLOR_3DFACE) : TintColor(GetSysColor(COLOR_3DFACE), 0.25);
  const COLORREF selection = TintColor(highlight, isXP ? 0.7 : 0.85);
  const int width = m_look->m_nIconWidth, height = m_look->m_nIconHeight, columnWidth = width + kFlatPad;
  const CRect columnArea(area.left, area.top, area.left + columnWidth, area.bottom);
  if (record && record->IsSeparator()) {
    FillSolidRect(item->hDC, area, window);
    DrawLine(item->hDC, area, columnArea.right + kFlatPad);
    return FillSolidRect(item->hDC, columnArea, column);
  }

  const bool isGrayed = item->itemState & ODS_GRAYED, isChecked = item->itemState & ODS_CHECKED;
  // What is disabled is never highlighted.
  DRAWITEMSTRUCT shown = *item;
  if (isGrayed) shown.itemState &= ~ODS_SELECTED;
  const bool isSelected = shown.itemState & ODS_SELECTED;
  const ItemImage image = FindImage(shown, record, true);
  CFont font;
  std::optional<BCMenuMemDC> memory;
  std::optional<SelectedObject> usedFont;
  if (isGrayed) {
    font = MakeMenuFont();
    memory.emplace(item->hDC, area);
    usedFont.emplace(*memory, font);
  }
  HDC context = memory ? static_cast<HDC>(*memory) : item->hDC;

  FillSolidRect(context, area, isSelected ? selection : window);
  if (isSelected)
    Draw3dRect(context, area, highlight, highlight);
  else
    FillSolidRect(context, columnArea, column);

  const CRect box(area.left + 1, area.top + 1, area.left + columnWidth - 1, area.bottom - 1);
  const int x = area.left + Middle(columnWidth, width), y = area.top + Middle(area.Height(), height);
  if (image.isCheck) {
    FillSolidRect(context, box, column);
    image.Draw(context, x, y, image.index);
  } else if (image && isGrayed) {
    DrawDisabledImage(context, {x, y}, image, column);
  } else if (image && isSelected) {
    FillSolidRect(context, box, selection);
    if (isChecked) {
      Draw3dRect(context, box, highlight, highlight);
      image.Draw(context, x - 1, y - 1, image.index);
    } else if (image.shadow >= 0) {
      image.Draw(context, x + 1, y + 1, image.shadow);
      image.Draw(context, x - 1, y - 1, image.index);
    } else {
      image.Draw(context, x, y, image.index);
    }
  } else if (image && isChecked) {
    FillSolidRect(context, box, TintColor(highlight, 0.85));
    Draw3dRect(context, box, highlight, highlight);
    image.Draw(context, x - 1, y - 1, image.index);
  } else if (image) {
    FillSolidRect(context, box, column);
    image.Draw(context, x, y, image.faded >= 0 ? image.faded : image.index);
  }
  if (image.isTick) {
    const int left = area.left + Middle(columnWidth, kCheckBox),
              top = area.top + Middle(area.Height(), kCheckBox);
    const CRect check(left, top, left + kCheckBox, top + kCheckBox);
    FillSolidRect(context, check, TintColor(highlight, 0.85));
    Draw3dRect(context, check, highlight, highlight);
    DrawMark(context, left + 5, top + 4, HasCheckedMark(*item));
  }

  const COLORREF gray = GetSysColor(COLOR_GRAYTEXT);
  const COLORREF color = !isGrayed ? GetSysColor(COLOR_MENUTEXT) : isXP ? gray : TintColor(gray, 0.4);
  DrawLabel(context, record ? record->GetText() : CString(),
            {area.left + columnWidth + 8, area.top - 1, area.right, area.bottom - 1}, width, color);
}
