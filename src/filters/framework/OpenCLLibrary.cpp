/*
 * Loads the graphics library by its name and fills one global table with its entry points. Table
 * and handle change together: a load that fails part way leaves both empty, and unloading drops
 * the context, the table and the library in that order. The error names need no library and are
 * found in two tables by the negated code.
 */
#include "filters/framework/OpenCLLibrary.h"

#include <cstdlib>
#include <iterator>

#include "filters/framework/OpenCLContext.h"
#include "platform/modules/Modules.h"

namespace opencl {
Functions g_functions;
}

namespace {

HMODULE g_library = nullptr;

// False when one is missing that the module calls.
bool FindFunctions(HMODULE library, opencl::Functions& functions) {
  using namespace opencl;
  bool isWhole = true;
// The type arrives as variadic arguments because the commas in a parameter list would split it. A
// missing clRetainContext does no harm, being NotCalled; a missing clReleaseContext makes the
// answer false.
#define ENTRY(name, ...)                                                                       \
  functions.name = reinterpret_cast<decltype(functions.name)>(GetProcAddress(library, #name)); \
  isWhole = isWhole && (functions.name || std::is_same_v<__VA_ARGS__, NotCalled>);
  OPENCL_FUNCTIONS(ENTRY)
#undef ENTRY
  return isWhole;
}

constexpr const char16_t* kErrorNames[] = {
    u"CL_SUCCESS",
    u"CL_DEVICE_NOT_FOUND",
    u"CL_DEVICE_NOT_AVAILABLE",
    u"CL_COMPILER_NOT_AVAILABLE",
    u"CL_MEM_OBJECT_ALLOCATION_FAILURE",
    u"CL_OUT_OF_RESOURCES",
    u"CL_OUT_OF_HOST_MEMORY",
    u"CL_PROFILING_INFO_NOT_AVAILABLE",
    u"CL_MEM_COPY_OVERLAP",
    u"CL_IMAGE_FORMAT_MISMATCH",
    u"CL_IMAGE_FORMAT_NOT_SUPPORTED",
    u"CL_BUILD_PROGRAM_FAILURE",
    u"CL_MAP_FAILURE",
};
// Codes from -13 to -29 lie between the two tables and get no name.
constexpr int kFirstInvalid = 30;
constexpr const char16_t* kInvalidNames[] = {
    u"CL_INVALID_VALUE",           u"CL_INVALID_DEVICE_TYPE",
    u"CL_INVALID_PLATFORM",        u"CL_INVALID_DEVICE",
    u"CL_INVALID_CONTEXT",         u"CL_INVALID_QUEUE_PROPERTIES",
    u"CL_INVALID_COMMAND_QUEUE",   u"CL_INVALID_HOST_PTR",
    u"CL_INVALID_MEM_OBJECT",      u"CL_INVALID_IMAGE_FORMAT_DESCRIPTOR",
    u"CL_INVALID_IMAGE_SIZE",      u"CL_INVALID_SAMPLER",
    u"CL_INVALID_BINARY",          u"CL_INVALID_BUILD_OPTIONS",
    u"CL_INVALID_PROGRAM",         u"CL_INVALID_PROGRAM_EXECUTABLE",
    u"CL_INVALID_KERNEL_NAME",     u"CL_INVALID_KERNEL_DEFINITION",
    u"CL_INVALID_KERNEL",          u"CL_INVALID_ARG_INDEX",
    u"CL_INVALID_ARG_VALUE",       u"CL_INVALID_ARG_SIZE",
    u"CL_INVALID_KERNEL_ARGS",     u"CL_INVALID_WORK_DIMENSION",
    u"CL_INVALID_WORK_GROUP_SIZE", u"CL_INVALID_WORK_ITEM_SIZE",
    u"CL_INVALID_GLOBAL_OFFSET",   u"CL_INVALID_EVENT_WAIT_LIST",
    u"CL_INVALID_EVENT",           u"CL_INVALID_OPERATION",
    u"CL_INVALID_GL_OBJECT",       u"CL_INVALID_BUFFER_SIZE",
    u"CL_INVALID_MIP_LEVEL",       u"CL_INVALID_GLOBAL_WORK_SIZE",
};

}  // namespace

int LoadOpenCLLibrary(const char16_t* fileName) {
  if (g_library) return 0;
  HMODULE library = LoadLibraryW(fileName);
  if (!library) return -1;
  // The exit handler is registered only after the functions are found, so a rejected library
  // leaves none behind.
  int result = !FindFunctions(library, opencl::g_functions) ? -1
               : std::atexit(UnloadOpenCLLibrary) != 0      ? -2
                                                            : 0;
  // Slots may already point into the library, so they are emptied along with freeing it.
  if (result != 0) {
    opencl::g_functions = {};
    FreeLibrary(library);
    return result;
  }
  g_library = library;
  return 0;
}

void UnloadOpenCLLibrary() {
  ReleaseOpenCLContext();
  opencl::g_functions = {};
  if (g_library) FreeLibrary(g_library);
  g_library = nullptr;
}

// For -38, 38 is past the first table, and 38 - 30 = 8 gives CL_INVALID_MEM_OBJECT. Positive codes
// make both indexes negative and get the empty string.
const char16_t* GetOpenCLErrorName(int code) {
  const int size = -code;
  if (size >= 0 && size < static_cast<int>(std::size(kErrorNames))) return kErrorNames[size];
  const int invalid = size - kFirstInvalid;
  return invalid >= 0 && invalid < static_cast<int>(std::size(kInvalidNames)) ? kInvalidNames[invalid] : u"";
}
