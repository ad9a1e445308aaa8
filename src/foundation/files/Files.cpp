/*
 * Finds free file names, replaces files by way of a backup, and reads or writes a few facts and
 * contents of whole files. MakeUniqueFileName counts up with NextName until nothing on disk has
 * the name. SafeReplaceFile moves the old target aside under a name from FreeBackupName, and moves
 * it back if the source doesn't arrive. The other functions stand alone.
 */
#include "foundation/files/Files.h"

#include <algorithm>

#include "foundation/text/TextConvert.h"
#include "platform/files/AtomicFile.h"
#include "platform/files/FileOperation.h"
#include "platform/files/Files.h"
#include "platform/files/FindFiles.h"
#include "platform/files/Paths.h"
#include "platform/modules/Resources.h"
#include "platform/text/CodePages.h"
#include "platform/text/Format.h"

namespace {

bool AnyNameBeginsWith(const std::u16string& path) {
  WIN32_FIND_DATAW data;
  HANDLE search = FindFirstFileW((path + u'*').c_str(), &data);
  if (search == INVALID_HANDLE_VALUE) return false;
  FindClose(search);
  return true;
}

// "photo.jpg" becomes "photo_2.jpg", "photo_9.jpg" becomes "photo_10.jpg".
std::u16string NextName(const std::u16string& path, char16_t separator) {
  size_t name = path.find_last_of(u"\\/") + 1;
  size_t end = path.rfind(u'.');
  // A dot before the name belongs to a folder: "a.b\photo" has no extension.
  if (end == path.npos || end < name) end = path.size();
  size_t digits = end;
  while (digits > name + 1 && path[digits - 1] >= '0' && path[digits - 1] <= '9') --digits;

  // An unnumbered name counts as the first, so the next is 2.
  int64_t number = 1;
  size_t cut = end;
  // More digits than a counter ever has are a date or an id.
  if (digits < end && end - digits <= 18 && path[digits - 1] == separator) {
    number = 0;
    // Eighteen digits still fit in 64 bits. For "photo_9.jpg" this gives 9, and the cut falls
    // before the "_", which the new text brings along again.
    for (size_t i = digits; i < end; ++i) number = number * 10 + path[i] - '0';
    cut = digits - 1;
  }
  char16_t text[24];
  swprintf(text, u"%c%d", separator, number + 1);
  return path.substr(0, cut) + text + path.substr(end);
}

std::u16string FreeBackupName(const std::u16string& target) {
  std::u16string name = target + u".bak";
  for (int number = 1; FileExists(name); ++number) {
    // After ".bak" and ".bak1" to ".bak999" the empty name makes SafeReplaceFile stop before it
    // has moved anything.
    if (number > 999) return {};
    char16_t text[12];
    swprintf(text, u".bak%d", number);
    name = target + text;
  }
  return name;
}

bool Rename(std::u16string from, std::u16string to) {
  from += u'\0';  // both are lists of paths, which end in one more zero
  to += u'\0';
  // The flags keep the shell from showing progress or asking questions.
  SHFILEOPSTRUCTW operation = {.wFunc = FO_RENAME,
                               .pFrom = from.c_str(),
                               .pTo = to.c_str(),
                               .fFlags = FOF_SILENT | FOF_NOCONFIRMATION};
  return SHFileOperationW(&operation) == 0;
}

}  // namespace

bool FileExists(const std::u16string& path) {
  return GetFileAttributesW(path.c_str()) != INVALID_FILE_ATTRIBUTES;
}

char16_t* MakeUniqueFileName(const char16_t* path, char16_t* out, char16_t separator, BOOL prefix) {
  // Works on a copy, so `out` may be the same buffer as `path`.
  std::u16string name = path;
  // Each round counts on from the last name tried: photo.jpg, photo_2.jpg, photo_3.jpg.
  while (prefix ? AnyNameBeginsWith(name) : FileExists(name))
    name = NextName(name, separator ? separator : u'_');
  // No file is there either when the name is too long for one.
  if (name.size() >= MAX_PATH || (!FileExists(name) && GetLastError() == ERROR_INVALID_NAME)) return nullptr;
  *std::copy(name.begin(), name.end(), out) = 0;
  return out;
}

