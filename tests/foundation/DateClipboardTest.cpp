/*
 * Sends dates through the real clipboard, as a block of the program's own format and as plain
 * text. The tests share that clipboard, so each puts its own content there before it pastes.
 */
#include "foundation/shell/DateClipboard.h"

#include <gtest/gtest.h>

#include <cstring>

#include "foundation/shell/TextClipboard.h"
#include "platform/GlobalMemory.h"
#include "platform/window/Clipboard.h"

namespace {

TEST(DateClipboard, ADateComesBackWhole) {
  const SYSTEMTIME date{1899, 12, 6, 30, 23, 59, 58, 123}, tooEarly{1700, 1, 0, 1};
  SYSTEMTIME pasted;
  EXPECT_TRUE(CopyDateToClipboard(nullptr, &date));
  // The refused copy must leave the clipboard alone, since the paste below still expects the first
  // date.
  EXPECT_FALSE(CopyDateToClipboard(nullptr, &tooEarly));
  EXPECT_TRUE(PasteDateFromClipboard(nullptr, &pasted));
  EXPECT_EQ(0, memcmp(&pasted, &date, sizeof date));
}

TEST(DateClipboard, ReadsTextOfOtherPrograms) {
  SYSTEMTIME pasted;
  CopyTextToClipboard(u"2024-03-05 14:07");
  EXPECT_TRUE(PasteDateFromClipboard(nullptr, &pasted));
  EXPECT_EQ(pasted.wMonth, 3);
  EXPECT_EQ(pasted.wMinute, 7);
  CopyTextToClipboard(u"holiday");
  EXPECT_FALSE(PasteDateFromClipboard(nullptr, &pasted));
  // A failed paste clears the result; the year was 2024 before.
  EXPECT_EQ(pasted.wYear, 0);
}

TEST(DateClipboard, ABlockThatIsTooShortIsNoDate) {
  OpenClipboard(nullptr);
  EmptyClipboard();
  // Four bytes are less than the 16 of a SYSTEMTIME. The clipboard owns the memory once it has
  // been set.
  SetClipboardData(RegisterClipboardFormatW(u"FennowSYSTEMTIME"), GlobalAlloc(GHND, 4));
  CloseClipboard();
  SYSTEMTIME pasted;
  EXPECT_FALSE(PasteDateFromClipboard(nullptr, &pasted));
}

}  // namespace
