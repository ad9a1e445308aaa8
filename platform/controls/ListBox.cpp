/*
 * Keeps a list of texts with at most one selected, and scrolls and paints it in whole rows.
 * Requests from the program come into Handle as LB_ messages and change the items or the selection
 * without a word to the owner. Clicks and keys go through Choose, which selects and then notifies.
 * Both ways end in Arrange, which brings the scroll position and the bars into line with the items
 * and repaints.
 */
#include "platform/controls/ListBox.h"

#include <algorithm>

#include "platform/controls/DialogCodes.h"
#include "platform/controls/ListBoxControl.h"
#include "platform/controls/SoftShapes.h"
#include "platform/gdi/LoadImages.h"
#include "platform/gdi/Shapes.h"
#include "platform/gdi/Text.h"
#include "platform/text/CaseFold.h"
#include "platform/window/Input.h"
#include "platform/window/Messages.h"
#include "platform/window/SystemSettings.h"

namespace platform {

ListBoxControl::ListBoxControl(HWND window)
    : Control(window),
      m_bars(window,
             [this](ScrollBars::Bar bar, int position) {
               (bar == ScrollBars::kVertical ? m_top : m_left) = position;
               // Arrange also brings the new position into range.
               Arrange();
             }),
      m_wantedBars(GetStyle() & (WS_VSCROLL | WS_HSCROLL)) {}

LRESULT ListBoxControl::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
  if (m_bars.Handle(message, wParam, lParam)) return 0;
  // Only the messages that pass a text may use this; for others lParam is something else.
  auto text = reinterpret_cast<const char16_t*>(lParam);
  switch (message) {
    case WM_CREATE: FontChanged(); return 0;
    case WM_SIZE: Arrange(); break;
    case WM_NCPAINT: {
      ClientContext context(m_window, m_font);
      AskColors(WM_CTLCOLORLISTBOX, context);
      PaintFrame(GetBkColor(context));
      m_bars.Paint(GetBkColor(context), GetTextColor(context));
      return 0;
    }
    case WM_GETDLGCODE: return DLGC_WANTARROWS | DLGC_WANTCHARS;

    // Returns the index at which the text ended up, or LB_ERR.
    case LB_ADDSTRING: return GetStyle() & LBS_SORT ? InsertSorted(text) : Insert(Count(), text);
    case LB_INSERTSTRING: return Insert(static_cast<int>(wParam), text);
    case LB_DELETESTRING:
      if (!IsItem(wParam)) return LB_ERR;
      m_items.erase(m_items.begin() + static_cast<ptrdiff_t>(wParam));
      // The selection stays with its text: if 5 is selected and 2 goes, it becomes 4. If the
      // selected item itself goes, nothing is selected.
      if (m_selected == static_cast<int>(wParam)) m_selected = -1;
      if (m_selected > static_cast<int>(wParam)) --m_selected;
      Arrange();
      return Count();
    case LB_RESETCONTENT:
      m_items.clear();
      m_selected = -1;
      m_top = m_left = 0;
      Arrange();
      return 0;
    // An index that isn't an item, such as -1, clears the selection, and the result is then -1,
    // the same as LB_ERR.
    case LB_SETCURSEL: Select(IsItem(wParam) ? static_cast<int>(wParam) : -1); return m_selected;
    case LB_GETCURSEL: return m_selected;
    case LB_GETCOUNT: return Count();
    case LB_GETTOPINDEX: return m_top;
    case LB_GETTEXTLEN: return IsItem(wParam) ? static_cast<LRESULT>(m_items[wParam].size()) : LB_ERR;
    case LB_GETTEXT: {
      if (!IsItem(wParam)) return LB_ERR;
      const std::u16string& item = m_items[wParam];
      // Copies the closing zero as well, so the buffer needs one unit more than LB_GETTEXTLEN
      // returns.
      std::copy_n(item.c_str(), item.size() + 1, reinterpret_cast<char16_t*>(lParam));
      return static_cast<LRESULT>(item.size());
    }
    case LB_FINDSTRINGEXACT: return Find(static_cast<int>(wParam), text, true);
    case LB_SETHORIZONTALEXTENT:
      m_extent = static_cast<int>(wParam);
      Arrange();
      return 0;
    case LB_GETITEMHEIGHT: return m_itemHeight;
    case LB_GETITEMRECT: {
      if (!IsItem(wParam)) return LB_ERR;
      // Counted from the first visible item, so items scrolled away above have a negative top.
      // With rows of 20 and m_top 3, item 5 spans 40 to 60.
      int top = (static_cast<int>(wParam) - m_top) * m_itemHeight;
      *reinterpret_cast<RECT*>(lParam) = {0, top, GetClient().right, top + m_itemHeight};
      return 1;
    }

    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK: {
      // Comes before the search, so that a click below the last item still gives the list the
      // focus.
      SetFocus(m_window);
      int item = FindItem({GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)});
      if (item < 0) return 0;
      Choose(item);
      if (message == WM_LBUTTONDBLCLK && (GetStyle() & LBS_NOTIFY)) Tell(LBN_DBLCLK);
      return 0;
    }
    case WM_KEYDOWN:
      if (int item = FollowKey(static_cast<int>(wParam)); item >= 0) {
        Choose(item);
        return 0;
      }
      break;
    case WM_CHAR: {
      auto letter = static_cast<char16_t>(wParam);
      // The search begins after the selected item, so typing the same letter again walks through
      // the items that start with it.
      if (int item = Find(m_selected, {&letter, 1}, false); item >= 0) Choose(item);
      return 0;
    }
    default: break;
  }
  return Control::Handle(message, wParam, lParam);
}

