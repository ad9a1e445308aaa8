// The exchange of messages between registered threads. All of it happens under the table's lock but the sleep
// of a waiting thread: who answers it fills in its message and sets it running, and wakes it then.
#include <algorithm>

#include "foundation/threads/ThreadTable.h"
#include "platform/threads/Threads.h"

namespace {

void Wake(ThreadRecord& record) {
  record.m_nState = ThreadState::Running;
  record.m_pPartner = nullptr;
  record.m_signal.Release();
}

void Answer(ThreadRecord& waiting, const ThreadMessage& message) {
  *waiting.m_pMessage = message;
  Wake(waiting);
}

void LeavePartner(ThreadRecord& sender) {
  if (sender.m_pPartner) std::erase(sender.m_pPartner->m_senders, &sender);
  sender.m_pPartner = nullptr;
}

// False when nobody woke the thread in time; it is out of the exchange then.
bool Sleep(CThreadTable::Lock& lock, ThreadRecord& self, DWORD milliseconds) {
  lock.unlock();
  if (self.m_signal.WaitTimeout(milliseconds)) return true;
  lock.lock();
  // What came in the last moment counts, and its signal must not wake the next sleep.
  if (self.m_nState == ThreadState::Running) return self.m_signal.Wait();
  LeavePartner(self);
  self.m_nState = ThreadState::Running;
  return false;
}

}  // namespace

void EndExchanges(ThreadRecord& record) {
  for (ThreadRecord* sender : record.m_senders) Wake(*sender);
  record.m_senders.clear();
  LeavePartner(record);
  if (record.m_nState > ThreadState::Running) Wake(record);
}

int ThreadLib::Send(DWORD receiverId, ThreadMessage& message) {
  return SendTimeout(receiverId, message, INFINITE);
}

int ThreadLib::SendTimeout(DWORD receiverId, ThreadMessage& message, DWORD milliseconds) {
  message.m_dwThreadId = GetCurrentThreadId();
  return WithThreadTable([&](auto& lock) {
    auto self = g_threads.Find(GetCurrentThreadId());
    auto receiver = g_threads.Find(receiverId);
    // Nobody would ever answer a thread that waits for itself.
    if (!self || !receiver || self == receiver) return 0;
    receiver->m_senders.push_back(self.get());
    self->m_pPartner = receiver.get();
    self->m_pMessage = &message;
    self->m_nState = ThreadState::Sending;
    if (receiver->m_nState == ThreadState::Receiving) {
      self->m_nState = ThreadState::AwaitingReply;
      Answer(*receiver, message);
    }
    return Sleep(lock, *self, milliseconds) ? static_cast<int>(message.m_dwThreadId) : 0;
  });
}

int ThreadLib::Receive(ThreadMessage& message) { return ReceiveTimeout(message, INFINITE); }

int ThreadLib::ReceiveTimeout(ThreadMessage& message, DWORD milliseconds) {
  message = {};
  return WithThreadTable([&](auto& lock) {
    auto self = g_threads.Find(GetCurrentThreadId());
    if (!self) return 0;
    for (ThreadRecord* sender : self->m_senders) {
      if (sender->m_nState != ThreadState::Sending) continue;
      sender->m_nState = ThreadState::AwaitingReply;
      message = *sender->m_pMessage;
      return static_cast<int>(message.m_dwThreadId);
    }
    self->m_pMessage = &message;
    self->m_nState = ThreadState::Receiving;
    return Sleep(lock, *self, milliseconds) ? static_cast<int>(message.m_dwThreadId) : 0;
  });
}

int ThreadLib::Reply(DWORD senderId, ThreadMessage& reply) {
  return ReplyFor(senderId, GetCurrentThreadId(), reply);
}

int ThreadLib::ReplyFor(DWORD senderId, DWORD receiverId, ThreadMessage& reply) {
  reply.m_dwThreadId = receiverId;
  return WithThreadTable([&](auto&) {
    auto sender = g_threads.Find(senderId);
    auto receiver = g_threads.Find(receiverId);
    if (!sender || !receiver) return false;
    if (sender->m_pPartner != receiver.get() || sender->m_nState != ThreadState::AwaitingReply) return false;
    std::erase(receiver->m_senders, sender.get());
    Answer(*sender, reply);
    return true;
  });
}
