/*
 * Answers a list view's messages: the scroll bars see each one first, then the switch, and what is
 * left goes on to Control. Changes that can move something end in Arrange, which sets the scroll
 * range and repaints; others only repaint. Mouse and keys lead through Press or FollowKey to
 * Choose, and changes of state end in ChangeState, which tells the listener. Notify waits for the
 * listener, who may insert or delete items meanwhile, so code that goes on afterwards checks its
 * index again and doesn't rely on an Item from before.
 */
#include "platform/controls/ListView.h"

#include <algorithm>
#include <utility>

#include "platform/controls/DialogCodes.h"
#include "platform/controls/ListViewControl.h"
#include "platform/controls/SoftShapes.h"
#include "platform/gdi/Fonts.h"
#include "platform/gdi/LoadImages.h"
#include "platform/gdi/Shapes.h"
#include "platform/window/Input.h"
#include "platform/window/Messages.h"
#include "platform/window/SystemSettings.h"

namespace platform {

ListViewControl::ListViewControl(HWND window)
    : Control(window),
      m_spacing{Scaled(100), Scaled(100)},
      m_bars(window, [this](ScrollBars::Bar bar, int position) {
        (bar == ScrollBars::kVertical ? m_scrolled.y : m_scrolled.x) = position;
        // The position is stored as the bar gives it; Arrange limits it to the valid range.
        Arrange();
      }) {}

LRESULT ListViewControl::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
  if (m_bars.Handle(message, wParam, lParam)) return 0;
  int index = static_cast<int>(wParam);
  auto item = reinterpret_cast<LVITEMW*>(lParam);
  switch (message) {
    // The line height is 1 until the font is measured here; header and rows take their height from
    // it.
    case WM_CREATE: FontChanged(); return 0;
    case WM_SIZE: Arrange(); break;
    case WM_PAINT: PaintChanges(); return 0;
    // A step of its own, so that whoever derives a window can put another background there.
    case WM_ERASEBKGND: {
      RECT client = GetClient();
      FillRect(reinterpret_cast<HDC>(wParam), &client, GetSysColorBrush(COLOR_WINDOW));
      return TRUE;
    }
    case WM_NCPAINT: PaintAround(); return 0;
    // Without this answer a dialog would use the arrow keys to move between its controls.
    case WM_GETDLGCODE: return DLGC_WANTARROWS | DLGC_WANTCHARS;

    case LVM_INSERTITEMW: return Insert(*item);
    case LVM_SETITEMW:
      if (item->iItem < 0 || item->iItem >= Count()) return FALSE;
      SetParts(m_items[static_cast<size_t>(item->iItem)], *item);
      if (item->mask & LVIF_STATE) SetState(item->iItem, item->state, item->stateMask);
      return TRUE;
    case LVM_SETITEMTEXTW: {
      if (!IsItem(wParam)) return FALSE;
      // The copy lets the mask be narrowed to the text without touching the caller's struct. The
      // item comes from wParam, not from iItem.
      LVITEMW change = *item;
      change.mask = LVIF_TEXT;
      SetParts(m_items[wParam], change);
      return TRUE;
    }
    case LVM_GETITEMW: return ReadParts(*item);
    case LVM_SORTITEMS:
      Sort(reinterpret_cast<PFNLVCOMPARE>(lParam), static_cast<LPARAM>(wParam));
      return TRUE;
    case LVM_GETITEMCOUNT: return Count();
    case LVM_DELETEITEM:
      // IsItem compares without a sign, so -1 is a huge number here and is refused.
      if (!IsItem(wParam)) return FALSE;
      m_items.erase(m_items.begin() + index);
      Arrange();
      return TRUE;
    case LVM_DELETEALLITEMS:
      m_items.clear();
      m_scrolled = {0, 0};
      Arrange();
      return TRUE;

    case LVM_SETITEMSTATE:
      // A negative index passes: SetState takes it for all items.
      if (index >= Count()) return FALSE;
      SetState(index, item->state, item->stateMask);
      return TRUE;
    case LVM_GETITEMSTATE: return IsItem(wParam) ? m_items[wParam].state & static_cast<UINT>(lParam) : 0;
    case LVM_GETNEXTITEM: return FindNext(index, static_cast<UINT>(lParam));
    case LVM_GETSELECTEDCOUNT:
      return std::ranges::count_if(m_items, [](const Item& one) { return one.state & LVIS_SELECTED; });

    case LVM_GETITEMRECT:
      if (!IsItem(wParam)) return FALSE;
      *reinterpret_cast<RECT*>(lParam) = GetPlace(index);
      return TRUE;
    case LVM_HITTEST: return HitTest(*reinterpret_cast<LVHITTESTINFO*>(lParam));
    case LVM_ENSUREVISIBLE:
      if (!IsItem(wParam)) return FALSE;
      ShowItem(index);
      return TRUE;
    case LVM_REDRAWITEMS:
      // Both ends are cut to the items there are: 0 to 99 in a list of five redraws 0 to 4.
      for (int i = std::max(index, 0); i <= lParam && i < Count(); ++i) {
        RECT place = GetPlace(i);
        InvalidateRect(m_window, &place, TRUE);
      }
      return TRUE;
    case LVM_GETCOUNTPERPAGE: return IsReport() ? GetRowsPerPage() : Count();

    case LVM_INSERTCOLUMNW: return InsertColumn(index, *reinterpret_cast<const LVCOLUMNW*>(lParam));
    case LVM_GETCOLUMNWIDTH: return wParam < m_columns.size() ? m_columns[wParam].width : 0;
    case LVM_SETCOLUMNWIDTH:
      if (wParam >= m_columns.size()) return FALSE;
      // The width is the signed low half of lParam, so 0xFFFF arrives as -1, which is
      // LVSCW_AUTOSIZE.
      SetColumnWidth(wParam, static_cast<int16_t>(lParam));
      return TRUE;

    case LVM_SETIMAGELIST: {
      if (wParam != LVSIL_NORMAL && wParam != LVSIL_SMALL) return 0;
      HIMAGELIST& images = wParam == LVSIL_SMALL ? m_smallImages : m_images;
      // The old list goes back to the caller and isn't destroyed here. Arrange follows because the
      // size of the small pictures goes into the row height.
      HIMAGELIST old = std::exchange(images, reinterpret_cast<HIMAGELIST>(lParam));
      Arrange();
      return reinterpret_cast<LRESULT>(old);
    }
    case LVM_SETICONSPACING: {
      SIZE old = m_spacing;
      // At least 1 each way, because GetItemsPerRow and Arrange divide by the width and
      // GetRowsPerPage by the height.
      m_spacing = {std::max(1, GET_X_LPARAM(lParam)), std::max(1, GET_Y_LPARAM(lParam))};
      Arrange();
      return MAKELPARAM(old.cx, old.cy);
    }
    case LVM_GETEXTENDEDLISTVIEWSTYLE: return m_extendedStyle;
    case LVM_SETEXTENDEDLISTVIEWSTYLE: {
      // A mask of 0 stands for all bits. Otherwise the bits outside it stay: 0x20 with mask 0x04
      // and value 0x04 becomes 0x24.
      DWORD old = m_extendedStyle, mask = wParam ? static_cast<DWORD>(wParam) : ~0u;
      m_extendedStyle = (old & ~mask) | (static_cast<DWORD>(lParam) & mask);
      return old;
    }

    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
      SetFocus(m_window);
      Press({GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)}, message == WM_LBUTTONDBLCLK, wParam & MK_CONTROL,
            wParam & MK_SHIFT);
      return 0;
    case WM_KEYDOWN:
      if (wParam == VK_SPACE && HasChecks()) {
        // Without a focused item FindNext gives -1, which ToggleCheck ignores.
        ToggleCheck(FindNext(-1, LVIS_FOCUSED));
        return 0;
      }
      if (int next = FollowKey(static_cast<int>(wParam)); next >= 0) {
        Choose(next, false, GetKeyState(VK_SHIFT) < 0);
        ShowItem(next);
        return 0;
      }
      break;
    default: break;
  }
  return Control::Handle(message, wParam, lParam);
}

