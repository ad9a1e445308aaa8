/*
 * Checks messages between threads: a sender waits for the reply, which then replaces the message
 * it sent. The result of Send tells how that went: the id of the thread addressed for a reply, the
 * sender's own id when the receiver or the library ended first, and 0 when time ran out or sending
 * was refused. Receive returns the sender's id, or 0 without a message. Worker threads play one
 * side or both, and the fixture opens and closes the library around each test.
 */
#include <gtest/gtest.h>

#include <array>
#include <atomic>
#include <chrono>
#include <functional>
#include <random>
#include <thread>

#include "foundation/threads/ThreadLib.h"
#include "foundation/threads/ThreadSemaphore.h"
#include "platform/threads/Threads.h"

namespace {

using namespace std::chrono_literals;

// A thread of the library that runs a function, and is joined at the end.
class Worker {
 public:
  // id is set before the thread starts, so the work may read the id of its own worker. The thread
  // keeps the worker's address, so a worker must stay where it was built.
  explicit Worker(std::function<void()> work) : m_work(std::move(work)) {
    id = ThreadLib::CreateThread(Run, this, 1);
    ThreadLib::StartThread(id);
  }
  // Waits for the work to finish, which keeps locals that it captured by reference alive. Work
  // that never returns would hang the test here.
  ~Worker() { m_done.Wait(); }
  DWORD id = 0;

