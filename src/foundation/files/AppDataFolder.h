// Where data for all users of the machine is kept.
#pragma once

#include "platform/Types.h"

// The two sub-folders within the machine's application data, made when `create` is set. Without such a place,
// or when they can't be made, the folder of the module's file. `out` holds MAX_PATH characters; 0 and an
// empty text when no answer fits there.
BOOL GetCommonAppDataFolder(HMODULE module, const char16_t* first, const char16_t* second, char16_t* out,
                            BOOL create);
