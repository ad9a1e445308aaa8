// Listing folders by pattern.
#pragma once

#include "platform/files/Files.h"

inline constexpr DWORD IO_REPARSE_TAG_SYMLINK = 0xA000000C;

struct WIN32_FIND_DATAW {
  DWORD dwFileAttributes;
  FILETIME ftCreationTime, ftLastAccessTime, ftLastWriteTime;
  DWORD nFileSizeHigh, nFileSizeLow;
  DWORD dwReserved0;  // the kind of link, for a reparse point
  DWORD dwReserved1;
  char16_t cFileName[MAX_PATH];
  char16_t cAlternateFileName[14];  // the short name: always empty
};

// "*" and "?" in the last component match without regard to case. The entries come in the order of their
// names, but "." and ".." first.
HANDLE FindFirstFileW(const char16_t* pattern, WIN32_FIND_DATAW* data);
BOOL FindNextFileW(HANDLE search, WIN32_FIND_DATAW* data);
BOOL FindClose(HANDLE search);
