/*
 * Lays out, places, paints and scrolls the window of one open menu level. The constructor measures
 * the items into rows, so the size is known before Open or OpenBeside passes a rectangle to Show,
 * which creates the window. From then on hit testing, selection and painting go through GetRow,
 * which shifts a row's fixed top by the scroll offset. Items are read from the menu anew whenever
 * they are needed, while the rows stay as first measured; the same index leads to both.
 */
#include "platform/menu/PopupWindow.h"

#include <algorithm>
#include <utility>

#include "platform/controls/OwnerDraw.h"
#include "platform/controls/SoftShapes.h"
#include "platform/gdi/Blits.h"
#include "platform/gdi/DeviceContexts.h"
#include "platform/gdi/Fonts.h"
#include "platform/gdi/RectList.h"
#include "platform/gdi/Shapes.h"
#include "platform/gdi/Text.h"
#include "platform/menu/PopupMenu.h"
#include "platform/window/Messages.h"
#include "platform/window/Repaint.h"
#include "platform/window/SystemSettings.h"

namespace platform {

namespace {

// Set only while Measure waits for the owner's answer to WM_MEASUREITEM.
HMENU s_measured = nullptr;

}  // namespace
HMENU GetMeasuredMenu() { return s_measured; }

namespace {

// What plain items have on both sides of their text: the check mark, and the sign of a menu below.
int MarkWidth() { return Scaled(26); }
int EndWidth() { return Scaled(20); }
int ArrowsHeight() { return Scaled(16); }

// Before the tab, and behind it.
std::pair<std::u16string, std::u16string> Split(const std::u16string& text) {
  // "Open\tCtrl+O" gives "Open" and "Ctrl+O"; without a tab the second part is empty.
  size_t tab = text.find(u'\t');
  if (tab == text.npos) return {text, u""};
  return {text.substr(0, tab), text.substr(tab + 1)};
}

// Owners paint their items on grounds of their own.
COLORREF ReadableOn(HDC context, int x, int y) {
  COLORREF ground = GetPixel(context, x, y);
  // The weights add up to 10, so the range is 0 to 2550 and 1280 lies about in the middle. Pure
  // blue gives 255 and gets the light text, pure green gives 1530 and gets the menu's text color.
  int brightness = GetRValue(ground) * 3 + GetGValue(ground) * 6 + GetBValue(ground);
  return GetSysColor(ground != CLR_INVALID && brightness < 1280 ? COLOR_HIGHLIGHTTEXT : COLOR_MENUTEXT);
}

void DrawSign(HDC context, const RECT& row, bool isEnabled) {
  double y = (row.top + row.bottom) / 2.0, x = row.right - ScaledSize(9), reach = ScaledSize(3.5);
  // The ground is sampled close to the row's upper right corner, so the item must have been
  // painted before.
  COLORREF color = isEnabled ? ReadableOn(context, row.right - 2, row.top + 2) : GetSysColor(COLOR_GRAYTEXT);
  DrawStroke(context, {{x - reach / 2, y - reach}, {x + reach / 2, y}, {x - reach / 2, y + reach}},
             ScaledSize(1.3), color);
}

void DrawPlainItem(HDC context, const MenuItem& item, const RECT& row, bool isSelected) {
  // A disabled item keeps the menu's ground even when selected, and the choice of the text color
  // below follows the same order.
  FillRect(context, &row, GetSysColorBrush(isSelected && item.IsEnabled() ? COLOR_HIGHLIGHT : COLOR_MENU));
  if (item.IsSeparator()) {
    int y = (row.top + row.bottom) / 2;
    RECT line = {row.left + MarkWidth(), y, row.right - Scaled(4), y + 1};
    FillRect(context, &line, GetSysColorBrush(COLOR_3DSHADOW));
    return;
  }
  COLORREF color = GetSysColor(!item.IsEnabled() ? COLOR_GRAYTEXT
                               : isSelected      ? COLOR_HIGHLIGHTTEXT
                                                 : COLOR_MENUTEXT);
  if (item.flags & MF_CHECKED) {
    double x = row.left + MarkWidth() / 2.0, y = (row.top + row.bottom) / 2.0, unit = ScaledSize(1);
    DrawStroke(context, {{x - 4 * unit, y}, {x - unit, y + 3 * unit}, {x + 4 * unit, y - 3 * unit}},
               1.5 * unit, color);
  }
  SetBkMode(context, TRANSPARENT);
  SetTextColor(context, color);
  auto [label, accelerator] = Split(item.text);
  // Both parts share this rectangle, one aligned left and one right. They stay apart because
  // Measure adds a gap when there is an accelerator.
  RECT text = {row.left + MarkWidth(), row.top, row.right - EndWidth(), row.bottom};
  DrawTextW(context, label.c_str(), -1, &text, DT_SINGLELINE | DT_VCENTER);
  DrawTextW(context, accelerator.c_str(), -1, &text, DT_SINGLELINE | DT_VCENTER | DT_RIGHT);
}

}  // namespace

PopupWindow::PopupWindow(HMENU menu, HWND owner, int opener)
    : m_menu(menu), m_owner(owner), m_opener(opener) {
  // Each row starts where the last one ends: heights of 24, 8 and 24 give tops of 0, 24 and 32. A
  // height of at least 1 keeps every row from being empty, also when an owner answers 0.
  for (int i = 0; i < Count(); ++i) {
    SIZE size = Measure(GetItem(i));
    m_rows.push_back({GetHeight(), std::max<int>(1, size.cy)});
    m_width = std::max<int>(m_width, size.cx);
  }
}

SIZE PopupWindow::Measure(const MenuItem& item) const {
  if (item.IsOwnerDrawn()) {
    MEASUREITEMSTRUCT request = {.CtlType = ODT_MENU, .itemID = item.id, .itemData = item.data};
    // The former value is put back afterwards, as the owner may cause another menu to be measured
    // while it answers.
    HMENU before = std::exchange(s_measured, m_menu);
    SendMessageW(m_owner, WM_MEASUREITEM, 0, reinterpret_cast<LPARAM>(&request));
    s_measured = before;
    // Owners count on the room that a check mark takes.
    constexpr UINT kMost = 1 << 14;
    // The limit applies before the cast, so that a width of 0xFFFFFFFF becomes 16384 and not -1,
    // and the sums of heights stay small.
    return {static_cast<LONG>(std::min(request.itemWidth, kMost)) + Scaled(15),
            static_cast<LONG>(std::min(request.itemHeight, kMost))};
  }
  int height = GetSystemMetrics(SM_CYMENU) + Scaled(4);
  // A separator has no say in the menu's width.
  if (item.IsSeparator()) return {0, height / 3};
  HDC context = GetDC(nullptr);
  int width = MarkWidth() + EndWidth();
  auto [label, accelerator] = Split(item.text);
  // DT_CALCRECT only grows the empty area to the size of the text and draws nothing. Widths add
  // up, while the highest part decides the height.
  for (const std::u16string& part : {label, accelerator}) {
    RECT area = {0, 0, 0, 0};
    if (part.empty()) continue;
    DrawTextW(context, part.c_str(), -1, &area, DT_SINGLELINE | DT_CALCRECT);
    width += area.right;
    height = std::max<int>(height, area.bottom);
  }
  ReleaseDC(nullptr, context);
  return {width + (accelerator.empty() ? 0 : Scaled(24)), height};
}

int PopupWindow::Count() const { return std::max(0, GetMenuItemCount(m_menu)); }

MenuItem PopupWindow::GetItem(int index) const {
  auto menu = std::dynamic_pointer_cast<Menu>(FindObject(m_menu));
  // A menu that is gone and an index outside both answer a separator. Select relies on this: for
  // -1 it gets one and clears the selection.
  bool isThere = menu && index >= 0 && static_cast<size_t>(index) < menu->items.size();
  return isThere ? menu->items[static_cast<size_t>(index)] : MenuItem{.flags = MF_SEPARATOR};
}

namespace {

RECT ScreenArea() {
  RECT area = {};
  SystemParametersInfoW(SPI_GETWORKAREA, 0, &area, 0);
  return area;
}

}  // namespace

// Cuts the place to the work area's size first and then shifts it inside. With a work area from 0
// to 1080, a place from 900 to 1200 moves up to 780; one that is 1500 high becomes 1080 high,
// starts at 0 and counts as cut.
bool PopupWindow::Show(RECT place) {
  RECT screen = ScreenArea();
  int width = std::min(place.right - place.left, screen.right - screen.left);
  int height = std::min(place.bottom - place.top, screen.bottom - screen.top);
  m_isCut = height < place.bottom - place.top;
  int x = std::max(screen.left, std::min(place.left, screen.right - width));
  int y = std::max(screen.top, std::min(place.top, screen.bottom - height));
  m_window = CreateWindowExW(WS_EX_NOACTIVATE | WS_EX_TOPMOST, kClass, u"", WS_POPUP | WS_BORDER, x, y, width,
                             height, m_owner, nullptr, nullptr, nullptr);
  // Shown without being activated.
  ShowWindow(m_window, SW_SHOWNA);
  return m_window != nullptr;
}

bool PopupWindow::Open(POINT corner, bool isLeft) {
  if (m_rows.empty()) return false;
  int border = 2 * GetSystemMetrics(SM_CXBORDER), width = m_width + border, height = GetHeight() + border;
  if (isLeft) corner.x -= width;
  RECT owner = {};
  GetWindowRect(m_owner, &owner);
  // Where the screen ends it goes above the place, and above the button that it dropped down from.
  int top = corner.y == owner.bottom ? owner.top : corner.y;
  // With an owner from 1000 to 1030, a menu 200 high and a work area ending at 1080, the menu
  // would reach 1230, so it starts at 800 instead. If there is no room above either, the corner
  // stays and Show shifts the menu up.
  if (corner.y + height > ScreenArea().bottom && top - height >= ScreenArea().top) corner.y = top - height;
  return Show({corner.x, corner.y, corner.x + width, corner.y + height});
}

bool PopupWindow::OpenBeside(const PopupWindow& above, const RECT& item) {
  if (m_rows.empty()) return false;
  int border = GetSystemMetrics(SM_CXBORDER), width = m_width + 2 * border;
  bool fitsLeft = item.left - width >= ScreenArea().left,
       fitsRight = item.right + width <= ScreenArea().right;
  // Keeps the direction of the level above unless only the other side has room. Where neither side
  // has room it also keeps it, and Show then pushes the window back inside the work area.
  m_isLeft = above.m_isLeft ? fitsLeft || !fitsRight : fitsLeft && !fitsRight;
  int x = m_isLeft ? item.left - width : item.right;
  // The window starts one border higher than the item, so that the first row lines up with it.
  return Show({x, item.top - border, x + width, item.top + GetHeight() + border});
}

RECT PopupWindow::GetRowsArea() const {
  RECT area = {};
  GetClientRect(m_window, &area);
  int ends = m_isCut ? ArrowsHeight() : 0;
  return {area.left, area.top + ends, area.right, area.bottom - ends};
}

RECT PopupWindow::GetRow(int index) const {
  if (index < 0 || static_cast<size_t>(index) >= m_rows.size()) return {};
  RECT area = GetRowsArea();
  const Row& row = m_rows[static_cast<size_t>(index)];
  // The result may lie partly or wholly outside the rows area when scrolled, so callers clip or
  // compare with GetRowsArea.
  int top = area.top + row.top - m_scrolled;
  return {area.left, top, area.right, top + row.height};
}

RECT PopupWindow::GetItemOnScreen(int index) const {
  RECT row = GetRow(index);
  POINT corner = {0, 0};
  ClientToScreen(m_window, &corner);
  return {row.left + corner.x, row.top + corner.y, row.right + corner.x, row.bottom + corner.y};
}

namespace {

bool IsIn(const RECT& area, POINT place) {
  // The place counts as one pixel, which leaves the right and bottom edges outside.
  return !IsEmpty(Common(area, {place.x, place.y, place.x + 1, place.y + 1}));
}

}  // namespace

bool PopupWindow::Contains(POINT screen) const {
  RECT window = {};
  return GetWindowRect(m_window, &window) && IsIn(window, screen);
}

int PopupWindow::FindItem(POINT place) const {
  if (!Contains(place)) return -1;
  ScreenToClient(m_window, &place);
  // Must come before the search, since scrolled rows reach beneath the arrows at the ends.
  if (!IsIn(GetRowsArea(), place)) return -1;
  for (int i = 0; i < static_cast<int>(m_rows.size()); ++i)
    if (IsIn(GetRow(i), place)) return i;
  return -1;
}

void PopupWindow::Select(int index) {
  if (GetItem(index).IsSeparator()) index = -1;
  if (index == m_selected) return;
  // Both the row that loses the selection and the one that gains it are repainted. m_selected
  // already has its new value then, which is what PaintItem compares with.
  for (int changed : {std::exchange(m_selected, index), index}) {
    RECT row = GetRow(changed);
    if (changed >= 0) InvalidateRect(m_window, &row, FALSE);
  }
  if (index < 0) return;
  RECT row = GetRow(index), area = GetRowsArea();
  // Scrolls just far enough to show the whole row: one that ends 24 pixels below the area moves up
  // by 24.
  if (row.top < area.top) Scroll(row.top - area.top);
  if (row.bottom > area.bottom) Scroll(row.bottom - area.bottom);
}

void PopupWindow::Step(int from, int direction) {
  int count = Count();
  for (int i = 0; i < count; ++i) {
    // Adding the count keeps the remainder from going negative: of five items, 0 leads back to 4.
    // The loop tries each item once, the starting one last, so a menu of nothing but separators
    // ends it without a selection.
    from = (from + direction + count) % count;
    if (!GetItem(from).IsSeparator()) return Select(from);
  }
}

void PopupWindow::Scroll(int pixels) {
  RECT area = GetRowsArea();
  // The part of the rows that doesn't fit, and 0 when all of them do; the offset stays between 0
  // and this.
  int most = std::max(0, GetHeight() - (area.bottom - area.top));
  int now = std::clamp(m_scrolled + pixels, 0, most);
  if (std::exchange(m_scrolled, now) != now) InvalidateRect(m_window, nullptr, FALSE);
}

void PopupWindow::ScrollAt(POINT place) {
  if (!m_isCut || !Contains(place)) return;
  ScreenToClient(m_window, &place);
  RECT area = GetRowsArea();
  int step = 3 * GetSystemMetrics(SM_CYMENU);
  if (place.y < area.top) Scroll(-step);
  if (place.y >= area.bottom) Scroll(step);
}

void PopupWindow::PaintItem(HDC context, int index, const RECT& row) const {
  MenuItem item = GetItem(index);
  bool isSelected = index == m_selected;
  if (item.IsOwnerDrawn()) {
    DRAWITEMSTRUCT request = {.CtlType = ODT_MENU, .itemID = item.id, .itemAction = ODA_DRAWENTIRE};
    request.itemState = (isSelected ? ODS_SELECTED : 0) | (item.flags & MF_CHECKED ? ODS_CHECKED : 0) |
                        (item.flags & MF_GRAYED ? ODS_GRAYED | ODS_DISABLED : 0) |
                        (item.flags & MF_DISABLED ? ODS_DISABLED : 0);
    request.hwndItem = reinterpret_cast<HWND>(m_menu);
    request.hDC = context;
    request.rcItem = row;
    request.itemData = item.data;
    // Whatever the owner selects or sets in the context is undone before the sign and the next
    // rows are drawn.
    int saved = SaveDC(context);
    SendMessageW(m_owner, WM_DRAWITEM, 0, reinterpret_cast<LPARAM>(&request));
    RestoreDC(context, saved);
  } else {
    DrawPlainItem(context, item, row, isSelected);
  }
  // Comes last for both kinds of item, because DrawSign reads the ground that they painted.
  if (item.below) DrawSign(context, row, item.IsEnabled());
}

void PopupWindow::PaintEnds(HDC context) const {
  RECT client = {}, area = GetRowsArea();
  GetClientRect(m_window, &client);
  for (bool isTop : {true, false}) {
    RECT end = isTop ? RECT{0, 0, client.right, area.top} : RECT{0, area.bottom, client.right, client.bottom};
    FillRect(context, &end, GetSysColorBrush(COLOR_MENU));
    // With rows 1000 high and 468 visible, an offset of 532 is the end, and the lower arrow turns
    // to the shadow color.
    bool hasMore = isTop ? m_scrolled > 0 : m_scrolled + area.bottom - area.top < GetHeight();
    // The sign of the rise turns the arrow: positive puts its tip above the middle, negative
    // below.
    double x = end.right / 2.0, y = (end.top + end.bottom) / 2.0, rise = ScaledSize(isTop ? 1.75 : -1.75);
    DrawStroke(context,
               {{x - 2 * std::abs(rise), y + rise}, {x, y - rise}, {x + 2 * std::abs(rise), y + rise}},
               ScaledSize(1.3), GetSysColor(hasMore ? COLOR_MENUTEXT : COLOR_3DSHADOW));
  }
}

void PopupWindow::Paint() {
  PAINTSTRUCT paint;
  HDC context = BeginPaint(m_window, &paint);
  if (context) {
    // The ends lie outside the rows area, so they must be painted before the clipping below, which
    // keeps half-scrolled rows off them.
    if (m_isCut) PaintEnds(context);
    RECT area = GetRowsArea();
    IntersectClipRect(context, area.left, area.top, area.right, area.bottom);
    // Goes by the measured rows, not by Count, as an owner may change the menu while drawing. A
    // row whose item has gone is painted as a separator.
    for (int i = 0; i < static_cast<int>(m_rows.size()); ++i) {
      RECT row = GetRow(i);
      if (!IsEmpty(Common(row, Common(area, paint.rcPaint)))) PaintItem(context, i, row);
    }
  }
  EndPaint(m_window, &paint);
}

}  // namespace platform
