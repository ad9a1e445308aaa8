#include "platform/FaultGuard.h"

#include <csetjmp>
#include <csignal>
#include <iterator>
#include <memory>
#include <mutex>
#include <new>

namespace platform {
namespace {

constexpr int kSignals[] = {SIGSEGV, SIGBUS, SIGFPE, SIGILL};

struct Frame {
  sigjmp_buf place;
  Frame* outer;
};

// Read in the signal handler, where memory for it could no longer be had.
__thread Frame* t_frame __attribute__((tls_model("initial-exec"))) = nullptr;

struct sigaction g_previous[std::size(kSignals)];

void OnFault(int signal, siginfo_t* info, void* context) {
  // Only what the processor itself raised: a signal that somebody sent is not this thread's fault.
  if (Frame* frame = t_frame; frame && info->si_code > 0) siglongjmp(frame->place, 1);

  for (size_t i = 0; i < std::size(kSignals); ++i) {
    if (kSignals[i] != signal) continue;
    const struct sigaction& previous = g_previous[i];
    if (previous.sa_flags & SA_SIGINFO) return previous.sa_sigaction(signal, info, context);
    if (previous.sa_handler == SIG_IGN && info->si_code <= 0) return;
    if (previous.sa_handler != SIG_DFL && previous.sa_handler != SIG_IGN) return previous.sa_handler(signal);
    // The instruction runs again after this and ends the process as it would have; a sent signal is sent
    // anew.
    sigaction(signal, &previous, nullptr);
    if (info->si_code <= 0) raise(signal);
  }
}

void InstallHandlers() {
  static std::once_flag once;
  std::call_once(once, [] {
    struct sigaction action {};
    action.sa_sigaction = OnFault;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK;
    for (size_t i = 0; i < std::size(kSignals); ++i) sigaction(kSignals[i], &action, &g_previous[i]);
  });
}

// A stack that ran over can't serve its own signal handler.
class SignalStack {
 public:
  SignalStack() {
    stack_t current;
    if (sigaltstack(nullptr, &current) != 0 || !(current.ss_flags & SS_DISABLE)) return;
    m_memory.reset(new (std::nothrow) char[kSize]);
    if (!m_memory) return;
    stack_t own{.ss_sp = m_memory.get(), .ss_flags = 0, .ss_size = kSize};
    sigaltstack(&own, nullptr);
  }
  ~SignalStack() {
    if (!m_memory) return;
    stack_t none{.ss_sp = nullptr, .ss_flags = SS_DISABLE, .ss_size = 0};
    sigaltstack(&none, nullptr);
  }

 private:
  static constexpr size_t kSize = 64 * 1024;
  std::unique_ptr<char[]> m_memory;
};

}  // namespace

// No local of a caller may live across sigsetjmp, so this is never made part of another function.
__attribute__((noinline)) Outcome CallGuarded(void (*function)(void*), void* context) {
  InstallHandlers();
  static thread_local SignalStack stack;
  static_cast<void>(stack);

  Frame frame;
  frame.outer = t_frame;
  if (sigsetjmp(frame.place, 1) != 0) {
    t_frame = frame.outer;
    return Outcome::Faulted;
  }
  t_frame = &frame;
  Outcome outcome = Outcome::Returned;
  try {
    function(context);
  } catch (...) {
    outcome = Outcome::Threw;
  }
  t_frame = frame.outer;
  return outcome;
}

}  // namespace platform
