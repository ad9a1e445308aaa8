/*
 * Lists the files that match a path whose last part may hold wildcards. FindFirstFileW collects
 * the names once, in a Search behind the handle, and takes the first result through FindNextFileW;
 * each later call moves on in that list. Attributes, sizes and times are read only when a name is
 * given out, so files made after a wildcard listing don't appear and deleted ones are passed over.
 */
#include "platform/files/FindFiles.h"

#include <dirent.h>
#include <sys/stat.h>

#include <algorithm>
#include <cerrno>
#include <memory>
#include <utility>
#include <vector>

#include "platform/Errors.h"
#include "platform/files/FileRecord.h"
#include "platform/files/Paths.h"
#include "platform/text/CaseFold.h"
#include "platform/text/Unicode.h"

using platform::Fail;

namespace {

struct Search : platform::Object {
  std::string folder;
  std::vector<std::string> names;
  size_t next = 0;
};

// Compares exactly, so both sides must be folded already. On a mismatch it goes back to the last
// star only: "*bd" on "abcbd" takes "b", fails at "c", lets the star grow and fits "bd" at the
// end.
bool Matches(std::u16string_view name, std::u16string_view pattern) {
  size_t at = 0, p = 0, star = pattern.npos, retry = 0;
  while (at < name.size()) {
    if (p < pattern.size() && pattern[p] == '*') {
      star = p++;
      retry = at;
    } else if (p < pattern.size() && (pattern[p] == '?' || pattern[p] == name[at])) {
      ++p;
      ++at;
    } else if (star != pattern.npos) {  // let the last star take one more character
      p = star + 1;
      at = ++retry;
    } else {
      return false;
    }
  }
  // Stars left over may stand for nothing; anything else still wants a character.
  return pattern.find_first_not_of(u'*', p) == pattern.npos;
}

std::vector<std::string> List(DIR* folder, const std::u16string& pattern) {
  std::vector<std::pair<std::u16string, std::string>> found;
  while (dirent* entry = readdir(folder)) {
    std::u16string name = platform::FoldCase(platform::DrivePath(entry->d_name));
    if (Matches(name, pattern)) found.emplace_back(std::move(name), entry->d_name);
  }
  auto isDots = [](const std::string& name) { return name == "." || name == ".."; };
  std::sort(found.begin(), found.end(), [&](const auto& a, const auto& b) {
    // false sorts before true, so the dot entries lead. Then the folded name decides, and the
    // exact name where two differ only in case.
    return std::pair(!isDots(a.second), a) < std::pair(!isDots(b.second), b);
  });
  std::vector<std::string> names;
  for (auto& entry : found) names.push_back(std::move(entry.second));
  return names;
}

bool Fill(const std::string& folder, const std::string& name, WIN32_FIND_DATAW& data) {
  std::string local = folder + '/' + name;
  struct stat info;
  if (lstat(local.c_str(), &info) != 0) return false;  // deleted since it was listed
  data = {};
  data.dwFileAttributes = platform::AttributesOf(local, info);
  data.ftCreationTime = data.ftLastWriteTime = platform::ToFileTime(info.st_mtim);
  data.ftLastAccessTime = platform::ToFileTime(info.st_atim);
  if (S_ISREG(info.st_mode)) {
    data.nFileSizeHigh = static_cast<DWORD>(info.st_size >> 32);
    data.nFileSizeLow = static_cast<DWORD>(info.st_size);
  }
  if (S_ISLNK(info.st_mode)) data.dwReserved0 = IO_REPARSE_TAG_SYMLINK;
  // The record was zeroed, so a name cut at this length still ends with a zero.
  platform::DrivePath(name).copy(data.cFileName, MAX_PATH - 1);
  return true;
}

}  // namespace

HANDLE FindFirstFileW(const char16_t* path, WIN32_FIND_DATAW* data) {
  const HANDLE failed = INVALID_HANDLE_VALUE;
  std::u16string_view whole = path ? path : u"";
  // For C:\logs\*.txt this is 8: the pattern is *.txt and the folder C:\logs\. Without a
  // separator, npos + 1 gives 0 and the current folder is searched.
  size_t cut = whole.find_last_of(u"\\/:") + 1;
  std::u16string pattern(whole.substr(cut));
  if (pattern.empty()) return Fail(ERROR_FILE_NOT_FOUND, failed);

  auto search = std::make_shared<Search>();
  search->folder = platform::LocalPath(cut ? whole.substr(0, cut) : u".");
  if (search->folder.empty()) return failed;
  if (pattern.find_first_of(u"*?") == pattern.npos) {
    // A plain name: the file in just that case comes before others.
    std::string local = platform::LocalPath(whole);
    search->names = {local.substr(local.rfind('/') + 1)};
  } else {
    std::unique_ptr<DIR, int (*)(DIR*)> folder(opendir(search->folder.c_str()), closedir);
    if (!folder) {
      DWORD error = errno == ENOENT ? ERROR_PATH_NOT_FOUND : platform::ErrorFromErrno(errno);
      return Fail(error, failed);
    }
    search->names = List(folder.get(), platform::FoldCase(pattern));
  }
  HANDLE handle = platform::NewHandle(search);
  // An empty list, or one whose files are all gone, gives no handle; the search is closed before
  // the error is set.
  if (FindNextFileW(handle, data)) return handle;
  FindClose(handle);
  return Fail(ERROR_FILE_NOT_FOUND, failed);
}

BOOL FindNextFileW(HANDLE handle, WIN32_FIND_DATAW* data) {
  auto search = platform::FromHandle<Search>(handle);
  if (!search) return FALSE;
  // The index moves on before the result is known, so a vanished file isn't tried again.
  while (search->next < search->names.size())
    if (Fill(search->folder, search->names[search->next++], *data)) return TRUE;
  return Fail(ERROR_NO_MORE_FILES, FALSE);
}

BOOL FindClose(HANDLE handle) {
  if (!platform::FromHandle<Search>(handle)) return FALSE;
  platform::TakeObject(handle);
  return TRUE;
}
