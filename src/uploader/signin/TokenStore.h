// The sign-in that the user has given, and the last choices, in the user's registry.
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

struct DefaultSettings {
  std::u16string userId, albumId;
  bool createAlbum = false;
  int privacy = 0;
};
DefaultSettings LoadDefaultSettings();
void SaveDefaultSettings(const DefaultSettings& settings);