// A negative index appends. One past the end is refused, as is a null text.
int ListBoxControl::Insert(int index, const char16_t* text) {
  if (index < 0) index = Count();
  if (index > Count() || !text) return LB_ERR;
  m_items.insert(m_items.begin() + index, text);
  // An item put in at or before the selected one pushes it down: with 2 selected, inserting at 2
  // makes it 3.
  if (m_selected >= index) ++m_selected;
  Arrange();
  return index;
}

int ListBoxControl::InsertSorted(const char16_t* text) {
  if (!text) return LB_ERR;
  auto fold = [](std::u16string_view item) { return FoldCase(item); };
  // Goes after items that are equal but for case. The search halves the list, so it takes the
  // items to be in this order already.
  auto place = std::ranges::upper_bound(m_items, FoldCase(std::u16string_view(text)), {}, fold);
  return Insert(static_cast<int>(place - m_items.begin()), text);
}

// Goes round: after the last item comes the first, and `after` itself comes last.
int ListBoxControl::Find(int after, std::u16string_view text, bool isWhole) const {
  std::u16string wanted = FoldCase(text);
  for (int i = 1; i <= Count(); ++i) {
    // With 3 items and `after` 1 the order is 2, 0, 1; with -1 it is 0, 1, 2. An empty list never
    // enters the loop, so there is no division by 0.
    int index = (std::clamp(after, -1, Count() - 1) + i) % Count();
    std::u16string item = FoldCase(std::u16string_view(m_items[static_cast<size_t>(index)]));
    if (isWhole ? item == wanted : item.starts_with(wanted)) return index;
  }
  return LB_ERR;
}

// The result stays within the list: with nothing selected, Down and Up both lead to 0. A page is
// one less than the visible items, so one of them stays in sight. An empty list gives -1.
int ListBoxControl::FollowKey(int key) const {
  int page = std::max(1, GetVisibleItems() - 1), last = Count() - 1;
  int wanted;
  switch (key) {
    case VK_UP: wanted = m_selected - 1; break;
    case VK_DOWN: wanted = m_selected + 1; break;
    case VK_PRIOR: wanted = m_selected - page; break;
    case VK_NEXT: wanted = m_selected + page; break;
    case VK_HOME: wanted = 0; break;
    case VK_END: wanted = last; break;
    default: return -1;
  }
  return last < 0 ? -1 : std::clamp(wanted, 0, last);
}

