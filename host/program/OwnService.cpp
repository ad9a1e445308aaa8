#include "host/program/OwnService.h"

#include <cstdio>
#include <cstdlib>

#include "host/program/Settings.h"
#include "host/service/PhotoService.h"
#include "platform/Setup.h"
#include "platform/text/Unicode.h"

ServiceSettings SettingsFor(const PhotoService& service) {
  std::u16string host = platform::Utf16(service.GetHost());
  return {.apiHost = host,
          .webHost = host,
          .clientId = u"1",
          .trustedHost = u"localhost",
          .trustedCertificate = platform::Utf16(service.GetCertificateFile())};
}

std::unique_ptr<PhotoService> StartOwnService(const std::string& dataFolder) {
  std::string folder;
  std::unique_ptr<PhotoService> service;
  for (int i = 1; !service; ++i) {
    folder = dataFolder + "/local" + (i > 1 ? "-" + std::to_string(i) : "");
    try {
      service = std::make_unique<PhotoService>(folder + "/albums");
    } catch (const FolderInUse&) {
      // By a program that still runs. The next one, then.
    }
  }
  service->Start();
  platform::SetRegistryFile(folder + "/registry.db");
  StoreSettings(SettingsFor(*service));
  const char* others = std::getenv("no_proxy");
  setenv("no_proxy", (std::string(others ? others : "") + ",localhost").c_str(), 1);
  std::printf("What arrives lies in %s/albums\n", folder.c_str());
  return service;
}
