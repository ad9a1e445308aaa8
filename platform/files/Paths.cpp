/*
 * Translates between drive paths with backslashes and local UTF-8 paths, and offers the path calls
 * built on that. FullPath works on the text alone, apart from asking for the current folder;
 * LocalPath takes its result, strips the drive, turns it into bytes and only then looks at the
 * disk, searching without regard to case where the exact name is missing. DrivePath goes the other
 * way and marks bytes that can't stand in a path, which ToBytes undoes. The calls at the end share
 * CopyOut for their results and RootLength for the part of a path that must not be cut off.
 */
#include "platform/files/Paths.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cctype>
#include <cerrno>
#include <cstdlib>
#include <filesystem>
#include <memory>
#include <random>
#include <vector>

#include "platform/Errors.h"
#include "platform/text/CaseFold.h"
#include "platform/text/Unicode.h"

namespace platform {
namespace {

// The test against 0x80 has to come before isalpha, which is defined only for values of an
// unsigned char.
bool HasDrive(std::u16string_view path) {
  return path.size() >= 2 && path[1] == ':' && path[0] < 0x80 && std::isalpha(static_cast<int>(path[0]));
}

// Names on the disk are bytes, and some can't stand in a path: a backslash would part it, and others are no
// UTF-8. Each such byte is a character for private use there. Where a name really holds one of these, its
// bytes are told in the same way, so that every path leads back to its file.
constexpr char16_t kFirstByte = 0xF000;

// Just 0xF05C, for the backslash, and 0xF080 to 0xF0FF, for bytes outside ASCII, have this
// meaning; other characters of the private range are left as they are.
bool StandsForByte(char16_t c) {
  return c == kFirstByte + '\\' || (c >= kFirstByte + 0x80 && c < kFirstByte + 0x100);
}

// What such a name begins with, which is taken off it: a character as it is, or one byte.
std::u16string TakeCharacter(std::string_view& name) {
  // The shortest prefix that survives the way to UTF-16 and back is one whole character. Of the
  // bytes C3 A9, the first alone doesn't survive, but both together do. Four bytes are the longest
  // sequence in UTF-8.
  for (size_t size = 1; size <= std::min<size_t>(4, name.size()); ++size) {
    std::u16string text = Utf16(name.substr(0, size));
    if (Utf8(text) != name.substr(0, size)) continue;
    // A name that really holds U+F05C, the bytes EF 81 9C, becomes 0xF0EF, 0xF081, 0xF09C. Kept as
    // it is, it would come back as a backslash.
    if (text == u"\\" || StandsForByte(text[0])) break;
    name.remove_prefix(size);
    return text;
  }
  auto byte = static_cast<uint8_t>(name[0]);
  name.remove_prefix(1);
  return {static_cast<char16_t>(kFirstByte + byte)};
}

// Undoes DrivePath's marks: the runs between them are converted as text, and each mark gives back
// its one byte, as 0xF05C gives 0x5C.
std::string ToBytes(std::u16string_view path) {
  std::string bytes;
  while (!path.empty()) {
    size_t plain = std::find_if(path.begin(), path.end(), StandsForByte) - path.begin();
    bytes += Utf8(path.substr(0, plain));
    path.remove_prefix(plain);
    if (path.empty()) break;
    bytes += static_cast<char>(path[0] - kFirstByte);
    path.remove_prefix(1);
  }
  return bytes;
}

bool IsSharePath(std::u16string_view path) { return path.starts_with(u"\\\\"); }

// lstat lets a link with no target count as present. Errors other than ENOENT, such as a folder
// that may not be searched, count as present too, so the path stays as written and the caller's
// own access meets the error.
bool Exists(const std::string& local) {
  struct stat info;
  return lstat(local.c_str(), &info) == 0 || errno != ENOENT;
}

// Folding every name of a large folder is slow, and the first plain letters tell most of them apart.
bool MayDifferOnlyInCase(std::string_view a, std::string_view b) {
  // Setting bit 32 makes "A" (0x41) equal to "a" (0x61). It also joins a few signs, such as "["
  // and "{", which does no harm because FindNoCase still compares the folded names.
  auto [x, y] = std::mismatch(a.begin(), a.end(), b.begin(), b.end(), [](char c, char d) {
    return c == d || (c > 0 && d > 0 && (c | 32) == (d | 32));
  });
  // Only where both names stop at a plain character or at their end is the difference certain:
  // "ab" and "abc" are told apart here, while anything else is left to the folding.
  bool isPlain = (x == a.end() || *x > 0) && (y == b.end() || *y > 0);
  return !isPlain || (x == a.end() && y == b.end());
}

// The entry whose name differs only in case; of several the first in byte order, so that the answer is
// stable.
std::string FindNoCase(const std::string& folder, std::string_view name) {
  // A folder that can't be opened gives a null pointer, for which closedir isn't called, and the
  // result is empty as if nothing had matched.
  std::unique_ptr<DIR, int (*)(DIR*)> entries(opendir(folder.c_str()), closedir);
  std::u16string wanted = FoldCase(DrivePath(name));
  std::string best;
  while (dirent* entry = entries ? readdir(entries.get()) : nullptr)
    if (MayDifferOnlyInCase(entry->d_name, name) && (best.empty() || entry->d_name < best) &&
        FoldCase(DrivePath(entry->d_name)) == wanted)
      best = entry->d_name;
  return best;
}

// Rebuilds the path one component at a time. At the start of each round `found` is the spelling on
// the disk of everything before `at`, and `at` stands on a slash, so the path must begin with one.
std::string SecondLook(const std::string& local) {
  std::string found;
  for (size_t at = 0; at < local.size();) {
    size_t end = std::min(local.find('/', at + 1), local.size());
    std::string name = local.substr(at + 1, end - at - 1);
    // The name as written goes first, so an exact match wins over others that differ in case.
    if (!Exists(found + '/' + name)) {
      std::string other = FindNoCase(found.empty() ? "/" : found, name);
      // From the first component that isn't there, the rest stays as the caller wrote it. A new
      // file thus gets the wanted name inside folders spelled as they are on the disk.
      if (other.empty()) return found + local.substr(at);
      name = other;
    }
    found += '/' + name;
    at = end;
  }
  return found;
}

}  // namespace

std::u16string FullPath(std::u16string_view path) {
  // This is asked before the slashes are turned, so "//home" is a local path and only two
  // backslashes begin a share.
  bool share = IsSharePath(path);
  std::u16string text(path);
  std::replace(text.begin(), text.end(), u'/', u'\\');
  // "\\?\C:\a" becomes "C:\a" and "\\?\UNC\server\x" becomes "\\server\x". The prefix itself looks
  // like a share, hence the new answer for `share`.
  if (text.starts_with(u"\\\\?\\")) {
    text.erase(0, 4);
    share = text.starts_with(u"UNC\\");
    if (share) text.replace(0, 4, u"\\\\");
  }
  if (text.empty()) return {};

  std::u16string root = u"C:\\";
  if (share) {
    root = u"\\\\";
  } else {
    if (HasDrive(text)) {
      root[0] = text[0] & ~0x20;
      text.erase(0, 2);
    }
    // On drive C, "x" and "C:x" both start from the current folder. There is no such folder for
    // other drives, so "D:x" becomes "D:\x".
    if (root[0] == 'C' && !text.starts_with(u'\\')) {
      std::error_code error;
      std::u16string folder = DrivePath(std::filesystem::current_path(error).native());
      if (folder.empty()) return {};
      text = folder.substr(2) + u'\\' + text;
    }
  }

  std::vector<std::u16string_view> names;
  const size_t fixed = share ? 2 : 0;  // ".." doesn't leave a share
  std::u16string_view rest = text;
  while (!rest.empty()) {
    size_t end = std::min(rest.find(u'\\'), rest.size());
    std::u16string_view name = rest.substr(0, end);
    if (name == u"..") {
      // At the root of a drive there is nothing left to take off, so further ".." are ignored.
      if (names.size() > fixed) names.pop_back();
    } else if (!name.empty() && name != u".") {
      names.push_back(name);
    }
    rest.remove_prefix(std::min(end + 1, rest.size()));
  }
  std::u16string full = root;
  for (std::u16string_view name : names) full.append(name) += u'\\';
  // A closing backslash stays only if the text had one: "C:\a\b\.." gives "C:\a". With no names
  // left, the root keeps its own.
  if (!names.empty() && !text.ends_with(u'\\')) full.pop_back();
  return full;
}

std::string LocalPath(std::u16string_view path) {
  std::u16string full = FullPath(path);
  if (IsSharePath(full)) return Fail(ERROR_BAD_NETPATH, std::string());
  // An empty result of FullPath ends here too, so an empty path fails with this error.
  if (!full.starts_with(u'C')) return Fail(ERROR_PATH_NOT_FOUND, std::string());
  std::replace(full.begin(), full.end(), u'\\', u'/');
  std::string local = ToBytes(std::u16string_view(full).substr(2));
  // With a slash at the end, lstat would follow a link instead of looking at it. The root "/" must
  // keep its only one.
  if (local.size() > 1 && local.ends_with('/')) local.pop_back();
  return Exists(local) ? local : SecondLook(local);
}

std::string LocalPath(const char16_t* path) { return LocalPath(std::u16string_view(path ? path : u"")); }

std::u16string DrivePath(std::string_view local) {
  std::u16string path = Utf16(local);
  // Most names pass through whole; the slower way by characters is for those that hold a backslash
  // or a mark, or that don't come back as the same bytes.
  if (local.find('\\') != local.npos || std::any_of(path.begin(), path.end(), StandsForByte) ||
      Utf8(path) != local) {
    path.clear();
    while (!local.empty()) path += TakeCharacter(local);
  }
  std::replace(path.begin(), path.end(), u'/', u'\\');
  // A bare name gets no drive, which FindNoCase relies on when it compares entries.
  return path.starts_with(u'\\') ? u"C:" + path : path;
}

}  // namespace platform

