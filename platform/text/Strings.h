// The string calls of the C run-time over UTF-16, and comparing without regard to case. None looks at the
// locale.
#pragma once

#include <cstddef>

size_t wcslen(const char16_t* text);
// At most `count` characters; the terminator is copied only when the text is shorter, the rest becomes zero.
char16_t* wcsncpy(char16_t* destination, const char16_t* source, size_t count);

char16_t towupper(char16_t c);
int _wcsicmp(const char16_t* a, const char16_t* b);
int _wcsnicmp(const char16_t* a, const char16_t* b, size_t count);
int _stricmp(const char* a, const char* b);  // letters a to z only