// An index behind the end appends: 10 in a list of three gives 3. SetState comes last and goes by
// index, because it may tell the listener, and the reference to the new item may not outlast that.
int ListViewControl::Insert(const LVITEMW& request) {
  if (request.iItem < 0 || request.iSubItem != 0) return -1;
  int index = std::min(request.iItem, Count());
  Item& item = *m_items.emplace(m_items.begin() + index);
  // 0x1000 is the clear box. A state in the request can still replace it below.
  if (HasChecks()) item.state = INDEXTOSTATEIMAGEMASK(1);
  SetParts(item, request);
  Arrange();
  if (request.mask & LVIF_STATE) SetState(index, request.state, request.stateMask);
  return index;
}

void ListViewControl::SetParts(Item& item, const LVITEMW& request) {
  if ((request.mask & LVIF_TEXT) && request.iSubItem >= 0) {
    auto column = static_cast<size_t>(request.iSubItem);
    if (request.pszText == LPSTR_TEXTCALLBACKW) {
      // Texts from this column on are dropped, since GetItemText prefers a stored text to asking.
      // With four texts, a callback for column 1 keeps only column 0.
      item.isAskedFor = true;
      if (column < item.texts.size()) item.texts.resize(column);
    } else {
      // Columns skipped over get empty texts, which count as set: giving column 2 to an item with
      // one text leaves column 1 empty, and it isn't asked for.
      if (item.texts.size() <= column) item.texts.resize(column + 1);
      item.texts[column] = request.pszText ? request.pszText : u"";
    }
  }
  if (request.mask & LVIF_IMAGE) item.image = request.iImage;
  if (request.mask & LVIF_PARAM) item.data = request.lParam;
  Repaint();
}

