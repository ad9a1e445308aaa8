/*
 * Makes handles for two kinds of objects and checks that a handle finds its object by the right
 * type alone, that closing ends it for good, and that CloseHandle refuses what isn't a kernel
 * object.
 */
#include "platform/Handles.h"

#include <gtest/gtest.h>

namespace {

struct File : platform::Object {
  bool IsKernelObject() const override { return true; }
};
struct Key : platform::Object {};

TEST(Handles, AreTypedAndNeverComeBack) {
  HANDLE file = platform::NewHandle(std::make_shared<File>());
  EXPECT_GE(reinterpret_cast<uintptr_t>(file), 0x10000u);
  EXPECT_TRUE(platform::FromHandle<File>(file));
  EXPECT_FALSE(platform::FromHandle<Key>(file));

  EXPECT_TRUE(CloseHandle(file));
  // Cleared first, so that the error read below must come from the second close.
  SetLastError(0);
  EXPECT_FALSE(CloseHandle(file));
  EXPECT_EQ(GetLastError(), ERROR_INVALID_HANDLE);
  HANDLE next = platform::NewHandle(std::make_shared<File>());
  EXPECT_NE(next, file);
  CloseHandle(next);
}

TEST(Handles, OnlyKernelObjectsCloseWithCloseHandle) {
  HKEY key = platform::NewHandle<HKEY>(std::make_shared<Key>());
  EXPECT_FALSE(CloseHandle(key));
  EXPECT_TRUE(platform::TakeObject(key));
}

}  // namespace
