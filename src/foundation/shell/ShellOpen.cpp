#include "foundation/shell/ShellOpen.h"

#include <iterator>

#include "foundation/windows/SavedCursor.h"
#include "platform/gdi/LoadImages.h"
#include "platform/modules/Resources.h"
#include "platform/shell/ShellExecute.h"
#include "platform/window/Windows.h"

BOOL ShellOpen(HWND owner, const char16_t* target) {
  constexpr intptr_t kHighestError = 32;
  CSavedCursor cursor(LoadCursorW(nullptr, IDC_WAIT));
  HINSTANCE result = ShellExecuteW(owner, nullptr, target, nullptr, nullptr, SW_SHOWNORMAL);
  return reinterpret_cast<intptr_t>(result) > kHighestError;
}

BOOL ShellOpenResourceString(HMODULE module, HWND owner, UINT number) {
  char16_t target[256];
  return LoadStringW(module, number, target, std::size(target)) && ShellOpen(owner, target);
}
