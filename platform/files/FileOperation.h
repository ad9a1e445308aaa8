// The shell's file operation, as far as it is called: renaming one file.
#pragma once

#include "platform/Types.h"

inline constexpr UINT FO_RENAME = 4;
inline constexpr WORD FOF_SILENT = 0x4;
inline constexpr WORD FOF_NOCONFIRMATION = 0x10;

struct SHFILEOPSTRUCTW {
  HWND hwnd;
  UINT wFunc;
  const char16_t* pFrom;  // both lists end with an empty text
  const char16_t* pTo;
  WORD fFlags;
  BOOL fAnyOperationsAborted;
  void* hNameMappings;
  const char16_t* lpszProgressTitle;
};

// 0 on success, else an error number.
int SHFileOperationW(SHFILEOPSTRUCTW* operation);
