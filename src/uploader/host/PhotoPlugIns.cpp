#include "uploader/host/PhotoPlugIns.h"

#include <cstring>
#include <string>

#include "platform/text/Unicode.h"
#include "plugins/PlugInManager.h"
#include "uploader/host/ModuleVersion.h"
#include "uploader/host/TextConversion.h"

void StartPlugIns(const HostStartRecord& start, HMODULE resources) {
  constexpr UINT kThreadCodePage = 3;
  char16_t first[sizeof(start.identity) + 1], second[MAX_PATH];
  std::string identity(start.identity, strnlen(start.identity, sizeof(start.identity)));
  ModuleVersion version = GetModuleVersion();
  std::u16string versionText =
      platform::Utf16(std::to_string(version.major) + "." + std::to_string(version.minor));
  PlugInHostConfig config;
  config.resources = resources;
  config.hostText1 = MultiByteToWideBuffer(first, identity.c_str(), std::size(first), kThreadCodePage);
  config.hostText2 = MultiByteToWideBuffer(second, start.secondIdentity, std::size(second), kThreadCodePage);
  config.version = versionText.c_str();
  config.silent = 1;
  PlugInManager::Get().Init(config, true);
  PlugInManager::Get().RegisterPlugIn(kDecoderPlugIns | kEncoderPlugIns, u"IDE_QELStd.qpx");
}
