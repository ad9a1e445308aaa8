// The system's own texts for its error codes.
#pragma once

#include "platform/Types.h"

inline constexpr DWORD FORMAT_MESSAGE_IGNORE_INSERTS = 0x0200;
inline constexpr DWORD FORMAT_MESSAGE_FROM_STRING = 0x0400;
inline constexpr DWORD FORMAT_MESSAGE_FROM_SYSTEM = 0x1000;
inline constexpr DWORD FORMAT_MESSAGE_ARGUMENT_ARRAY = 0x2000;
inline constexpr DWORD LANG_USER_DEFAULT = 0x400;

// Writes a text and answers its length; 0 when there is none or no room for it. From the system it is that of
// a code, a line with its end, in the one language that there is, and nothing is inserted. From a string it
// is `source` with the first of the arguments, which are DWORD_PTRs, in place of "%1!d!".
DWORD FormatMessageW(DWORD flags, const void* source, DWORD code, DWORD language, char16_t* buffer,
                     DWORD size, void* arguments);
