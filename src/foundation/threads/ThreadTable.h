// What the thread library keeps: a record for each registered thread, and the locks around them.
#pragma once

#include <atomic>
#include <list>
#include <memory>
#include <mutex>
#include <new>
#include <string>
#include <vector>

#include "foundation/threads/ThreadLib.h"
#include "foundation/threads/ThreadSemaphore.h"

enum class ThreadState { Created = 1, Running, Sending, Receiving, AwaitingReply };

struct ThreadRecord {
  ThreadRecord() = default;
  ~ThreadRecord();
  ThreadRecord(const ThreadRecord&) = delete;
  ThreadRecord& operator=(const ThreadRecord&) = delete;

  HANDLE m_hThread = nullptr;  // for a thread that was attached: the one that means the calling thread
  DWORD m_dwThreadId = 0;
  ThreadState m_nState = ThreadState::Created;
  std::u16string m_name;

  ThreadLib::StartRoutine m_pfnStart = nullptr;
  void* m_pArg = nullptr;
  bool m_bCatchExceptions = true;
  std::shared_ptr<ThreadRecord> m_pSelf;  // until the thread starts and holds its record itself

  // The exchange of messages. A waiting thread sleeps on its signal; who wakes it sets it running first.
  ThreadSemaphore m_signal;
  std::vector<ThreadRecord*> m_senders;  // all that wait for this thread, in the order of their arrival
  ThreadRecord* m_pPartner = nullptr;    // the thread that this one waits for, as one of its senders
  ThreadMessage* m_pMessage = nullptr;   // where the waiting thread wants its answer
};

// Takes a thread that goes out of every exchange, and wakes whoever waits for it.
void EndExchanges(ThreadRecord& record);

class CThreadTable {
 public:
  using Lock = std::unique_lock<ThreadSemaphore>;
  using RecordList = std::list<std::shared_ptr<ThreadRecord>>;

  CThreadTable() = default;
  ~CThreadTable();

  // Starts anew, with the calling thread as the only one.
  void Open(uint32_t bucketCount);
  // False when the table isn't open.
  bool Close();

  // The lock for all work on records; it owns nothing while the table is closed.
  Lock LockRecords();

  // These need the lock.
  std::shared_ptr<ThreadRecord> Find(DWORD threadId) const;
  void Add(RecordList&& record);  // cannot fail
  void Remove(ThreadRecord& record);

  // Any number of threads may be in these at once; they wait only while the table is changed.
  bool Contains(DWORD threadId);
  uint32_t Count();

  // The last thing that a thread does; Close waits for it.
  void EndCurrentThread();

 private:
  class Reader;

  void Clear();

  // All are shut until the first Open. They are taken in the order library, table, count, writer.
  ThreadSemaphore m_countLock;    // around m_readers
  ThreadSemaphore m_writerLock;   // held by who changes the table, or by its readers together
  ThreadSemaphore m_tableLock;    // held while records are worked on
  ThreadSemaphore m_libraryLock;  // held while a thread ends

  std::atomic<bool> m_opened = false;
  std::atomic<bool> m_running = false;
  uint32_t m_readers = 0;
  uint32_t m_count = 0;
  std::vector<RecordList> m_buckets;
};

// A record for the calling thread, which something else has started.
CThreadTable::RecordList RecordOfCurrentThread();

extern CThreadTable g_threads;

// What `work` answers under the lock; 0 while the table is closed, and when memory runs out.
template <class Work>
int WithThreadTable(Work work) {
  try {
    CThreadTable::Lock lock = g_threads.LockRecords();
    return lock ? work(lock) : 0;
  } catch (const std::bad_alloc&) {
    return 0;
  }
}
