/*
 * Makes and deletes folders along with what lies above or below them. CreateFolderPath does the
 * work for the narrow version and for those that show a message; these rely on the last error that
 * it leaves behind. CreateDirectoryPath is separate and differs in its answer for a folder that
 * exists already. DeleteFolderTree calls itself for each sub-folder.
 */
#include "foundation/files/Folders.h"

#include <algorithm>
#include <string>

#include "foundation/windows/MessageBoxes.h"
#include "platform/Errors.h"
#include "platform/files/FindFiles.h"
#include "platform/files/Paths.h"
#include "platform/text/CodePages.h"

namespace {

bool IsFolder(const std::u16string& path) {
  DWORD attributes = GetFileAttributesW(path.c_str());
  return attributes != INVALID_FILE_ATTRIBUTES && attributes & FILE_ATTRIBUTE_DIRECTORY;
}

bool MakeFolder(const std::u16string& path) {
  // Asks first, because creating a folder that exists, such as a share or a root, can fail with
  // other errors than ERROR_ALREADY_EXISTS.
  if (IsFolder(path) || CreateDirectoryW(path.c_str(), nullptr)) return true;
  // Somebody else may have made it in the meantime.
  return GetLastError() == ERROR_ALREADY_EXISTS && IsFolder(path);
}

}  // namespace

BOOL CreateFolderPath(const char16_t* path) {
  const std::u16string whole = path;
  size_t at = 0;
  if (whole.starts_with(u"\\\\")) at = whole.find_first_of(u"\\/", 2);  // a server is no folder
  while (at < whole.size()) {
    // "C:\a\b" gives "C:", "C:\a" and "C:\a\b" in turn. Starting at + 1 passes over the separator
    // found last, and one at the very start.
    at = std::min(whole.find_first_of(u"\\/", at + 1), whole.size());
    std::u16string folder = whole.substr(0, at);
    // "C:" alone means the current folder of the drive, so it is skipped.
    if (!folder.ends_with(u':') && !MakeFolder(folder)) return FALSE;
  }
  return TRUE;
}

BOOL CreateFolderPathA(const char* path) {
  std::u16string wide(MultiByteToWideChar(CP_ACP, 0, path, -1, nullptr, 0), 0);
  MultiByteToWideChar(CP_ACP, 0, path, -1, wide.data(), static_cast<int>(wide.size()));
  return CreateFolderPath(wide.c_str());
}

namespace {

// The folder has been tried by the time this runs, so the last error is still the one from that
// attempt.
BOOL ToldUnless(BOOL isQuiet, BOOL isMade) {
  if (!isMade && !isQuiet) ShowLastErrorBox(nullptr, u"New Folder Failed");
  return isMade;
}

}  // namespace

BOOL CreateFolderWithMessage(const char16_t* path, BOOL isQuiet) {
  return ToldUnless(isQuiet, CreateFolderPath(path));
}

BOOL CreateFolderWithMessageA(const char* path, BOOL isQuiet) {
  return ToldUnless(isQuiet, CreateFolderPathA(path));
}

BOOL CreateFolderWithResourceMessage(const char16_t* path, HMODULE module, HWND owner) {
  constexpr UINT kTitle = 3001;
  if (CreateFolderPath(path)) return TRUE;
  ShowLastErrorBoxResource(module, owner, kTitle);
  return FALSE;
}

BOOL CreateDirectoryPath(const char16_t* path, SECURITY_ATTRIBUTES* security) {
  std::u16string whole = path;
  if (whole.ends_with(u'\\')) whole.pop_back();
  // Failures are ignored here, since parents that exist fail as well; a real one shows in the last
  // call.
  for (size_t at = whole.find(u'\\'); at != whole.npos; at = whole.find(u'\\', at + 1))
    CreateDirectoryW(whole.substr(0, at + 1).c_str(), security);
  // Unlike CreateFolderPath this answers FALSE, with ERROR_ALREADY_EXISTS, when the folder is
  // there already.
  return CreateDirectoryW(whole.c_str(), security);
}

BOOL DeleteFolderTree(const char16_t* path) {
  // A root can't be removed, so nothing under it is deleted on the way.
  char16_t root[4];
  // "C:\" and its zero just fill the four characters, which gives 3. A longer path gives the size
  // it needs, more than 4.
  if (GetFullPathNameW(path, 4, root, nullptr) == 3) return platform::Fail(ERROR_ACCESS_DENIED, FALSE);

  DWORD attributes = GetFileAttributesW(path);
  if (attributes == INVALID_FILE_ATTRIBUTES)
    return GetLastError() == ERROR_FILE_NOT_FOUND || GetLastError() == ERROR_PATH_NOT_FOUND;
  // Removes only the link; the files behind it belong to another folder.
  if (attributes & FILE_ATTRIBUTE_REPARSE_POINT) return RemoveDirectoryW(path);

  std::u16string folder = path;
  if (!folder.ends_with(u'\\') && !folder.ends_with(u'/')) folder += u'\\';
  WIN32_FIND_DATAW data;
  HANDLE search = FindFirstFileW((folder + u'*').c_str(), &data);
  if (search != INVALID_HANDLE_VALUE) {
    do {
      const std::u16string name = data.cFileName;
      if (name == u"." || name == u"..") continue;
      bool isFolder = data.dwFileAttributes & FILE_ATTRIBUTE_DIRECTORY;
      // A failure doesn't stop the loop. What remains makes the final RemoveDirectoryW fail, and
      // so the answer is FALSE.
      isFolder ? DeleteFolderTree((folder + name).c_str()) : DeleteFileW((folder + name).c_str());
    } while (FindNextFileW(search, &data));
    // An open search would keep the folder from being removed.
    FindClose(search);
  }
  return RemoveDirectoryW(path);
}

BOOL IsFolderWritable(const char16_t* folder) {
  char16_t name[MAX_PATH];
  // Tries it with a real file instead of reading permissions. The answer is FALSE, too, when the
  // file can be made but not deleted.
  return GetTempFileNameW(folder, u"qel", 0, name) && DeleteFileW(name);
}
