#include "host/program/Settings.h"

#include <cstdlib>
#include <filesystem>
#include <stdexcept>

#include "platform/Errors.h"
#include "platform/files/Paths.h"
#include "platform/registry/Profile.h"
#include "platform/registry/Registry.h"
#include "platform/text/Unicode.h"

std::string GetSettingsFile() {
  const char *folder = std::getenv("XDG_CONFIG_HOME"), *home = std::getenv("HOME");
  std::string base = folder && *folder ? folder : std::string(home ? home : "") + "/.config";
  return base + "/photo-uploader/settings.ini";
}

bool ReadSettings(const std::string& file, ServiceSettings& settings) {
  if (!std::filesystem::exists(file)) return false;
  std::u16string path = platform::DrivePath(file);
  for (const ServiceSetting& setting : kServiceSettings) {
    char16_t value[1024];
    GetPrivateProfileStringW(u"service", setting.name, u"", value, 1024, path.c_str());
    if (setting.isNeeded && !*value)
      throw std::runtime_error(file + " doesn't say what " + platform::Utf8(setting.name) + " is");
    if (setting.isHost && !IsHost(value))
      throw std::runtime_error(file + " names no host: " + platform::Utf8(setting.name) + " = " +
                               platform::Utf8(value));
    settings.*setting.value = value;
  }
  return true;
}

namespace {

// What isn't there counts as empty.
bool AreStored(const ServiceSettings& settings) {
  HKEY key = nullptr;
  RegOpenKeyExW(HKEY_CURRENT_USER, kServiceKey, 0, KEY_READ, &key);
  bool areStored = true;
  for (const ServiceSetting& setting : kServiceSettings) {
    char16_t value[1024] = u"";
    DWORD type = REG_SZ, size = sizeof value - sizeof *value;
    if (key) RegQueryValueExW(key, setting.name, nullptr, &type, reinterpret_cast<BYTE*>(value), &size);
    areStored = areStored && type == REG_SZ && settings.*setting.value == value;
  }
  if (key) RegCloseKey(key);
  return areStored;
}

}  // namespace

void StoreSettings(const ServiceSettings& settings) {
  // A registry that can't be written serves as long as it says the same.
  if (AreStored(settings)) return;
  HKEY key = nullptr;
  LSTATUS status =
      RegCreateKeyExW(HKEY_CURRENT_USER, kServiceKey, 0, nullptr, 0, KEY_WRITE, nullptr, &key, nullptr);
  for (const ServiceSetting& setting : kServiceSettings) {
    const std::u16string& value = settings.*setting.value;
    if (status == ERROR_SUCCESS)
      status = RegSetValueExW(key, setting.name, 0, REG_SZ, reinterpret_cast<const BYTE*>(value.c_str()),
                              static_cast<DWORD>((value.size() + 1) * sizeof(char16_t)));
  }
  if (key) RegCloseKey(key);
  if (status != ERROR_SUCCESS) throw std::runtime_error("the registry can't be written");
}
