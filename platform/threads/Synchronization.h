// Semaphores, and waiting for them and for threads.
#pragma once

#include "platform/Types.h"

inline constexpr DWORD WAIT_OBJECT_0 = 0;
inline constexpr DWORD WAIT_TIMEOUT = 258;
inline constexpr DWORD WAIT_FAILED = 0xFFFFFFFF;

// Semaphores have no names here: a name is refused. Close them with CloseHandle.
HANDLE CreateSemaphoreW(void* security, LONG initialCount, LONG maximumCount, const char16_t* name);

// A release above the maximum fails and changes nothing.
BOOL ReleaseSemaphore(HANDLE semaphore, LONG count, LONG* previousCount);

DWORD WaitForSingleObject(HANDLE object, DWORD milliseconds);
