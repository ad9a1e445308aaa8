// Which character set of fonts goes with a code page.
#pragma once

#include "platform/Types.h"

inline constexpr DWORD TCI_SRCCODEPAGE = 2;

struct CHARSETINFO {
  UINT ciCharset;
  UINT ciACP;
};

// Looks up the code page, whose number is passed as a pointer.
BOOL TranslateCharsetInfo(const void* codePage, CHARSETINFO* info, DWORD flags);
