// What was chosen or typed in a combo box before, kept in the registry from one session to the next.
#pragma once

#include <string>

#include "platform/Types.h"

// The combo box's entries from the first on, each with its terminator, and one more at the end. The list
// holds at most `maxItems` entries and takes at most `maxBytes`; a limit of 0 is none. When the current text
// is to be added, it stands first, in the combo box as well.
std::u16string ListComboHistory(HWND combo, BOOL addCurrent, int maxItems, int maxBytes);

// Below the user's own keys. 1 when the list was written or read, else 0.
int SaveComboHistoryToRegistry(HWND combo, BOOL addCurrent, int maxItems, int maxBytes,
                               const char16_t* subKey, const char16_t* name);
int LoadComboHistoryFromRegistry(HWND combo, const char16_t* subKey, const char16_t* name);
