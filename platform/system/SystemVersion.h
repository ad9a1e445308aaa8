// The system version that the layer reports, one value for all who ask.
#pragma once

#include "platform/Types.h"

inline constexpr DWORD VER_PLATFORM_WIN32_NT = 2;

struct OSVERSIONINFOW {
  DWORD dwOSVersionInfoSize;  // set by the caller
  DWORD dwMajorVersion, dwMinorVersion, dwBuildNumber;
  DWORD dwPlatformId;
  char16_t szCSDVersion[128];
};
static_assert(sizeof(OSVERSIONINFOW) == 276);

BOOL GetVersionExW(OSVERSIONINFOW* info);
