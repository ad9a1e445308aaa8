#include "platform/dialog/PropertySheet.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "platform/controls/Button.h"
#include "platform/controls/DialogCodes.h"
#include "platform/controls/OwnerDraw.h"
#include "platform/controls/SoftShapes.h"
#include "platform/controls/Static.h"
#include "platform/dialog/DialogKeys.h"
#include "platform/dialog/MessageBox.h"
#include "platform/dialog/Sheet.h"
#include "platform/dialog/Template.h"
#include "platform/gdi/DeviceContexts.h"
#include "platform/gdi/Shapes.h"
#include "platform/gdi/Text.h"
#include "platform/window/Messages.h"
#include "platform/window/Repaint.h"
#include "platform/window/SystemSettings.h"
#include "platform/window/Windows.h"

using namespace platform;

namespace {

constexpr int kHelp = 9, kLine = 99, kFirstTab = 100;
constexpr int kTabHeight = 34, kTabPadding = 12;

class PropertySheet : public Sheet {
 public:
  explicit PropertySheet(const PROPSHEETHEADERW& header) : m_header(header) {
    for (UINT i = 0; i < header.nPages; ++i) {
      auto source = ReadDialogTemplate(TemplateBytes(header.ppsp[i].pResource));
      if (source) m_pages.push_back({&header.ppsp[i], source->title, MeasureDialog(*source), nullptr});
    }
  }

  INT_PTR Run() {
    if (m_pages.empty()) return -1;
    int result = Show(m_header.hwndParent, m_header.pszCaption);
    return m_dialog ? result == IDOK : -1;
  }

 private:
  struct Page {
    const PROPSHEETPAGEW* source;
    std::u16string title;
    SIZE size;
    HWND window;  // null until it is first shown
  };

  void AddControls() override;
  INT_PTR Handle(UINT message, WPARAM wParam, LPARAM lParam) override;
  void AddTabs();
  void DrawTab(const DRAWITEMSTRUCT& item) const;
  void Turn(size_t page);
  HWND MakePage(const PROPSHEETPAGEW& source);
  void Tell(const Page& page, UINT code) const;
  HWND TabOf(size_t page) const { return GetDlgItem(m_dialog, kFirstTab + static_cast<int>(page)); }

