#include "foundation/windows/BrowseForFolder.h"

#include <string>

#include "foundation/shell/IdLists.h"
#include "platform/dialog/BrowseForFolder.h"
#include "platform/files/Files.h"
#include "platform/files/Paths.h"
#include "platform/window/Messages.h"

namespace {

// The path, or the nearest folder around it that exists. Empty for what is no path.
std::u16string NearestFolder(const char16_t* path) {
  char16_t full[MAX_PATH];
  DWORD length = *path ? GetFullPathNameW(path, MAX_PATH, full, nullptr) : 0;
  if (!length || length >= MAX_PATH) return {};
  constexpr size_t kRoot = 3;  // "C:\" keeps its backslash
  std::u16string folder = full;
  if (folder.size() > kRoot && folder.ends_with(u'\\')) folder.pop_back();
  while (GetFileAttributesW(folder.c_str()) == INVALID_FILE_ATTRIBUTES) {
    size_t end = folder.rfind(u'\\');
    if (end == folder.npos || folder.size() <= kRoot) return {};
    folder.resize(end < kRoot ? kRoot : end);
  }
  return folder;
}

int SelectPath(HWND dialog, UINT message, LPARAM parameter, LPARAM data) {
  const auto& first = *reinterpret_cast<const std::u16string*>(data);
  if (message == BFFM_INITIALIZED && !first.empty())
    SendMessageW(dialog, BFFM_SETSELECTIONW, TRUE, reinterpret_cast<LPARAM>(first.c_str()));
  if (message == BFFM_SELCHANGED) {
    char16_t path[MAX_PATH];
    BOOL hasPath = SHGetPathFromIDListW(reinterpret_cast<const ITEMIDLIST*>(parameter), path);
    SendMessageW(dialog, BFFM_ENABLEOK, 0, hasPath);
  }
  return 0;
}

int SelectIDList(HWND dialog, UINT message, LPARAM, LPARAM data) {
  if (message == BFFM_INITIALIZED) SendMessageW(dialog, BFFM_SETSELECTIONW, FALSE, data);
  return 0;
}

ITEMIDLIST* Browse(HWND owner, const char16_t* title, BOOL canMakeNew, BFFCALLBACK callback,
                   const void* data) {
  BROWSEINFOW request = {};
  request.hwndOwner = owner;
  request.lpszTitle = title;
  request.ulFlags = BIF_RETURNONLYFSDIRS | BIF_NEWDIALOGSTYLE | (canMakeNew ? 0 : BIF_NONEWFOLDERBUTTON);
  request.lpfn = callback;
  request.lParam = reinterpret_cast<LPARAM>(data);
  return SHBrowseForFolderW(&request);
}

}  // namespace

BOOL BrowseForFolder(HWND owner, char16_t* path, const char16_t* title, BOOL canMakeNew) {
  std::u16string first = NearestFolder(path);
  ITEMIDLIST* chosen = Browse(owner, title, canMakeNew, SelectPath, &first);
  char16_t found[MAX_PATH];
  BOOL isFound = chosen && SHGetPathFromIDListW(chosen, found);
  if (isFound) std::char_traits<char16_t>::copy(path, found, MAX_PATH);
  FreeIDList(chosen);
  return isFound;
}

BOOL BrowseForFolderIDList(HWND owner, const char16_t* title, const ITEMIDLIST* first, ITEMIDLIST** chosen,
                           BOOL canMakeNew) {
  if (!chosen) return FALSE;
  *chosen = Browse(owner, title, canMakeNew, first ? SelectIDList : nullptr, first);
  return *chosen != nullptr;
}
