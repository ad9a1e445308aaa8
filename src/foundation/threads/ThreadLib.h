// Named threads that start on request, and messages between them. Threads go by their platform identifier.
// Every operation answers 0 when it fails: for a thread that isn't registered, before Init and after Term.
#pragma once

#include "platform/Types.h"

// What two threads exchange: two values of the callers' choice.
struct ThreadMessage {
  DWORD m_dwThreadId = 0;  // filled in: who sent it, or who replied
  DWORD m_nCode = 0;
  uint64_t m_nData = 0;
};

namespace ThreadLib {

using StartRoutine = unsigned (*)(void* argument);

// Registers the calling thread and answers its identifier. There is one locale for all threads, the user's,
// so the one given here changes nothing.
int Init(WORD threadLocale);
int InitWithBuckets(uint32_t bucketCount, WORD threadLocale);

// Forgets all threads; those that run go on. Waits for one that is just ending, two seconds at most.
int Term();

// Answers the identifier of a new thread that waits for StartThread. What escapes its routine goes to the
// event log when `catchExceptions` is set, and ends the process otherwise.
int CreateThread(StartRoutine start, void* argument, BOOL catchExceptions);
int CreateThreadEx(StartRoutine start, void* argument, uint32_t stackKilobytes, BOOL catchExceptions);

int SetThreadName(DWORD threadId, const char16_t* name);
int StartThread(DWORD threadId);

// The platform suspends and ends only threads that haven't started yet.
int SuspendThread(DWORD threadId);
int ResumeThread(DWORD threadId);
int TerminateThread(DWORD threadId);

// From 0 (lowest) to 4 (highest).
int SetThreadPriority(DWORD threadId, int level);

int IsThreadAlive(DWORD threadId);
int GetThreadCount();

// Registers the calling thread, when something else has started it.
int AttachCurrentThread();
int DetachCurrentThread();

// Sends and waits for the reply, which takes the place of the message. Answers who replied; the caller's own
// identifier when the receiver ended instead.
int Send(DWORD receiverId, ThreadMessage& message);
int SendTimeout(DWORD receiverId, ThreadMessage& message, DWORD milliseconds);

// Waits for a message and answers who sent it. The sender sleeps until it gets its reply.
int Receive(ThreadMessage& message);
int ReceiveTimeout(ThreadMessage& message, DWORD milliseconds);

int Reply(DWORD senderId, ThreadMessage& reply);
// Replies in the name of the thread that received the message.
int ReplyFor(DWORD senderId, DWORD receiverId, ThreadMessage& reply);

}  // namespace ThreadLib
