// Where a list view's items lie, and how they look.
#include <algorithm>

#include "platform/controls/ListViewControl.h"
#include "platform/controls/SoftShapes.h"
#include "platform/gdi/ImageLists.h"
#include "platform/gdi/Objects.h"
#include "platform/gdi/Text.h"
#include "platform/window/Messages.h"
#include "platform/window/SystemSettings.h"

namespace platform {

int ListViewControl::GetRowWidth() const {
  int width = 0;
  for (const Column& column : m_columns) width += column.width;
  return width;
}

// 0 for icons, so that others can subtract it without asking for the style.
int ListViewControl::GetHeaderHeight() const { return IsReport() ? m_lineHeight + Scaled(10) : 0; }

// A row is at least as wide as the client area, so its selection and its clicks reach the right
// edge even when the columns don't. Its height follows the taller of text and picture: 16 and 20
// give 26 where Scaled(6) is 6.
SIZE ListViewControl::GetCell() const {
  if (!IsReport()) return m_spacing;
  int width = 0, height = 0;
  ImageList_GetIconSize(m_smallImages, &width, &height);
  return {std::max(GetRowWidth(), static_cast<int>(GetClient().right)),
          std::max(m_lineHeight, height) + Scaled(6)};
}

namespace {

// GetCheckEnd and PaintRow share this size, which keeps the clickable part and the drawn box
// together.
int CheckSize() { return Scaled(13); }

}  // namespace

int ListViewControl::GetCheckEnd() const { return HasChecks() ? Scaled(8) + CheckSize() : 0; }

// Unscaled, boxes and pictures 16 wide give 21 + 8 + 16 + 6 = 51; with neither it is 8. The room
// for a picture is kept in rows without one, too, so the texts line up.
int ListViewControl::GetTextStart() const {
  int width = 0, height = 0;
  ImageList_GetIconSize(m_smallImages, &width, &height);
  return GetCheckEnd() + Scaled(8) + (width ? width + Scaled(6) : 0);
}

// At least 1 even in a window narrower than an icon's cell, because GetPlace divides by it.
int ListViewControl::GetItemsPerRow() const {
  return IsReport() ? 1 : std::max(1, static_cast<int>(GetClient().right / m_spacing.cx));
}

// Counts whole rows only: 274 of room and rows of 22 give 12. The minimum of 1 also covers a
// window lower than its header.
int ListViewControl::GetRowsPerPage() const {
  return std::max(1, static_cast<int>((GetClient().bottom - GetHeaderHeight()) / GetCell().cy));
}

// Client coordinates after scrolling, so a place may lie outside the window or under the header.
// With three cells of 100 by 100 in a row and nothing scrolled, item 7 is in column 1 of row 2:
// left 100, top 200.
RECT ListViewControl::GetPlace(int index) const {
  SIZE cell = GetCell();
  int perRow = GetItemsPerRow();
  int left = index % perRow * cell.cx - m_scrolled.x;
  int top = GetHeaderHeight() + index / perRow * cell.cy - m_scrolled.y;
  return {left, top, left + cell.cx, top + cell.cy};
}

int ListViewControl::HitTest(LVHITTESTINFO& test) const {
  test.iItem = -1;
  test.flags = LVHT_NOWHERE;
  // Rows scrolled under the header still have a place there, but mustn't be hit through it.
  if (test.pt.y < GetHeaderHeight()) return -1;
  for (int i = 0; i < Count(); ++i) {
    RECT place = GetPlace(i);
    if (test.pt.x < place.left || test.pt.x >= place.right || test.pt.y < place.top ||
        test.pt.y >= place.bottom)
      continue;
    test.iItem = i;
    // Everything from the row's left end to a little behind the box counts as the box, so a near
    // miss still toggles it.
    bool isOnCheck = HasChecks() && test.pt.x - place.left < GetCheckEnd() + Scaled(4);
    test.flags = isOnCheck ? LVHT_ONITEMSTATEICON : IsReport() ? LVHT_ONITEMLABEL : LVHT_ONITEMICON;
    break;
  }
  return test.iItem;
}

void ListViewControl::ShowItem(int index) {
  if (index >= Count()) return;
  RECT place = GetPlace(index);
  // How far the item sticks out under the header and below the client area; a negative number
  // means that it doesn't. Scrolling down goes no further than -above, so an item taller than the
  // page shows its top: with 50 below and its top 30 under the header's end, it moves by 30.
  int above = GetHeaderHeight() - place.top, below = place.bottom - GetClient().bottom;
  if (above > 0)
    m_scrolled.y -= above;
  else if (below > 0)
    m_scrolled.y += std::min(below, -above);
  else
    return;
  Arrange();
}

// Scroll bars stand there only while they are of use; each takes room that the other may need.
void ListViewControl::Arrange() {
  auto has = [this](DWORD style) { return (GetStyle() & style) != 0; };
  int barWidth = GetSystemMetrics(SM_CXVSCROLL), barHeight = GetSystemMetrics(SM_CYHSCROLL);
  // The room as it would be without bars, so that the result doesn't depend on which ones stand
  // there now.
  int width = GetClient().right + (has(WS_VSCROLL) ? barWidth : 0);
  int height = GetClient().bottom + (has(WS_HSCROLL) ? barHeight : 0) - GetHeaderHeight();
  auto getTotal = [&](int room) {
    int perRow = IsReport() ? 1 : std::max(1, room / static_cast<int>(m_spacing.cx));
    // Rounds up to whole rows: ten icons, four in a row, take three.
    return (Count() + perRow - 1) / perRow * static_cast<int>(GetCell().cy);
  };
  int rowWidth = IsReport() ? GetRowWidth() : 0;
  // The vertical bar is decided first, then the horizontal one with the width that is left, then
  // the vertical one again, as the other may have taken the height it needed. Rows 300 wide in a
  // width of 300 need a horizontal bar once a vertical one of 17 leaves 283.
  bool isTall = getTotal(width) > height;
  bool isWide = rowWidth > width - (isTall ? barWidth : 0);
  isTall = isTall || getTotal(width) > height - (isWide ? barHeight : 0);
  m_bars.Show(ScrollBars::kVertical, isTall);
  m_bars.Show(ScrollBars::kHorizontal, isWide);

  // Measured again, since showing or hiding a bar changes the client area, and with it the number
  // of icons in a row.
  int pageWidth = GetClient().right,
      page = std::max(0, static_cast<int>(GetClient().bottom) - GetHeaderHeight());
  int total = getTotal(pageWidth);
  m_scrolled.x = std::clamp<int>(m_scrolled.x, 0, std::max(0, rowWidth - pageWidth));
  // After deletions or a larger window the old position may lie behind the end: a total of 220 on
  // a page of 200 allows 20 at most.
  m_scrolled.y = std::clamp<int>(m_scrolled.y, 0, std::max(0, total - page));
  m_bars.SetRange(ScrollBars::kHorizontal, rowWidth, pageWidth, m_scrolled.x);
  m_bars.SetRange(ScrollBars::kVertical, total, page, m_scrolled.y);
  m_bars.SetLine(IsReport() ? GetCell().cy : GetCell().cy / 3);
  Repaint();
}

void ListViewControl::FontChanged() {
  m_lineHeight = GetLineHeight();
  Arrange();
}

void ListViewControl::PaintChanges() {
  PAINTSTRUCT paint;
  HDC context = BeginPaint(m_window, &paint);
  if (m_font) SelectObject(context, m_font);
  SetBkMode(context, TRANSPARENT);
  NMLVCUSTOMDRAW draw = {};
  draw.nmcd.dwDrawStage = CDDS_PREPAINT;
  draw.nmcd.hdc = context;
  draw.nmcd.rc = paint.rcPaint;
  // The answer to this first step decides whether the listener is asked about single items below.
  LRESULT wish = Notify(NM_CUSTOMDRAW, draw.nmcd.hdr);
  for (int i = 0; i < Count(); ++i) {
    RECT place = GetPlace(i);
    // Items outside the part to be painted are neither announced nor drawn.
    if (IsEmpty(Common(place, paint.rcPaint))) continue;
    const Item& item = m_items[static_cast<size_t>(i)];
    draw.nmcd.dwDrawStage = CDDS_ITEMPREPAINT;
    draw.nmcd.rc = place;
    draw.nmcd.dwItemSpec = static_cast<UINT_PTR>(i);
    draw.nmcd.uItemState =
        (item.state & LVIS_SELECTED ? CDIS_SELECTED : 0) | (item.state & LVIS_FOCUSED ? CDIS_FOCUS : 0);
    draw.nmcd.lItemlParam = item.data;
    // Only a listener who wished for it is asked, and CDRF_SKIPDEFAULT means that it has drawn the
    // item. It may also have shortened the list, so PaintItem checks the index again.
    bool isDrawn = (wish & CDRF_NOTIFYITEMDRAW) && (Notify(NM_CUSTOMDRAW, draw.nmcd.hdr) & CDRF_SKIPDEFAULT);
    if (!isDrawn) PaintItem(context, i);
  }
  if (IsReport()) PaintHeader(context);
  EndPaint(m_window, &paint);
}

void ListViewControl::PaintItem(HDC context, int index) const {
  if (index >= Count()) return;
  const Item& item = m_items[static_cast<size_t>(index)];
  RECT place = GetPlace(index);
  bool isSelected = item.state & LVIS_SELECTED;
  // The strong colour is for a list with the focus; without it the selection stays visible in a
  // light one.
  bool isStrong = isSelected && HasFocus();
  if (isSelected) FillRect(context, &place, GetSysColorBrush(isStrong ? COLOR_HIGHLIGHT : COLOR_3DLIGHT));
  // What the keys and buttons act on must be seen without a selection, too.
  if ((item.state & LVIS_FOCUSED) && !isSelected && HasFocus())
    FrameRect(context, &place, GetSysColorBrush(COLOR_HIGHLIGHT));
  SetTextColor(context, GetSysColor(!IsEnabled() ? COLOR_GRAYTEXT
                                    : isStrong   ? COLOR_HIGHLIGHTTEXT
                                                 : COLOR_WINDOWTEXT));
  if (IsReport()) return PaintRow(context, index, place);

  int width = 0, height = 0;
  ImageList_GetIconSize(m_images, &width, &height);
  int left = (place.left + place.right - width) / 2, top = place.top + Scaled(4);
  ImageList_DrawEx(m_images, item.image, context, left, top, 0, 0, CLR_NONE, CLR_NONE, ILD_TRANSPARENT);
  // The text gets what is left of the cell under the picture and wraps there.
  place.top = top + height + Scaled(4);
  if (!item.texts.empty())
    DrawTextW(context, item.texts[0].c_str(), -1, &place, DT_CENTER | DT_WORDBREAK | DT_NOPREFIX);
}

void ListViewControl::PaintRow(HDC context, int index, RECT row) const {
  const Item& item = m_items[static_cast<size_t>(index)];
  if (HasChecks()) {
    int top = (row.top + row.bottom - CheckSize()) / 2, right = row.left + GetCheckEnd();
    RECT box = {right - CheckSize(), top, right, top + CheckSize()};
    bool isTicked = item.state & INDEXTOSTATEIMAGEMASK(2);
    constexpr COLORREF kWhite = RGB(255, 255, 255);
    COLORREF accent = GetSysColor(COLOR_HIGHLIGHT);
    // White around the box keeps it apart from a row in the same colour.
    bool isOnAccent = (item.state & LVIS_SELECTED) && HasFocus();
    DrawPanel(context, box, ScaledSize(3),
              isOnAccent ? kWhite
              : isTicked ? accent
                         : RGB(138, 138, 138),
              isTicked ? accent : kWhite);
    if (isTicked) DrawTick(context, box, kWhite);
  }
  int width = 0, height = 0;
  // An image of -1, which new items start with, draws nothing.
  if (ImageList_GetIconSize(m_smallImages, &width, &height) && item.image >= 0)
    ImageList_DrawEx(m_smallImages, item.image, context, row.left + GetCheckEnd() + Scaled(8),
                     (row.top + row.bottom - height) / 2, 0, 0, CLR_NONE, CLR_NONE, ILD_TRANSPARENT);
  for (size_t i = 0; i < m_columns.size(); ++i) {
    std::u16string text = GetItemText(index, m_columns[i].subItem);
    // GetItemText may ask the listener, who can change the columns, so the number is checked
    // before it is used again. `item` isn't touched from here on for the same reason.
    if (i >= m_columns.size()) return;
    // `row.left` moves on by a column each time. With widths of 120 and 80 the second text runs,
    // unscaled, from 128 to 198.
    int start = i == 0 ? GetTextStart() : Scaled(8), end = row.left + m_columns[i].width;
    RECT cell = {row.left + start, row.top, end - Scaled(2), row.bottom};
    DrawTextW(context, text.c_str(), -1, &cell, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS);
    row.left = end;
  }
}

// Over the rows, which go under it when they are scrolled.
void ListViewControl::PaintHeader(HDC context) const {
  RECT header = {0, 0, GetClient().right, GetHeaderHeight()};
  FillRect(context, &header, GetSysColorBrush(COLOR_WINDOW));
  RECT line = {0, header.bottom - Scaled(1), header.right, header.bottom};
  FillRect(context, &line, GetSysColorBrush(COLOR_3DLIGHT));
  SetTextColor(context, GetSysColor(COLOR_GRAYTEXT));
  // Titles follow sideways scrolling only; the header keeps its height in the window.
  int left = -m_scrolled.x;
  for (const Column& column : m_columns) {
    RECT cell = {left + Scaled(8), 0, left + column.width, header.bottom};
    DrawTextW(context, column.title.c_str(), -1, &cell, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX);
    left += column.width;
    RECT edge = {left - Scaled(1), Scaled(5), left, header.bottom - Scaled(5)};
    FillRect(context, &edge, GetSysColorBrush(COLOR_3DLIGHT));
  }
}

// The frame and the bars go with the page around: in a dark one they are dark.
void ListViewControl::PaintAround() {
  ClientContext context(m_window, m_font);
  auto brush = FromHandle<Brush>(AskColors(WM_CTLCOLORLISTBOX, context));
  // Without a brush from the question above, the system's window colour serves.
  COLORREF background = brush ? brush->color : GetSysColor(COLOR_WINDOW);
  // Dark means a mean below 128 over the three channels: 32, 32, 32 adds up to 96, which is under
  // 384, so the bars get white as their colour.
  bool isDark = GetRValue(background) + GetGValue(background) + GetBValue(background) < 3 * 128;
  PaintFrame(background);
  m_bars.Paint(background, isDark ? RGB(255, 255, 255) : RGB(0, 0, 0));
}

}  // namespace platform
