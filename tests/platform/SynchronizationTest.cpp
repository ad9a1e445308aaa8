#include "platform/threads/Synchronization.h"

#include <gtest/gtest.h>

#include <thread>

#include "platform/Handles.h"

namespace {

TEST(Semaphores, CountUpToTheirMaximum) {
  HANDLE semaphore = CreateSemaphoreW(nullptr, 1, 3, nullptr);
  LONG before = -1;
  EXPECT_FALSE(ReleaseSemaphore(semaphore, 3, &before));
  EXPECT_EQ(GetLastError(), ERROR_TOO_MANY_POSTS);
  EXPECT_EQ(before, -1);
  EXPECT_TRUE(ReleaseSemaphore(semaphore, 2, &before));
  EXPECT_EQ(before, 1);

  for (int i = 0; i < 3; ++i) EXPECT_EQ(WaitForSingleObject(semaphore, 0), WAIT_OBJECT_0) << i;
  EXPECT_EQ(WaitForSingleObject(semaphore, 5), WAIT_TIMEOUT);

  CloseHandle(semaphore);
  EXPECT_EQ(WaitForSingleObject(semaphore, INFINITE), WAIT_FAILED);
}

TEST(Semaphores, LetOneWaiterThroughForEachCount) {
  HANDLE start = CreateSemaphoreW(nullptr, 0, 4, nullptr);
  HANDLE passed = CreateSemaphoreW(nullptr, 0, 4, nullptr);
  std::vector<std::jthread> waiters;
  for (int i = 0; i < 4; ++i) {
    waiters.emplace_back([=] {
      WaitForSingleObject(start, INFINITE);
      ReleaseSemaphore(passed, 1, nullptr);
    });
  }
  ReleaseSemaphore(start, 3, nullptr);
  for (int i = 0; i < 3; ++i) EXPECT_EQ(WaitForSingleObject(passed, 10000), WAIT_OBJECT_0) << i;
  EXPECT_EQ(WaitForSingleObject(passed, 10), WAIT_TIMEOUT);
  ReleaseSemaphore(start, 1, nullptr);
  waiters.clear();
  CloseHandle(start);
  CloseHandle(passed);
}

}  // namespace
