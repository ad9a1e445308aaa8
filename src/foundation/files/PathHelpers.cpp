#include "foundation/files/PathHelpers.h"

#include <algorithm>
#include <vector>

#include "platform/files/FindFiles.h"
#include "platform/files/Paths.h"
#include "platform/text/CodePages.h"
#include "platform/text/Strings.h"

namespace {

constexpr size_t kNone = std::u16string_view::npos;

template <class Char>
using View = std::basic_string_view<Char>;
template <class Char>
using Text = std::basic_string<Char>;

// Where the backslashes are. In some code pages a character of two bytes ends in the same byte.
std::vector<size_t> Backslashes(std::string_view path) {
  std::vector<size_t> found;
  for (size_t i = 0; i < path.size(); ++i) {
    if (path[i] == '\\') found.push_back(i);
    if (IsDBCSLeadByte(static_cast<uint8_t>(path[i]))) ++i;
  }
  return found;
}

std::vector<size_t> Backslashes(std::u16string_view path) {
  std::vector<size_t> found;
  for (size_t i = path.find(u'\\'); i != kNone; i = path.find(u'\\', i + 1)) found.push_back(i);
  return found;
}

template <class Char>
bool CopyOut(View<Char> text, Char* destination) {
  if (text.size() >= MAX_PATH) {
    *destination = 0;
    return false;
  }
  *std::copy(text.begin(), text.end(), destination) = 0;
  return true;
}

template <class Char>
size_t FindDot(View<Char> path) {
  size_t dot = path.rfind(Char('.'));
  auto backslashes = Backslashes(path);
  return dot == kNone || (!backslashes.empty() && dot < backslashes.back()) ? kNone : dot;
}

template <class Char>
void ReplaceExtension(const Char* source, const Char* extension, Char* destination) {
  Text<Char> path = source;
  size_t dot = FindDot<Char>(path);
  if (dot != kNone) path.erase(dot);
  if (extension && *extension) (path += Char('.')) += extension;
  if (path.size() < MAX_PATH || destination != source) CopyOut<Char>(path, destination);
}

template <class Char>
void AppendExtension(const Char* source, const Char* extension, Char* destination, int size) {
  Text<Char> path = source;
  View<Char> more = extension;
  if (more.starts_with(Char('.'))) more.remove_prefix(1);
  if (path.empty() || more.empty() || size < 0 || path.size() + more.size() + 1 >= static_cast<size_t>(size))
    return;
  if (!path.ends_with(Char('.'))) path += Char('.');
  path += more;
  *std::copy(path.begin(), path.end(), destination) = 0;
}

template <class Char>
void SplitPath(const Char* source, Char* folder, Char* name, int mode) {
  const Text<Char> path = source;
  const View<Char> whole = path;
  auto backslashes = Backslashes(whole);
  size_t at = kNone;
  if (mode != -1) {
    if (!backslashes.empty()) at = backslashes.back();
  } else {
    size_t skip = backslashes.size() > 1 && backslashes[1] == 1 ? 2 : 0;
    if (backslashes.size() > skip) at = backslashes[skip];
  }
  bool isName = at == kNone && mode != -1;
  CopyOut<Char>(isName ? View<Char>() : whole.substr(0, at), folder);
  CopyOut<Char>(isName ? whole : at == kNone ? View<Char>() : whole.substr(at + 1), name);
}

bool HasDrive(std::u16string_view path) {
  return path.size() >= 2 && path[1] == ':' && (path[0] | 32) >= 'a' && (path[0] | 32) <= 'z';
}

// The path with the names that the disk has for it; empty when a component doesn't exist.
std::u16string LongPath(std::u16string_view path) {
  auto backslashes = Backslashes(path);
  if (path.find(u'~') == kNone) return std::u16string(path);
  if (path.find_first_of(u"*?") != kNone) {
    if (backslashes.empty()) return std::u16string(path);
    std::u16string folder = LongPath(path.substr(0, backslashes.back()));
    return folder.empty() ? folder : folder.append(path.substr(backslashes.back()));
  }
  // The drive, or the server and the share, stay as they are.
  size_t fixed = path.starts_with(u"\\\\") ? 3 : 0;
  if (fixed && backslashes.size() < fixed) return std::u16string(path) + u'\\';
  if (backslashes.size() <= fixed) return std::u16string(path);
  std::u16string found(path.substr(0, backslashes[fixed]));
  for (size_t i = fixed; i < backslashes.size(); ++i) {
    size_t start = backslashes[i] + 1;
    size_t end = i + 1 < backslashes.size() ? backslashes[i + 1] : path.size();
    found += u'\\';
    if (start == end) continue;
    WIN32_FIND_DATAW data;
    HANDLE search = FindFirstFileW((found + std::u16string(path.substr(start, end - start))).c_str(), &data);
    if (search == INVALID_HANDLE_VALUE) return {};
    FindClose(search);
    found += data.cFileName;
  }
  return found;
}

}  // namespace

std::u16string FileNameOf(std::u16string_view path) {
  return std::u16string(path.substr(path.find_last_of(u"\\/") + 1));
}

