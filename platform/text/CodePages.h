// Text between UTF-16 and code pages. The ANSI and the OEM page are UTF-8 until the host sets others.
#pragma once

#include <string>
#include <string_view>

#include "platform/Types.h"

inline constexpr UINT CP_ACP = 0;
inline constexpr UINT CP_OEMCP = 1;
inline constexpr UINT CP_THREAD_ACP = 3;
inline constexpr UINT CP_UTF8 = 65001;

// Both take the length of the input, or -1 for terminated text, whose terminator is then converted and
// counted. They answer how much they wrote, or with a size of 0 how much room it takes; 0 is a failure. Input
// that has no counterpart becomes "?" or U+FFFD.
int WideCharToMultiByte(UINT codePage, DWORD flags, const char16_t* text, int length, char* buffer, int size,
                        const char* substitute, BOOL* substituted);
int MultiByteToWideChar(UINT codePage, DWORD flags, const char* text, int length, char16_t* buffer, int size);

UINT GetACP();

// Between the ANSI and the OEM page. The result can take three times the room of the text.
BOOL CharToOemA(const char* text, char* oem);
BOOL OemToCharA(const char* oem, char* text);

// Whether the byte begins a character of two bytes in the ANSI code page.
BOOL IsDBCSLeadByte(BYTE byte);

namespace platform {

// For the layer's own calls; a code page that the system doesn't know gives empty text.
std::u16string FromCodePage(UINT codePage, std::string_view text);
std::string ToCodePage(UINT codePage, std::u16string_view text);

}  // namespace platform
