#include "uploader/upload/DefaultSettings.h"

#include "uploader/signin/TokenStore.h"

namespace {

CRegistryKey OpenSettings() { return {*OpenTokenStoreKey(), u"DefaultSettings"}; }

std::u16string ReadText(const CRegistryKey& key, const char16_t* name) {
  auto stored = key.QueryStringAlloc(name);
  return stored ? stored.get() : u"";
}

}  // namespace

DefaultSettings LoadDefaultSettings() {
  CRegistryKey key = OpenSettings();
  return {.userId = ReadText(key, u"user_id"),
          .albumId = ReadText(key, u"select_album"),
          .createAlbum = key.QueryDWORD(u"create_album", 0) == 1,
          .privacy = static_cast<int>(key.QueryDWORD(u"album_privacy", 0))};
}

void SaveDefaultSettings(const DefaultSettings& settings) {
  CRegistryKey key = OpenSettings();
  key.SetString(u"user_id", settings.userId.c_str());
  key.SetDWORD(u"create_album", settings.createAlbum);
  key.SetString(u"select_album", settings.albumId.c_str());
  key.SetDWORD(u"album_privacy", static_cast<uint32_t>(settings.privacy));
}
