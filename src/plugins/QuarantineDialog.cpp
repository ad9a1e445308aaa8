// The list of files in quarantine, as the user sees it.
#include "foundation/text/ResourceStrings.h"
#include "foundation/windows/ShellFontDialogs.h"
#include "platform/controls/Button.h"
#include "platform/controls/ListView.h"
#include "platform/dialog/MessageBox.h"
#include "platform/files/Paths.h"
#include "platform/text/CodePages.h"
#include "platform/window/Input.h"
#include "platform/window/Messages.h"
#include "platform/window/Windows.h"
#include "plugins/PlugInSettings.h"
#include "plugins/Quarantine.h"
#include "resources/PlugInNumbers.h"

namespace {

// The quarantine may change while the dialog is open, so the rows have their own copy of the list.
struct QuarantineRows {
  Quarantine& quarantine;
  std::vector<std::string> files, removed;
};

class CFileList {
 public:
  explicit CFileList(HWND dialog) : m_window(GetDlgItem(dialog, IDC_QUARANTINED_FILES)) {}

  void AddColumn(int index, int textNumber) {
    std::u16string title;
    LoadResourceString(title, textNumber, g_plugInSettings.resources);
    LVCOLUMNW column = {LVCF_FMT | LVCF_WIDTH | LVCF_TEXT, LVCFMT_LEFT, 100, title.data(), 0, 0};
    Send(LVM_INSERTCOLUMNW, index, &column);
  }

  void AddFile(int row, std::u16string path) {
    std::u16string name = path.substr(path.rfind(u'\\') + 1);
    PathRemoveFileSpecW(path.data());
    LVITEMW item = {};
    item.mask = LVIF_TEXT;
    item.iItem = row;
    item.pszText = name.data();
    Send(LVM_INSERTITEMW, 0, &item);
    item.iSubItem = 1;
    item.pszText = path.data();
    Send(LVM_SETITEMTEXTW, row, &item);
  }

  void FitColumns() {
    for (WPARAM column : {0, 1}) SendMessageW(m_window, LVM_SETCOLUMNWIDTH, column, LVSCW_AUTOSIZE);
  }

  // -1 for none.
  int FirstSelected() const {
    return static_cast<int>(SendMessageW(m_window, LVM_GETNEXTITEM, static_cast<WPARAM>(-1), LVNI_SELECTED));
  }
  void Delete(int row) { SendMessageW(m_window, LVM_DELETEITEM, static_cast<WPARAM>(row), 0); }

 private:
  void Send(UINT message, int index, void* record) {
    SendMessageW(m_window, message, static_cast<WPARAM>(index), reinterpret_cast<LPARAM>(record));
  }

  const HWND m_window;
};

void UpdateRemoveButton(HWND dialog) {
  EnableWindow(GetDlgItem(dialog, IDC_REMOVE_FILE), CFileList(dialog).FirstSelected() >= 0);
}

void ShowFiles(HWND dialog, QuarantineRows& rows) {
  CFileList list(dialog);
  list.AddColumn(0, IDS_QUARANTINED_FILE);
  list.AddColumn(1, IDS_QUARANTINED_FOLDER);
  rows.files = rows.quarantine.ReadFiles();
  for (size_t i = 0; i < rows.files.size(); ++i)
    list.AddFile(static_cast<int>(i), platform::FromCodePage(CP_ACP, rows.files[i]));
  if (!rows.files.empty()) list.FitColumns();
  UpdateRemoveButton(dialog);
  CheckDlgButton(dialog, IDC_QUARANTINE_ON, rows.quarantine.IsEnabled());
}

void RemoveSelected(HWND dialog, QuarantineRows& rows) {
  CFileList list(dialog);
  for (int row; (row = list.FirstSelected()) >= 0;) {
    auto file = rows.files.begin() + row;
    rows.quarantine.Remove(*file);
    rows.removed.push_back(*file);
    rows.files.erase(file);
    list.Delete(row);
  }
  // The button can't keep the keyboard once it is off.
  SetFocus(GetDlgItem(dialog, IDC_QUARANTINED_FILES));
  UpdateRemoveButton(dialog);
}

INT_PTR QuarantineDialogProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
  if (message == WM_INITDIALOG) {
    SetWindowLongPtrW(dialog, GWLP_USERDATA, lParam);
    ShowFiles(dialog, *reinterpret_cast<QuarantineRows*>(lParam));
    return TRUE;
  }
  if (message == WM_NOTIFY) {
    UpdateRemoveButton(dialog);
    return TRUE;
  }
  if (message != WM_COMMAND || HIWORD(wParam) != BN_CLICKED) return FALSE;
  auto& rows = *reinterpret_cast<QuarantineRows*>(GetWindowLongPtrW(dialog, GWLP_USERDATA));
  switch (LOWORD(wParam)) {
    case IDC_REMOVE_FILE: RemoveSelected(dialog, rows); return TRUE;
    case IDOK:
      rows.quarantine.Save(rows.removed, IsDlgButtonChecked(dialog, IDC_QUARANTINE_ON) == BST_CHECKED);
      [[fallthrough]];
    case IDCANCEL: EndDialog(dialog, 0); return TRUE;
    default: return FALSE;
  }
}

}  // namespace

void Quarantine::ShowDialog(HWND parent) {
  QuarantineRows rows = {*this, {}, {}};
  RunDialogWithShellFont(g_plugInSettings.resources, MAKEINTRESOURCEW(IDD_QUARANTINE), parent,
                         QuarantineDialogProc, reinterpret_cast<LPARAM>(&rows));
}