int ListBoxControl::FindItem(POINT client) const {
  RECT area = GetClient();
  if (client.x < 0 || client.y < 0 || client.x >= area.right || client.y >= area.bottom) return -1;
  int item = m_top + client.y / m_itemHeight;
  return item < Count() ? item : -1;
}

// Takes -1 or a valid index, and tells no one. The list scrolls only as far as needed: with 5
// visible items and m_top 0, item 12 sets m_top to 8.
void ListBoxControl::Select(int index) {
  m_selected = index;
  if (index >= 0) m_top = std::clamp(m_top, std::max(0, index - GetVisibleItems() + 1), index);
  Arrange();
}

void ListBoxControl::ScrollUp() {
  // Starts from the top, and Select then scrolls down just enough to show the selected item.
  m_top = 0;
  Select(m_selected);
}

// Selects an item in the user's place, which the owner hears of.
void ListBoxControl::Choose(int index) {
  if (index == m_selected) return;
  Select(index);
  if (GetStyle() & LBS_NOTIFY) Tell(LBN_SELCHANGE);
}

// At least 1 even in a tiny window, so that the ranges built on it stay valid.
int ListBoxControl::GetVisibleItems() const {
  return std::max(1, static_cast<int>(GetClient().bottom) / m_itemHeight);
}

void ListBoxControl::FontChanged() {
  // The number of visible items depends on this height, so it is measured before Arrange.
  m_itemHeight = MeasureItem();
  Arrange();
}

int ListBoxControl::MeasureItem() const { return GetLineHeight() + Scaled(4); }

// The bars are shown or hidden first, and the sizes are asked for again after that. m_top is then
// brought into range: 10 items with 4 visible allow at most 6, so a list that has become shorter
// leaves no empty rows at its end.
void ListBoxControl::Arrange() {
  if (m_wantedBars & WS_HSCROLL) m_bars.Show(ScrollBars::kHorizontal, m_extent > GetClient().right);
  if (m_wantedBars & WS_VSCROLL) m_bars.Show(ScrollBars::kVertical, Count() > GetVisibleItems());
  m_top = std::clamp(m_top, 0, std::max(0, Count() - GetVisibleItems()));
  m_bars.SetRange(ScrollBars::kVertical, Count(), GetVisibleItems(), m_top);
  m_bars.SetRange(ScrollBars::kHorizontal, m_extent, GetClient().right, m_left);
  Repaint();
}

void ListBoxControl::Paint(HDC context) {
  RECT client = GetClient();
  FillRect(context, &client, AskColors(WM_CTLCOLORLISTBOX, context));
  if (!IsEnabled()) SetTextColor(context, GetSysColor(COLOR_GRAYTEXT));
  SetBkMode(context, TRANSPARENT);
  int last = std::min(Count(), m_top + GetVisibleItems());
  for (int i = m_top; i < last; ++i) {
    int top = (i - m_top) * m_itemHeight;
    RECT row = {0, top, client.right, top + m_itemHeight};
    // Kept so that the highlight's text colour doesn't carry over to the next row.
    COLORREF color = GetTextColor(context);
    if (i == m_selected) {
      FillRect(context, &row, GetSysColorBrush(COLOR_HIGHLIGHT));
      SetTextColor(context, GetSysColor(COLOR_HIGHLIGHTTEXT));
    }
    // Moved only after the fill, so that the highlight covers the full width while the text
    // scrolls sideways.
    row.left = Scaled(4) - m_left;
    PaintItem(context, i, row);
    SetTextColor(context, color);
  }
}

void ListBoxControl::PaintItem(HDC context, int index, RECT row) const {
  DrawTextW(context, GetItemText(index).c_str(), -1, &row, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX);
}

// CS_DBLCLKS is what makes double clicks arrive, and with them LBN_DBLCLK.
void RegisterListBox() {
  RegisterControlClass(u"ListBox", ControlProcedure<ListBoxControl>, CS_DBLCLKS, IDC_ARROW);
}

}  // namespace platform
