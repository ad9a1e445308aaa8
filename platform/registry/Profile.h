// INI files. What a call doesn't change stays as it stands, comments, line ends and encoding with it: UTF-8
// or UTF-16 after a mark, else the ANSI code page.
#pragma once

#include "platform/Types.h"

// Both answer how many characters they copied without the last terminator; what doesn't fit is cut. Quotes
// around a value are taken off.
DWORD GetPrivateProfileStringW(const char16_t* section, const char16_t* key, const char16_t* missing,
                               char16_t* buffer, DWORD size, const char16_t* file);
// The value's leading digits; `missing` also for an empty value.
UINT GetPrivateProfileIntW(const char16_t* section, const char16_t* key, int missing, const char16_t* file);
// The section's lines, each with a terminator, and one more in the end.
DWORD GetPrivateProfileSectionW(const char16_t* section, char16_t* buffer, DWORD size, const char16_t* file);

// The old file stays when the new one can't be written.
BOOL WritePrivateProfileStringW(const char16_t* section, const char16_t* key, const char16_t* value,
                                const char16_t* file);
// Puts the lines, in the form above, in place of those that the section has.
BOOL WritePrivateProfileSectionW(const char16_t* section, const char16_t* lines, const char16_t* file);
