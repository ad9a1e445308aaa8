#include "platform/desktop/Desktop.h"

#include <dlfcn.h>
#include <glib.h>

#include <atomic>
#include <cstdlib>
#include <mutex>

#include "platform/gdi/ScreenPicture.h"
#include "platform/system/Debug.h"
#include "platform/text/Unicode.h"

namespace platform {

namespace {

std::atomic<Desktop*> s_desktop = nullptr;

// The windows' library is large and needs a screen, so it stays away until a window is wanted. It can't be
// unloaded: its types and threads last as long as the process.
Desktop* LoadDesktop() {
  const char* screen = std::getenv("DISPLAY");
  if (!screen || !*screen) return nullptr;
  Dl_info self;
  if (!dladdr(reinterpret_cast<const void*>(&LoadDesktop), &self)) return nullptr;
  std::string path = self.dli_fname;
  path = path.substr(0, path.rfind('/') + 1) + "libplatform_desktop.so";
  void* library = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL | RTLD_NODELETE);
  if (!library) {
    OutputDebugStringW(Utf16(dlerror()).c_str());
    return nullptr;
  }
  auto create = reinterpret_cast<CreateDesktopFunction*>(dlsym(library, "CreateDesktop"));
  return create ? create() : nullptr;
}

}  // namespace

Desktop* GetDesktop() {
  if (Desktop* desktop = s_desktop) return desktop;
  static std::mutex s_lock;
  static Desktop* s_real = nullptr;
  std::lock_guard guard(s_lock);
  if (!s_real) s_real = LoadDesktop();
  if (s_real) s_desktop = s_real;
  return s_real;
}

bool Desktop::Open(const std::string& target) {
  std::string program = "xdg-open", argument = target;
  char* arguments[] = {program.data(), argument.data(), nullptr};
  auto flags =
      static_cast<GSpawnFlags>(G_SPAWN_SEARCH_PATH | G_SPAWN_STDOUT_TO_DEV_NULL | G_SPAWN_STDERR_TO_DEV_NULL);
  return g_spawn_async(nullptr, arguments, nullptr, flags, nullptr, nullptr, nullptr, nullptr);
}

void UseDesktop(Desktop* desktop) {
  s_desktop = desktop;
  ForgetScreenPicture();
}

}  // namespace platform
