/*
 * Catches debug output in a list of lines and checks its wording, its length limit and the times
 * it reports. The fixture installs a sink for the length of a test, and the printing functions and
 * DeltaTimer reach it from there. The stopwatch reports through a message box, which is answered
 * by a callback. Times are only bounded from below or compared with one another, as a sleep may
 * last longer than asked.
 */
#include "foundation/system/DebugOutput.h"

#include <gtest/gtest.h>

#include <chrono>
#include <regex>
#include <thread>
#include <vector>

#include "foundation/system/DeltaTimer.h"
#include "foundation/system/TickStopwatch.h"
#include "platform/Setup.h"
#include "platform/dialog/MessageBox.h"
#include "platform/text/Unicode.h"

namespace {

struct DebugOutput : testing::Test {
  DebugOutput() {
    platform::SetDebugSink([this](const std::u16string& text) { lines.push_back(platform::Utf8(text)); });
  }
  // The sink holds this object's address, so it has to go before the lines do.
  ~DebugOutput() override { platform::SetDebugSink(nullptr); }
  std::string Last() const { return lines.empty() ? "nothing" : lines.back(); }
  std::vector<std::string> lines;
};

TEST_F(DebugOutput, WritesWhatWasFormatted) {
  DebugPrintf(u"PIM: Loading %s\n", u"图.qpx");
  EXPECT_EQ(Last(), "PIM: Loading 图.qpx\n");
  dbg_printf(12, u"a.cpp", u"%d left", 3);
  EXPECT_EQ(Last(), "[dbg_printf(a.cpp:12)]: 3 left");
  dbg_printf(12, u"a.cpp", nullptr);
  EXPECT_EQ(Last(), "[dbg_printf(a.cpp:12)]: *** vsprintf error ***");
  DebugPrintf(u"%s", std::u16string(5000, u'x').c_str());
  // One output holds at most 4095 characters; the rest of the 5000 is dropped.
  EXPECT_EQ(Last(), std::string(4095, 'x'));
}

TEST_F(DebugOutput, AddsTheTextOfTheError) {
  SetLastError(ERROR_FILE_NOT_FOUND);
  EXPECT_EQ(DebugPrintLastError(u"Loading %s", u"a"), 1);
  EXPECT_TRUE(Last().starts_with("Loading a : ") && Last().size() > 15) << Last();
  // An error number without a text returns 0 and writes nothing, so the count below stays at 1.
  EXPECT_EQ(DebugPrintErrorText(65000, u"Loading"), 0);
  EXPECT_EQ(lines.size(), 1u);
}

TEST_F(DebugOutput, TimersReportStepsAndTheEnd) {
  auto pause = [] { std::this_thread::sleep_for(std::chrono::milliseconds(20)); };
  // Numbers are padded with spaces to five places; stoi skips those.
  auto numbers = [](const std::string& line, const char* pattern) {
    std::smatch match;
    EXPECT_TRUE(std::regex_match(line, match, std::regex(pattern))) << line;
    return std::pair(match.size() > 1 ? std::stoi(match[1]) : 0, match.size() > 2 ? std::stoi(match[2]) : 0);
  };
  {
    // A timer without a name writes nothing, neither at a report nor at its end. The third line
    // comes from the destructor of the named one.
    DeltaTimer timer(u"Run"), silent(nullptr);
    pause();
    timer.Report(u"first", 1, 1);
    pause();
    timer.Report(u"second", 1, 1);
  }
  ASSERT_EQ(lines.size(), 3u);
  auto [total1, lap1] = numbers(lines[0], "Run \\(first\\): ([ \\d]{5}) ms \\(([ \\d]{5}) ms\\)\n");
  auto [total2, lap2] = numbers(lines[1], "Run \\(second\\): ([ \\d]{5}) ms \\(([ \\d]{5}) ms\\)\n");
  auto [end, none] = numbers(lines[2], "Run: ([ \\d]{5}) ms\n");
  EXPECT_GE(total1, 20);
  EXPECT_GE(lap1, total1);
  EXPECT_GE(lap2, 20);
  // With pauses of 20 ms this is about 20 + 20 against 40. A lap that ran on from the start would
  // give 20 + 40 and fail; 2 ms are left for rounding.
  EXPECT_LE(total1 + lap2, total2 + 2);  // the second lap began anew
  EXPECT_GE(end, total2);
}

TEST_F(DebugOutput, TheStopwatchShowsWhatPassed) {
  std::string shown;
  platform::SetMessageBoxAnswer([&](const std::u16string& text, UINT) {
    shown = platform::Utf8(text);
    return IDOK;
  });
  StartTickStopwatch();
  std::this_thread::sleep_for(std::chrono::milliseconds(20));
  ShowTickStopwatch();
  // The callback refers to a local of this test and must not outlive it.
  platform::SetMessageBoxAnswer(nullptr);
  EXPECT_TRUE(std::regex_match(shown, std::regex("[1-9]\\d+ ms"))) << shown;
}

}  // namespace
