/*
 * Checks the life of threads in the library's table, from creating and starting them to closing
 * the library around them. A created thread waits for StartThread, which leaves time to name,
 * suspend or end it first. The table is shared by the process, so the fixture opens it before a
 * test and closes it afterwards, while the first test does without the fixture to see it closed.
 * Semaphores tell whether a thread has run.
 */
#include "foundation/threads/ThreadLib.h"

#include <gtest/gtest.h>

#include <chrono>
#include <stdexcept>
#include <thread>

#include "foundation/threads/ThreadTable.h"
#include "platform/Setup.h"
#include "platform/text/Unicode.h"
#include "platform/threads/Threads.h"

namespace {

using namespace std::chrono_literals;

// Waits up to about ten seconds, 1000 times 10 ms, because a thread may leave the table a little
// after its function has signalled.
bool IsGone(DWORD threadId) {
  for (int i = 0; i < 1000 && ThreadLib::IsThreadAlive(threadId); ++i) std::this_thread::sleep_for(10ms);
  return !ThreadLib::IsThreadAlive(threadId);
}

unsigned Signal(void* semaphore) { return static_cast<ThreadSemaphore*>(semaphore)->Release(); }
unsigned Throw(void*) { throw std::runtime_error("lost"); }

// A thread that runs until it's let go.
struct Visitor {
  ThreadSemaphore leave, left;
  // The semaphores are declared first, so they exist before the thread is given this. It starts
  // only in the constructor's body, when id is set.
  const DWORD id = ThreadLib::CreateThread(Run, this, 1);

