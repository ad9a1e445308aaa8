#include "platform/dialog/FolderList.h"

#include <algorithm>

#include "platform/controls/ListBox.h"
#include "platform/controls/SoftShapes.h"
#include "platform/files/Files.h"
#include "platform/files/FindFiles.h"
#include "platform/files/Paths.h"
#include "platform/gdi/ImageLists.h"
#include "platform/gdi/LoadImages.h"
#include "platform/shell/FileIcons.h"
#include "platform/text/CaseFold.h"
#include "platform/window/Input.h"
#include "platform/window/Messages.h"

namespace platform {

namespace {

// Without those that are hidden, in the order of their names.
std::vector<std::u16string> FoldersIn(const std::u16string& path) {
  std::vector<std::u16string> names;
  WIN32_FIND_DATAW found;
  HANDLE search = FindFirstFileW((path + u"\\*").c_str(), &found);
  if (search == INVALID_HANDLE_VALUE) return names;
  do {
    bool isShown = (found.dwFileAttributes & FILE_ATTRIBUTE_DIRECTORY) && found.cFileName[0] != u'.' &&
                   !(found.dwFileAttributes & FILE_ATTRIBUTE_HIDDEN);
    if (isShown) names.emplace_back(found.cFileName);
  } while (FindNextFileW(search, &found));
  FindClose(search);
  std::ranges::sort(names, {}, [](const std::u16string& name) { return FoldCase(name); });
  return names;
}

// The path and those of all folders around it, from the drive on.
std::vector<std::u16string> ChainOf(const std::u16string& path) {
  constexpr size_t kDrive = 3;  // "C:\"
  std::vector<std::u16string> chain = {path.substr(0, kDrive)};
  for (size_t end = kDrive; end < path.size();) {
    end = std::min(path.find(u'\\', end + 1), path.size());
    chain.push_back(path.substr(0, end));
  }
  return chain;
}

}  // namespace

bool FolderList::Open(const std::u16string& path) {
  std::u16string full = FullPath(path);
  DWORD attributes = GetFileAttributesW(full.c_str());
  if (attributes == INVALID_FILE_ATTRIBUTES || !(attributes & FILE_ATTRIBUTE_DIRECTORY)) return false;
  if (full.size() > 3 && full.ends_with(u'\\')) full.pop_back();
  m_chain = ChainOf(full);

  auto add = [this](const std::u16string& name) {
    ListBoxControl::Handle(LB_INSERTSTRING, static_cast<WPARAM>(-1), reinterpret_cast<LPARAM>(name.c_str()));
  };
  ListBoxControl::Handle(LB_RESETCONTENT, 0, 0);
  for (const std::u16string& one : m_chain) add(one == m_chain[0] ? one : one.substr(one.rfind(u'\\') + 1));
  for (const std::u16string& name : FoldersIn(full)) add(name);

  // Some of what is in it comes into view with it.
  constexpr int kInView = 5;
  int open = static_cast<int>(m_chain.size()) - 1;
  Select(std::min(open + kInView, Count() - 1));
  Select(open);
  Tell(LBN_SELCHANGE);
  return true;
}

std::u16string FolderList::GetPath(int index) const {
  if (index < 0) return {};
  if (static_cast<size_t>(index) < m_chain.size()) return m_chain[static_cast<size_t>(index)];
  const std::u16string& open = m_chain.back();
  return open + (open.ends_with(u'\\') ? u"" : u"\\") + GetItemText(index);
}

int FolderList::GetDepth(int index) const { return std::min(index, static_cast<int>(m_chain.size())); }

LRESULT FolderList::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
  const std::u16string path = GetPath(GetSelected());
  switch (message) {
    case WM_SETTEXT: return Open(reinterpret_cast<const char16_t*>(lParam));
    case WM_GETTEXTLENGTH: return static_cast<LRESULT>(path.size());
    case WM_GETTEXT: {
      auto* buffer = reinterpret_cast<char16_t*>(lParam);
      size_t length = wParam ? path.copy(buffer, wParam - 1) : 0;
      if (wParam) buffer[length] = 0;
      return static_cast<LRESULT>(length);
    }
    case WM_LBUTTONDBLCLK:
      if (FindItem({GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)}) >= 0) Open(path);
      return 0;
    case WM_KEYDOWN:
      if (wParam == VK_RIGHT) {
        if (path != m_chain.back()) return Open(path);
        wParam = VK_DOWN;
      }
      if (wParam == VK_LEFT || wParam == VK_BACK) {
        if (int depth = GetDepth(GetSelected()); depth > 0) Open(m_chain[static_cast<size_t>(depth) - 1]);
        return 0;
      }
      break;
    default: break;
  }
  return ListBoxControl::Handle(message, wParam, lParam);
}

// With air between the icons.
int FolderList::MeasureItem() const { return GetLineHeight() + Scaled(8); }

void FolderList::PaintItem(HDC context, int index, RECT row) const {
  constexpr UINT kFlags = SHGFI_SYSICONINDEX | SHGFI_SMALLICON | SHGFI_USEFILEATTRIBUTES;
  SHFILEINFOW folder;
  auto icons = reinterpret_cast<HIMAGELIST>(
      SHGetFileInfoW(u"", FILE_ATTRIBUTE_DIRECTORY, &folder, sizeof(folder), kFlags));
  int width = 0, height = 0;
  ImageList_GetIconSize(icons, &width, &height);
  row.left += GetDepth(index) * Scaled(12);
  ImageList_DrawEx(icons, folder.iIcon, context, row.left, (row.top + row.bottom - height) / 2, 0, 0,
                   CLR_NONE, CLR_NONE, ILD_TRANSPARENT);
  row.left += width + Scaled(6);
  ListBoxControl::PaintItem(context, index, row);
}

void FolderList::Register() {
  RegisterControlClass(kClass, ControlProcedure<FolderList>, CS_DBLCLKS, IDC_ARROW);
}

}  // namespace platform
