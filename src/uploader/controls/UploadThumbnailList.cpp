#include "uploader/controls/UploadThumbnailList.h"

#include <algorithm>
#include <cstdlib>

#include "foundation/shell/ShellIcons.h"
#include "imaging/core/DIB.h"
#include "imaging/drawing/DrawDIB.h"
#include "imaging/processing/FlipRotate.h"
#include "imaging/scaling/ScaleDIB.h"
#include "platform/files/Files.h"
#include "platform/gdi/Bitmaps.h"
#include "platform/gdi/Blits.h"
#include "platform/gdi/ImageLists.h"
#include "platform/gdi/Shapes.h"
#include "platform/gdi/Text.h"
#include "platform/shell/FileIcons.h"
#include "ui/DpiInfo.h"
#include "uploader/UploaderMessages.h"

namespace {

SIZE ThumbnailSize() { return {g_dpiInfo.ScaleX(90), g_dpiInfo.ScaleY(60)}; }

}  // namespace

struct CUploadThumbnailList::Entries {
  static constexpr MessageEntry kEntries[] = {
      OnMessage<&CUploadThumbnailList::OnEraseBkgnd>(WM_ERASEBKGND),
      OnReflectedNotify<&CUploadThumbnailList::OnCustomDraw>(NM_CUSTOMDRAW),
      OnReflectedNotify<&CUploadThumbnailList::OnItemChanged>(LVN_ITEMCHANGED),
  };
};
constinit const MessageMap CUploadThumbnailList::messageMap = {&CListCtrl::messageMap, Entries::kEntries};

CUploadThumbnailList::CUploadThumbnailList(const HostCallbacks* host)
    : m_loader(std::make_shared<ThumbnailLoader>(*host, ThumbnailSize())) {
  m_loader->Start();
}

CUploadThumbnailList::~CUploadThumbnailList() {
  m_loader->Stop(std::chrono::seconds(5));
  if (m_cells) ImageList_Destroy(m_cells);
}

BOOL CUploadThumbnailList::Initialize(UINT id, CWnd* parent) {
  if (!SubclassDlgItem(id, parent)) return FALSE;
  m_cells = ImageList_Create(g_dpiInfo.ScaleX(107), g_dpiInfo.ScaleY(61), ILC_COLOR32 | ILC_MASK, 0, 1);
  SendMessage(LVM_SETIMAGELIST, LVSIL_NORMAL, reinterpret_cast<LPARAM>(m_cells));
  SendMessage(LVM_SETICONSPACING, 0, MAKELPARAM(g_dpiInfo.ScaleX(108), g_dpiInfo.ScaleY(83)));
  m_loader->SetList(m_hWnd);
  return TRUE;
}

void CUploadThumbnailList::AddItem(const CString& path, void* data) {
  auto item = std::make_shared<CThumbnailItem>(path, data, m_crItem, m_crSelectedItem);
  item->place = static_cast<int>(m_items.size());
  m_items.push_back(item);
  LVITEMW entry = {};
  entry.mask = LVIF_TEXT | LVIF_IMAGE | LVIF_PARAM;
  entry.iItem = GetItemCount();
  entry.pszText = const_cast<char16_t*>(u"");
  entry.iImage = -1;
  entry.lParam = reinterpret_cast<LPARAM>(item.get());
  SendMessage(LVM_INSERTITEMW, 0, reinterpret_cast<LPARAM>(&entry));
  m_loader->Request(std::move(item));
}

void CUploadThumbnailList::RemoveAllItems() {
  m_loader->DropRequests();
  if (m_hWnd) SendMessage(LVM_DELETEALLITEMS);
  m_items.clear();
}

void CUploadThumbnailList::Redraw(int index) const {
  SendMessage(LVM_REDRAWITEMS, static_cast<WPARAM>(index), index);
}

void CUploadThumbnailList::SetItemMarked(int index, bool marked) {
  if (!IsValid(index) || m_items[static_cast<size_t>(index)]->isMarked == marked) return;
  m_items[static_cast<size_t>(index)]->isMarked = marked;
  Redraw(index);
}

void CUploadThumbnailList::SetItemColors(int index, COLORREF color, COLORREF selected) {
  if (!IsValid(index)) return;
  CThumbnailItem& item = *m_items[static_cast<size_t>(index)];
  item.color = color;
  item.selectedColor = selected;
  Redraw(index);
}

void CUploadThumbnailList::SetBackgroundColor(COLORREF color) {
  m_crBackground = color;
  if (m_hWnd) Invalidate();
}

int CUploadThumbnailList::GetSelectedIndex() const {
  return static_cast<int>(SendMessage(LVM_GETNEXTITEM, static_cast<WPARAM>(-1), LVNI_SELECTED));
}

void* CUploadThumbnailList::GetItemDataAt(int index) const {
  return IsValid(index) ? m_items[static_cast<size_t>(index)]->data : nullptr;
}

