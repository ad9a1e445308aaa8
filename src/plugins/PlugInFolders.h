// The folders that plug-in files are looked for in.
#pragma once

#include <map>
#include <string>

#include "platform/Types.h"
#include "platform/text/CaseFold.h"

class CPlugInFolders {
 public:
  // Takes the folder when it exists. Folders are searched in the order of their lower-case names.
  void Add(const std::u16string& folder);

  // Every file that matches, by its lower-case name. Of two with one name the newer version counts, and of
  // equal ones that in the folder searched first.
  std::map<std::u16string, std::u16string> Find(const std::u16string& pattern) const;

 private:
  std::map<std::u16string, std::u16string> m_folders;  // lower-case path: path as it was given
};

// For names that must agree in any case of letters.
inline std::u16string ToLower(std::u16string_view text) { return platform::FoldCase(text); }

// Empty when the path gets too long.
std::u16string JoinPath(const std::u16string& folder, const std::u16string& name);

// Reads so many bytes from the start of the file, which is made when it is missing. 1, or -1 when there are
// fewer.
int ReadFileExact(const char16_t* path, void* buffer, DWORD size);

// Positive when a is newer than b; a file without a version is older than all others.
int CompareFileVersions(const std::u16string& a, const std::u16string& b);