std::u16string FolderOf(std::u16string_view path) {
  size_t end = path.find_last_of(u"\\/");
  if (end == kNone) return {};
  return std::u16string(path.substr(0, end == 2 && path[1] == u':' ? 3 : end));
}

void CopyPathAppend(char16_t* destination, const char16_t* source, const char16_t* more) {
  if (!destination || !source) return;
  if (destination != source && !CopyOut<char16_t>(source, destination)) return;
  if (more && !PathAppendW(destination, more) && destination != source) *destination = 0;
}

void CopyPathRemoveFileSpec(const char16_t* source, char16_t* destination) {
  if (destination != source) CopyOut<char16_t>(source, destination);
  PathRemoveFileSpecW(destination);
}

const char16_t* FindExtension(const char16_t* path) {
  size_t dot = FindDot<char16_t>(path);
  return dot == kNone ? nullptr : path + dot + 1;
}

BOOL HasExtension(const char16_t* path, const char16_t* extension) {
  if (*extension == '.') ++extension;
  const char16_t* own = FindExtension(path);
  return own ? _wcsicmp(own, extension) == 0 : !*extension;
}

void ReplaceExtensionW(const char16_t* source, const char16_t* extension, char16_t* destination) {
  ReplaceExtension(source, extension, destination);
}
void ReplaceExtensionA(const char* source, const char* extension, char* destination) {
  ReplaceExtension(source, extension, destination);
}

void AppendExtensionW(const char16_t* source, const char16_t* extension, char16_t* destination, int size) {
  AppendExtension(source, extension, destination, size);
}
void AppendExtensionA(const char* source, const char* extension, char* destination, int size) {
  AppendExtension(source, extension, destination, size);
}

int AdjustTrailingBackslashA(char* path, BOOL add) {
  constexpr int kTrailByte = 2;
  std::string_view text = path;
  if (text.empty()) return add;
  auto last = static_cast<uint8_t>(text.back());
  auto backslashes = Backslashes(text);
  bool separator = last == '/' || (!backslashes.empty() && backslashes.back() == text.size() - 1);
  if (add) {
    if (separator || text.size() + 1 >= MAX_PATH) return 0;
    path[text.size()] = '\\';
    path[text.size() + 1] = 0;
    return '\\';
  }
  if (!separator) return last == '\\' ? kTrailByte : last;
  path[text.size() - 1] = 0;
  return 0;
}

BOOL GetRootWithBackslashW(char16_t* path) {
  if (!*path) return FALSE;
  PathStripToRootW(path);
  PathAddBackslashW(path);
  return TRUE;
}

BOOL GetRootWithBackslashA(char* path) {
  char16_t wide[MAX_PATH];
  char root[MAX_PATH];
  if (!MultiByteToWideChar(CP_ACP, 0, path, -1, wide, MAX_PATH) || !GetRootWithBackslashW(wide)) return FALSE;
  if (!WideCharToMultiByte(CP_ACP, 0, wide, -1, root, MAX_PATH, nullptr, nullptr)) return FALSE;
  return CopyOut<char>(root, path);
}

BOOL IsRootFolderPath(const char16_t* path) {
  std::u16string_view text = path;
  if (HasDrive(text)) return text.substr(2) == u"\\";
  auto backslashes = Backslashes(text);
  return text.starts_with(u"\\\\") && backslashes.size() == 4 && backslashes[3] == text.size() - 1;
}

BOOL GetParentFolderPath(char16_t* path) {
  if (IsRootFolderPath(path)) return FALSE;
  PathRemoveFileSpecW(path);
  PathAddBackslashW(path);
  size_t size = wcslen(path);
  if (size > 0 && path[size - 1] == '\\' && !IsRootFolderPath(path)) path[size - 1] = 0;
  return TRUE;
}

BOOL StripDriveOrServer(char16_t* path, char16_t* out) {
  *out = 0;
  if (!*path || !PathAddBackslashW(path)) return FALSE;
  std::u16string_view text = path;
  auto backslashes = Backslashes(text);
  if (!HasDrive(text) && backslashes.size() < 3) return FALSE;
  return CopyOut(text.substr(HasDrive(text) ? 2 : backslashes[2] + 1), out);
}

void SplitPathW(const char16_t* path, char16_t* folder, char16_t* name, int mode) {
  SplitPath(path, folder, name, mode);
}
void SplitPathA(const char* path, char* folder, char* name, int mode) { SplitPath(path, folder, name, mode); }

BOOL CopyUnquoted(const char16_t* source, char16_t* destination, int size) {
  if (size <= 0) return FALSE;
  std::u16string_view text = source;
  text.remove_prefix(std::min(text.find_first_not_of(u'"'), text.size()));
  text = text.substr(0, text.find(u'"'));
  size_t count = std::min(text.size(), static_cast<size_t>(size) - 1);
  *std::copy_n(text.begin(), count, destination) = 0;
  return count == text.size();
}

BOOL ExpandToLongPath(const char16_t* path, char16_t* out) {
  std::u16string found = LongPath(path);
  bool missing = found.empty() && *path;
  if (missing || found.size() >= MAX_PATH) {
    if (out != path) *out = 0;
    return FALSE;
  }
  return CopyOut<char16_t>(found, out);
}
