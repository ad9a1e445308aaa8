// Numbers, file sizes, dates and times as the user writes them. What the system says about that is read once.
// A text that doesn't fit its buffer is left empty.
#pragma once

#include "platform/Types.h"

void FormatNumberForLocale(int number, char16_t* out, int length);
void FormatInt64ForLocale(int64_t number, char16_t* out, int length);

// "1.5 MB"; the names of the units are texts of the module. `out` has room for 64 characters.
void FormatFileSize(HMODULE module, int64_t size, char16_t* out);

// Accepts the user's decimal separator and turns it into a point in the text. Single precision.
double ParseLocaleNumber(char16_t* text);

// Answers where the decimal separator stands, or null for a whole number. `out` has room for 32 characters.
char16_t* FormatDoubleLocale(double value, char16_t* out, int digits);

// The date, the time, or both with a space between them.
void FormatSystemTimeLocal(const SYSTEMTIME* time, char16_t* out, int length, int showDate, int showTime);
void FormatFileTimeLocal(const FILETIME* utc, char16_t* out, int length, int showDate, int showTime);
// The pictures that these two follow, such as "d.M.yyyy H:mm:ss". `out` has room for 160 characters.
void GetDateTimePattern(char16_t* out, int showDate, int showTime);

// "2024:03:05 14:07:09" in at most 50 characters.
int FormatExifDateTime(const SYSTEMTIME* time, char16_t* out);

// Photos without a month or a day are common, so those may be 0.
bool IsValidSystemTime(const SYSTEMTIME* time);
bool IsFileTimeSet(const FILETIME* time);
int CompareSystemTimes(const SYSTEMTIME* a, const SYSTEMTIME* b);
