// What the user has chosen last, for the next time.
#pragma once

#include <string>

struct DefaultSettings {
  std::u16string userId, albumId;
  bool createAlbum = false;
  int privacy = 0;
};
DefaultSettings LoadDefaultSettings();
void SaveDefaultSettings(const DefaultSettings& settings);
