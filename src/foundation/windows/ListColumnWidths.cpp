#include "foundation/windows/ListColumnWidths.h"

#include <string>
#include <vector>

#include "foundation/registry/RegistryKey.h"
#include "platform/Errors.h"
#include "platform/controls/ListView.h"
#include "platform/window/Messages.h"

namespace {

std::u16string PathOf(const char16_t* subKey) { return std::u16string(u"Software\\QEL Systems\\") + subKey; }

}  // namespace

int SaveListColumnWidths(const char16_t* subKey, const char16_t* name, HWND list, int columns) {
  std::vector<WORD> widths;
  for (int i = 0; i < columns; ++i)
    widths.push_back(static_cast<WORD>(SendMessageW(list, LVM_GETCOLUMNWIDTH, static_cast<WPARAM>(i), 0)));
  return CRegistryKey(HKEY_CURRENT_USER, PathOf(subKey).c_str())
             .SetBinary(name, widths.data(), static_cast<DWORD>(widths.size() * sizeof(WORD))) ==
         ERROR_SUCCESS;
}

int LoadListColumnWidths(const char16_t* subKey, const char16_t* name, HWND list, int columns) {
  if (columns <= 0) return 0;
  CRegistryKey key;
  key.OpenReadKey(HKEY_CURRENT_USER, PathOf(subKey).c_str());
  std::vector<WORD> widths(static_cast<size_t>(columns));
  auto size = static_cast<DWORD>(widths.size() * sizeof(WORD));
  if (key.QueryBinary(name, widths.data(), &size) != ERROR_SUCCESS) return 0;
  for (size_t i = 0; i < size / sizeof(WORD); ++i) SendMessageW(list, LVM_SETCOLUMNWIDTH, i, widths[i]);
  return 1;
}
