#include "plugins/PlugInFolders.h"

#include "foundation/files/PathHelpers.h"
#include "platform/files/Files.h"
#include "platform/files/FindFiles.h"
#include "platform/files/Paths.h"
#include "platform/text/Strings.h"
#include "plugins/FileVersionInfo.h"

std::u16string JoinPath(const std::u16string& folder, const std::u16string& name) {
  char16_t path[MAX_PATH];
  CopyPathAppend(path, folder.c_str(), name.c_str());
  return path;
}

int ReadFileExact(const char16_t* path, void* buffer, DWORD size) {
  HANDLE file = CreateFileW(path, GENERIC_READ, 0, nullptr, OPEN_ALWAYS, 0, nullptr);
  if (file == INVALID_HANDLE_VALUE) return -1;
  DWORD read = 0;
  bool isWhole = ReadFile(file, buffer, size, &read, nullptr) && read == size;
  CloseHandle(file);
  return isWhole ? 1 : -1;
}

int CompareFileVersions(const std::u16string& a, const std::u16string& b) {
  DWORD versionA[4], versionB[4];
  bool hasA = CFileVersionInfo(a.c_str()).GetFileVersion(versionA) == 0;
  bool hasB = CFileVersionInfo(b.c_str()).GetFileVersion(versionB) == 0;
  if (!hasA || !hasB) return hasA - hasB;
  for (int i = 0; i < 4; ++i)
    if (versionA[i] != versionB[i]) return static_cast<int>(versionA[i]) - static_cast<int>(versionB[i]);
  return 0;
}

void CPlugInFolders::Add(const std::u16string& folder) {
  char16_t full[MAX_PATH];
  DWORD length = GetFullPathNameW(folder.c_str(), MAX_PATH, full, nullptr);
  if (length == 0 || length >= MAX_PATH) return;
  DWORD attributes = GetFileAttributesW(full);
  if (attributes == INVALID_FILE_ATTRIBUTES || !(attributes & FILE_ATTRIBUTE_DIRECTORY)) return;
  // Two folders may differ in case alone, so what is searched is the folder as it was given.
  m_folders.emplace(ToLower(full), full);
}

std::map<std::u16string, std::u16string> CPlugInFolders::Find(const std::u16string& pattern) const {
  std::map<std::u16string, std::u16string> found;
  for (auto& [key, folder] : m_folders) {
    WIN32_FIND_DATAW entry;
    HANDLE search = FindFirstFileW(JoinPath(folder, pattern).c_str(), &entry);
    if (search == INVALID_HANDLE_VALUE) continue;
    do {
      if (entry.dwFileAttributes & (FILE_ATTRIBUTE_DIRECTORY | FILE_ATTRIBUTE_DEVICE)) continue;
      std::u16string path = JoinPath(folder, entry.cFileName);
      if (path.empty()) continue;
      auto [place, isNew] = found.emplace(ToLower(entry.cFileName), path);
      if (!isNew && CompareFileVersions(path, place->second) > 0) place->second = path;
    } while (FindNextFileW(search, &entry));
    FindClose(search);
  }
  return found;
}
