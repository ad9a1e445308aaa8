// Where the colour profile lies that settings name.
#include "develop/settings/DevelopDocument.h"
#include "foundation/files/Files.h"
#include "foundation/text/ResourceStrings.h"
#include "images/Image.h"
#include "platform/Errors.h"
#include "platform/files/UserFolders.h"
#include "platform/gdi/ColorProfiles.h"

namespace {

// Settings may come with a photo: what they name must not lead out of the folders for profiles.
bool IsBareName(const std::u16string& name) {
  return !name.empty() && name.find_first_of(u"\\/:") == name.npos && name != u".." && name != u".";
}

std::u16string GetColorFolder() {
  char16_t path[MAX_PATH] = u"";
  DWORD size = sizeof path;
  return GetColorDirectoryW(nullptr, path, &size) ? path : u"";
}

std::u16string GetCommonFolder() {
  char16_t path[MAX_PATH] = u"";
  if (SHGetFolderPathW(nullptr, CSIDL_COMMON_APPDATA, nullptr, 0, path) != S_OK) return {};
  return path + std::u16string(u"\\QEL Systems\\color");
}

}  // namespace

std::u16string IImage::FindColorProfileFile(const char16_t* textOrNumber) {
  const std::u16string text = textOrNumber ? WStringFromTextOrId(textOrNumber) : u"";
  if (text.empty()) return {};
  CDevelopParams params(0);
  ReadDevelopSettingsAllGroups(text, params);
  const std::u16string& name = params.ColorProfile.ProfileName;
  if (!params.ColorProfile.Active || !IsBareName(name)) return {};
  for (const std::u16string& folder : {GetColorFolder(), GetCommonFolder()}) {
    const std::u16string path = folder + u"\\" + name;
    if (!folder.empty() && path.size() < MAX_PATH && FileExists(path)) return path;
  }
  return {};
}