// Whoever is asked may change the list.
std::u16string ListViewControl::GetItemText(int index, int subItem) const {
  if (index < 0 || index >= Count()) return {};
  const Item& item = m_items[static_cast<size_t>(index)];
  if (static_cast<size_t>(subItem) < item.texts.size()) return item.texts[static_cast<size_t>(subItem)];
  if (!item.isAskedFor) return {};
  // Filled with zeros, so that a listener who writes nothing leaves an empty text.
  char16_t text[1024] = {};
  NMLVDISPINFOW request = {};
  request.item = {LVIF_TEXT, index, subItem, 0, 0, text, std::size(text), 0, item.data};
  Notify(LVN_GETDISPINFOW, request.hdr);
  // A text of the listener's own may stand in place of the buffer.
  return request.item.pszText ? request.item.pszText : u"";
}

// The text comes first, because asking for it may let the listener shorten the list; the item is
// looked up only after the second check. cchTextMax includes the closing zero: with 4, "Report"
// comes back as "Rep".
bool ListViewControl::ReadParts(LVITEMW& request) const {
  if (request.iItem < 0 || request.iItem >= Count()) return false;
  if ((request.mask & LVIF_TEXT) && request.cchTextMax > 0) {
    std::u16string text = GetItemText(request.iItem, request.iSubItem);
    size_t length = text.copy(request.pszText, static_cast<size_t>(request.cchTextMax) - 1);
    request.pszText[length] = 0;
    if (request.iItem >= Count()) return false;
  }
  const Item& item = m_items[static_cast<size_t>(request.iItem)];
  if (request.mask & LVIF_IMAGE) request.iImage = item.image;
  if (request.mask & LVIF_PARAM) request.lParam = item.data;
  if (request.mask & LVIF_STATE) request.state = item.state & request.stateMask;
  return true;
}

// Whole items move, so state, picture and texts go along, and an index from before may now mean
// another item. The function sees only the two data values and must order them consistently, as
// stable_sort demands.
void ListViewControl::Sort(PFNLVCOMPARE compare, LPARAM data) {
  if (!compare) return;
  std::ranges::stable_sort(m_items,
                           [=](const Item& a, const Item& b) { return compare(a.data, b.data, data) < 0; });
  // The anchor is an index, so it is set to where the focused item has landed, or to 0 without
  // one.
  m_anchor = std::max(0, FindNext(-1, LVIS_FOCUSED));
  Repaint();
}

