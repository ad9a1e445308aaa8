// Matching text with patterns. Letters match in their own case only.
#pragma once

#include "platform/Types.h"

// "*" stands for any text, "?" for one character. An empty text matches whatever begins with "*".
BOOL WildcardMatch(const char16_t* text, const char16_t* pattern);

// Also "[a-z]" for one character of a set, "[!a-z]" for one outside it, and "\" before a character that
// stands for itself.
BOOL WildcardMatchEx(const char16_t* text, const char16_t* pattern);
