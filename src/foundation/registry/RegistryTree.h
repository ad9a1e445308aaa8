// What lies below a registry key: its names, and whole trees deleted or copied.
#pragma once

#include <string>
#include <vector>

#include "platform/registry/Registry.h"

// Every call answers the first failure's code, or 0. The names that were found by then are in the list.
LSTATUS ListSubKeys(HKEY key, std::vector<std::u16string>& names);
LSTATUS ListValueNames(HKEY key, std::vector<std::u16string>& names);

// Refuses an empty path: that is the root itself, with everything that the user has set.
LSTATUS DeleteRegistryKeyTree(HKEY root, const char16_t* path);

// Reads everything before it writes, since the copy may lie inside its source. A copy into a sub-key of the
// source leaves that sub-key out.
LSTATUS CopyRegistryKeyTree(HKEY source, HKEY destinationRoot, const char16_t* destination);
