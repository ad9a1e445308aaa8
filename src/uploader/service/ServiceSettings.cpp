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
  for (const ServiceSetting& setting : kServiceSettings) {
    auto text = key.QueryStringAlloc(setting.name);
    bool isUsable = text && (!setting.isHost || IsHost(text.get()));
    s_settings.*setting.value = isUsable ? text.get() : u"";
  }
  if (!s_settings.trustedHost.empty() && !s_settings.trustedCertificate.empty())
    platform::TrustCertificate(platform::Utf8(s_settings.trustedHost),
                               platform::Utf8(s_settings.trustedCertificate));
}
