// Times of files and of the day, and the counters that measure how long something takes.
#pragma once

#include "platform/Types.h"

// Both fail with ERROR_INVALID_PARAMETER for a time that does not exist. The day of the week is not read.
BOOL SystemTimeToFileTime(const SYSTEMTIME* time, FILETIME* result);
BOOL FileTimeToSystemTime(const FILETIME* time, SYSTEMTIME* result);

// From UTC to the time zone of the user, with the summer time of that day.
BOOL FileTimeToLocalFileTime(const FILETIME* time, FILETIME* local);

struct TIME_ZONE_INFORMATION {
  LONG Bias;  // minutes from the user's standard time to UTC: -60 in Berlin
};
DWORD GetTimeZoneInformation(TIME_ZONE_INFORMATION* zone);

LONG CompareFileTime(const FILETIME* a, const FILETIME* b);  // -1, 0 or 1

BOOL QueryPerformanceCounter(LARGE_INTEGER* count);
BOOL QueryPerformanceFrequency(LARGE_INTEGER* perSecond);

// Milliseconds since some moment before the process began. Starts anew after 49 days.
DWORD GetTickCount();