void CUploadThumbnailList::Select(int index, bool selected) {
  LVITEMW state = {};
  state.stateMask = LVIS_SELECTED | (selected ? LVIS_FOCUSED : 0);
  state.state = selected ? state.stateMask : 0;
  SendMessage(LVM_SETITEMSTATE, static_cast<WPARAM>(index), reinterpret_cast<LPARAM>(&state));
  if (selected) SendMessage(LVM_ENSUREVISIBLE, static_cast<WPARAM>(index), FALSE);
}

BOOL CUploadThumbnailList::Step(int by) {
  int count = GetItemCount(), old = GetSelectedIndex();
  if (count == 0) return FALSE;
  if (old >= 0) Select(old, false);
  int last = by > 0 ? count - 1 : 0, first = count - 1 - last;
  int next = old < 0 || old == last ? first : old + by;
  Select(next, true);
  return next != last;
}

BOOL CUploadThumbnailList::SelectNext() { return Step(1); }
BOOL CUploadThumbnailList::SelectPrevious() { return Step(-1); }

void CUploadThumbnailList::MoveSelected(int by) {
  int from = GetSelectedIndex(), to = from + by;
  if (!IsValid(from) || !IsValid(to)) return;
  std::swap(m_items[static_cast<size_t>(from)], m_items[static_cast<size_t>(to)]);
  for (int index : {from, to}) {
    auto& item = m_items[static_cast<size_t>(index)];
    item->place = index;
    LVITEMW entry = {};
    entry.mask = LVIF_PARAM;
    entry.iItem = index;
    entry.lParam = reinterpret_cast<LPARAM>(item.get());
    SendMessage(LVM_SETITEMW, 0, reinterpret_cast<LPARAM>(&entry));
    Redraw(index);
  }
  Select(from, false);
  Select(to, true);
}

namespace {

// As large as fits into the box, also when it was smaller.
SIZE FitInto(SIZE box, SIZE image) {
  double w = image.cx, h = image.cy;
  if (box.cx > w) {
    h = box.cx * h / w;
    w = box.cx;
  }
  if (box.cy > h) {
    w = box.cy * w / h;
    h = box.cy;
  }
  while (static_cast<int>(w) > box.cx || static_cast<int>(h) > box.cy) {
    double smaller = w >= h ? (w - 1) / w : (h - 1) / h;
    w *= smaller;
    h *= smaller;
  }
  return {std::max(1, static_cast<int>(w)), std::max(1, static_cast<int>(h))};
}

}  // namespace

void CUploadThumbnailList::RotateSelected(bool right) {
  int index = GetSelectedIndex();
  if (!IsValid(index)) return;
  auto item = m_items[static_cast<size_t>(index)];
  if (CDIBHandle image = item->GetImage()) {
    CDIBHandle turned = RotateDIBRightAngle(image, right ? 90 : -90);
    if (turned)
      item->SetImage(
          ScaleDIBFast(turned, FitInto(ThumbnailSize(), {turned->GetWidth(), turned->GetHeight()}), true));
  }
  Redraw(index);
  right ? item->RotateRight() : item->RotateLeft();
  // What was turned here shows until the host has made a sharper one.
  m_loader->Request(std::move(item));
}

CRect CUploadThumbnailList::GetItemBounds(int index) const {
  CRect bounds;
  bounds.left = LVIR_BOUNDS;
  SendMessage(LVM_GETITEMRECT, static_cast<WPARAM>(index), reinterpret_cast<LPARAM>(&bounds));
  return bounds;
}

void CUploadThumbnailList::FindFirstVisible() {
  int below = 0, end = GetItemCount();
  while (below < end) {
    int middle = (below + end) / 2;
    if (GetItemBounds(middle).bottom <= 0)
      below = middle + 1;
    else
      end = middle;
  }
  m_loader->SetFirstVisible(IsWindowVisible() ? below : -1);
}

void CUploadThumbnailList::OnCustomDraw(NMHDR* header, LRESULT* result) {
  const auto& draw = reinterpret_cast<const NMLVCUSTOMDRAW*>(header)->nmcd;
  *result = CDRF_DODEFAULT;
  if (draw.dwDrawStage == CDDS_PREPAINT) {
    FindFirstVisible();
    *result = CDRF_NOTIFYITEMDRAW;
  } else if (draw.dwDrawStage == CDDS_ITEMPREPAINT) {
    DrawListItem(draw);
    *result = CDRF_SKIPDEFAULT;
  }
}

namespace {

COLORREF Difference(COLORREF a, COLORREF b) {
  return RGB(std::abs(GetRValue(a) - GetRValue(b)), std::abs(GetGValue(a) - GetGValue(b)),
             std::abs(GetBValue(a) - GetBValue(b)));
}

}  // namespace

