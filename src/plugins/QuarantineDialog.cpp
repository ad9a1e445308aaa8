// The list of files in quarantine, as the user sees it.
#include "foundation/files/PathHelpers.h"
#include "foundation/windows/ShellFontDialogs.h"
#include "platform/controls/Button.h"
#include "platform/dialog/MessageBox.h"
#include "platform/files/Paths.h"
#include "platform/text/CodePages.h"
#include "platform/window/Input.h"
#include "plugins/ListRows.h"
#include "plugins/PlugInSettings.h"
#include "plugins/Quarantine.h"
#include "resources/PlugInNumbers.h"

namespace {

// The quarantine may change while the dialog is open, so the rows have their own copy of the list.
struct QuarantineRows {
  Quarantine& quarantine;
  // `files` runs parallel to the rows of the list: files[2] is what row 2 shows. `removed` gathers
  // what Save has to take out of the stored list.
  std::vector<std::string> files, removed;
};

class CFileList : public CListRows {
 public:
  explicit CFileList(HWND dialog) : CListRows(dialog, IDC_QUARANTINED_FILES) {}

  void AddFile(int row, const std::u16string& path) {
    std::u16string name = FileNameOf(path), folder = FolderOf(path);
    LVITEMW item = {};
    item.mask = LVIF_TEXT;
    item.iItem = row;
    item.pszText = name.data();
    Send(LVM_INSERTITEMW, 0, &item);
    // An item can only be inserted with its first column, so the folder follows in a message of
    // its own, once the row exists.
    item.iSubItem = 1;
    item.pszText = folder.data();
    Send(LVM_SETITEMTEXTW, row, &item);
  }
  // -1 for none.
  int FirstSelected() const { return Find(LVNI_SELECTED); }
  void Delete(int row) { SendMessageW(m_window, LVM_DELETEITEM, static_cast<WPARAM>(row), 0); }
};

void UpdateRemoveButton(HWND dialog) {
  EnableWindow(GetDlgItem(dialog, IDC_REMOVE_FILE), CFileList(dialog).FirstSelected() >= 0);
}

void ShowFiles(HWND dialog, QuarantineRows& rows) {
  CFileList list(dialog);
  list.AddColumn(0, g_plugInSettings.resources, IDS_QUARANTINED_FILE, 0);
  list.AddColumn(1, g_plugInSettings.resources, IDS_QUARANTINED_FOLDER, 1);
  // Filled before the rows are added and in the same order, which RemoveSelected relies on to get
  // from a row to its path.
  rows.files = rows.quarantine.ReadFiles();
  for (size_t i = 0; i < rows.files.size(); ++i)
    list.AddFile(static_cast<int>(i), platform::FromCodePage(CP_ACP, rows.files[i]));
  if (!rows.files.empty()) list.FitColumns(2);
  UpdateRemoveButton(dialog);
  CheckDlgButton(dialog, IDC_QUARANTINE_ON, rows.quarantine.IsEnabled());
}

void RemoveSelected(HWND dialog, QuarantineRows& rows) {
  CFileList list(dialog);
  // Starts again from the top each time, because a deletion moves the later rows up. With rows 1
  // and 3 selected, 1 goes first, and the old row 3 is then found as row 2.
  for (int row; (row = list.FirstSelected()) >= 0;) {
    auto file = rows.files.begin() + row;
    // The path is used twice before the erase, which ends the string that `file` points to.
    // Erasing the entry and deleting the row belong together, or the indexes would no longer
    // match.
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
    // Later messages don't carry this pointer, so the window keeps it for the button handlers.
    SetWindowLongPtrW(dialog, GWLP_USERDATA, lParam);
    ShowFiles(dialog, *reinterpret_cast<QuarantineRows*>(lParam));
    return TRUE;
  }
  // Any notification will do, as the button's state is worked out afresh from the selection.
  if (message == WM_NOTIFY) {
    UpdateRemoveButton(dialog);
    return TRUE;
  }
  if (message != WM_COMMAND || HIWORD(wParam) != BN_CLICKED) return FALSE;
  auto& rows = *reinterpret_cast<QuarantineRows*>(GetWindowLongPtrW(dialog, GWLP_USERDATA));
  switch (LOWORD(wParam)) {
    case IDC_REMOVE_FILE: RemoveSelected(dialog, rows); return TRUE;
    case IDOK:
      // Only OK writes to the registry. Cancel goes straight to EndDialog, and `removed` is
      // dropped with the rows.
      rows.quarantine.Save(rows.removed, IsDlgButtonChecked(dialog, IDC_QUARANTINE_ON) == BST_CHECKED);
      [[fallthrough]];
    case IDCANCEL: EndDialog(dialog, 0); return TRUE;
    default: return FALSE;
  }
}

}  // namespace

void Quarantine::ShowDialog(HWND parent) {
  // The dialog procedure works on this local through a pointer, so it has to outlive the dialog.
  QuarantineRows rows = {*this, {}, {}};
  RunDialogWithShellFont(g_plugInSettings.resources, MAKEINTRESOURCEW(IDD_QUARANTINE), parent,
                         QuarantineDialogProc, reinterpret_cast<LPARAM>(&rows));
}
