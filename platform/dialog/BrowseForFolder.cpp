/*
 * Lets the user pick a folder in a modal sheet and returns it as an item list, or turns such a
 * list back into a path. The window text of the folder list stands for the selected folder: the
 * sheet reads it to learn the choice and sets it to go elsewhere. When the list reports
 * LBN_SELCHANGE, ShowSelected copies that text to m_path, which SHBrowseForFolderW reads after OK.
 * The caller's callback hears of the start and of such changes, and can answer with messages that
 * Handle takes.
 */
#include "platform/dialog/BrowseForFolder.h"

#include <algorithm>
#include <cstdlib>

#include "platform/controls/Edit.h"
#include "platform/controls/ListBox.h"
#include "platform/controls/SoftShapes.h"
#include "platform/controls/Static.h"
#include "platform/dialog/Dialogs.h"
#include "platform/dialog/FolderList.h"
#include "platform/dialog/MessageBox.h"
#include "platform/dialog/Sheet.h"
#include "platform/files/Files.h"
#include "platform/files/Paths.h"
#include "platform/shell/ItemIds.h"
#include "platform/window/Messages.h"
#include "platform/window/Windows.h"

using namespace platform;

namespace {

// They must differ from IDOK and IDCANCEL, since Command tells the sheet's buttons and controls
// apart by id alone.
constexpr int kLabel = 10, kList = 11, kPath = 12, kNewFolder = 13;
constexpr int kGap = 10, kFieldHeight = 24;

// Asks for a name and makes the folder.
class NewFolderSheet : public Sheet {
 public:
  explicit NewFolderSheet(std::u16string parent) : m_path(std::move(parent)) {
    // The name can then simply be appended: "C:\" stays as it is, "C:\Users" becomes "C:\Users\".
    if (!m_path.ends_with(u'\\')) m_path += u'\\';
  }
  // Empty when there is no new one.
  std::u16string Make(HWND owner) { return Show(owner, u"新建文件夹") == IDOK ? m_path : u""; }

 private:
  void AddControls() override {
    int margin = Scaled(kMargin), width = Scaled(320), right = width - margin;
    SIZE label = Measure(kQuestion, width);
    int top = margin + label.cy + Scaled(kGap), bottom = top + Scaled(kFieldHeight);
    Add(u"Static", kQuestion, 0, {margin, margin, right, margin + label.cy}, kLabel);
    Add(u"Edit", u"新建文件夹", WS_TABSTOP | ES_AUTOHSCROLL, {margin, top, right, bottom}, kPath,
        WS_EX_CLIENTEDGE);
    AddButtons(width, bottom + margin, {{IDOK, u"确定"}, {IDCANCEL, u"取消"}});
  }

  INT_PTR Handle(UINT message, WPARAM wParam, LPARAM) override {
    if (message != WM_COMMAND) return FALSE;
    if (LOWORD(wParam) == IDCANCEL) EndDialog(m_dialog, IDCANCEL);
    // The sheet ends with IDOK only once the folder exists. Otherwise it stays open for another
    // try.
    if (LOWORD(wParam) == IDOK && MakeFolder(TextOf(GetDlgItem(m_dialog, kPath)))) EndDialog(m_dialog, IDOK);
    return TRUE;
  }

  bool MakeFolder(const std::u16string& name) {
    // An empty name would mean the parent itself, and a separator would lead to some other folder,
    // so neither reaches CreateDirectoryW.
    bool isName = !name.empty() && name.find_first_of(u"\\/") == name.npos;
    if (isName && CreateDirectoryW((m_path + name).c_str(), nullptr)) {
      // Changed only on success: after a failure m_path is still the parent, to which the next
      // name is added.
      m_path += name;
      return true;
    }
    // Looked up after the failure, just to choose the message. A name that was refused above gets
    // the general one.
    bool isThere = isName && GetFileAttributesW((m_path + name).c_str()) != INVALID_FILE_ATTRIBUTES;
    MessageBoxW(m_dialog, isThere ? u"已有同名的文件或文件夹。" : u"无法在此新建这个名称的文件夹。",
                u"新建文件夹", MB_ICONEXCLAMATION);
    // The next key starts another name.
    SendMessageW(GetDlgItem(m_dialog, kPath), EM_SETSEL, 0, -1);
    return false;
  }

  static constexpr char16_t kQuestion[] = u"新文件夹的名称：";
  std::u16string m_path;
};

class FolderSheet : public Sheet {
 public:
  explicit FolderSheet(const BROWSEINFOW& request) : m_request(request) {}
  const std::u16string& GetPath() const { return m_path; }

 private:
  HWND Item(int id) const { return GetDlgItem(m_dialog, id); }

