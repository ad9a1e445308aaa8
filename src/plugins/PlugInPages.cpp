// The plug-in manager as the user sees it: a page for each kind, where its modules are put in order, switched
// off and set up.
#include <algorithm>
#include <memory>
#include <utility>

#include "foundation/shell/ShellIcons.h"
#include "foundation/text/ResourceStrings.h"
#include "foundation/windows/BrowseForFolder.h"
#include "foundation/windows/ControlHelpers.h"
#include "foundation/windows/MessageBoxes.h"
#include "foundation/windows/SavedCursor.h"
#include "foundation/windows/ShellFontDialogs.h"
#include "foundation/windows/WindowHelpers.h"
#include "platform/GlobalMemory.h"
#include "platform/controls/Button.h"
#include "platform/dialog/MessageBox.h"
#include "platform/dialog/PropertySheet.h"
#include "platform/gdi/Icons.h"
#include "platform/gdi/ImageLists.h"
#include "platform/gdi/LoadImages.h"
#include "platform/window/Input.h"
#include "platform/window/Repaint.h"
#include "platform/window/SystemSettings.h"
#include "plugins/ListRows.h"
#include "plugins/PlugInDialogs.h"
#include "plugins/PlugInManager.h"
#include "plugins/PlugInSettings.h"
#include "resources/PlugInNumbers.h"

namespace {

// Builds a property sheet with one page for each requested kind of plug-in and handles what the
// user does there. ShowManagerDialog makes a context for each page, which reaches the page's
// window through its creation parameter and stays in its user data. Each message then gets a
// short-lived CPlugInPage around that context, so lasting state sits in the list control, the
// plug-ins and the manager. Rows carry pointers to plug-ins, and the list asks for its texts when
// it draws. Clicks change the plug-ins and the manager at once; OK only adds the saving.
struct PageKind {
  PlugInKindMask kind;
  int dialog;
  DWORD listHelp;  // what the host's help has for the list
  bool hasFormats;
};
// The order here is the order of the tabs. A page appears when its kind is in the mask given to
// ShowManagerDialog and its dialog template can be loaded.
constexpr PageKind kPages[] = {
    {kDecoderPlugIns, IDD_DECODERS, 711, true},  {kEncoderPlugIns, IDD_ENCODERS, 721, true},
    {kArchivePlugIns, IDD_ARCHIVERS, 731, true}, {kDevicePlugIns, IDD_DEVICES, 741, false},
    {kCommandPlugIns, IDD_COMMANDS, 751, false}, {kPanePlugIns, IDD_PANES, 761, false},
};

// Has to outlive the sheet, because the page windows keep a bare pointer to it. All contexts of
// one sheet refer to the same isCentred.
struct PlugInPageContext {
  PlugInManager& manager;
  const PageKind& kind;
  HMODULE resources;
  PlugInHelpCallback help;
  bool& isCentred;  // the sheet, by the first of its pages
};

// LVM_SORTITEMS passes the rows' lParam values, not their indexes, so each row must have been
// inserted with its plug-in. The order is the one that PlugIn's own comparison gives.
int ComparePlugInsForList(LPARAM first, LPARAM second, LPARAM) {
  auto& a = *reinterpret_cast<const PlugIn*>(first);
  auto& b = *reinterpret_cast<const PlugIn*>(second);
  return a == b ? 0 : a < b ? -1 : 1;
}

class CPlugInRows : public CListRows {
 public:
  explicit CPlugInRows(HWND page) : CListRows(page, IDC_PLUG_INS) {}