  const PROPSHEETHEADERW& m_header;
  std::vector<Page> m_pages;
  size_t m_current = 0;
};

// Arrow keys choose among the tabs at once, as they do among radio buttons.
WNDPROC g_button;
LRESULT TabProcedure(HWND tab, UINT message, WPARAM wParam, LPARAM lParam) {
  if (message == WM_GETDLGCODE) return DLGC_BUTTON | DLGC_RADIOBUTTON;
  return CallWindowProcW(g_button, tab, message, wParam, lParam);
}

// Pages lie on the sheet's own colour, unless they choose another one.
WNDPROC g_dialog;
LRESULT PageProcedure(HWND page, UINT message, WPARAM wParam, LPARAM lParam) {
  LRESULT answer = CallWindowProcW(g_dialog, page, message, wParam, lParam);
  bool isGround = message == WM_CTLCOLORDLG || message == WM_CTLCOLORSTATIC || message == WM_CTLCOLORBTN;
  if (!isGround || answer != reinterpret_cast<LRESULT>(GetSysColorBrush(COLOR_3DFACE))) return answer;
  SetBkColor(reinterpret_cast<HDC>(wParam), GetSysColor(COLOR_WINDOW));
  return reinterpret_cast<LRESULT>(GetSysColorBrush(COLOR_WINDOW));
}

WNDPROC ReplaceProcedure(HWND window, WNDPROC procedure) {
  return reinterpret_cast<WNDPROC>(
      SetWindowLongPtrW(window, GWLP_WNDPROC, reinterpret_cast<LONG_PTR>(procedure)));
}

void PropertySheet::AddControls() {
  int width = 0, height = 0;
  for (const Page& page : m_pages) {
    width = std::max(width, static_cast<int>(page.size.cx));
    height = std::max(height, static_cast<int>(page.size.cy));
  }
  std::vector<Button> buttons = {{IDOK, u"确定"}, {IDCANCEL, u"取消"}};
  if (m_header.dwFlags & PSH_HASHELP) buttons.push_back({kHelp, u"帮助(&H)", true});
  AddButtons(std::max(width, GetButtonsWidth(buttons.size())), Scaled(kTabHeight) + height, buttons);
  AddTabs();
  Turn(std::min<size_t>(m_header.nStartPage, m_pages.size() - 1));
}

// Last, so that the Tab key comes to them after the page and the buttons.
void PropertySheet::AddTabs() {
  int left = Scaled(kMargin - kTabPadding), bottom = Scaled(kTabHeight) - Scaled(1);
  RECT client;
  GetClientRect(m_dialog, &client);
  Add(u"Static", u"", SS_OWNERDRAW, {0, bottom, client.right, Scaled(kTabHeight)}, kLine);
  for (size_t i = 0; i < m_pages.size(); ++i) {
    int right = left + Measure(m_pages[i].title.c_str(), INT16_MAX).cx + 2 * Scaled(kTabPadding);
    HWND tab = Add(u"Button", m_pages[i].title.c_str(), BS_OWNERDRAW | (i == 0 ? WS_GROUP : 0),
                   {left, 0, right, bottom}, kFirstTab + static_cast<int>(i));
    g_button = ReplaceProcedure(tab, TabProcedure);
    left = right;
  }
}

void PropertySheet::DrawTab(const DRAWITEMSTRUCT& item) const {
  bool isCurrent = item.CtlID == static_cast<UINT>(kFirstTab) + m_current;
  RECT area = item.rcItem;
  if (item.CtlID == kLine) {
    FillRect(item.hDC, &area, GetSysColorBrush(COLOR_3DLIGHT));
    return;
  }
  FillRect(item.hDC, &area, GetSysColorBrush(COLOR_WINDOW));
  if (isCurrent) {
    int inset = Scaled(kTabPadding);
    RECT mark = {area.left + inset, area.bottom - Scaled(3), area.right - inset, area.bottom};
    FillRound(item.hDC, mark, ScaledSize(1.5), GetSysColor(COLOR_HIGHLIGHT));
  }
  SetBkMode(item.hDC, TRANSPARENT);
  SetTextColor(item.hDC, GetSysColor(isCurrent ? COLOR_WINDOWTEXT : COLOR_GRAYTEXT));
  RECT text = {area.left, area.top, area.right, area.bottom - Scaled(2)};
  std::u16string title = TextOf(item.hwndItem);
  if (item.itemState & ODS_FOCUS) {
    RECT ring = {area.left + Scaled(4), area.top + Scaled(5), area.right - Scaled(4),
                 area.bottom - Scaled(6)};
    DrawPanel(item.hDC, ring, ScaledSize(3), GetSysColor(COLOR_HIGHLIGHT), GetSysColor(COLOR_WINDOW));
  }
  DrawTextW(item.hDC, title.c_str(), -1, &text, DT_SINGLELINE | DT_CENTER | DT_VCENTER);
}

HWND PropertySheet::MakePage(const PROPSHEETPAGEW& source) {
  HWND page = CreateDialogIndirectParamW(source.hInstance, source.pResource, m_dialog, source.pfnDlgProc,
                                         reinterpret_cast<LPARAM>(&source));
  if (!page) return nullptr;
  g_dialog = ReplaceProcedure(page, PageProcedure);
  // Before the buttons, for the Tab key.
  SetWindowPos(page, HWND_TOP, 0, Scaled(kTabHeight), 0, 0, SWP_NOSIZE | SWP_NOACTIVATE);
  return page;
}

void PropertySheet::Turn(size_t number) {
  Page& page = m_pages[number];
  if (!page.window && !(page.window = MakePage(*page.source))) return;
  size_t old = std::exchange(m_current, number);
  if (old != number) ShowWindow(m_pages[old].window, SW_HIDE);
  ShowWindow(page.window, SW_SHOW);
  for (size_t i = 0; i < m_pages.size(); ++i) {
    // The Tab key comes to the current one only.
    auto style = GetWindowLongPtrW(TabOf(i), GWL_STYLE) & ~LONG_PTR{WS_TABSTOP};
    SetWindowLongPtrW(TabOf(i), GWL_STYLE, style | (i == number ? WS_TABSTOP : 0));
    InvalidateRect(TabOf(i), nullptr, TRUE);
  }
  EnableWindow(GetDlgItem(m_dialog, kHelp), (page.source->dwFlags & PSP_HASHELP) != 0);
}

void PropertySheet::Tell(const Page& page, UINT code) const {
  NMHDR header = {m_dialog, 0, code};
  if (page.window) SendMessageW(page.window, WM_NOTIFY, 0, reinterpret_cast<LPARAM>(&header));
}

INT_PTR PropertySheet::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
  if (message == WM_DRAWITEM) {
    DrawTab(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam));
    return TRUE;
  }
  if (message == kTurnPage) {
    size_t count = m_pages.size();
    Turn((m_current + (wParam ? count - 1 : 1)) % count);
    // The keyboard must not stay on a page that can't be seen.
    FocusControl(m_dialog, GetNextDlgTabItem(m_dialog, nullptr, FALSE));
    SetWindowLongPtrW(m_dialog, DWLP_MSGRESULT, TRUE);
    return TRUE;
  }
  if (message != WM_COMMAND || HIWORD(wParam) != BN_CLICKED) return FALSE;
  int id = LOWORD(wParam);
  switch (id) {
    case IDOK:
      for (const Page& page : std::vector(m_pages)) Tell(page, PSN_APPLY);
      [[fallthrough]];
    case IDCANCEL: EndDialog(m_dialog, id); return TRUE;
    case kHelp: Tell(m_pages[m_current], PSN_HELP); return TRUE;
    default: break;
  }
  if (id < kFirstTab || id >= kFirstTab + static_cast<int>(m_pages.size())) return FALSE;
  Turn(static_cast<size_t>(id - kFirstTab));
  return TRUE;
}

}  // namespace

INT_PTR PropertySheetW(const PROPSHEETHEADERW* sheet) {
  return sheet && sheet->ppsp ? PropertySheet(*sheet).Run() : -1;
}
