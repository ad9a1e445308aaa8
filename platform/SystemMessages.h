// The system's own texts for its error codes.
#pragma once

#include "platform/Types.h"

inline constexpr DWORD FORMAT_MESSAGE_IGNORE_INSERTS = 0x0200;
inline constexpr DWORD FORMAT_MESSAGE_FROM_SYSTEM = 0x1000;
inline constexpr DWORD LANG_USER_DEFAULT = 0x400;

// Writes the text of a code, a line with its end, and answers its length; 0 when there is none or no room for
// it. There is one language, and nothing is inserted.
DWORD FormatMessageW(DWORD flags, const void* source, DWORD code, DWORD language, char16_t* buffer,
                     DWORD size, void* arguments);