  HWND GetWindow() const { return m_window; }
  // Inserts at row 0, which is why the switch is set there. Rows thus pile up in reverse, A, B, C
  // as C, B, A, until Sort is called. The text is left to LVN_GETDISPINFOW, so a redraw shows what
  // the plug-in says at that time.
  void Add(PlugIn& plugIn, int image) {
    LVITEMW item = {LVIF_TEXT | LVIF_IMAGE | LVIF_PARAM, 0, 0, 0, 0, LPSTR_TEXTCALLBACKW, 0, image,
                    reinterpret_cast<LPARAM>(&plugIn)};
    Send(LVM_INSERTITEMW, 0, &item);
    ShowSwitch(0);
  }
  // Null for no row.
  PlugIn* Get(int row) const {
    // Find's -1 for no row ends up here too: the list refuses the index and the result is null.
    LVITEMW item = {};
    item.mask = LVIF_PARAM;
    item.iItem = row;
    return Send(LVM_GETITEMW, 0, &item) ? reinterpret_cast<PlugIn*>(item.lParam) : nullptr;
  }
  // The checkbox is a state image: 1 is empty and 2 is ticked, which the macro shifts to 0x1000
  // and 0x2000. The row must exist, as Get's result is used unchecked.
  void ShowSwitch(int row) {
    SetState(row, INDEXTOSTATEIMAGEMASK(Get(row)->HasFlag(PlugIn::kEnabled) ? 2 : 1), LVIS_STATEIMAGEMASK);
  }
  // The opposite way to ShowSwitch: the row's checkbox decides the plug-in's flag. Only image 1
  // counts as off.
  void TakeSwitch(int row) {
    LRESULT state = SendMessageW(m_window, LVM_GETITEMSTATE, static_cast<WPARAM>(row), LVIS_STATEIMAGEMASK);
    Get(row)->SetFlag(PlugIn::kEnabled, state != INDEXTOSTATEIMAGEMASK(1));
  }
  void Sort() { Send(LVM_SORTITEMS, 0, reinterpret_cast<void*>(ComparePlugInsForList)); }
  // Hands back the list that was set before, which then belongs to the caller.
  HIMAGELIST ExchangeImages(HIMAGELIST images) {
    return reinterpret_cast<HIMAGELIST>(Send(LVM_SETIMAGELIST, LVSIL_SMALL, images));
  }
};

// Stands for as long as one message is handled.
class CPlugInPage {
 public:
  CPlugInPage(HWND page, PlugInPageContext& context) : m_page(page), m_context(context), m_rows(page) {}

  void Fill();
  bool HandleNotification(const NMHDR& header);
  bool HandleCommand(int command);
  void ShowControlHelp(const HELPINFO& info) const;
  // Takes the images away from the control before destroying them, so that the control can't
  // destroy them a second time. WM_DESTROY comes while the page's child windows still exist, so
  // the list can still answer.
  void ReleaseImages() { ImageList_Destroy(m_rows.ExchangeImages(nullptr)); }

 private:
  // The plug-in whose row has the focus, if it is switched on and can do that.
  PlugIn* GetCurrent(PlugIn::Flags ability) const {
    // Looked up afresh on each call, so the buttons and the commands judge by the same current
    // state.
    PlugIn* plugIn = m_rows.Get(m_rows.Find(LVNI_FOCUSED));
    return plugIn && plugIn->HasFlag(PlugIn::kEnabled) && plugIn->HasFlag(ability) ? plugIn : nullptr;
  }
  void AddRows();
  void Enable(int button, bool on) const;
  void UpdateButtons() const;
  void Apply();
  void Move(int step);
  void ShowSettings();
  void ChangeFolder();

