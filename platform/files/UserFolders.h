// Where programs keep what belongs to the user, and to all users.
#pragma once

#include "platform/Types.h"

inline constexpr int CSIDL_LOCAL_APPDATA = 0x1C;  // the folder that the registry lies in, too
inline constexpr int CSIDL_COMMON_APPDATA = 0x23;

// Callers ask for no other. `path` has room for MAX_PATH characters.
HRESULT SHGetFolderPathW(HWND owner, int folder, HANDLE token, DWORD flags, char16_t* path);
