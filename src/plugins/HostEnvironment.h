// Software of other makers that two decoder modules lean on. When it comes or goes, what the cache says of
// them no longer holds.
#pragma once

#include "foundation/registry/RegistryKey.h"

// Whether something changed since the module of that file name was last described. The new state is stored.
bool CheckEnvironmentChange(const char16_t* fileName, CRegistryKey& settings);
