/*
 * Joins the registry's folder for common application data with two sub-folders, and falls back to
 * the folder of the module's file.
 */
#include "foundation/files/AppDataFolder.h"

#include "foundation/files/Folders.h"
#include "foundation/files/PathHelpers.h"
#include "foundation/registry/RegistryKey.h"
#include "platform/modules/Modules.h"
#include "platform/text/Format.h"

constexpr char16_t kShellFolders[] = u"Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\Shell Folders";

BOOL GetCommonAppDataFolder(HMODULE module, const char16_t* first, const char16_t* second, char16_t* out,
                            BOOL create) {
  CRegistryKey key;
  key.OpenReadKey(HKEY_LOCAL_MACHINE, kShellFolders);
  auto data = key.QueryStringAlloc(u"Common AppData");
  // _snwprintf answers a negative number when the text is longer than MAX_PATH, which leads to the
  // fallback as well.
  bool found = data && data[0] && _snwprintf(out, MAX_PATH, u"%s\\%s\\%s", data.get(), first, second) > 0;
  if (found && (!create || CreateFolderPath(out))) return TRUE;

  char16_t file[MAX_PATH], name[MAX_PATH];
  *out = 0;
  DWORD length = GetModuleFileNameW(module, file, MAX_PATH);
  // A length of MAX_PATH means that the path was cut off.
  if (length == 0 || length >= MAX_PATH) return FALSE;
  SplitPathW(file, out, name, 0);
  return TRUE;
}
