#include "uploader/host/ModuleVersion.h"

#include "platform/modules/Modules.h"
#include "plugins/FileVersionInfo.h"

ModuleVersion GetModuleVersion() {
  CFileVersionInfo info(platform::ModuleFromAddress(reinterpret_cast<const void*>(&GetModuleVersion)));
  DWORD version[4] = {};
  if (info.GetProductVersion(version)) return {};
  return {version[0], version[1]};
}
