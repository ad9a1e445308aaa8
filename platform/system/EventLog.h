// The event log. Entries go to the system log.
#pragma once

#include "platform/Types.h"

inline constexpr WORD EVENTLOG_ERROR_TYPE = 1;

// Only the local machine has a log here: another server's name is refused.
HANDLE RegisterEventSourceW(const char16_t* server, const char16_t* source);
BOOL ReportEventW(HANDLE log, WORD type, WORD category, DWORD eventId, void* user, WORD stringCount,
                  DWORD dataSize, const char16_t** strings, void* data);
BOOL DeregisterEventSource(HANDLE log);
