#include "tests/develop/IdleCards.h"

#include <cstdint>
#include <cstdlib>
#include <cstring>

#define EXPORT extern "C" __attribute__((visibility("default")))

namespace {

CardLog* g_log = nullptr;
char g_platforms[2], g_cards[4];
char g_object;  // all that needs no memory of its own

int Answer(const char* name) { return g_log->failing == name ? -5 : 0; }

void* Make(const char* name, int32_t* error, void* object = &g_object) {
  g_log->calls.push_back(name);
  int32_t result = Answer(name);
  if (error) *error = result;
  if (result != 0) {
    if (object != &g_object) free(object);
    return nullptr;
  }
  ++g_log->held;
  return object;
}

int Release() {
  --g_log->held;
  return 0;
}

int MakeEvent(const char* name, void** event) {
  if (int error = Answer(name)) return error;
  *event = &g_object;
  ++g_log->held;
  return 0;
}

int GetText(const char* text, size_t size, void* value) {
  if (std::strlen(text) >= size) return -30;
  std::strcpy(static_cast<char*>(value), text);
  return 0;
}

}  // namespace

EXPORT void WatchCards(CardLog* log) { g_log = log; }

EXPORT int clGetPlatformIDs(uint32_t count, void** platforms, uint32_t* found) {
  if (found) *found = 2;
  for (uint32_t i = 0; i < count; ++i) platforms[i] = g_platforms + i;
  return 0;
}
EXPORT int clGetPlatformInfo(void*, uint32_t what, size_t size, void* value, size_t*) {
  return GetText(what == 0x0903 ? "Idle" : std::string(300, 'x').c_str(), size, value);
}
EXPORT int clGetDeviceIDs(void* platform, uint64_t, uint32_t count, void** devices, uint32_t* found) {
  if (found) *found = 2;
  for (uint32_t i = 0; i < count; ++i) devices[i] = g_cards + 2 * (platform == g_platforms + 1) + i;
  return 0;
}
EXPORT int clGetDeviceInfo(void*, uint32_t, size_t, void* value, size_t*) {
  *static_cast<uint32_t*>(value) = 4;
  return 0;
}
EXPORT void* clCreateContext(void*, uint32_t count, void** devices, void*, void*, int32_t* error) {
  g_log->calls.push_back(std::to_string(count) + " cards from " +
                         std::to_string((char*)devices[0] - g_cards));
  return Make("clCreateContext", error);
}
EXPORT void* clCreateCommandQueue(void*, void* device, uint64_t, int32_t* error) {
  g_log->calls.push_back("card " + std::to_string((char*)device - g_cards));
  return Make("clCreateCommandQueue", error);
}
EXPORT void* clCreateProgramWithSource(void*, uint32_t, const char** texts, const size_t* lengths,
                                       int32_t* error) {
  g_log->calls.push_back(std::string(texts[0], lengths[0]).substr(0, 7));
  return Make("clCreateProgramWithSource", error);
}
EXPORT int clBuildProgram(void*, uint32_t, void*, const char*, void*, void*) {
  return Answer("clBuildProgram");
}
EXPORT void* clCreateKernel(void*, const char* name, int32_t* error) {
  return Make(name, error, strdup(name));
}
EXPORT void* clCreateBuffer(void*, uint64_t, size_t size, void*, int32_t* error) {
  return Make("clCreateBuffer", error, malloc(size));
}

EXPORT int clReleaseContext(void*) { return Release(); }
EXPORT int clReleaseCommandQueue(void*) { return Release(); }
EXPORT int clReleaseProgram(void*) { return Release(); }
EXPORT int clReleaseEvent(void*) { return Release(); }
EXPORT int clReleaseKernel(void* kernel) {
  free(kernel);
  return Release();
}
EXPORT int clReleaseMemObject(void* buffer) {
  free(buffer);
  return Release();
}

EXPORT int clSetKernelArg(void*, uint32_t index, size_t size, const void* value) {
  if (index == 3) {
    char text[40];
    float factor;
    std::memcpy(&factor, value, sizeof factor);
    size == 16 ? snprintf(text, sizeof text, "%.2f", factor)
               : snprintf(text, sizeof text, "%x", *(const int*)value);
    g_log->calls.push_back(text);
  }
  return Answer("clSetKernelArg");
}
EXPORT int clGetKernelWorkGroupInfo(void*, void*, uint32_t, size_t, void* value, size_t*) {
  *static_cast<size_t*>(value) = 256;
  return Answer("clGetKernelWorkGroupInfo");
}
EXPORT int clEnqueueNDRangeKernel(void*, void* kernel, uint32_t, const size_t*, const size_t* global,
                                  const size_t* local, uint32_t, void*, void** event) {
  g_log->calls.push_back(std::string(static_cast<char*>(kernel)) + " " + std::to_string(global[0]) + " x " +
                         std::to_string(global[1]) + " by " + std::to_string(local[0]));
  return MakeEvent("clEnqueueNDRangeKernel", event);
}
EXPORT int clEnqueueWriteBuffer(void*, void* buffer, uint32_t, size_t, size_t size, const void* from,
                                uint32_t, void*, void** event) {
  std::memcpy(buffer, from, size);
  return MakeEvent("clEnqueueWriteBuffer", event);
}
// What comes back is marked, so that tests see where it came from. A read that fails has begun all the same.
EXPORT int clEnqueueReadBuffer(void*, void* buffer, uint32_t, size_t, size_t size, void* to, uint32_t, void*,
                               void** event) {
  std::memcpy(to, buffer, size);
  std::memset(to, 0xCA, 8);
  return MakeEvent("clEnqueueReadBuffer", event);
}
EXPORT int clFinish(void*) { return 0; }
EXPORT int clWaitForEvents(uint32_t, void*) { return 0; }
EXPORT int clGetEventProfilingInfo(void*, uint32_t, size_t, void* value, size_t*) {
  *static_cast<uint64_t*>(value) = 0;
  return 0;
}