// All the bits asked for must be set: 0x03 finds an item that is both focused and selected, and 0
// matches whatever comes next. The LVNI and LVIS values agree, so LVM_GETNEXTITEM can pass its
// flags straight on.
int ListViewControl::FindNext(int after, UINT state) const {
  for (int i = std::max(after, -1) + 1; i < Count(); ++i)
    if ((m_items[static_cast<size_t>(i)].state & state) == state) return i;
  return -1;
}

// Without LVCF_SUBITEM a column keeps the index it is inserted at as its text number. A later
// column in front moves it but doesn't change that number.
int ListViewControl::InsertColumn(int index, const LVCOLUMNW& request) {
  if (index < 0) return -1;
  index = std::min(index, static_cast<int>(m_columns.size()));
  Column column = {request.mask & LVCF_TEXT ? request.pszText : u"",
                   request.mask & LVCF_WIDTH ? request.cx : 0,
                   request.mask & LVCF_SUBITEM ? request.iSubItem : index};
  m_columns.insert(m_columns.begin() + index, std::move(column));
  Arrange();
  return index;
}

// The title must fit in, too.
void ListViewControl::SetColumnWidth(size_t number, int width) {
  if (width == LVSCW_AUTOSIZE) {
    ClientContext context(m_window, m_font);
    auto measure = [&](const std::u16string& text) {
      SIZE size = {};
      GetTextExtentPoint32W(context, text.c_str(), static_cast<int>(text.size()), &size);
      return static_cast<int>(size.cx);
    };
    // Only the first column has a box and picture before its text. GetTextStart already holds the
    // left margin, which is added for every column below, so it is taken off here.
    int lead = number == 0 ? GetTextStart() - Scaled(8) : 0;
    width = measure(m_columns[number].title);
    for (int i = 0; i < Count(); ++i)
      width = std::max(width, lead + measure(GetItemText(i, m_columns[number].subItem)));
    // A margin on both sides: with Scaled(8) at 8, a title of 40 and a widest text of 50 give 66.
    width += 2 * Scaled(8);
  }
  m_columns[number].width = std::max(0, width);
  Arrange();
}

void ListViewControl::SetState(int index, UINT state, UINT mask) {
  // One item at most has the focus, and one the selection where the style says so.
  UINT alone = state & mask & (LVIS_FOCUSED | (GetStyle() & LVS_SINGLESEL ? LVIS_SELECTED : 0));
  // The other items lose the focus, or a single selection, before the chosen one gets it. Count is
  // read in each round because the listener may have changed the list.
  for (int i = 0; i < Count(); ++i) {
    if (index < 0) ChangeState(i, state, mask);
    if (index >= 0 && i != index && alone) ChangeState(i, 0, alone);
  }
  if (index >= 0) ChangeState(index, state, mask);
}

// Whoever is told may change the list.
void ListViewControl::ChangeState(int index, UINT state, UINT mask) {
  if (index >= Count()) return;
  Item& item = m_items[static_cast<size_t>(index)];
  NMLISTVIEW change = {};
  change.iItem = index;
  change.uChanged = LVIF_STATE;
  change.uOldState = item.state;
  // Bits outside the mask stay: 0x1003 with state 0x2000 and mask 0xF000 gives 0x2003. It is
  // stored before the listener is told, who can then already read it.
  change.uNewState = item.state = (item.state & ~mask) | (state & mask);
  change.lParam = item.data;
  if (change.uNewState == change.uOldState) return;
  RECT place = GetPlace(index);
  InvalidateRect(m_window, &place, TRUE);
  Notify(LVN_ITEMCHANGED, change.hdr);
}

