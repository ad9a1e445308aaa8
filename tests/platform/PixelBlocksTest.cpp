/*
 * Checks that large pixel blocks are kept after their release and given out again. The tests cover
 * which sizes may take over a kept block, that kept blocks are given up when address space runs
 * short, and that no block goes to two threads at once. The first two depend on how memory is
 * really handed out, so they are skipped under the sanitizers.
 */
#include "platform/PixelBlocks.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <fstream>
#include <thread>
#include <vector>

namespace {

constexpr size_t kMegabyte = size_t{1} << 20;

#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
constexpr bool kIsWatched = true;  // by those who have their own idea of memory
#else
constexpr bool kIsWatched = false;
#endif

TEST(PixelBlocks, AreUsedAgainWhereTheyFit) {
  if (kIsWatched) GTEST_SKIP();
  uint8_t* block = platform::NewPixels(80 * kMegabyte);
  ASSERT_TRUE(block);
  platform::DeletePixels(block);
  // The kept block has 80 MB. It would be mostly wasted on 8 MB and is too small for 81, so it has
  // to be still there for the 75 MB asked for last.
  uint8_t *small = platform::NewPixels(8 * kMegabyte), *larger = platform::NewPixels(81 * kMegabyte);
  uint8_t* similar = platform::NewPixels(75 * kMegabyte);
  EXPECT_NE(small, block);
  EXPECT_NE(larger, block);
  EXPECT_EQ(similar, block);
  for (uint8_t* each : {small, larger}) platform::DeletePixels(each);
  delete[] similar;  // they stay blocks of new[]
}

TEST(PixelBlocks, GoWhenMemoryRunsOut) {
  if (kIsWatched) GTEST_SKIP();
  // The limit set below would hold for the rest of the process, so it is tried in a child.
  pid_t child = fork();
  if (child == 0) {
    std::vector<uint8_t*> blocks;
    for (int i = 0; i < 4; ++i) blocks.push_back(platform::NewPixels(100 * kMegabyte));
    for (uint8_t* block : blocks) platform::DeletePixels(block);
    size_t pages = 0;
    std::ifstream("/proc/self/statm") >> pages;
    // The address space in use, kept blocks included, may grow by just 50 MB. The 300 MB fit if at
    // least 250 MB of the released blocks are really given back.
    rlimit limit = {pages * sysconf(_SC_PAGESIZE) + 50 * kMegabyte, RLIM_INFINITY};
    setrlimit(RLIMIT_AS, &limit);
    // Leaves without running the test program's exit handlers. A crash also shows, as a status
    // other than 0.
    _exit(platform::NewPixels(300 * kMegabyte) ? 0 : 1);
  }
  int status = 0;
  waitpid(child, &status, 0);
  EXPECT_EQ(status, 0);
}

TEST(PixelBlocks, BelongToOneAtATime) {
  std::vector<std::thread> threads;
  std::atomic<int> shared = 0;
  for (uint8_t i = 0; i < 8; ++i) {
    threads.emplace_back([i, &shared] {
      for (int round = 0; round < 300; ++round) {
        size_t size = (5 + round % 3) * kMegabyte;
        uint8_t* block = platform::NewPixels(size);
        // Marks both ends with the thread's number and lets others run. If another thread had the
        // same block, its number would show up here.
        block[0] = block[size - 1] = i;
        std::this_thread::yield();
        shared += block[0] != i || block[size - 1] != i;
        platform::DeletePixels(block);
      }
    });
  }
  for (auto& thread : threads) thread.join();
  EXPECT_EQ(shared, 0);
}

}  // namespace