  const HWND m_page;
  PlugInPageContext& m_context;
  CPlugInRows m_rows;
};

void CPlugInPage::Fill() {
  CSavedCursor wait(LoadCursorW(nullptr, IDC_WAIT));
  // Pages are created when they are first shown. Without the shared flag, a later tab would pull
  // the sheet back to the centre after the user had moved it.
  if (!std::exchange(m_context.isCentred, true)) CenterWindowOnParent(GetParent(m_page), nullptr);
  SetDlgItemTextW(m_page, IDC_PLUG_IN_FOLDER, m_context.manager.GetPlugInFolder().c_str());

  // Must come before the rows, since ShowSwitch relies on the state images that the checkbox style
  // brings.
  AddListViewExtendedStyle(m_rows.GetWindow(),
                           LVS_EX_CHECKBOXES | LVS_EX_FULLROWSELECT | LVS_EX_SUBITEMIMAGES);
  m_rows.AddColumn(0, m_context.resources, IDS_FILE_COLUMN, 0, 125);
  m_rows.AddColumn(1, m_context.resources, IDS_NAME_COLUMN, 2, 200);
  if (m_context.kind.hasFormats) m_rows.AddColumn(2, m_context.resources, IDS_FORMATS_COLUMN, 3, 160);
  // Keeps the list from painting while rows are added and sorted. Turning redrawing on again
  // doesn't paint what was missed, hence the InvalidateRect after it.
  SendMessageW(m_rows.GetWindow(), WM_SETREDRAW, FALSE, 0);
  AddRows();
  m_rows.FitColumns(m_context.kind.hasFormats ? 3 : 2);
  m_rows.Sort();
  SendMessageW(m_rows.GetWindow(), WM_SETREDRAW, TRUE, 0);
  InvalidateRect(m_rows.GetWindow(), nullptr, TRUE);
  // Done after sorting, so that the first plug-in in order gets the focus. The change comes back
  // as LVN_ITEMCHANGED, which sets the buttons.
  m_rows.SetState(0, LVIS_FOCUSED | LVIS_SELECTED, LVIS_FOCUSED | LVIS_SELECTED);
  if (m_context.kind.kind == kDecoderPlugIns)
    CheckDlgButton(m_page, IDC_IGNORE_EXTENSION, m_context.manager.GetIgnoreFileExtension());
}

void CPlugInPage::AddRows() {
  int size = GetSystemMetrics(SM_CXSMICON);
  HIMAGELIST images = ImageList_Create(size, size, ILC_COLOR32 | ILC_MASK, 0, 4);
  m_rows.ExchangeImages(images);
  for (PlugIn* plugIn : m_context.manager.GetPlugIns(m_context.kind.kind)) {
    HICON icon = GetPlugInIcon(*plugIn, false);
    // The image list copies the icon and answers its new index, which the row keeps. The icon
    // itself is still ours to destroy.
    m_rows.Add(*plugIn, ImageList_ReplaceIcon(images, -1, icon));
    DestroyIcon(icon);
  }
}

// A button can't keep the keyboard once it is off.
void CPlugInPage::Enable(int button, bool on) const {
  HWND window = GetDlgItem(m_page, button);
  if (!on && GetFocus() == window) SetFocus(m_rows.GetWindow());
  EnableWindow(window, on);
}

// With three rows, row 0 allows only Down, row 1 both, and row 2 only Up, since 2 + 1 < 3 fails.
// Without a focused row the index is -1 and both are off.
void CPlugInPage::UpdateButtons() const {
  int row = m_rows.Find(LVNI_FOCUSED);
  Enable(IDC_PLUG_IN_SETTINGS, GetCurrent(PlugIn::kHasDialog));
  Enable(IDC_PLUG_IN_HELP, GetCurrent(PlugIn::kHasHelp));
  Enable(IDC_PLUG_IN_UP, row > 0);
  Enable(IDC_PLUG_IN_DOWN, row >= 0 && row + 1 < m_rows.Count());
}

// Each switch took effect when it was clicked. One that a crash has turned off since then stays off, whatever
// its row still shows.
void CPlugInPage::Apply() {
  m_context.manager.SaveInfoCaches(m_context.kind.kind);
  SetWindowLongPtrW(m_page, DWLP_MSGRESULT, PSNRET_NOERROR);
}

bool CPlugInPage::HandleNotification(const NMHDR& header) {
  switch (header.code) {
    case PSN_APPLY: Apply(); return true;
    case PSN_HELP:
      if (m_context.help) m_context.help(m_page, 1, 700);
      return true;
    case LVN_GETDISPINFOW: {
      const LVITEMW& item = reinterpret_cast<const NMLVDISPINFOW&>(header).item;
      // Writes straight into the list's buffer, within its length. Images were given at insertion,
      // so only texts are asked for here.
      reinterpret_cast<const PlugIn*>(item.lParam)->GetInfoText(item.iSubItem, item.pszText, item.cchTextMax);
      return true;
    }
    case LVN_ITEMCHANGED: {
      const auto& change = reinterpret_cast<const NMLISTVIEW&>(header);
      // Focus and selection changes arrive here as well, but leave the state image bits equal. A
      // tick turns 0x1000 into 0x2000; the two differ by 0x3000, which lies within the mask.
      if ((change.uNewState ^ change.uOldState) & LVIS_STATEIMAGEMASK) m_rows.TakeSwitch(change.iItem);
      UpdateButtons();
      return true;
    }
    // Posted, so that the settings open only after the list has finished with the double click.
    // The zero in the high word is BN_CLICKED, so it passes for a press of the button.
    case NM_DBLCLK: PostMessageW(m_page, WM_COMMAND, MAKEWPARAM(IDC_PLUG_IN_SETTINGS, 0), 0); return true;
    default: return false;
  }
}

void CPlugInPage::ShowControlHelp(const HELPINFO& info) const {
  if (info.iContextType != HELPINFO_WINDOW || !m_context.help) return;
  // Pairs of a control and its text number, closed by two zeros. Only the list's number depends on
  // the kind.
  DWORD numbers[] = {IDC_PLUG_IN_FOLDER,
                     701,
                     IDC_PLUG_INS,
                     m_context.kind.listHelp,
                     IDC_PLUG_IN_UP,
                     712,
                     IDC_PLUG_IN_DOWN,
                     713,
                     0,
                     0};
  m_context.help(static_cast<HWND>(info.hItemHandle), 12, reinterpret_cast<DWORD_PTR>(numbers));
}

// Swaps the focused row with its neighbour. With A, B, C, D, row 2 and step -1, the new order is
// A, C, B, D. A step beyond either end does nothing.
void CPlugInPage::Move(int step) {
  int row = m_rows.Find(LVNI_FOCUSED), other = row + step;
  if (row < 0 || other < 0 || other >= m_rows.Count()) return;
  std::vector<PlugIn*> order;
  for (int i = 0; i < m_rows.Count(); ++i) order.push_back(m_rows.Get(i));
  std::swap(order[static_cast<size_t>(row)], order[static_cast<size_t>(other)]);
  // Has to come before Sort, which compares the plug-ins by the order that is set here.
  m_context.manager.SetOrder(order);
  m_rows.Sort();
  m_rows.SetState(other, LVIS_SELECTED, LVIS_SELECTED);
  // Needed even when the row was selected already: then no LVN_ITEMCHANGED comes, yet Up and Down
  // depend on the new place.
  UpdateButtons();
  SendMessageW(m_rows.GetWindow(), LVM_ENSUREVISIBLE, static_cast<WPARAM>(other), FALSE);
}

void CPlugInPage::ShowSettings() {
  // A double click gets here whatever the button's state, so the check is made again.
  PlugIn* plugIn = GetCurrent(PlugIn::kHasDialog);
  if (!plugIn) return;
  plugIn->ShowPlugInDialog(m_page);
  // One that crashed may be off now.
  if (plugIn->HasFlag(PlugIn::kEnabled)) plugIn->RefreshInfo();
  int row = m_rows.Find(LVNI_FOCUSED);
  if (row < 0) return;
  // Brings the checkbox in line with the flag, which the call may have changed. The redraw then
  // makes the list ask for the texts that RefreshInfo may have renewed.
  m_rows.ShowSwitch(row);
  SendMessageW(m_rows.GetWindow(), LVM_REDRAWITEMS, static_cast<WPARAM>(row), row);
}

void CPlugInPage::ChangeFolder() {
  char16_t path[MAX_PATH] = {};
  // copy() writes no terminator. The zeroed buffer and the limit of MAX_PATH - 1 supply it; a
  // longer folder is cut.
  m_context.manager.GetPlugInFolder().copy(path, MAX_PATH - 1);
  std::u16string title;
  LoadResourceString(title, IDS_CHOOSE_PLUG_IN_FOLDER, m_context.resources);
  if (!BrowseForFolder(m_page, path, title.c_str(), FALSE)) return;
  m_context.manager.SetPlugInFolder(path);
  SetDlgItemTextW(m_page, IDC_PLUG_IN_FOLDER, m_context.manager.GetPlugInFolder().c_str());
  MessageBoxFromResource(m_context.resources, m_page, IDS_PLUG_IN_FOLDER_CHANGED, IDS_PLUG_INS,
                         MB_OK | MB_ICONINFORMATION);
}

bool CPlugInPage::HandleCommand(int command) {
  switch (command) {
    case IDC_CHANGE_FOLDER: ChangeFolder(); return true;
    case IDC_IGNORE_EXTENSION:
      // Takes effect at once; ShowManagerDialog stores it after the sheet closes with OK.
      m_context.manager.SetIgnoreFileExtension(IsDlgButtonChecked(m_page, IDC_IGNORE_EXTENSION) ==
                                               BST_CHECKED);
      return true;
    case IDC_PLUG_IN_UP: Move(-1); return true;
    case IDC_PLUG_IN_DOWN: Move(1); return true;
    case IDOK:
    case IDC_PLUG_IN_SETTINGS: ShowSettings(); return true;
    case IDC_PLUG_IN_HELP:
      if (PlugIn* plugIn = GetCurrent(PlugIn::kHasHelp)) plugIn->Help(m_page, 1, 0);
      return true;
    case IDCANCEL: EndDialog(m_page, IDCANCEL); return true;
    default: return false;
  }
}

// Messages that arrive before WM_INITDIALOG find no context and get the default handling. From
// then on the pointer in the user data serves every message.
INT_PTR PlugInListPageProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
  if (message == WM_INITDIALOG)
    SetWindowLongPtrW(window, GWLP_USERDATA, reinterpret_cast<const PROPSHEETPAGEW*>(lParam)->lParam);
  auto* context = reinterpret_cast<PlugInPageContext*>(GetWindowLongPtrW(window, GWLP_USERDATA));
  if (!context) return FALSE;
  CPlugInPage page(window, *context);
  switch (message) {
    case WM_INITDIALOG: page.Fill(); return TRUE;
    case WM_NOTIFY: return page.HandleNotification(*reinterpret_cast<const NMHDR*>(lParam));
    case WM_HELP: page.ShowControlHelp(*reinterpret_cast<const HELPINFO*>(lParam)); return TRUE;
    // Other notifications, such as those of an edit control, are left alone.
    case WM_COMMAND: return HIWORD(wParam) == BN_CLICKED && page.HandleCommand(LOWORD(wParam));
    case WM_DESTROY: page.ReleaseImages(); return FALSE;
    default: return FALSE;
  }
}