  void AddControls() override {
    constexpr int kRows = 12;
    int margin = Scaled(kMargin), width = Scaled(420), right = width - margin, top = margin;
    if (m_request.lpszTitle && *m_request.lpszTitle) {
      SIZE title = Measure(m_request.lpszTitle, right - margin);
      Add(u"Static", m_request.lpszTitle, SS_NOPREFIX, {margin, top, right, top + title.cy}, kLabel);
      top += title.cy + Scaled(kGap);
    }
    // The class has to be known before Add makes a window of it.
    FolderList::Register();
    // It starts without height, because the height of a row is asked of the list itself.
    HWND list = Add(FolderList::kClass, u"", WS_TABSTOP | WS_VSCROLL | LBS_NOTIFY, {margin, top, right, top},
                    kList, WS_EX_CLIENTEDGE);
    // So high that no folder is cut.
    RECT frame = {};
    AdjustWindowRectEx(&frame, WS_CHILD, FALSE, WS_EX_CLIENTEDGE);
    // The frame was worked out around an empty rectangle, so bottom less top is the height of both
    // edges. With rows of 20 pixels and edges of 2 that makes 12 * 20 + 4 = 244.
    int height =
        kRows * static_cast<int>(SendMessageW(list, LB_GETITEMHEIGHT, 0, 0)) + frame.bottom - frame.top;
    MoveWindow(list, margin, top, right - margin, height, FALSE);
    top += height + Scaled(kGap);
    // Its text, which has some room beside it, begins where the list does.
    Add(u"Edit", u"", ES_READONLY | ES_AUTOHSCROLL,
        {margin - Scaled(3), top, right, top + Scaled(kFieldHeight)}, kPath);

    std::vector<Button> buttons = {{IDOK, u"确定"}, {IDCANCEL, u"取消"}};
    if (!(m_request.ulFlags & BIF_NONEWFOLDERBUTTON)) buttons.push_back({kNewFolder, u"新建文件夹", true});
    AddButtons(width, top + Scaled(kFieldHeight) + margin, buttons);
    Tell(BFFM_INITIALIZED, 0);
    const char* home = std::getenv("HOME");
    if (m_path.empty() && home) SetWindowTextW(list, DrivePath(home).c_str());
    if (m_path.empty()) SetWindowTextW(list, u"C:\\");
  }

  void Tell(UINT message, LPARAM parameter) const {
    if (m_request.lpfn) m_request.lpfn(m_dialog, message, parameter, m_request.lParam);
  }

  void ShowSelected() {
    m_path = TextOf(Item(kList));
    HWND field = Item(kPath);
    SetWindowTextW(field, m_path.c_str());
    // The end of a long path tells more than its start.
    SendMessageW(field, EM_SETSEL, m_path.size(), static_cast<LPARAM>(m_path.size()));
    SendMessageW(field, EM_SCROLLCARET, 0, 0);
    // This list lives only as long as the callback's call. A callback that needs it later must
    // keep a copy.
    ITEMIDLIST* list = NewItemList(ItemsFromPath(m_path, true));
    Tell(BFFM_SELCHANGED, reinterpret_cast<LPARAM>(list));
    CoTaskMemFree(list);
  }

  void Select(bool isPath, LPARAM folder) const {
    // An item list that has no path gives an empty text.
    std::u16string path =
        isPath ? reinterpret_cast<const char16_t*>(folder)
               : PathFromItems(ItemsOf(reinterpret_cast<const ITEMIDLIST*>(folder))).value_or(u"");
    SetWindowTextW(Item(kList), path.c_str());
  }

  INT_PTR Handle(UINT message, WPARAM wParam, LPARAM lParam) override {
    switch (message) {
      case BFFM_ENABLEOK: EnableWindow(Item(IDOK), lParam != 0); return TRUE;
      case BFFM_SETSELECTIONW: Select(wParam != 0, lParam); return TRUE;
      case WM_COMMAND: Command(LOWORD(wParam), HIWORD(wParam)); return TRUE;
      default: return FALSE;
    }
  }

  void Command(int id, int code) {
    if (id == kList && code == LBN_SELCHANGE) ShowSelected();
    if (id == IDOK || id == IDCANCEL) EndDialog(m_dialog, id);
    if (id != kNewFolder) return;
    // The new folder is made inside the selected one, and the list is then sent to it. After a
    // cancel the selection stays.
    if (std::u16string made = NewFolderSheet(m_path).Make(m_dialog); !made.empty())
      SetWindowTextW(Item(kList), made.c_str());
  }

  // Only a reference, so the caller's structure must outlive the sheet. It does, as Show returns
  // before SHBrowseForFolderW does.
  const BROWSEINFOW& m_request;
  std::u16string m_path;
};

}  // namespace

ITEMIDLIST* SHBrowseForFolderW(BROWSEINFOW* request) {
  FolderSheet sheet(*request);
  if (sheet.Show(request->hwndOwner, u"浏览文件夹") != IDOK) return nullptr;
  return NewItemList(ItemsFromPath(sheet.GetPath(), true));
}

BOOL SHGetPathFromIDListW(const ITEMIDLIST* list, char16_t* path) {
  *path = 0;
  auto found = PathFromItems(ItemsOf(list));
  // The caller's buffer must hold MAX_PATH characters, the closing zero included: with 260, a path
  // of 259 fits and one of 260 is refused. On refusal the buffer holds an empty string.
  if (!found || found->empty() || found->size() >= MAX_PATH) return FALSE;
  path[found->copy(path, MAX_PATH)] = 0;
  return TRUE;
}
