// Opening documents and addresses with the program that the user has for them.
#pragma once

#include "platform/Types.h"

inline constexpr DWORD SEE_MASK_FLAG_NO_UI = 0x400;

struct SHELLEXECUTEINFOW {
  DWORD cbSize, fMask;
  HWND hwnd;
  const char16_t *lpVerb, *lpFile, *lpParameters, *lpDirectory;
  int nShow;
  HINSTANCE hInstApp;
  void* lpIDList;
  const char16_t* lpClass;
  HKEY hkeyClass;
  DWORD dwHotKey;
  HANDLE hMonitor, hProcess;
};
static_assert(sizeof(SHELLEXECUTEINFOW) == 112);

// Callers ask for no other verb than "open", or for none. A result above 32 is a success.
HINSTANCE ShellExecuteW(HWND owner, const char16_t* verb, const char16_t* file, const char16_t* parameters,
                        const char16_t* folder, int show);
BOOL ShellExecuteExW(SHELLEXECUTEINFOW* request);
