// The library through which graphics cards compute, found by its name at run time: the module starts and runs
// without it.
#pragma once

#include <cstddef>
#include <cstdint>
#include <type_traits>

namespace opencl {

struct Platform;
struct Device;
struct Context;
struct Queue;
struct Program;
struct Kernel;
struct Buffer;
struct Event;
using Notify = void();  // never given
using NotCalled = void();

enum : uint32_t {
  kPlatformVersion = 0x0901,
  kPlatformName = 0x0902,
  kPlatformVendor = 0x0903,
  kDeviceTypeGPU = 4,
  kDeviceMaxComputeUnits = 0x1002,
  kQueueProfiling = 2,
  kMemoryReadWrite = 1,
  kKernelWorkGroupSize = 0x11B0,
  kCommandStart = 0x1282,
  kCommandEnd = 0x1283,
};

// The entry points in the order of the interface. Those that the module calls have their types.
// clang-format off
#define OPENCL_FUNCTIONS(ENTRY) \
  ENTRY(clGetPlatformIDs, int32_t(uint32_t count, Platform** platforms, uint32_t* found)) \
  ENTRY(clGetPlatformInfo, int32_t(Platform*, uint32_t what, size_t size, void* value, size_t* needed)) \
  ENTRY(clGetDeviceIDs, int32_t(Platform*, uint64_t type, uint32_t count, Device** devices, uint32_t* found)) \
  ENTRY(clGetDeviceInfo, int32_t(Device*, uint32_t what, size_t size, void* value, size_t* needed)) \
  ENTRY(clCreateContext, Context*(const intptr_t* properties, uint32_t count, Device* const* devices, Notify*, void* user, int32_t* error)) \
  ENTRY(clCreateContextFromType, NotCalled) \
  ENTRY(clRetainContext, NotCalled) \
  ENTRY(clReleaseContext, int32_t(Context*)) \
  ENTRY(clGetContextInfo, NotCalled) \
  ENTRY(clCreateCommandQueue, Queue*(Context*, Device*, uint64_t properties, int32_t* error)) \
  ENTRY(clRetainCommandQueue, NotCalled) \
  ENTRY(clReleaseCommandQueue, int32_t(Queue*)) \
  ENTRY(clGetCommandQueueInfo, NotCalled) \
  ENTRY(clCreateBuffer, Buffer*(Context*, uint64_t flags, size_t size, void* host, int32_t* error)) \
  ENTRY(clCreateSubBuffer, NotCalled) \
  ENTRY(clCreateImage2D, NotCalled) \
  ENTRY(clCreateImage3D, NotCalled) \
  ENTRY(clRetainMemObject, NotCalled) \
  ENTRY(clReleaseMemObject, int32_t(Buffer*)) \
  ENTRY(clGetSupportedImageFormats, NotCalled) \
  ENTRY(clGetMemObjectInfo, NotCalled) \
  ENTRY(clGetImageInfo, NotCalled) \
  ENTRY(clSetMemObjectDestructorCallback, NotCalled) \
  ENTRY(clCreateSampler, NotCalled) \
  ENTRY(clRetainSampler, NotCalled) \
  ENTRY(clReleaseSampler, NotCalled) \
  ENTRY(clGetSamplerInfo, NotCalled) \
  ENTRY(clCreateProgramWithSource, Program*(Context*, uint32_t count, const char** texts, const size_t* lengths, int32_t* error)) \
  ENTRY(clCreateProgramWithBinary, NotCalled) \
  ENTRY(clRetainProgram, NotCalled) \
  ENTRY(clReleaseProgram, int32_t(Program*)) \
  ENTRY(clBuildProgram, int32_t(Program*, uint32_t count, Device* const* devices, const char* options, Notify*, void* user)) \
  ENTRY(clUnloadCompiler, NotCalled) \
  ENTRY(clGetProgramInfo, NotCalled) \
  ENTRY(clGetProgramBuildInfo, NotCalled) \
  ENTRY(clCreateKernel, Kernel*(Program*, const char* name, int32_t* error)) \
  ENTRY(clCreateKernelsInProgram, NotCalled) \
  ENTRY(clRetainKernel, NotCalled) \
  ENTRY(clReleaseKernel, int32_t(Kernel*)) \
  ENTRY(clSetKernelArg, int32_t(Kernel*, uint32_t index, size_t size, const void* value)) \
  ENTRY(clGetKernelInfo, NotCalled) \
  ENTRY(clGetKernelWorkGroupInfo, int32_t(Kernel*, Device*, uint32_t what, size_t size, void* value, size_t* needed)) \
  ENTRY(clWaitForEvents, int32_t(uint32_t count, Event* const* events)) \
  ENTRY(clGetEventInfo, NotCalled) \
  ENTRY(clCreateUserEvent, NotCalled) \
  ENTRY(clRetainEvent, NotCalled) \
  ENTRY(clReleaseEvent, int32_t(Event*)) \
  ENTRY(clSetUserEventStatus, NotCalled) \
  ENTRY(clSetEventCallback, NotCalled) \
  ENTRY(clGetEventProfilingInfo, int32_t(Event*, uint32_t what, size_t size, void* value, size_t* needed)) \
  ENTRY(clFlush, NotCalled) \
  ENTRY(clFinish, int32_t(Queue*)) \
  ENTRY(clEnqueueReadBuffer, int32_t(Queue*, Buffer*, uint32_t waits, size_t offset, size_t size, void* to, uint32_t count, Event* const* before, Event** event)) \
  ENTRY(clEnqueueReadBufferRect, NotCalled) \
  ENTRY(clEnqueueWriteBuffer, int32_t(Queue*, Buffer*, uint32_t waits, size_t offset, size_t size, const void* from, uint32_t count, Event* const* before, Event** event)) \
  ENTRY(clEnqueueWriteBufferRect, NotCalled) \
  ENTRY(clEnqueueCopyBuffer, NotCalled) \
  ENTRY(clEnqueueCopyBufferRect, NotCalled) \
  ENTRY(clEnqueueReadImage, NotCalled) \
  ENTRY(clEnqueueWriteImage, NotCalled) \
  ENTRY(clEnqueueCopyImage, NotCalled) \
  ENTRY(clEnqueueCopyImageToBuffer, NotCalled) \
  ENTRY(clEnqueueCopyBufferToImage, NotCalled) \
  ENTRY(clEnqueueMapBuffer, NotCalled) \
  ENTRY(clEnqueueMapImage, NotCalled) \
  ENTRY(clEnqueueUnmapMemObject, NotCalled) \
  ENTRY(clEnqueueNDRangeKernel, int32_t(Queue*, Kernel*, uint32_t dimensions, const size_t* offset, const size_t* global, const size_t* local, uint32_t count, Event* const* before, Event** event)) \
  ENTRY(clEnqueueTask, NotCalled) \
  ENTRY(clEnqueueNativeKernel, NotCalled) \
  ENTRY(clEnqueueMarker, NotCalled) \
  ENTRY(clEnqueueWaitForEvents, NotCalled) \
  ENTRY(clEnqueueBarrier, NotCalled) \
  ENTRY(clGetExtensionFunctionAddress, NotCalled)
// clang-format on

struct Functions {
#define ENTRY(name, ...) std::type_identity_t<__VA_ARGS__>* name = nullptr;
  OPENCL_FUNCTIONS(ENTRY)
#undef ENTRY
};

// Empty slots while no library is loaded.
extern Functions g_functions;

}  // namespace opencl

// 0 when the library is loaded, or was before; -1 when it can't be loaded or lacks what the module calls; -2
// when it couldn't be let go of with the module.
int LoadOpenCLLibrary(const char16_t* fileName);
// Drops the global context first, which needs the library. Runs when the module is unloaded.
void UnloadOpenCLLibrary();

// "CL_OUT_OF_RESOURCES" for -5; empty for codes without a name.
const char16_t* GetOpenCLErrorName(int code);
