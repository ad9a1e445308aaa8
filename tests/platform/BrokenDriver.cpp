// A driver's library without a device, or with one that doesn't open.
#include <EGL/egl.h>
#include <EGL/eglext.h>

#include <cstring>

namespace {

// DEVICES comes from the build, so the same source can make a library with no device or with one.
EGLBoolean QueryDevices(EGLint, EGLDeviceEXT* devices, EGLint* count) {
  // Just an address that isn't null, to serve as a handle; nothing here reads through it.
  devices[0] = &devices;
  *count = DEVICES;
  return EGL_TRUE;
}
const char* QueryDeviceString(EGLDeviceEXT, EGLint) { return "EGL_MESA_device_software"; }
// Stands in for every function not named below, so whatever else is asked for answers with
// failure.
EGLBoolean Refuse() { return EGL_FALSE; }

}  // namespace

extern "C" __eglMustCastToProperFunctionPointerType eglGetProcAddress(const char* name) {
  using Function = __eglMustCastToProperFunctionPointerType;
  if (!std::strcmp(name, "eglQueryDevicesEXT")) return reinterpret_cast<Function>(QueryDevices);
  if (!std::strcmp(name, "eglQueryDeviceStringEXT")) return reinterpret_cast<Function>(QueryDeviceString);
  // The address of the text passes for a display, as it isn't null. So getting a display succeeds
  // and the refusal comes with a later call.
  if (!std::strcmp(name, "eglGetPlatformDisplayEXT")) return reinterpret_cast<Function>(QueryDeviceString);
  return reinterpret_cast<Function>(Refuse);
}
