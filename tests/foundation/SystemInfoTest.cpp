/*
 * Checks what the library tells about the system: versions, the last error, the character set,
 * memory and the monitor. Version and code page are simulated for the whole process, so the tests
 * set them before asking and put back 10.0 and UTF-8 at their end.
 */
#include "foundation/system/SystemInfo.h"

#include <gtest/gtest.h>

#include "foundation/windows/MonitorName.h"
#include "platform/Setup.h"
#include "platform/desktop/MemoryDesktop.h"
#include "platform/files/Paths.h"
#include "platform/text/Unicode.h"

namespace {

TEST(SystemInfo, ComparesVersions) {
  struct {
    const char* name;
    DWORD major, minor;
    // Levels run from 0 to 10 and rise with the version: 5.1 reaches 6, so levels 0 to 6 hold and
    // 7 to 10 don't. Levels outside that range are refused in each row.
    int highestLevel;
    bool isXPOrLater, is2000;
  } rows[] = {{"4.10", 4, 10, 3, false, false}, {"5.0", 5, 0, 5, false, true},
              {"5.1", 5, 1, 6, true, false},    {"6.0", 6, 0, 8, true, false},
              {"6.1", 6, 1, 9, true, false},    {"10.0", 10, 0, 10, true, false}};
  for (auto& row : rows) {
    platform::SetSystemVersion(row.major, row.minor);
    for (int level = 0; level <= 10; ++level)
      EXPECT_EQ(IsWindowsVersionAtLeast(level), level <= row.highestLevel) << row.name << " level " << level;
    EXPECT_FALSE(IsWindowsVersionAtLeast(-1) || IsWindowsVersionAtLeast(11)) << row.name;
    EXPECT_EQ(IsWindowsXPOrLater(), row.isXPOrLater) << row.name;
    EXPECT_EQ(IsWindows2000(), row.is2000) << row.name;
  }
  platform::SetSystemVersion(10, 0);
}

TEST(SystemInfo, GivesTheTextOfTheLastError) {
  char16_t text[100] = u"old";
  SetLastError(ERROR_ACCESS_DENIED);
  EXPECT_EQ(GetLastErrorText(text, 100), ERROR_ACCESS_DENIED);
  EXPECT_EQ(platform::Utf8(text), "Access was denied.\r\n");
  // A code without a text still comes back as the result, but the buffer is emptied, so the
  // sentence from before doesn't remain.
  SetLastError(54321);
  EXPECT_EQ(GetLastErrorText(text, 100), 54321u);
  EXPECT_EQ(platform::Utf8(text), "");
}

TEST(SystemInfo, TheCharsetFollowsTheCodePage) {
  platform::SetCodePages(936, 936);
  // 134 is the Windows charset for simplified Chinese, 0 the ANSI one.
  EXPECT_EQ(GetUserDefaultCharset(), 134u);
  platform::SetCodePages(65001, 65001);
  EXPECT_EQ(GetUserDefaultCharset(), 0u);
}

TEST(SystemInfo, ReadsAModulesVersion) {
  struct {
    const char* file;
    HRESULT result;
    DWORD major, minor;
  } rows[] = {{VERSIONED_MODULE, S_OK, 6, 10}, {PLAIN_MODULE, S_OK, 4, 0}, {"/no/module", E_FAIL, 0, 0}};
  // The plain module succeeds with 4.0, while a path without a module fails and leaves both
  // numbers at 0.
  for (auto& row : rows) {
    DWORD major = 0, minor = 0;
    EXPECT_EQ(GetDllVersion(platform::DrivePath(row.file).c_str(), &major, &minor), row.result) << row.file;
    EXPECT_EQ(major, row.major) << row.file;
    EXPECT_EQ(minor, row.minor) << row.file;
  }
  DWORD number;
  // Both numbers need a place to go, so a single null pointer is refused.
  EXPECT_EQ(GetDllVersion(platform::DrivePath(PLAIN_MODULE).c_str(), &number, nullptr), E_INVALIDARG);
}

TEST(SystemInfo, TellsWhetherABlockFits) {
  EXPECT_TRUE(CanAllocate(1 << 20));
#ifndef __SANITIZE_ADDRESS__  // which ends the program instead
  EXPECT_FALSE(CanAllocate(size_t{1} << 62));
#endif
}

TEST(SystemInfo, NamesTheMonitor) {
  int number = 0;
  char16_t name[4];
  EXPECT_FALSE(GetMonitorDeviceName(nullptr, &number, name, 4)) << "without a screen";
  platform::MemoryDesktop desktop;
  EXPECT_TRUE(GetMonitorDeviceName(nullptr, &number, name, 4));
  EXPECT_EQ(number, 1);
  // A buffer of 4 holds three characters and the terminator; a longer name is cut and the call
  // still succeeds.
  EXPECT_EQ(platform::Utf8(name), "Mon");
}

}  // namespace