void CUploadThumbnailList::DrawListItem(const NMCUSTOMDRAW& draw) {
  int index = static_cast<int>(draw.dwItemSpec);
  if (!IsValid(index)) return;
  CThumbnailItem& item = *m_items[static_cast<size_t>(index)];
  const CRect bounds = GetItemBounds(index);
  CBitmap picture(
      CreateCompatibleBitmap(draw.hdc, std::max(1, bounds.Width()), std::max(1, bounds.Height())));
  CMemoryDC context(draw.hdc);
  SelectedObject usedPicture(context, picture);

  bool isSelected = SendMessage(LVM_GETITEMSTATE, draw.dwItemSpec, LVIS_SELECTED) != 0;
  COLORREF color = isSelected ? item.selectedColor : item.color;
  CRect box(0, 0, bounds.Width(), bounds.Height());
  FillSolidRect(context, box, m_crBackground);
  box.DeflateRect(g_dpiInfo.ScaleX(4), g_dpiInfo.ScaleY(4));
  {
    CBrush brush(CreateSolidBrush(color));
    CPen pen(CreatePen(PS_SOLID, 1, Difference(color, m_crBackground)));
    SelectedObject usedBrush(context, brush), usedPen(context, pen);
    Rectangle(context, box.left, box.top, box.right, box.bottom);
  }
  DrawThumbnail(context, box, item, color);
  BitBlt(draw.hdc, bounds.left, bounds.top, bounds.Width(), bounds.Height(), context, 0, 0, SRCCOPY);
}

namespace {

CRect CenteredIn(const CRect& box, int width, int height) {
  int x = box.left + (box.Width() - width) / 2, y = box.top + (box.Height() - height) / 2;
  return {x, y, x + width, y + height};
}

// Every second pixel in grey.
void DrawDither(HDC context, const CRect& area) {
  constexpr WORD kRows[] = {0x55, 0xAA, 0x55, 0xAA, 0x55, 0xAA, 0x55, 0xAA};
  CBitmap pattern(CreateBitmap(8, 8, 1, 1, kRows));
  CBrush brush(CreatePatternBrush(pattern));
  int width = area.Width() + 1, height = area.Height() + 1;
  CBitmap picture(CreateCompatibleBitmap(context, width, height));
  CMemoryDC dither(context);
  SelectedObject usedPicture(dither, picture);
  SetTextColor(dither, 0x808080);
  SetBkColor(dither, 0);
  RECT all = {0, 0, width, height};
  FillRect(dither, &all, brush);
  TransparentBlt(context, area.left, area.top, width, height, dither, 0, 0, width, height, 0);
}

}  // namespace

void CUploadThumbnailList::DrawThumbnail(HDC context, CRect box, CThumbnailItem& item,
                                         COLORREF ground) const {
  if (CDIBHandle image = item.GetImage()) {
    CRect place = CenteredIn(box, image->GetWidth(), image->GetHeight());
    place.OffsetRect(-1, -1);
    DrawDIB(image, context, place);
    if (item.isMarked) DrawDither(context, place);
    return;
  }
  static const HIMAGELIST icons = GetSystemImageList(FALSE);
  if (item.icon < 0) {
    SHFILEINFOW info = {.iIcon = -1};
    SHGetFileInfoW(item.path.c_str(), FILE_ATTRIBUTE_NORMAL, &info, sizeof(info),
                   SHGFI_SYSICONINDEX | SHGFI_USEFILEATTRIBUTES);
    item.icon = info.iIcon;
  }
  int width = 0, height = 0;
  if (!icons || !ImageList_GetIconSize(icons, &width, &height)) return;
  CRect place = CenteredIn(box, width, height);
  ImageList_DrawEx(icons, item.icon, context, place.left, place.top, 0, 0, ground, CLR_DEFAULT,
                   ILD_TRANSPARENT);
}

void CUploadThumbnailList::OnItemChanged(NMHDR* header, LRESULT*) {
  const auto& change = *reinterpret_cast<const NMLISTVIEW*>(header);
  HWND parent = ::GetParent(m_hWnd);
  bool isChosen = (change.uChanged & LVIF_STATE) && (change.uNewState & LVIS_SELECTED) &&
                  !(change.uOldState & LVIS_SELECTED);
  if (isChosen)
    SendMessageW(parent, kThumbnailSelected, static_cast<WPARAM>(change.iItem),
                 reinterpret_cast<LPARAM>(GetItemDataAt(change.iItem)));
  else if (GetSelectedIndex() < 0)
    SendMessageW(parent, kThumbnailSelected, static_cast<WPARAM>(-1), 0);
}

LRESULT CUploadThumbnailList::OnEraseBkgnd(WPARAM context, LPARAM) {
  FillSolidRect(reinterpret_cast<HDC>(context), GetClientRect(), m_crBackground);
  return TRUE;
}