// A plain click selects one item, `toggles` flips one and keeps the rest, and `extends` selects
// from the anchor to the index. A click beside the items clears the selection unless one of the
// two is set.
void ListViewControl::Choose(int index, bool toggles, bool extends) {
  if (GetStyle() & LVS_SINGLESEL) toggles = extends = false;
  if (index < 0) {
    if (!toggles && !extends) SetState(-1, 0, LVIS_SELECTED);
    return;
  }
  if (!extends) m_anchor = index;
  // The anchor may lie behind the end after deletions, so it is cut to the last item. Anchor 5 and
  // index 2 give the range 2 to 5; without `extends` the range is the one item.
  auto [first, last] = std::minmax({std::min(m_anchor, Count() - 1), index});
  for (int i = 0; i < Count() && !toggles; ++i)
    if (i < first || i > last) ChangeState(i, 0, LVIS_SELECTED);
  for (int i = first; i <= last && extends; ++i) ChangeState(i, LVIS_SELECTED, LVIS_SELECTED);
  // Asked by message, which answers 0 if the listener has meanwhile removed the item.
  bool isOn =
      !toggles || !SendMessageW(m_window, LVM_GETITEMSTATE, static_cast<WPARAM>(index), LVIS_SELECTED);
  SetState(index, LVIS_FOCUSED | (isOn ? LVIS_SELECTED : 0), LVIS_FOCUSED | LVIS_SELECTED);
}

void ListViewControl::ToggleCheck(int index) {
  if (index < 0 || index >= Count()) return;
  // Only 0x2000 counts as ticked, so a row without any box state becomes ticked, too.
  bool isTicked = m_items[static_cast<size_t>(index)].state & INDEXTOSTATEIMAGEMASK(2);
  ChangeState(index, INDEXTOSTATEIMAGEMASK(isTicked ? 1 : 2), LVIS_STATEIMAGEMASK);
}

// A check box changes once its row has the focus: whoever is told looks there.
void ListViewControl::Press(POINT place, bool isDouble, bool toggles, bool extends) {
  LVHITTESTINFO test = {place, 0, -1, 0};
  int index = HitTest(test);
  Choose(index, toggles, extends);
  // ToggleCheck checks the index again, as Choose may have told the listener. A double click on a
  // box ends here as well, without NM_DBLCLK.
  if (test.flags & LVHT_ONITEMSTATEICON) return ToggleCheck(index);
  NMHDR header;
  if (isDouble && index >= 0) Notify(NM_DBLCLK, header);
}

// The item that a key leads to; -1 for other keys, and where there is no way.
int ListViewControl::FollowKey(int key) const {
  int current = FindNext(-1, LVIS_FOCUSED), perRow = GetItemsPerRow(), last = Count() - 1;
  // One row less than a page, so that a row stays in sight: three rows of four icons give a step
  // of 8.
  int page = std::max(1, GetRowsPerPage() - 1) * perRow;
  int next;
  switch (key) {
    case VK_UP: next = current - perRow; break;
    case VK_DOWN: next = current + perRow; break;
    case VK_LEFT: next = IsReport() ? -1 : current - 1; break;
    case VK_RIGHT: next = IsReport() ? -1 : current + 1; break;
    case VK_PRIOR: next = std::max(0, current - page); break;
    case VK_NEXT: next = std::min(last, current + page); break;
    case VK_HOME: next = 0; break;
    case VK_END: next = last; break;
    default: return -1;
  }
  // Without a focus, any of these keys leads to the first item, even End.
  if (current < 0 && last >= 0) return 0;
  // With ten icons, four in a row, Down from 7 would be 11 and gives -1. A negative `next` passes
  // through and means the same to the caller. An empty list has last = -1 and so gives -1 for all
  // keys.
  return next <= last ? next : -1;
}

// Fills the header itself, so callers set only the fields behind it. The header must be the first
// member of its struct, because the listener gets its address and casts it to the whole.
LRESULT ListViewControl::Notify(UINT code, NMHDR& header) const {
  header = {m_window, static_cast<UINT_PTR>(GetDlgCtrlID(m_window)), code};
  return SendMessageW(GetListener(), WM_NOTIFY, header.idFrom, reinterpret_cast<LPARAM>(&header));
}

void RegisterListView() {
  // CS_DBLCLKS is needed for WM_LBUTTONDBLCLK to arrive at all.
  RegisterControlClass(WC_LISTVIEWW, ControlProcedure<ListViewControl>, CS_DBLCLKS, IDC_ARROW);
}

}  // namespace platform
