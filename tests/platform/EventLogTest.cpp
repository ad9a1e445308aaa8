/*
 * Checks that an entry reported through the Windows event log calls reaches the installed sink
 * with its source and its text, in which %s stays as it is.
 */
#include "platform/system/EventLog.h"

#include <gtest/gtest.h>

#include "platform/Handles.h"
#include "platform/Setup.h"
#include "platform/text/Unicode.h"

namespace {

TEST(EventLog, ReportsUnderItsSource) {
  std::string seen;
  platform::SetEventSink([&](const std::u16string& source, const std::u16string& text) {
    seen += platform::Utf8(source) + "|" + platform::Utf8(text) + ";";
  });
  HANDLE log = RegisterEventSourceW(nullptr, u"Uploader tests");
  const char16_t* text = u"an entry from a test: %s 上传";
  EXPECT_TRUE(ReportEventW(log, EVENTLOG_ERROR_TYPE, 0, 0, nullptr, 1, 0, &text, nullptr));
  EXPECT_TRUE(DeregisterEventSource(log));
  // The handle is closed, so nothing more may be added to `seen`.
  EXPECT_FALSE(ReportEventW(log, EVENTLOG_ERROR_TYPE, 0, 0, nullptr, 1, 0, &text, nullptr));
  // The sink refers to the local `seen`, so it has to go before the test ends.
  platform::SetEventSink(nullptr);
  EXPECT_EQ(seen, "Uploader tests|an entry from a test: %s 上传;");
}

}  // namespace
