/*
 * Keeps one OpenCL context for the whole program and builds the programs that run in it. The
 * constructor loads the library, lists the platforms, picks a graphics card and makes a context
 * and a command queue for it; each step relies on the one before, and a failure leaves the later
 * members unset. BuildProgram compiles on first request and remembers the result by number until
 * the destructor releases it.
 */
#include "filters/framework/OpenCLContext.h"

#include "foundation/FeatureTable.h"
#include "foundation/StartOrder.h"
#include "foundation/system/DebugOutput.h"
#include "foundation/system/DeltaTimer.h"
#include "platform/files/Files.h"
#include "platform/modules/Resources.h"
#include "platform/text/CodePages.h"

using namespace opencl;

namespace {

// Null before InitOpenCLContext and after ReleaseOpenCLContext, so whoever asks for it must test
// it.
START_ORDER(kStartOpenClContext) OpenCLContextHolder g_context;

}  // namespace

OpenCLContextHolder GetOpenCLContext() { return g_context; }

// A second call changes nothing, and the module of the first one stays. The answer is 1 even when
// no usable device was found; the object exists then, but has no queue.
int InitOpenCLContext(HMODULE module) {
  if (!g_context) g_context = std::make_shared<COpenCLContext>(module);
  return 1;
}

// Gives up this reference only. A run that still holds a copy keeps the context until it is done.
int ReleaseOpenCLContext() {
  g_context.reset();
  return 1;
}

namespace {

// Asks twice, first for the number and then for the devices. OpenCL answers 0 for success; after
// any other answer the list is emptied, so that its null entries are never used.
std::vector<Device*> GetGraphicsCards(Platform* platform) {
  uint32_t count = 0;  // stays as it is where there are none
  g_functions.clGetDeviceIDs(platform, kDeviceTypeGPU, 0, nullptr, &count);
  std::vector<Device*> devices(count);
  if (count > 0 && g_functions.clGetDeviceIDs(platform, kDeviceTypeGPU, count, devices.data(), nullptr) != 0)
    devices.clear();
  return devices;
}

}  // namespace

COpenCLContext::COpenCLContext(HMODULE module) : m_module(module) {
  DeltaTimer timer(u"Setup Open CL");
  if (!IsFeatureEnabled(kGraphicsComputing)) return;
  m_isLibraryLoaded = LoadOpenCLLibrary(u"OpenCL.dll") == 0;
  if (!m_isLibraryLoaded) return;
  DebugPrintf(u"Open CL Library Loaded\n");
  FindPlatforms();
  Choice best = ChooseDevice();
  DebugPrintf(u"Best Platform = %d, Best Device = %d\n", static_cast<int>(best.platform),
              static_cast<int>(best.device));
  // CreateQueue indexes the platforms without a check, so it must not be called when there are
  // none.
  if (!m_platforms.empty()) CreateQueue(best);
}

// After the library, which goes with the module, there is nothing left to release.
bool COpenCLContext::IsLibraryLoaded() const { return m_isLibraryLoaded && g_functions.clFinish; }

COpenCLContext::~COpenCLContext() {
  std::lock_guard lock(m_lock);
  if (!IsLibraryLoaded()) return;
  // What was made in the context is released before the context itself.
  for (auto [number, program] : m_programs) g_functions.clReleaseProgram(program);
  if (m_queue) g_functions.clReleaseCommandQueue(m_queue);
  if (m_context) g_functions.clReleaseContext(m_context);
}

void COpenCLContext::FindPlatforms() {
  uint32_t count = 0;
  g_functions.clGetPlatformIDs(0, nullptr, &count);
  m_platforms.resize(count);
  if (count > 0 && g_functions.clGetPlatformIDs(count, m_platforms.data(), nullptr) != 0) m_platforms.clear();
  for (size_t i = 0; i < m_platforms.size(); ++i) {
    auto getText = [&](uint32_t what) {
      char text[260] = {};  // stays empty where the text is longer
      // One byte less than the buffer is offered, so the zero at its end stays and the text is
      // terminated.
      bool found = g_functions.clGetPlatformInfo(m_platforms[i], what, sizeof text - 1, text, nullptr) == 0;
      return platform::FromCodePage(CP_ACP, found ? text : "");
    };
    DebugPrintf(u"Platform Number =  %d: %s %s %s\n", static_cast<int>(i), getText(kPlatformVendor).c_str(),
                getText(kPlatformName).c_str(), getText(kPlatformVersion).c_str());
  }
}

