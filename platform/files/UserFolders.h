// Where programs keep what belongs to the user.
#pragma once

#include "platform/Types.h"

inline constexpr int CSIDL_LOCAL_APPDATA = 0x1C;

// The folder that the registry lies in, too; callers ask for no other. `path` has room for MAX_PATH
// characters.
HRESULT SHGetFolderPathW(HWND owner, int folder, HANDLE token, DWORD flags, char16_t* path);
