#include "host/program/Settings.h"

#include <cstdlib>
#include <filesystem>
#include <stdexcept>

#include "platform/Errors.h"
#include "platform/files/Paths.h"
#include "platform/registry/Profile.h"
#include "platform/registry/Registry.h"
#include "platform/text/Unicode.h"
#include "uploader/service/ServiceSettings.h"

namespace {

struct Setting {
  const char16_t* name;
  std::string HostSettings::*value;
  bool isNeeded;
};
constexpr Setting kSettings[] = {{u"api_host", &HostSettings::apiHost, true},
                                 {u"web_host", &HostSettings::webHost, true},
                                 {u"client_id", &HostSettings::clientId, true},
                                 {u"trusted_host", &HostSettings::trustedHost, false},
                                 {u"trusted_certificate", &HostSettings::trustedCertificate, false}};

}  // namespace

std::string GetSettingsFile() {
  const char *folder = std::getenv("XDG_CONFIG_HOME"), *home = std::getenv("HOME");
  std::string base = folder && *folder ? folder : std::string(home ? home : "") + "/.config";
  return base + "/photo-uploader/settings.ini";
}

bool ReadSettings(const std::string& file, HostSettings& settings) {
  if (!std::filesystem::exists(file)) return false;
  std::u16string path = platform::DrivePath(file);
  for (const Setting& setting : kSettings) {
    char16_t value[1024];
    GetPrivateProfileStringW(u"service", setting.name, u"", value, 1024, path.c_str());
    settings.*setting.value = platform::Utf8(value);
    if (setting.isNeeded && !*value)
      throw std::runtime_error(file + " doesn't say what " + platform::Utf8(setting.name) + " is");
  }
  return true;
}

void StoreSettings(const HostSettings& settings) {
  HKEY key = nullptr;
  LSTATUS status =
      RegCreateKeyExW(HKEY_CURRENT_USER, kServiceKey, 0, nullptr, 0, KEY_WRITE, nullptr, &key, nullptr);
  for (const Setting& setting : kSettings) {
    std::u16string value = platform::Utf16(settings.*setting.value);
    if (status == ERROR_SUCCESS)
      status = RegSetValueExW(key, setting.name, 0, REG_SZ, reinterpret_cast<const BYTE*>(value.c_str()),
                              static_cast<DWORD>((value.size() + 1) * sizeof(char16_t)));
  }
  if (key) RegCloseKey(key);
  if (status != ERROR_SUCCESS) throw std::runtime_error("the registry can't be written");
}
