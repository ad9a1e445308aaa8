// What the system is and has to say: its version, its error texts, the user's character set, and probes.
#pragma once

#include "platform/Errors.h"
#include "platform/Types.h"

// Writes the system's text for the thread's last error, or an empty one, and answers the error.
DWORD GetLastErrorText(char16_t* buffer, int length);

BOOL IsOSVersionAtLeast(DWORD major, DWORD minor);
// By level: 0 any; 1, 2: 4.0; 3: 4.10; 4: 4.90; 5: 5.0; 6: 5.1; 7: 5.2; 8: 6.0; 9: 6.1; 10: 6.2; others
// never.
BOOL IsWindowsVersionAtLeast(int level);
DWORD GetOSPlatformId();
BOOL IsOSMajorVersion4OrLater();
BOOL IsWindowsXPOrLater();
BOOL IsWindows2000();

// Of the user's ANSI code page; 0 when it has none.
UINT GetUserDefaultCharset();

// What the module says of itself; 4.0 for one that says nothing.
HRESULT GetDllVersion(const char16_t* file, DWORD* major, DWORD* minor);

BOOL CanAllocate(size_t bytes);
// Whether the user's settings let files go to the recycle bin without asking.
BOOL IsRecycleConfirmationOff();
