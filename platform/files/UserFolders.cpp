/*
 * Gives out the folder for one user's program data or for that of all users, in drive form.
 */
#include "platform/files/UserFolders.h"

#include "platform/Errors.h"
#include "platform/files/Paths.h"
#include "platform/registry/RegistryFile.h"
#include "platform/registry/RegistryStore.h"

HRESULT SHGetFolderPathW(HWND, int folder, HANDLE, DWORD, char16_t* path) {
  *path = 0;
  if (folder != CSIDL_LOCAL_APPDATA && folder != CSIDL_COMMON_APPDATA) return E_INVALIDARG;
  try {
    std::u16string found = platform::DrivePath(
        folder == CSIDL_COMMON_APPDATA ? "/usr/local/share" : platform::GetRegistryFolder());
    // The bound leaves room for the terminator, which copy doesn't write.
    if (found.empty() || found.size() >= MAX_PATH) return E_FAIL;
    path[found.copy(path, MAX_PATH - 1)] = 0;
    return S_OK;
  } catch (const platform::RegistryError&) {
    return E_FAIL;
  }
}