struct FreeGlobal {
  void operator()(void* block) const { GlobalFree(block); }
};

}  // namespace

INT_PTR PlugInManager::ShowManagerDialog(HMODULE resources, HWND owner, PlugInHelpCallback help,
                                         DWORD kinds) {
  if (g_plugInSettings.silent) return -1;
  bool isCentred = false;
  std::vector<std::unique_ptr<PlugInPageContext>> contexts;
  // Templates and contexts are only pointed to by the pages. They stay alive here until
  // PropertySheetW, which is modal, has returned.
  std::vector<std::unique_ptr<void, FreeGlobal>> templates;
  std::vector<PROPSHEETPAGEW> pages;
  for (const PageKind& kind : kPages) {
    if (!(kinds & kind.kind)) continue;
    // The handle is used directly as a pointer to the template below, so the block must be fixed
    // memory. A kind whose template can't be loaded is left out.
    HGLOBAL dialog = LoadDialogTemplateWithShellFont(resources, MAKEINTRESOURCEW(kind.dialog));
    if (!dialog) continue;
    templates.emplace_back(dialog);
    // Allocated one by one, so that their addresses hold while the vector grows.
    contexts.emplace_back(new PlugInPageContext{*this, kind, resources, help, isCentred});
    pages.push_back({sizeof(PROPSHEETPAGEW), PSP_DLGINDIRECT | PSP_HASHELP, resources,
                     static_cast<const DLGTEMPLATE*>(dialog), PlugInListPageProc,
                     reinterpret_cast<LPARAM>(contexts.back().get())});
  }
  if (pages.empty()) return -1;

  std::u16string title;
  LoadResourceString(title, IDS_PLUG_INS, resources);
  // There is no Apply button, so PSN_APPLY comes only from OK.
  PROPSHEETHEADERW sheet = {sizeof(sheet),
                            PSH_PROPSHEETPAGE | PSH_NOAPPLYNOW | PSH_HASHELP | PSH_NOCONTEXTHELP,
                            owner,
                            resources,
                            title.c_str(),
                            static_cast<UINT>(pages.size()),
                            0,
                            pages.data()};
  // Remembered to write the setting only when OK confirmed a real change: off before and on after
  // stores one byte with the value 1. After Cancel the new value stays in use but isn't stored.
  const bool ignored = m_ignoreFileExtension;
  INT_PTR result = PropertySheetW(&sheet);
  const uint8_t ignores = m_ignoreFileExtension;
  if (result == 1 && ignores != ignored && m_settings)
    m_settings->SetBinary(u"IgnoreFileExtension", &ignores, sizeof ignores);
  return result;
}