namespace {

// The length without the terminator; when the buffer is too small, the size that it would need.
DWORD CopyOut(std::u16string_view text, char16_t* buffer, DWORD size) {
  // "C:\a" has 4 characters and needs a size of 5; with 4 the answer is 5 and the buffer isn't
  // touched, so a size of 0 merely asks for the length.
  if (text.size() >= size) return static_cast<DWORD>(text.size() + 1);
  *std::copy(text.begin(), text.end(), buffer) = 0;
  return static_cast<DWORD>(text.size());
}

// "C:\a" gives 3, "C:a" 2, "\a" 1 and "a" 0; for "\\server\share\x" it is the 14 characters up to
// the end of the share's name.
size_t RootLength(std::u16string_view path) {
  if (platform::IsSharePath(path)) {
    size_t server = path.find(u'\\', 2);
    return server == path.npos ? path.size() : std::min(path.find(u'\\', server + 1), path.size());
  }
  size_t drive = platform::HasDrive(path) ? 2 : 0;
  return path.substr(drive).starts_with(u'\\') ? drive + 1 : drive;
}

}  // namespace

DWORD GetFullPathNameW(const char16_t* path, DWORD size, char16_t* buffer, char16_t** filePart) {
  std::u16string full = platform::FullPath(path ? path : u"");
  if (full.empty()) return platform::Fail(ERROR_INVALID_NAME, 0u);
  DWORD length = CopyOut(full, buffer, size);
  // A length below the size means that the text was copied, since CopyOut answers with more than
  // the size otherwise.
  if (filePart && length < size) {
    *filePart = buffer + full.rfind(u'\\') + 1;
    // A path that ends in a backslash names no file.
    if (!**filePart) *filePart = nullptr;
  }
  return length;
}

