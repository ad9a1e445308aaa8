// Threads that can be created waiting at a gate.
#pragma once

#include "platform/Types.h"

inline constexpr unsigned CREATE_SUSPENDED = 4;

inline constexpr int THREAD_PRIORITY_LOWEST = -2;
inline constexpr int THREAD_PRIORITY_BELOW_NORMAL = -1;
inline constexpr int THREAD_PRIORITY_NORMAL = 0;
inline constexpr int THREAD_PRIORITY_ABOVE_NORMAL = 1;
inline constexpr int THREAD_PRIORITY_HIGHEST = 2;

// The thread's handle, or 0 with errno set. The thread ends when `start` returns. The module that holds
// `start` stays loaded for as long as the thread runs.
uintptr_t _beginthreadex(void* security, unsigned stackSize, unsigned (*start)(void*), void* argument,
                         unsigned flags, unsigned* threadId);

// Both answer how often the thread was suspended before, −1 on failure. Only a thread that hasn't started yet
// can be suspended: a running one may hold locks that everybody needs.
DWORD ResumeThread(HANDLE thread);
DWORD SuspendThread(HANDLE thread);

// Ends a thread that hasn't started yet; fails for any other.
BOOL TerminateThread(HANDLE thread, DWORD exitCode);

// Needs the right to do so for anything above the present priority.
BOOL SetThreadPriority(HANDLE thread, int priority);

// A handle that means the calling thread, whoever calls.
HANDLE GetCurrentThread();

// Never given to another thread later, unlike the system's own number.
DWORD GetCurrentThreadId();

namespace platform {

// Lets go of the modules whose threads have ended. Never done by those threads themselves: a module that goes
// while the process ends takes it down. Nor is the module of the caller let go, which runs on after the call.
void UnloadLeftModules(const void* caller);

}  // namespace platform