  Visitor() { ThreadLib::StartThread(id); }
  // Must be called before the visitor is destroyed, since the thread uses its semaphores. It waits
  // for the last step of Run, not until the thread has left the table.
  void LetGo() {
    leave.Release();
    left.Wait();
  }
  static unsigned Run(void* visitor) {
    static_cast<Visitor*>(visitor)->leave.Wait();
    return static_cast<Visitor*>(visitor)->left.Release();
  }
};

class ThreadLibTest : public testing::Test {
 protected:
  // Opening returns the caller's id and enters the caller in the table, so counts begin at 1.
  ThreadLibTest() { EXPECT_EQ(ThreadLib::InitWithBuckets(5, 0), static_cast<int>(GetCurrentThreadId())); }
  ~ThreadLibTest() { ThreadLib::Term(); }
};

TEST(ThreadLibClosed, AnswersZeroAndWaitsForNothing) {
  ThreadSemaphore ran;
  // Called in each state in which the library is closed. Receive has to return 0 at once, since no
  // message could ever come.
  auto expectFailures = [&](const char* when) {
    ThreadMessage message;
    DWORD self = GetCurrentThreadId();
    EXPECT_EQ(ThreadLib::CreateThread(Signal, &ran, 1), 0) << when;
    EXPECT_EQ(ThreadLib::AttachCurrentThread(), 0) << when;
    EXPECT_EQ(ThreadLib::SetThreadName(self, u"name"), 0) << when;
    EXPECT_EQ(ThreadLib::IsThreadAlive(self), 0) << when;
    EXPECT_EQ(ThreadLib::GetThreadCount(), 0) << when;
    EXPECT_EQ(ThreadLib::Send(self, message), 0) << when;
    EXPECT_EQ(ThreadLib::Receive(message), 0) << when;
    EXPECT_EQ(ThreadLib::Term(), 0) << when;
  };
  expectFailures("before Init");
  // Zero buckets are refused, and the library stays closed.
  EXPECT_EQ(ThreadLib::InitWithBuckets(0, 0), 0);
  expectFailures("after a failed Init");
  EXPECT_NE(ThreadLib::Init(0), 0);
  EXPECT_EQ(ThreadLib::Term(), 1);
  expectFailures("after Term");
}

TEST_F(ThreadLibTest, RunsAThreadOnceItIsStarted) {
  ThreadSemaphore ran;
  DWORD id = ThreadLib::CreateThread(Signal, &ran, 1);
  ASSERT_NE(id, 0u);
  EXPECT_EQ(ThreadLib::GetThreadCount(), 2);
  EXPECT_EQ(ThreadLib::SetThreadName(id, u"worker"), 1);
  // This wait passes in full when all is well, so it is short; the long one further down ends as
  // soon as the thread signals.
  EXPECT_FALSE(ran.WaitTimeout(20));
  EXPECT_EQ(ThreadLib::StartThread(id), 1);
  EXPECT_EQ(ThreadLib::StartThread(id), 0);
  EXPECT_TRUE(ran.WaitTimeout(10000));
  EXPECT_TRUE(IsGone(id));
  EXPECT_EQ(ThreadLib::GetThreadCount(), 1);
  for (DWORD unknown : {id, 0u}) EXPECT_EQ(ThreadLib::StartThread(unknown), 0);
}

TEST_F(ThreadLibTest, KeepsSuspendedThreadsWaiting) {
  ThreadSemaphore ran;
  DWORD id = ThreadLib::CreateThreadEx(Signal, &ran, 16 * 1024, 1);
  EXPECT_EQ(ThreadLib::SuspendThread(id), 1);
  // Starting doesn't undo the suspension: the call succeeds, but the thread runs only after
  // ResumeThread.
  EXPECT_EQ(ThreadLib::StartThread(id), 1);
  EXPECT_FALSE(ran.WaitTimeout(20));
  EXPECT_EQ(ThreadLib::ResumeThread(id), 1);
  EXPECT_TRUE(ran.WaitTimeout(10000));
}

TEST_F(ThreadLibTest, EndsThreadsThatNeverStarted) {
  ThreadSemaphore ran;
  DWORD ended = ThreadLib::CreateThread(Signal, &ran, 1);
  EXPECT_EQ(ThreadLib::TerminateThread(ended), 1);
  EXPECT_EQ(ThreadLib::IsThreadAlive(ended), 0);
  EXPECT_EQ(ThreadLib::StartThread(ended), 0);
  // A thread can't end itself this way.
  EXPECT_EQ(ThreadLib::TerminateThread(GetCurrentThreadId()), 0);
  EXPECT_FALSE(ran.WaitTimeout(20));
}

TEST_F(ThreadLibTest, ReportsWhatEscapesAThread) {
  std::string seen;
  platform::SetEventSink([&](const std::u16string& source, const std::u16string& text) {
    seen = platform::Utf8(source) + "|" + platform::Utf8(text);
  });
  // The text after the source's name starts with 29 fixed characters and is cut at 1023, which
  // leaves 1023 - 29 = 994 for the name.
  const std::string prefix = "ThreadLib|ThreadLib::Thread Exception::";
  struct {
    std::u16string name;
    std::string reported;
  } rows[] = {{u"Fennow Photo uploader", prefix + "Fennow Photo uploader"},
              {u"", prefix},
              {std::u16string(5000, u'n'), prefix + std::string(1023 - 29, 'n')}};
  for (auto& row : rows) {
    DWORD id = ThreadLib::CreateThread(Throw, nullptr, 1);
    // Named before the start, or the thread could throw while it has no name yet.
    ThreadLib::SetThreadName(id, row.name.c_str());
    ThreadLib::StartThread(id);
    EXPECT_TRUE(IsGone(id));
    EXPECT_EQ(seen, row.reported);
  }
  // The sink refers to the local seen, so it has to go before seen does.
  platform::SetEventSink(nullptr);
}

TEST_F(ThreadLibTest, AttachesForeignThreads) {
  DWORD id = 0;
  std::thread([&] {
    id = GetCurrentThreadId();
    EXPECT_EQ(ThreadLib::DetachCurrentThread(), 0);
    EXPECT_EQ(ThreadLib::AttachCurrentThread(), 1);
    EXPECT_EQ(ThreadLib::AttachCurrentThread(), 0);
    EXPECT_EQ(ThreadLib::IsThreadAlive(id), 1);
    EXPECT_EQ(ThreadLib::SetThreadPriority(id, 1), 1);
    EXPECT_EQ(ThreadLib::SetThreadPriority(id, 5), 0);
    // Its handle would mean the caller here.
    std::thread([&] { EXPECT_EQ(ThreadLib::SetThreadPriority(id, 0), 0); }).join();
    EXPECT_EQ(ThreadLib::DetachCurrentThread(), 1);
  }).join();
  EXPECT_EQ(ThreadLib::IsThreadAlive(id), 0);
}

TEST_F(ThreadLibTest, LetsThreadsOutliveTheTable) {
  Visitor running;
  // Signal would use the null semaphore if this thread ever ran, so Term must end it without
  // running it.
  DWORD waiting = ThreadLib::CreateThread(Signal, nullptr, 1);
  EXPECT_EQ(ThreadLib::Term(), 1);
  EXPECT_EQ(ThreadLib::StartThread(waiting), 0);

  EXPECT_NE(ThreadLib::InitWithBuckets(5, 0), 0);
  // The new table knows nothing of the old thread, which is still running and ends later without a
  // record here.
  EXPECT_EQ(ThreadLib::IsThreadAlive(running.id), 0);
  EXPECT_EQ(ThreadLib::GetThreadCount(), 1);
  running.LetGo();
}

// A thread that hangs in its own clean-up, here behind a lock, holds the end up for two seconds and no
// longer.
TEST_F(ThreadLibTest, EndsAlthoughAThreadHangs) {
  Visitor visitor;
  ThreadSemaphore locked, finished;
  std::jthread holder([&] {
    // Holding the lock stops the visitor in its clean-up; the 300 ms further down give it time to
    // get there. The holder gives up after 20 seconds, so that it can't block forever.
    auto lock = g_threads.LockRecords();
    locked.Release();
    finished.WaitTimeout(20000);
  });
  locked.Wait();
  visitor.LetGo();
  std::this_thread::sleep_for(300ms);

  auto start = std::chrono::steady_clock::now();
  EXPECT_EQ(ThreadLib::Term(), 1);
  auto time = std::chrono::steady_clock::now() - start;
  // The 10 ms below two seconds allow for coarse timers. The upper limit is wide for slow machines
  // but still less than the holder's 20 seconds.
  EXPECT_GE(time, 1990ms);
  EXPECT_LE(time, 10s);
  finished.Release();
  holder.join();
  EXPECT_NE(ThreadLib::InitWithBuckets(5, 0), 0);
  EXPECT_EQ(ThreadLib::GetThreadCount(), 1);
}

}  // namespace
