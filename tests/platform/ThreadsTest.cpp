#include "platform/threads/Threads.h"

#include <dlfcn.h>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <unistd.h>

#include <atomic>

#include "platform/Handles.h"
#include "platform/threads/Synchronization.h"

namespace {

constexpr DWORD kFailed = 0xFFFFFFFF;

// A thread that says that it runs, and then waits to be let go.
struct Worker {
  HANDLE running = CreateSemaphoreW(nullptr, 0, 1, nullptr);
  HANDLE leave = CreateSemaphoreW(nullptr, 0, 1, nullptr);
  unsigned givenId = 0;
  std::atomic<unsigned> ownId = 0;
  std::atomic<int> nice = 0;
  HANDLE thread = reinterpret_cast<HANDLE>(_beginthreadex(nullptr, 0, Run, this, CREATE_SUSPENDED, &givenId));

  ~Worker() {
    for (HANDLE handle : {running, leave, thread}) CloseHandle(handle);
  }
  static unsigned Run(void* argument) {
    auto* worker = static_cast<Worker*>(argument);
    worker->ownId = GetCurrentThreadId();
    worker->nice = getpriority(PRIO_PROCESS, gettid());
    ReleaseSemaphore(worker->running, 1, nullptr);
    WaitForSingleObject(worker->leave, INFINITE);
    return 0;
  }
};

TEST(Threads, WaitAtTheGateUntilResumedAsOftenAsSuspended) {
  Worker worker;
  EXPECT_EQ(SuspendThread(worker.thread), 1u);
  EXPECT_EQ(ResumeThread(worker.thread), 2u);
  EXPECT_EQ(WaitForSingleObject(worker.running, 20), WAIT_TIMEOUT);
  EXPECT_EQ(ResumeThread(worker.thread), 1u);
  EXPECT_EQ(WaitForSingleObject(worker.running, 10000), WAIT_OBJECT_0);
  EXPECT_EQ(worker.ownId, worker.givenId);
  EXPECT_NE(worker.ownId, GetCurrentThreadId());

  // A running thread is neither stopped nor ended from outside.
  EXPECT_EQ(SuspendThread(worker.thread), kFailed);
  EXPECT_FALSE(TerminateThread(worker.thread, 0));
  EXPECT_FALSE(TerminateThread(GetCurrentThread(), 0));
  EXPECT_EQ(ResumeThread(worker.thread), 0u);

  EXPECT_EQ(WaitForSingleObject(worker.thread, 0), WAIT_TIMEOUT);
  ReleaseSemaphore(worker.leave, 1, nullptr);
  EXPECT_EQ(WaitForSingleObject(worker.thread, 10000), WAIT_OBJECT_0);
  EXPECT_EQ(WaitForSingleObject(worker.thread, 0), WAIT_OBJECT_0);
}

TEST(Threads, EndBeforeTheyStart) {
  Worker worker;
  EXPECT_TRUE(TerminateThread(worker.thread, 0));
  EXPECT_EQ(WaitForSingleObject(worker.thread, 0), WAIT_OBJECT_0);
  ResumeThread(worker.thread);
  EXPECT_EQ(WaitForSingleObject(worker.running, 20), WAIT_TIMEOUT);
}

TEST(Threads, GiveWayAtLowerPriority) {
  Worker worker;
  EXPECT_TRUE(SetThreadPriority(worker.thread, THREAD_PRIORITY_LOWEST));
  EXPECT_FALSE(SetThreadPriority(worker.thread, 3));
  EXPECT_EQ(GetLastError(), ERROR_INVALID_PARAMETER);
  ResumeThread(worker.thread);
  WaitForSingleObject(worker.running, INFINITE);
  EXPECT_GT(worker.nice, getpriority(PRIO_PROCESS, gettid()));
  ReleaseSemaphore(worker.leave, 1, nullptr);
  WaitForSingleObject(worker.thread, INFINITE);
}

bool IsLoaded() {
  void* module = dlopen(WORKER_MODULE, RTLD_NOLOAD | RTLD_LAZY);
  if (module) dlclose(module);
  return module;
}

// A host may unload a module whose worker still has something to finish.
TEST(Threads, KeepTheirModuleLoaded) {
  HANDLE leave = CreateSemaphoreW(nullptr, 0, 1, nullptr);
  void* module = dlopen(WORKER_MODULE, RTLD_NOW | RTLD_LOCAL);
  ASSERT_TRUE(module) << dlerror();
  auto* wait = reinterpret_cast<unsigned (*)(void*)>(dlsym(module, "WaitForLeave"));
  auto thread = reinterpret_cast<HANDLE>(_beginthreadex(nullptr, 0, wait, leave, 0, nullptr));
  dlclose(module);
  EXPECT_TRUE(IsLoaded());
  ReleaseSemaphore(leave, 1, nullptr);
  EXPECT_EQ(WaitForSingleObject(thread, 10000), WAIT_OBJECT_0);
  EXPECT_FALSE(IsLoaded());
  CloseHandle(thread);
  CloseHandle(leave);
}

}  // namespace
