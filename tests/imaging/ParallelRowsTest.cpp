/*
 * Checks a loop that spreads rows over threads and returns whether it ran to its end. The body
 * gets a row and a thread number; an optional report callback hears of progress and can stop the
 * loop. Counters touched by several threads are atomic, while plain ints are written by one thread
 * and read after the loop has returned.
 */
#include "imaging/core/ParallelRows.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <stdexcept>
#include <thread>
#include <vector>

namespace {

TEST(ParallelRows, VisitEveryRowOnce) {
  for (int count : {0, 1, 3, 1000}) {
    std::vector<std::atomic<int>> seen(count);
    EXPECT_TRUE(ParallelRows(count, [&](int row, int) { ++seen[row]; }));
    for (int row = 0; row < count; ++row) EXPECT_EQ(seen[row], 1) << row << " of " << count;
  }
}

TEST(ParallelRows, GiveEachThreadItsOwnNumber) {
  std::vector<std::atomic<int>> inside(GetOmpMaxThreads());
  std::atomic<bool> shared = false;
  ParallelRows(500, [&](int, int thread) {
    // A count other than 0 on entry means that two threads are using the same number at once.
    if (inside[thread]++ != 0 || thread != GetOmpThreadNum()) shared = true;
    --inside[thread];
  });
  EXPECT_FALSE(shared);
  EXPECT_EQ(GetOmpThreadNum(), 0);
}

TEST(ParallelRows, ReportFromTheFirstThreadAndStopAtItsWord) {
  int reports = 0;
  std::atomic<int> worked = 0;
  auto report = [&](int row, int finished) {
    EXPECT_EQ(row, reports) << "the first thread starts at the first row";
    // The second argument counts finished rows, the reported one included, so it can't be less
    // than the number of reports so far.
    EXPECT_GE(finished, ++reports);
    return reports < 3;
  };
  EXPECT_FALSE(ParallelRows({.count = 100000, .report = report}, [&](int, int) { ++worked; }));
  EXPECT_EQ(reports, 3);
  EXPECT_LT(worked, 100000);
}

TEST(ParallelRows, HelpAThreadThatIsHeldUp) {
  if (GetOmpMaxThreads() == 1) GTEST_SKIP() << "nobody else is there";
  std::atomic<int> worked = 0;
  int doneMeanwhile = 0;
  ParallelRows(1000, [&](int row, int thread) {
    if (row == 0) {
      EXPECT_EQ(thread, 0) << "the first row is the caller's";
      // The time limit turns missing help into a failed check instead of a test that hangs.
      auto patience = std::chrono::steady_clock::now() + std::chrono::seconds(5);
      while (worked < 900 && std::chrono::steady_clock::now() < patience) std::this_thread::yield();
      doneMeanwhile = worked;
    }
    ++worked;
  });
  // With two threads an even split would give the other one only 500 rows, so reaching 900 means
  // it took over rows from the thread that waits.
  EXPECT_GE(doneMeanwhile, 900);
}

TEST(ParallelRows, TurnAnExceptionIntoFailure) {
  // Row 0 runs on the caller's thread, while row 99 may run on another.
  for (int bad : {0, 99}) {
    EXPECT_FALSE(ParallelRows(100, [bad](int row, int) {
      if (row == bad) throw std::bad_alloc();
    }));
  }
}

}  // namespace
