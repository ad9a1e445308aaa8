#include "foundation/threads/ThreadTable.h"

#include "foundation/StartOrder.h"
#include "platform/threads/Threads.h"

START_ORDER(kStartThreadTable) CThreadTable g_threads;

ThreadRecord::~ThreadRecord() {
  if (m_hThread && m_hThread != GetCurrentThread()) CloseHandle(m_hThread);
}

CThreadTable::RecordList RecordOfCurrentThread() {
  auto record = std::make_shared<ThreadRecord>();
  record->m_hThread = GetCurrentThread();
  record->m_dwThreadId = GetCurrentThreadId();
  record->m_nState = ThreadState::Running;
  return {std::move(record)};
}

// Several readers at a time: the first shuts out changes for all of them.
class CThreadTable::Reader {
 public:
  explicit Reader(CThreadTable& table) : m_table(table) {
    std::lock_guard guard(m_table.m_countLock);
    if (m_table.m_readers++ == 0) m_table.m_writerLock.Wait();
  }
  ~Reader() {
    std::lock_guard guard(m_table.m_countLock);
    if (--m_table.m_readers == 0) m_table.m_writerLock.Release();
  }

 private:
  CThreadTable& m_table;
};

// A process may end while threads still run: they must not look for their records then.
CThreadTable::~CThreadTable() { m_running = false; }

void CThreadTable::Open(uint32_t bucketCount) {
  std::vector<RecordList> buckets(bucketCount);
  RecordList self = RecordOfCurrentThread();
  if (!m_opened.exchange(true))
    for (ThreadSemaphore* lock : {&m_countLock, &m_writerLock, &m_libraryLock, &m_tableLock}) lock->Release();
  std::lock_guard lock(m_tableLock);
  Clear();
  {
    std::lock_guard changing(m_writerLock);
    m_buckets = std::move(buckets);
  }
  Add(std::move(self));
  m_running = true;
}

bool CThreadTable::Close() {
  if (!m_running.exchange(false)) return false;
  // A thread that takes longer to end keeps the table, which nobody else looks at any more.
  if (!m_libraryLock.WaitTimeout(2000)) return true;
  std::lock_guard ending(m_libraryLock, std::adopt_lock);
  std::lock_guard lock(m_tableLock);
  Clear();
  return true;
}

// Running threads hold their records themselves; those that were never started can't be any more.
void CThreadTable::Clear() {
  std::lock_guard changing(m_writerLock);
  for (RecordList& bucket : m_buckets) {
    for (auto& record : bucket) {
      EndExchanges(*record);
      bool isWaiting = record->m_nState == ThreadState::Created;
      if (isWaiting && TerminateThread(record->m_hThread, 0)) record->m_pSelf.reset();
    }
  }
  m_buckets.clear();
  m_count = 0;
}

CThreadTable::Lock CThreadTable::LockRecords() {
  if (!m_running) return {};
  Lock lock(m_tableLock);
  if (!m_running) lock.unlock();
  return lock;
}

namespace {

// Identifiers are multiples of four; the factor spreads them over any number of buckets.
size_t BucketOf(DWORD threadId, size_t bucketCount) { return (threadId >> 3) * 0x9E3779B1u % bucketCount; }

}  // namespace

std::shared_ptr<ThreadRecord> CThreadTable::Find(DWORD threadId) const {
  if (m_buckets.empty()) return nullptr;
  for (auto& record : m_buckets[BucketOf(threadId, m_buckets.size())])
    if (record->m_dwThreadId == threadId) return record;
  return nullptr;
}

void CThreadTable::Add(RecordList&& record) {
  std::lock_guard changing(m_writerLock);
  RecordList& bucket = m_buckets[BucketOf(record.front()->m_dwThreadId, m_buckets.size())];
  bucket.splice(bucket.end(), record);
  ++m_count;
}

void CThreadTable::Remove(ThreadRecord& record) {
  EndExchanges(record);
  std::lock_guard changing(m_writerLock);
  RecordList& bucket = m_buckets[BucketOf(record.m_dwThreadId, m_buckets.size())];
  m_count -= bucket.remove_if([&](auto& item) { return item.get() == &record; });
}

bool CThreadTable::Contains(DWORD threadId) {
  if (!m_running) return false;
  Reader reader(*this);
  return Find(threadId) != nullptr;
}

uint32_t CThreadTable::Count() {
  if (!m_running) return 0;
  Reader reader(*this);
  return m_count;
}

void CThreadTable::EndCurrentThread() {
  std::lock_guard ending(m_libraryLock);
  Lock lock = LockRecords();
  if (!lock) return;
  if (auto record = Find(GetCurrentThreadId())) Remove(*record);
}
