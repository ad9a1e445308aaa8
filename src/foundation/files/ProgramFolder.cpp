#include "foundation/files/ProgramFolder.h"

#include "platform/modules/Modules.h"

std::u16string GetProgramFolder() {
  std::u16string path(MAX_PATH, 0);
  DWORD length;
  while ((length = GetModuleFileNameW(nullptr, path.data(), static_cast<DWORD>(path.size()))) == path.size())
    path.resize(2 * path.size());
  path.resize(path.rfind(u'\\', length) + 1);
  return path;
}
