// Which photo service the uploader talks to. The values stand in the registry, where the user or an
// administrator puts them; without them nothing is sent anywhere.
#pragma once

#include <string>

// Below the user's own keys.
inline constexpr char16_t kServiceKey[] = u"Software\\QEL Systems\\Online Services\\Facebook";

struct ServiceSettings {
  std::u16string apiHost, webHost;  // "host" or "host:port"
  std::u16string clientId;
  // A certificate of its own that one host may have besides those that the system trusts.
  std::u16string trustedHost, trustedCertificate;  // a file
};

const ServiceSettings& GetServiceSettings();
// Reads them again.
void ReloadServiceSettings();
