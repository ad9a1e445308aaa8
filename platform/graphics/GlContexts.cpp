#include "platform/graphics/GlContexts.h"

#define EGL_EGLEXT_PROTOTYPES
#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <dlfcn.h>
#include <pthread.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <cstring>
#include <latch>
#include <mutex>
#include <system_error>
#include <thread>

#include "platform/graphics/GraphicsSetup.h"

namespace platform {
namespace {

// Never closed: the driver leaves threads behind that run in it.
void* FindInLibrary(const char* name) {
  using Find = decltype(&eglGetProcAddress);
  static const auto find = [] {
    void* library = dlopen(GetGraphicsSetup().library.c_str(), RTLD_NOW | RTLD_LOCAL);
    return library ? reinterpret_cast<Find>(dlsym(library, "eglGetProcAddress")) : nullptr;
  }();
  return find ? reinterpret_cast<void*>(find(name)) : nullptr;
}

struct Egl {
#define EGL_CALL(name) \
  decltype(&::egl##name) name = reinterpret_cast<decltype(&::egl##name)>(FindInLibrary("egl" #name))
  EGL_CALL(BindAPI);
  EGL_CALL(CreateContext);
  EGL_CALL(GetCurrentContext);
  EGL_CALL(GetCurrentDisplay);
  EGL_CALL(GetCurrentSurface);
  EGL_CALL(GetPlatformDisplayEXT);
  EGL_CALL(Initialize);
  EGL_CALL(MakeCurrent);
  EGL_CALL(QueryAPI);
  EGL_CALL(QueryDevicesEXT);
  EGL_CALL(QueryDeviceStringEXT);
#undef EGL_CALL

  bool IsComplete() const {
    return BindAPI && CreateContext && GetCurrentContext && GetCurrentDisplay && GetCurrentSurface &&
           GetPlatformDisplayEXT && Initialize && MakeCurrent && QueryAPI && QueryDevicesEXT &&
           QueryDeviceStringEXT;
  }
};
const Egl& TheEgl() {
  static const Egl egl;
  return egl;
}

// Held to open the devices and to draw. Never destroyed: threads may do both while the process ends.
std::recursive_mutex& Lock() {
  static auto* lock = new std::recursive_mutex;
  return *lock;
}
std::atomic<bool> g_isChild = false;
bool g_isEnding = false;  // under the lock

// The rasteriser starts a thread for each processor and waits for all of them, also for those that can't be
// had. So as many are tried first.
bool CanStartThreads() {
  auto count = static_cast<size_t>(std::max(1L, sysconf(_SC_NPROCESSORS_ONLN)));
  std::latch all(1);
  std::vector<std::thread> threads;
  bool isStarted = true;
  try {
    while (threads.size() < count) threads.emplace_back([&] { all.wait(); });
  } catch (const std::system_error&) {
    isStarted = false;
  }
  all.count_down();
  for (auto& thread : threads) thread.join();
  return isStarted;
}

// The driver tidies up when the process ends, and threads that still draw would fall over that. They wait
// here until they are gone.
void KeepLockForEver() {
  if (g_isChild) return;
  Lock().lock();
  g_isEnding = true;
}

// The driver's own functions for the end of the process come and go while it draws, and the last run first.
// Objects of the thread that ends the process go before all of them.
void WatchEndOfMainThread() {
  struct End {
    ~End() { KeepLockForEver(); }
  };
  if (gettid() != getpid()) return;
  thread_local const End end;
}
[[maybe_unused]] const bool g_isWatched = (WatchEndOfMainThread(), true);

GlContext Open(EGLDeviceEXT device) {
  const Egl& egl = TheEgl();
  const char* extensions = egl.QueryDeviceStringEXT(device, EGL_EXTENSIONS);
  GlContext opened;
  opened.isSoftware = extensions && std::strstr(extensions, "EGL_MESA_device_software");
  opened.display = egl.GetPlatformDisplayEXT(EGL_PLATFORM_DEVICE_EXT, device, nullptr);
  if (!opened.display || !egl.Initialize(opened.display, nullptr, nullptr)) return {};
  constexpr EGLint kCore33[] = {EGL_CONTEXT_MAJOR_VERSION,
                                3,
                                EGL_CONTEXT_MINOR_VERSION,
                                3,
                                EGL_CONTEXT_OPENGL_PROFILE_MASK,
                                EGL_CONTEXT_OPENGL_CORE_PROFILE_BIT,
                                EGL_NONE};
  EGLenum before = egl.QueryAPI();
  egl.BindAPI(EGL_OPENGL_API);
  opened.context = egl.CreateContext(opened.display, EGL_NO_CONFIG_KHR, EGL_NO_CONTEXT, kCore33);
  egl.BindAPI(before);
  return opened;
}

std::vector<GlContext> OpenAll() {
  const Egl& egl = TheEgl();
  EGLDeviceEXT devices[16];
  EGLint count = 0;
  if (!egl.IsComplete() || !CanStartThreads()) return {};
  if (!egl.QueryDevicesEXT(static_cast<EGLint>(std::size(devices)), devices, &count)) return {};
  std::vector<GlContext> contexts;
  for (int i = 0; i < count; ++i)
    if (GlContext opened = Open(devices[i]); opened.context) contexts.push_back(opened);
  if (contexts.empty()) return {};
  std::atexit(KeepLockForEver);
  return contexts;
}

}  // namespace

void* FindGlFunction(const char* name) { return FindInLibrary(name); }

const std::vector<GlContext>& GetGlContexts() {
  static const auto* none = new std::vector<GlContext>;
  [[maybe_unused]] static const int s_watched = pthread_atfork(nullptr, nullptr, [] { g_isChild = true; });
  // In a child the lock may be held by a thread that isn't there.
  if (g_isChild) return *none;
  std::lock_guard guard(Lock());
  if (g_isEnding) return *none;
  static const auto* contexts = new std::vector<GlContext>(OpenAll());
  return *contexts;
}

GlScope::GlScope(const GlContext& context) : m_display(context.display) {
  if (g_isChild) return;
  Lock().lock();
  m_isLocked = true;
  if (g_isEnding) return;
  const Egl& egl = TheEgl();
  m_before = {egl.GetCurrentDisplay(), nullptr, nullptr, nullptr, egl.QueryAPI()};
  egl.BindAPI(EGL_OPENGL_API);
  m_before.context = egl.GetCurrentContext();
  m_isCurrent = m_before.context == context.context;
  if (m_isCurrent) return;
  m_before.display = egl.GetCurrentDisplay();
  m_before.draw = egl.GetCurrentSurface(EGL_DRAW);
  m_before.read = egl.GetCurrentSurface(EGL_READ);
  m_isChanged = m_isCurrent =
      egl.MakeCurrent(context.display, EGL_NO_SURFACE, EGL_NO_SURFACE, context.context);
}

GlScope::~GlScope() {
  if (!m_isLocked) return;
  if (!g_isEnding) {
    const Egl& egl = TheEgl();
    if (m_isChanged && m_before.context)
      egl.MakeCurrent(m_before.display, m_before.draw, m_before.read, m_before.context);
    else if (m_isChanged)
      egl.MakeCurrent(m_display, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
    egl.BindAPI(m_before.api);
  }
  Lock().unlock();
}

}  // namespace platform
