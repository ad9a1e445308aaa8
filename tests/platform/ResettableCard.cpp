// The machine's driver with its software device twice: first as a graphics card, which is lost once the
// environment has RESET_CARD.
#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <dlfcn.h>

#include <cstdlib>
#include <cstring>

namespace {

using Function = __eglMustCastToProperFunctionPointerType;

// Asks the real library, which is loaded on first use and stays loaded. dlsym searches from that
// library's handle, so it finds the driver's eglGetProcAddress and not the one defined below. Null
// if either is missing.
Function Find(const char* name) {
  static void* library = dlopen("libEGL.so.1", RTLD_NOW | RTLD_LOCAL);
  static auto* find =
      library ? reinterpret_cast<decltype(&eglGetProcAddress)>(dlsym(library, "eglGetProcAddress")) : nullptr;
  return find ? find(name) : nullptr;
}
template <class Signature>
Signature* Original(const char* name) {
  return reinterpret_cast<Signature*>(Find(name));
}

// The first context successfully created, the only one that can be lost.
EGLContext g_card = nullptr;
int g_described = 0;

const char* QueryDeviceString(EGLDeviceEXT device, EGLint name) {
  // Only the first question in the process is answered with no extensions, which makes the device
  // look like a graphics card; from the second on, the driver answers.
  return g_described++ ? Original<decltype(QueryDeviceString)>("eglQueryDeviceStringEXT")(device, name) : "";
}

EGLBoolean QueryDevices(EGLint most, EGLDeviceEXT* devices, EGLint* count) {
  if (!Original<decltype(QueryDevices)>("eglQueryDevicesEXT")(most, devices, count)) return EGL_FALSE;
  // Asks the driver directly, since a call of QueryDeviceString would use up its special first
  // answer.
  auto* describe = Original<decltype(QueryDeviceString)>("eglQueryDeviceStringEXT");
  for (EGLint i = 0; i < *count; ++i) {
    const char* extensions = describe(devices[i], EGL_EXTENSIONS);
    if (!extensions || !std::strstr(extensions, "EGL_MESA_device_software")) continue;
    // Lists the one software device twice, so devices needs room for two.
    devices[0] = devices[1] = devices[i];
    *count = 2;
    return EGL_TRUE;
  }
  return EGL_FALSE;
}

EGLContext CreateContext(EGLDisplay display, EGLConfig config, EGLContext shared, const EGLint* attributes) {
  auto* created = Original<decltype(CreateContext)>("eglCreateContext")(display, config, shared, attributes);
  if (!g_card) g_card = created;
  return created;
}

EGLBoolean MakeCurrent(EGLDisplay display, EGLSurface draw, EGLSurface read, EGLContext context) {
  // The environment is read on each call, so the loss can begin in the middle of a run. Other
  // contexts go on working.
  if (context == g_card && std::getenv("RESET_CARD")) return EGL_FALSE;
  return Original<decltype(MakeCurrent)>("eglMakeCurrent")(display, draw, read, context);
}

}  // namespace

// Hands out the four replacements by name and passes any other name on to the driver.
extern "C" Function eglGetProcAddress(const char* name) {
  if (!std::strcmp(name, "eglQueryDeviceStringEXT")) return reinterpret_cast<Function>(QueryDeviceString);
  if (!std::strcmp(name, "eglQueryDevicesEXT")) return reinterpret_cast<Function>(QueryDevices);
  if (!std::strcmp(name, "eglCreateContext")) return reinterpret_cast<Function>(CreateContext);
  if (!std::strcmp(name, "eglMakeCurrent")) return reinterpret_cast<Function>(MakeCurrent);
  return Find(name);
}
