// Narrow text from the host.
#pragma once

#include "platform/Types.h"

// The buffer, or null when the text doesn't fit or isn't in that code page.
char16_t* MultiByteToWideBuffer(char16_t* buffer, const char* text, int length, UINT codePage);