DWORD GetTempPathW(DWORD size, char16_t* buffer) {
  const char* wanted = std::getenv("TMPDIR");
  std::u16string folder = wanted && *wanted ? platform::FullPath(platform::DrivePath(wanted)) : u"";
  if (folder.empty()) folder = u"C:\\tmp";
  if (!folder.ends_with(u'\\')) folder += u'\\';
  return CopyOut(folder, buffer, size);
}

UINT GetTempFileNameW(const char16_t* folder, const char16_t* prefix, UINT unique, char16_t* buffer) {
  std::u16string start = platform::FullPath(folder ? folder : u"");
  if (!start.ends_with(u'\\')) start += u'\\';
  start += std::u16string_view(prefix ? prefix : u"").substr(0, 3);
  // The 8 characters are four hexadecimal digits and ".tmp"; one more is needed for the
  // terminator.
  if (start.size() + 8 >= MAX_PATH) return platform::Fail(ERROR_BUFFER_OVERFLOW, 0u);

  // A start by chance, since a counter would let others in a shared folder know the next name.
  UINT number = unique ? unique : std::random_device()();
  // So many rounds go through each 16-bit number once. Zero is skipped because it is the result
  // that reports failure.
  for (int tries = 0; tries < 0x10000; ++tries, ++number) {
    number &= 0xFFFF;
    if (!number) continue;
    std::u16string name = start;
    for (int shift = 12; shift >= 0; shift -= 4) name += u"0123456789ABCDEF"[number >> shift & 15];
    name += u".tmp";
    if (!unique) {
      std::string local = platform::LocalPath(name);
      if (local.empty()) return 0;
      // O_EXCL tests and takes the name in one step, so two programs can't both get it. LocalPath
      // has also found names that differ only in case, and these count as taken.
      int file = open(local.c_str(), O_CREAT | O_EXCL | O_WRONLY | O_CLOEXEC, 0600);
      if (file < 0 && errno == EEXIST) continue;
      if (file < 0) {
        DWORD error = errno == ENOENT ? ERROR_DIRECTORY : platform::ErrorFromErrno(errno);
        return platform::Fail(error, 0u);
      }
      close(file);
    }
    CopyOut(name, buffer, MAX_PATH);
    return number;
  }
  return platform::Fail(ERROR_FILE_EXISTS, 0u);
}

