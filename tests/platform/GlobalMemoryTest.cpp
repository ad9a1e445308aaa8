/*
 * Checks the Win32 global memory calls for both kinds of blocks: fixed ones, whose handle is their
 * address, and movable ones, which have to be locked to get an address.
 */
#include "platform/GlobalMemory.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>

#include "platform/Errors.h"

TEST(GlobalMemory, FixedBlockIsItsAddressAndMayMoveOnlyWhenAllowed) {
  HGLOBAL block = GlobalAlloc(GPTR, 100);
  auto* bytes = static_cast<BYTE*>(block);
  EXPECT_EQ(GlobalLock(block), block);
  EXPECT_TRUE(std::all_of(bytes, bytes + 100, [](BYTE b) { return b == 0; }));
  std::memset(bytes, 7, 100);

  // Growing this far may need another place, which a fixed block doesn't get without
  // GMEM_MOVEABLE. The failed call leaves the block valid for the next one.
  EXPECT_EQ(GlobalReAlloc(block, 1 << 20, GMEM_ZEROINIT), nullptr);
  HGLOBAL larger = GlobalReAlloc(block, 1 << 20, GMEM_MOVEABLE | GMEM_ZEROINIT);
  bytes = static_cast<BYTE*>(larger);
  EXPECT_EQ(GlobalSize(larger), 1u << 20);
  EXPECT_EQ(bytes[99], 7);
  EXPECT_TRUE(std::all_of(bytes + 100, bytes + (1 << 20), [](BYTE b) { return b == 0; }));
  EXPECT_EQ(GlobalFree(larger), nullptr);
}

TEST(GlobalMemory, BlocksThatWerentClearedKeepTheirBytes) {
  HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, 100);
  std::memset(GlobalLock(block), 7, 100);
  GlobalUnlock(block);
  // Grows the block, then shrinks it to 50 bytes, the part that has to survive both. The handle
  // stays the same but the address may change, so it is locked anew.
  for (size_t size : {size_t{1} << 20, size_t{50}}) {
    ASSERT_EQ(GlobalReAlloc(block, size, 0), block);
    auto* bytes = static_cast<BYTE*>(GlobalLock(block));
    EXPECT_TRUE(std::all_of(bytes, bytes + 50, [](BYTE b) { return b == 7; })) << size;
    GlobalUnlock(block);
  }
  EXPECT_EQ(GlobalFree(block), nullptr);
}

TEST(GlobalMemory, MovableBlockCountsItsLocks) {
  HGLOBAL block = GlobalAlloc(GHND, 10);
  void* data = GlobalLock(block);
  EXPECT_EQ(GlobalLock(block), data);
  EXPECT_EQ(GlobalReAlloc(block, 1000, 0), nullptr) << "locked";
  // True means that a lock is left: after two locks the first unlock leaves one, the second none.
  EXPECT_TRUE(GlobalUnlock(block));
  EXPECT_FALSE(GlobalUnlock(block));
  EXPECT_EQ(GlobalReAlloc(block, 1000, 0), block);
  EXPECT_EQ(GlobalFree(block), nullptr);
}

TEST(GlobalMemory, StaleHandleFails) {
  for (UINT flags : {GPTR, GHND}) {
    HGLOBAL block = GlobalAlloc(flags, 10);
    GlobalFree(block);
    // GlobalFree returns null for success and the handle itself for failure.
    EXPECT_EQ(GlobalFree(block), block) << flags;
    EXPECT_EQ(GetLastError(), ERROR_INVALID_HANDLE);
    EXPECT_EQ(GlobalLock(block), nullptr) << flags;
    EXPECT_EQ(GlobalSize(block), 0u) << flags;
  }
}