// The last one that can compute.
COpenCLContext::Choice COpenCLContext::ChooseDevice() const {
  Choice best;
  for (size_t i = 0; i < m_platforms.size(); ++i) {
    std::vector<Device*> devices = GetGraphicsCards(m_platforms[i]);
    for (size_t k = 0; k < devices.size(); ++k) {
      uint32_t units = 0;
      // If the query fails, units stays 0 and the device is passed over.
      g_functions.clGetDeviceInfo(devices[k], kDeviceMaxComputeUnits, sizeof units, &units, nullptr);
      // Later finds replace earlier ones: with two usable cards on the first platform and one on
      // the second, the choice ends as 1, 0.
      if (units > 0) best = {i, k};
    }
  }
  return best;
}

void COpenCLContext::CreateQueue(const Choice& best) {
  m_devices = GetGraphicsCards(m_platforms[best.platform]);
  // The index comes from an earlier listing, and this one may be shorter or empty.
  if (best.device >= m_devices.size()) return;
  int32_t error = 0;
  // The context spans all graphics cards of the platform, while the queue below serves the chosen
  // one alone.
  m_context = g_functions.clCreateContext(nullptr, static_cast<uint32_t>(m_devices.size()), m_devices.data(),
                                          nullptr, nullptr, &error);
  if (error != 0) DebugPrintf(u"Error Creating the context = %d\n", error);
  if (!m_context) return;
  m_queue = g_functions.clCreateCommandQueue(m_context, m_devices[best.device], kQueueProfiling, &error);
  if (error != 0) DebugPrintf(u"Error Creating the command queue = %d\n", error);
}

// Only number 0 can be built; others give null. The program stays the property of m_programs, so
// callers mustn't release it. A failed build isn't remembered, and the next call tries again.
Program* COpenCLContext::BuildProgram(int number) {
  if (!IsAvailable() || !IsLibraryLoaded()) return nullptr;
  if (auto known = m_programs.find(number); known != m_programs.end()) return known->second;
  if (number != 0) return nullptr;

  DeltaTimer timer(u"Build Programs & Kernels");
  HRSRC resource = FindResourceW(m_module, MAKEINTRESOURCEW(8204), u"OPENCL_SOURCE");
  const char* text =
      resource ? static_cast<const char*>(LockResource(LoadResource(m_module, resource))) : nullptr;
  if (!text) return nullptr;
  // The resource's size is passed along because its text need not end with a zero.
  const size_t length = SizeofResource(m_module, resource);
  int32_t error = 0;
  Program* program = g_functions.clCreateProgramWithSource(m_context, 1, &text, &length, &error);
  if (!program) return nullptr;
  // No devices are named, which builds the program for all those of the context. The option lets
  // the compiler trade exactness of floating-point results for speed.
  if (g_functions.clBuildProgram(program, 0, nullptr, " -cl-fast-relaxed-math", nullptr, nullptr) != 0) {
    g_functions.clReleaseProgram(program);
    return nullptr;
  }
  return m_programs[number] = program;
}

// Puts the preamble before the file's text. If the file can't be opened, source stays as it was;
// if reading breaks off, it holds what came before and the answer is false.
bool LoadProgramSource(const char* fileName, const char* preamble, std::string& source) {
  HANDLE file = CreateFileW(platform::FromCodePage(CP_ACP, fileName).c_str(), GENERIC_READ, FILE_SHARE_READ,
                            nullptr, OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL, nullptr);
  if (file == INVALID_HANDLE_VALUE) return false;
  source = preamble;
  char piece[4096];
  DWORD read = 0;
  bool succeeded;
  // A successful read of 0 bytes marks the end of the file, which tells it from an error. A file
  // of 10000 bytes arrives as 4096, 4096, 1808 and 0.
  while ((succeeded = ReadFile(file, piece, sizeof piece, &read, nullptr)) && read > 0)
    source.append(piece, read);
  CloseHandle(file);
  return succeeded;
}