DWORD GetShortPathNameW(const char16_t* path, char16_t* buffer, DWORD size) {
  std::string local = platform::LocalPath(path);
  if (local.empty()) return 0;
  // access follows links, so a link without a target fails here although LocalPath accepts it.
  if (access(local.c_str(), F_OK) != 0) return platform::Fail(platform::ErrorFromErrno(errno), 0u);
  return CopyOut(path, buffer, size);
}

BOOL PathAppendW(char16_t* path, const char16_t* more) {
  if (!path || !more) return FALSE;
  std::u16string_view name = more;
  // Without this, appending "\b" to "C:\a" would double the separator.
  name.remove_prefix(std::min(name.find_first_not_of(u'\\'), name.size()));
  std::u16string whole = path;
  if (!whole.empty() && !name.empty() && !whole.ends_with(u'\\')) whole += u'\\';
  whole += name;
  if (whole.size() >= MAX_PATH) return FALSE;
  CopyOut(whole, path, MAX_PATH);
  return TRUE;
}

BOOL PathRemoveFileSpecW(char16_t* path) {
  if (!path) return FALSE;
  std::u16string_view whole = path;
  size_t root = RootLength(whole);
  if (whole.size() <= root) return FALSE;
  size_t end = whole.rfind(u'\\');
  if (end == whole.npos) end = 0;
  while (end > root && path[end - 1] == '\\') --end;
  // The root is never cut: "C:\a\b" becomes "C:\a", but "C:\a" becomes "C:\" and not "C:".
  path[std::max(end, root)] = 0;
  return TRUE;
}

// A relative path has no root, so it ends up empty and the answer is FALSE.
BOOL PathStripToRootW(char16_t* path) {
  if (!path) return FALSE;
  size_t root = RootLength(path);
  path[root] = 0;
  return root > 0;
}

// The result points at the terminator, where the caller can go on writing. An empty path stays
// empty.
char16_t* PathAddBackslashW(char16_t* path) {
  if (!path) return nullptr;
  size_t size = std::u16string_view(path).size();
  if (size > 0 && path[size - 1] != '\\') {
    if (size + 1 >= MAX_PATH) return nullptr;
    path[size++] = '\\';
    path[size] = 0;
  }
  return path + size;
}
