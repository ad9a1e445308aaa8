// Which photo service the uploader talks to. The values stand in the registry, where the user or an
// administrator puts them; without them nothing is sent anywhere.
#pragma once

#include <string>
#include <string_view>

// Below the user's own keys.
inline constexpr char16_t kServiceKey[] = u"Software\\QEL Systems\\Online Services\\Facebook";

struct ServiceSettings {
  std::u16string apiHost, webHost;  // "host" or "host:port"
  std::u16string clientId;
  // A certificate of its own that one host may have besides those that the system trusts.
  std::u16string trustedHost, trustedCertificate;  // a file
};

// How they are called, wherever they are written down.
struct ServiceSetting {
  const char16_t* name;
  std::u16string ServiceSettings::*value;
  bool isNeeded, isHost;
};
inline constexpr ServiceSetting kServiceSettings[] = {
    {u"api_host", &ServiceSettings::apiHost, true, true},
    {u"web_host", &ServiceSettings::webHost, true, true},
    {u"client_id", &ServiceSettings::clientId, true, false},
    {u"trusted_host", &ServiceSettings::trustedHost, false, true},
    {u"trusted_certificate", &ServiceSettings::trustedCertificate, false, false},
};

// With one of these in it an address leads to another host than it seems to.
inline bool IsHost(std::u16string_view text) { return text.find_first_of(u"@/\\?#") == text.npos; }

// What is no host there is empty here.
const ServiceSettings& GetServiceSettings();
// Reads them again.
void ReloadServiceSettings();
