#include "platform/threads/ThreadPool.h"

#include <pthread.h>
#include <sched.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <thread>
#include <utility>

namespace platform {
namespace {

using Work = std::function<void(int thread)>;

// A call of ShareWork that others may join. How many may still begin stands in the upper half of `state`, how
// many are at work in the lower.
struct alignas(64) Call {
  std::atomic<bool> taken = false;
  std::atomic<uint32_t> state = 0;
  const Work* work = nullptr;
  int threads = 0;
};
constexpr uint32_t kPlace = 1 << 16;
constexpr int kMostWorkers = 256;

// How often a thread looks again before it sleeps. The next loop often comes at once, and who is still at
// work has little left: to wake up takes longer than either.
constexpr int kPatience = 50;

// A thread looks for calls once more after it has said that it sleeps, so that no caller misses it.
enum WorkerState { kNone, kLooking, kBusy, kAsleep };
struct alignas(64) Worker {
  std::atomic<int> state = kNone;
};

// Never destroyed, since a process may end while its threads sleep.
struct Pool {
  Call calls[64];  // whoever finds them all taken works alone
  Worker workers[kMostWorkers - 1];
} g_pool;

std::atomic<int> g_limit = 0;

thread_local int t_home = 0;
thread_local int t_number = 0;
thread_local bool t_shares = false;

void RunAs(int number, bool shares, const Work& work) {
  int outerNumber = std::exchange(t_number, number);
  bool outerShares = std::exchange(t_shares, shares);
  work(number);
  t_number = outerNumber;
  t_shares = outerShares;
}

bool Join(Call& call, Worker& worker) {
  uint32_t state = call.state;
  do {
    if (state < kPlace) return false;
  } while (!call.state.compare_exchange_weak(state, state - kPlace + 1));
  worker.state = kBusy;
  RunAs(call.threads - static_cast<int>(state / kPlace), true, *call.work);
  if (call.state.fetch_sub(1, std::memory_order_release) == 1) call.state.notify_all();
  return true;
}

bool JoinAny(Worker& worker) {
  bool joined = false;
  for (Call& call : g_pool.calls) joined = Join(call, worker) || joined;
  return joined;
}

cpu_set_t GetProcessors() {
  cpu_set_t processors;
  CPU_ZERO(&processors);
  sched_getaffinity(getpid(), sizeof processors, &processors);
  return processors;
}

// A thread starts with the priority and the processors of whoever starts it. False when it can't have those
// of the process.
bool BelongToAll() {
  cpu_set_t processors = GetProcessors();
  if (CPU_COUNT(&processors) > 0) sched_setaffinity(0, sizeof processors, &processors);
  return setpriority(PRIO_PROCESS, 0, getpriority(PRIO_PROCESS, getpid())) == 0;
}

void* RunWorker(void* self) {
  auto& worker = *static_cast<Worker*>(self);
  t_home = static_cast<int>(&worker - g_pool.workers) + 1;
  bool stays = BelongToAll();
  for (int tries = 0; stays || tries == 0;) {
    worker.state = kLooking;
    if (JoinAny(worker)) {
      tries = 0;
    } else if (++tries < kPatience) {
      std::this_thread::yield();
    } else {
      worker.state = kAsleep;
      if (!JoinAny(worker)) worker.state.wait(kAsleep);
      tries = 0;
    }
  }
  worker.state = kNone;
  return nullptr;
}

// After a fork only the calling thread is there.
void ForgetWorkers() {
  for (Call& call : g_pool.calls) {
    call.state = 0;
    call.taken = false;
  }
  for (Worker& worker : g_pool.workers) worker.state = kNone;
}

bool Start(Worker& worker) {
  [[maybe_unused]] static int once = pthread_atfork(nullptr, nullptr, ForgetWorkers);
  pthread_attr_t detached;
  pthread_attr_init(&detached);
  pthread_attr_setdetachstate(&detached, PTHREAD_CREATE_DETACHED);
  pthread_t thread;
  bool started = pthread_create(&thread, &detached, RunWorker, &worker) == 0;
  pthread_attr_destroy(&detached);
  if (!started) worker.state = kNone;
  return started;
}

// Always the first that have nothing to do, since what they worked on last is still in their caches.
void Wake(int count) {
  const int all = GetMaxWorkers() - 1;
  bool canStart = true;
  for (int i = 0; i < all && count > 0; ++i) {
    Worker& worker = g_pool.workers[i];
    int state = worker.state;
    if (state == kBusy || (state == kNone && !canStart)) continue;
    if (state != kLooking && worker.state.compare_exchange_strong(state, kLooking)) {
      if (state == kAsleep)
        worker.state.notify_one();
      else
        canStart = Start(worker);
    }
    if (canStart || state != kNone) --count;
  }
}

}  // namespace

void ShareWork(int threads, const Work& work) {
  threads = std::min(threads, GetMaxWorkers());
  if (threads <= 1) return RunAs(0, t_shares, work);
  auto* call = std::find_if(std::begin(g_pool.calls), std::end(g_pool.calls),
                            [](Call& free) { return !free.taken.exchange(true, std::memory_order_acquire); });
  if (call == std::end(g_pool.calls)) return RunAs(0, true, work);

  call->work = &work;
  call->threads = threads;
  call->state = (threads - 1) * kPlace;
  Wake(threads - 1);
  RunAs(0, true, work);

  uint32_t working = call->state.fetch_and(kPlace - 1) % kPlace;
  for (int tries = 0; tries < kPatience && working > 0; ++tries) {
    std::this_thread::yield();
    working = call->state.load(std::memory_order_acquire);
  }
  while (working > 0) {
    call->state.wait(working);
    working = call->state.load(std::memory_order_acquire);
  }
  call->taken.store(false, std::memory_order_release);
}

int GetWorkerHome() { return t_home; }

int GetWorkerNumber() { return t_number; }

int GetMaxWorkers() {
  if (t_shares) return 1;
  if (int limit = g_limit.load(std::memory_order_relaxed)) return limit;
  cpu_set_t processors = GetProcessors();
  int count = CPU_COUNT(&processors);
  if (count == 0) count = std::max(1, static_cast<int>(std::thread::hardware_concurrency()));
  g_limit = count = std::min(count, kMostWorkers);
  return count;
}

void SetMaxWorkers(int threads) { g_limit = std::min(threads, kMostWorkers); }

}  // namespace platform
