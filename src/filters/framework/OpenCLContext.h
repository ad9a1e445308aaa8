// The one context in which filters compute on a graphics card. An application that wants it calls
// InitOpenCLContext and switches it on; until then all filters run on the processor.
#pragma once

#include <map>
#include <mutex>
#include <string>
#include <vector>

#include "filters/framework/OpenCLLibrary.h"
#include "imaging/core/CountedRef.h"
#include "platform/Types.h"

class COpenCLContext {
 public:
  // The module's resources hold the program text. Without a library or a card the context isn't available.
  explicit COpenCLContext(HMODULE module);
  ~COpenCLContext();
  COpenCLContext(const COpenCLContext&) = delete;
  COpenCLContext& operator=(const COpenCLContext&) = delete;

  // One filter at a time works on the card. False when another one does.
  bool TryLock() { return m_lock.try_lock(); }
  void Unlock() { m_lock.unlock(); }

  bool IsAvailable() const { return m_queue != nullptr; }
  bool IsEnabled() const { return m_isEnabled; }
  void SetEnabled(bool enabled) { m_isEnabled = enabled; }
  bool IsLibraryLoaded() const;

  // The context's own; null when there is no such program or it can't be built. Under the lock.
  opencl::Program* BuildProgram(int number);

  opencl::Context* GetContext() const { return m_context; }
  opencl::Queue* GetQueue() const { return m_queue; }
  opencl::Device* GetFirstDevice() const { return m_devices.front(); }

 private:
  struct Choice {
    size_t platform = 0, device = 0;
  };
  void FindPlatforms();
  Choice ChooseDevice() const;
  void CreateQueue(const Choice& best);

  opencl::Context* m_context = nullptr;
  opencl::Queue* m_queue = nullptr;
  std::vector<opencl::Platform*> m_platforms;
  std::vector<opencl::Device*> m_devices;  // the graphics cards of the chosen platform
  std::recursive_mutex m_lock;
  std::map<int, opencl::Program*> m_programs;
  const HMODULE m_module;
  bool m_isEnabled = false;
  bool m_isLibraryLoaded = false;
};

// Keeps the context alive while it is used; empty before InitOpenCLContext and after ReleaseOpenCLContext.
using OpenCLContextHolder = CountedRef<COpenCLContext>;

OpenCLContextHolder GetOpenCLContext();
// Both answer 1, and run while no filter does. A context that is there already stays.
int InitOpenCLContext(HMODULE module);
int ReleaseOpenCLContext();

// The file's bytes behind the preamble; false when it can't be read.
bool LoadProgramSource(const char* fileName, const char* preamble, std::string& source);