BOOL SafeReplaceFile(const char16_t* target, const char16_t* source) {
  if (!FileExists(target)) return MoveFileW(source, target) && FileExists(target);
  const std::u16string backup = FreeBackupName(target);
  if (backup.empty() || !Rename(target, backup) || !FileExists(backup)) return FALSE;
  // MoveFileW doesn't overwrite, which is why the old target has to be out of the way by now.
  if (MoveFileW(source, target) && FileExists(target)) {
    // The backup still has the attributes of the old target, and DeleteFileW refuses a read-only
    // file.
    SetFileAttributesW(backup.c_str(), FILE_ATTRIBUTE_NORMAL);
    return DeleteFileW(backup.c_str());
  }
  Rename(backup, target);
  return FALSE;
}

BOOL WriteResourceToFile(HMODULE module, WORD number, const char16_t* path) {
  HRSRC resource = FindResourceW(module, MAKEINTRESOURCEW(number), RT_RCDATA);
  HGLOBAL block = resource ? LoadResource(module, resource) : nullptr;
  auto bytes = static_cast<const char*>(block ? LockResource(block) : nullptr);
  // The size comes from the resource, since its bytes needn't end in a zero. Locked resources need
  // no release.
  return bytes && platform::ReplaceFileContent(path, {bytes, SizeofResource(module, resource)});
}

BOOL CreateTempFileInTempFolder(char16_t* out, const char16_t* prefix) {
  char16_t folder[MAX_PATH];
  DWORD length = GetTempPathW(MAX_PATH, folder);
  // GetTempPathW answers the length it needs when the buffer is too small. With 0 as the number
  // GetTempFileNameW also creates the file, so the name is taken at once and the caller has a file
  // to delete.
  return length > 0 && length < MAX_PATH && GetTempFileNameW(folder, prefix, 0, out) != 0;
}

BOOL GetFileTimeAndSize(const char16_t* path, FILETIME* lastWrite, int64_t* size) {
  // Sharing for writing lets this open a file that another program is still writing.
  HANDLE file = CreateFileW(path, GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_WRITE, nullptr, OPEN_EXISTING,
                            FILE_ATTRIBUTE_NORMAL, nullptr);
  if (file == INVALID_HANDLE_VALUE) return FALSE;
  LARGE_INTEGER length;
  BOOL done = (!lastWrite || GetFileTime(file, nullptr, nullptr, lastWrite)) && GetFileSizeEx(file, &length);
  // `size` stays untouched on failure, while `lastWrite` may already be filled.
  if (done && size) *size = length.QuadPart;
  CloseHandle(file);
  return done;
}

char* GetAnsiShortPath(const char16_t* path) {
  // The prefix lifts the limit of MAX_PATH, but takes the path literally, so it has to be a full
  // one with backslashes.
  const std::u16string prefix = u"\\\\?\\", whole = prefix + path;
  std::u16string shorter(GetShortPathNameW(whole.c_str(), nullptr, 0), 0);
  // The first call counts the closing zero and this one doesn't, so the resize drops it. A failure
  // gives 0, and the path is then used as it came.
  shorter.resize(GetShortPathNameW(whole.c_str(), shorter.data(), static_cast<DWORD>(shorter.size())));
  if (shorter.starts_with(prefix)) shorter.erase(0, prefix.size());
  const char16_t* text = shorter.empty() ? path : shorter.c_str();
  int size = WideCharToMultiByte(CP_ACP, 0, text, -1, nullptr, 0, nullptr, nullptr);
  auto narrow = new char[size]();
  WideCharToMultiByte(CP_ACP, 0, text, -1, narrow, size, nullptr, nullptr);
  return narrow;
}
