#include "platform/threads/ThreadPool.h"

#include <dlfcn.h>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <thread>
#include <vector>

namespace {

// Waits for `helpers` others to come, since nobody else has to.
int Sum(int count, int threads, int helpers = 0) {
  std::atomic<int> next = 0, sum = 0, came = 0;
  platform::ShareWork(threads, [&](int thread) {
    if (thread > 0) ++came;
    while (thread == 0 && came < helpers) std::this_thread::yield();
    for (int i = next++; i < count; i = next++) sum += i;
  });
  return sum;
}

TEST(ThreadPool, ServesManyCallersAtOnce) {
  std::vector<std::thread> callers;
  std::atomic<int> wrong = 0;
  for (int i = 0; i < 80; ++i) {
    callers.emplace_back([&wrong, i] {
      for (int round = 0; round < 50; ++round) wrong += Sum(1000, i % 12 + 1) != 499500;
    });
  }
  for (auto& caller : callers) caller.join();
  EXPECT_EQ(wrong, 0);
}

TEST(ThreadPool, KeepsWorkInsideWorkOnItsThread) {
  std::atomic<int> strayed = 0;
  platform::ShareWork(8, [&](int outer) {
    auto thread = std::this_thread::get_id();
    strayed += platform::GetMaxWorkers() != 1;
    platform::ShareWork(8, [&](int inner) {
      strayed += std::this_thread::get_id() != thread || inner != 0 || platform::GetWorkerNumber() != 0;
    });
    strayed += platform::GetWorkerNumber() != outer;
  });
  EXPECT_EQ(strayed, 0);
  EXPECT_EQ(platform::GetWorkerNumber(), 0);
}

// What a child of this process answers.
template <class Run>
int RunInChild(const Run& run) {
  pid_t child = fork();
  if (child == 0) _exit(run());
  int status = 0;
  waitpid(child, &status, 0);
  return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

TEST(ThreadPool, DoesWithTheThreadsThatItGets) {
  int others = platform::GetMaxWorkers() - 1;
  EXPECT_EQ(Sum(1000, others + 1, others), 499500);
#ifdef __SANITIZE_ADDRESS__
  GTEST_SKIP() << "a child can't start threads when another one of its parent's held the sanitizer's locks";
#endif
  EXPECT_EQ(RunInChild([others] { return Sum(1000, others + 1, others) != 499500; }), 0) << "starts its own";
  EXPECT_EQ(RunInChild([] {
              rlimit none = {0, 0};
              setrlimit(RLIMIT_NPROC, &none);
              if (getuid() == 0 && setuid(65534) != 0) return 2;  // who may do everything has no limits
              return Sum(1000, 8) != 499500 ? 1 : 0;
            }),
            0)
      << "gets none";
}

TEST(ThreadPool, RunsAtThePriorityOfTheProcess) {
  const int usual = getpriority(PRIO_PROCESS, getpid()), all = platform::GetMaxWorkers();
  std::thread([=] {
    setpriority(PRIO_PROCESS, gettid(), usual + 5);
    Sum(1000, all, all - 1);
  }).join();
  // Where nobody may raise their priority, the first threads leave, and others come.
  int came = 0, slow = 0;
  for (int round = 0; round < 100 && (came < all || slow > 0); ++round) {
    std::atomic<int> here = 0, below = 0;
    auto patience = std::chrono::steady_clock::now() + std::chrono::milliseconds(100);
    platform::ShareWork(all, [&](int) {
      below += getpriority(PRIO_PROCESS, gettid()) != usual;
      for (++here; here < all && std::chrono::steady_clock::now() < patience;) std::this_thread::yield();
    });
    came = here, slow = below;
  }
  EXPECT_EQ(came, all);
  EXPECT_EQ(slow, 0);
}

// The threads stay behind when a module goes that gave them work.
TEST(ThreadPool, SurvivesItsCallersModule) {
  for (int i = 0; i < 5; ++i) {
    void* module = dlopen(WORKER_MODULE, RTLD_NOW | RTLD_LOCAL);
    ASSERT_TRUE(module) << dlerror();
    EXPECT_EQ(reinterpret_cast<int (*)(int)>(dlsym(module, "SumInParallel"))(1000), 499500);
    dlclose(module);
    EXPECT_FALSE(dlopen(WORKER_MODULE, RTLD_NOLOAD | RTLD_LAZY));
  }
}

}  // namespace
