// The clipboard as plain text.
#pragma once

#include "platform/Types.h"

// Takes the place of all that the clipboard holds; on failure that stays.
BOOL CopyTextToClipboard(const char16_t* text);
