#include "platform/shell/ShellExecute.h"

#include <unistd.h>

#include "platform/Errors.h"
#include "platform/desktop/Desktop.h"
#include "platform/files/Paths.h"
#include "platform/text/Unicode.h"
#include "platform/web/Addresses.h"

namespace {

// The program gets one argument that begins with a scheme or a "/", so nothing in it is taken for an option.
DWORD Open(const char16_t* file) {
  std::string target = platform::Utf8(file ? file : u"");
  if (!platform::IsAddress(target)) {
    target = target.empty() ? target : platform::LocalPath(file);
    if (target.empty() || access(target.c_str(), F_OK) != 0) return ERROR_FILE_NOT_FOUND;
  }
  platform::Desktop* desktop = platform::GetDesktop();
  return desktop && desktop->Open(target) ? ERROR_SUCCESS : ERROR_GEN_FAILURE;
}

}  // namespace

HINSTANCE ShellExecuteW(HWND, const char16_t*, const char16_t* file, const char16_t*, const char16_t*, int) {
  constexpr uintptr_t kStarted = 33;
  DWORD error = Open(file);
  return reinterpret_cast<HINSTANCE>(error ? uintptr_t{error} : kStarted);
}

BOOL ShellExecuteExW(SHELLEXECUTEINFOW* request) {
  DWORD error = Open(request->lpFile);
  return error ? platform::Fail(error, FALSE) : TRUE;
}