 private:
  static unsigned Run(void* argument) {
    auto* worker = static_cast<Worker*>(argument);
    worker->m_work();
    worker->m_done.Release();
    return 0;
  }
  std::function<void()> m_work;
  ThreadSemaphore m_done;
};

class ThreadMessages : public testing::Test {
 protected:
  ThreadMessages() { ThreadLib::InitWithBuckets(5, 0); }
  ~ThreadMessages() { ThreadLib::Term(); }
  const DWORD m_self = GetCurrentThreadId();
};

// The changed code and data let the sender see that the answer belongs to its own message. The
// result is 1 only while the sender is still waiting for it.
int ReplyTwice(const ThreadMessage& message) {
  ThreadMessage reply{.m_nCode = message.m_nCode * 2, .m_nData = message.m_nData + 1};
  return ThreadLib::Reply(message.m_dwThreadId, reply);
}

// Whoever comes first waits for the other.
TEST_F(ThreadMessages, GoThereAndBack) {
  for (auto senderDelay : {0ms, 30ms}) {
    Worker sender([&] {
      std::this_thread::sleep_for(senderDelay);
      // The data needs more than 32 bits and must arrive whole.
      ThreadMessage message{.m_nCode = 21, .m_nData = 0x123456789A};
      EXPECT_EQ(ThreadLib::Send(m_self, message), static_cast<int>(m_self));
      EXPECT_EQ(message.m_nCode, 42u);
      EXPECT_EQ(message.m_nData, 0x123456789Bu);
    });
    if (senderDelay == 0ms) std::this_thread::sleep_for(30ms);
    ThreadMessage message;
    EXPECT_EQ(ThreadLib::Receive(message), static_cast<int>(sender.id));
    EXPECT_EQ(message.m_nCode, 21u);
    EXPECT_EQ(ReplyTwice(message), 1);
    EXPECT_EQ(ReplyTwice(message), 0) << "answered already";
  }
}

TEST_F(ThreadMessages, CanBeAnsweredInAnothersName) {
  Worker sender([&] {
    ThreadMessage message;
    EXPECT_EQ(ThreadLib::Send(m_self, message), static_cast<int>(m_self));
  });
  ThreadMessage message;
  ThreadLib::Receive(message);
  Worker other([&] {
    ThreadMessage reply;
    // The message was addressed to m_self, so this thread can't answer under its own name.
    // ReplyFor names m_self, and that is the id the sender gets back.
    EXPECT_EQ(ThreadLib::Reply(sender.id, reply), 0);
    EXPECT_EQ(ThreadLib::ReplyFor(sender.id, m_self, reply), 1);
  });
}

TEST_F(ThreadMessages, RunOutOfTime) {
  ThreadMessage message;
  EXPECT_EQ(ThreadLib::ReceiveTimeout(message, 10), 0);

  ThreadSemaphore withdrawn, checked, abandoned;
  std::atomic<bool> received = false;
  Worker receiver([&] {
    ThreadMessage late;
    withdrawn.Wait();
    // The send has timed out by now, and its message must be gone with it.
    EXPECT_EQ(ThreadLib::ReceiveTimeout(late, 0), 0);
    checked.Release();
    EXPECT_EQ(ThreadLib::Receive(late), static_cast<int>(m_self));
    received = true;
    abandoned.Wait();
    EXPECT_EQ(ReplyTwice(late), 0);
  });
  EXPECT_EQ(ThreadLib::SendTimeout(receiver.id, message, 10), 0);
  withdrawn.Release();
  // A single try could time out before the receiver gets to Receive, so the send below is
  // repeated. When that loop ends no send is waiting any more, and the late reply must fail.
  checked.Wait();
  while (!received) EXPECT_EQ(ThreadLib::SendTimeout(receiver.id, message, 20), 0);
  abandoned.Release();
}

TEST_F(ThreadMessages, WakeTheirSenderWhenTheReceiverEnds) {
  ThreadSemaphore leave;
  Worker receiver([&] { leave.Wait(); });
  Worker ender([&] {
    std::this_thread::sleep_for(20ms);
    leave.Release();
  });
  ThreadMessage message;
  // Nobody answers: the end of the receiver wakes the sender, which gets its own id. Sending to
  // oneself is refused, as the waiting thread could never reply.
  EXPECT_EQ(ThreadLib::Send(receiver.id, message), static_cast<int>(m_self));
  EXPECT_EQ(ThreadLib::Send(m_self, message), 0);
}

TEST_F(ThreadMessages, EndWithTheLibrary) {
  ThreadMessage message;
  Worker receiver([] {
    ThreadMessage received;
    EXPECT_EQ(ThreadLib::Receive(received), 0);
  });
  Worker sender([&] {
    ThreadMessage sent;
    EXPECT_EQ(ThreadLib::Send(m_self, sent), static_cast<int>(sender.id));
  });
  // Gives both workers time to block in their calls.
  std::this_thread::sleep_for(30ms);
  // Has to happen here: the workers are joined at the end of the body, before the fixture closes
  // the library, and would otherwise wait forever.
  ThreadLib::Term();
}

// Servers that come and go, leave messages unanswered or never start, and impatient clients: whatever
// happens, a reply that was accepted reaches the one who asked.
TEST_F(ThreadMessages, LoseNoReply) {
  std::atomic<bool> stop = false;
  std::array<std::atomic<DWORD>, 4> servers = {};
  std::atomic<int> replies = 0, answers = 0, orphans = 0;

  auto serve = [&](unsigned seed) {
    std::minstd_rand random(seed);
    for (int i = 0; i < 40 && !stop; ++i) {
      ThreadMessage message;
      int sender = ThreadLib::ReceiveTimeout(message, random() % 3);
      // After a timeout both sides are 0.
      EXPECT_EQ(sender, static_cast<int>(message.m_dwThreadId));
      // About one message in eight is left unanswered; replies counts only the answers that were
      // accepted.
      if (sender && random() % 8) replies += ReplyTwice(message);
    }
  };
  auto keep = [&](std::atomic<DWORD>& server) {
    for (unsigned round = 1; !stop; ++round) {
      // Each fourth round puts up a thread that never starts and is ended after about 1 ms, so
      // that clients waiting for it are woken by its end.
      if (round % 4) {
        Worker worker([&] { serve(round); });
        server = worker.id;
      } else {
        server = ThreadLib::CreateThread([](void*) { return 0u; }, nullptr, 1);
        std::this_thread::sleep_for(1ms);
        EXPECT_EQ(ThreadLib::TerminateThread(server), 1);
      }
    }
  };
  auto ask = [&](unsigned seed) {
    std::minstd_rand random(seed);
    const int self = static_cast<int>(GetCurrentThreadId());
    while (!stop) {
      // Below a million, so that twice the code still fits a DWORD.
      DWORD code = random() % 1000000;
      ThreadMessage message{.m_nCode = code};
      int answer = ThreadLib::SendTimeout(servers[random() % servers.size()], message, random() % 3);
      if (answer == self) ++orphans;
      // 0 is a timeout or a server that can't be reached, the own id a server that ended before
      // answering. What remains is a reply.
      if (answer == 0 || answer == self) continue;
      ++answers;
      EXPECT_EQ(message.m_nCode, 2 * code);
    }
  };

  {
    // Leaving the block waits for the clients and then for the keepers, so the counters are final
    // afterwards. stop must be set inside it, or that wait would not end.
    std::vector<std::jthread> keepers;
    for (auto& server : servers) keepers.emplace_back([&] { keep(server); });
    std::array clients{Worker([&] { ask(1); }), Worker([&] { ask(2); }), Worker([&] { ask(3); }),
                       Worker([&] { ask(4); }), Worker([&] { ask(5); }), Worker([&] { ask(6); })};
    std::this_thread::sleep_for(500ms);
    stop = true;
  }
  // An accepted reply that missed its client would make replies the larger number. The two checks
  // after it make sure that answers and ended servers really came up.
  EXPECT_EQ(replies, answers);
  EXPECT_GT(answers, 100);
  EXPECT_GT(orphans, 0);
}

}  // namespace
