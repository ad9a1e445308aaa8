// A lock that its owner may enter again.
#pragma once

#include <pthread.h>

// Must be initialized before its first use and stay at its address, since a pthread mutex can't be
// copied or moved.
struct CRITICAL_SECTION {
  pthread_mutex_t mutex;
};

inline void InitializeCriticalSection(CRITICAL_SECTION* section) {
  pthread_mutexattr_t attributes;
  pthread_mutexattr_init(&attributes);
  // With a default mutex, a thread that entered twice could wait for itself. Each Enter needs its
  // own Leave.
  pthread_mutexattr_settype(&attributes, PTHREAD_MUTEX_RECURSIVE);
  pthread_mutex_init(&section->mutex, &attributes);
  pthread_mutexattr_destroy(&attributes);
}
inline void DeleteCriticalSection(CRITICAL_SECTION* section) { pthread_mutex_destroy(&section->mutex); }
inline void EnterCriticalSection(CRITICAL_SECTION* section) { pthread_mutex_lock(&section->mutex); }
inline void LeaveCriticalSection(CRITICAL_SECTION* section) { pthread_mutex_unlock(&section->mutex); }
