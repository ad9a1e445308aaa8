#include "uploader/service/ServiceSettings.h"

#include "foundation/registry/RegistryKey.h"
#include "platform/http/Http.h"
#include "platform/text/Unicode.h"

namespace {

ServiceSettings s_settings;

}  // namespace

const ServiceSettings& GetServiceSettings() { return s_settings; }

void ReloadServiceSettings() {
  CRegistryKey key(HKEY_CURRENT_USER, kServiceKey);
  auto read = [&](const char16_t* name) {
    auto text = key.QueryStringAlloc(name);
    return text ? std::u16string(text.get()) : std::u16string();
  };
  s_settings = {read(u"api_host"), read(u"web_host"), read(u"client_id"), read(u"trusted_host"),
                read(u"trusted_certificate")};
  if (!s_settings.trustedHost.empty() && !s_settings.trustedCertificate.empty())
    platform::TrustCertificate(platform::Utf8(s_settings.trustedHost),
                               platform::Utf8(s_settings.trustedCertificate));
}
