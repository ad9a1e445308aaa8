// The sign-in that the user has given, in the user's registry.
#pragma once

#include <memory>
#include <string>

#include "foundation/registry/RegistryKey.h"

// The key of this version of the module.
std::unique_ptr<CRegistryKey> OpenTokenStoreKey();

// Whether the token can still be used for two hours. One that can't is deleted.
bool HasValidStoredToken();
// Both as the sign-in gives them; `expiresIn` counts seconds from now. 0 when one is missing.
int SaveToken(const std::u16string& expiresIn, const std::u16string& token);
// Empty without one for the service that is set now.
std::u16string LoadToken();
void DeleteToken();
