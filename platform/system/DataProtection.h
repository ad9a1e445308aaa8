// Keeps secrets that only this user can read again, on this machine.
#pragma once

#include "platform/Types.h"

struct DATA_BLOB {
  DWORD cbData;
  BYTE* pbData;
};

inline constexpr DWORD CRYPTPROTECT_UI_FORBIDDEN = 1;

// The caller frees what it gets with LocalFree. There is no further secret, and no prompt.
BOOL CryptProtectData(const DATA_BLOB* plain, const char16_t* description, DATA_BLOB* entropy, void* reserved,
                      void* prompt, DWORD flags, DATA_BLOB* secret);
// Fails for what was changed, or protected by somebody else.
BOOL CryptUnprotectData(const DATA_BLOB* secret, char16_t** description, DATA_BLOB* entropy, void* reserved,
                        void* prompt, DWORD flags, DATA_BLOB* plain);
