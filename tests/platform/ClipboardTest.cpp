#include "platform/Clipboard.h"

#include <gtest/gtest.h>

#include <thread>

#include "platform/Errors.h"
#include "platform/GlobalMemory.h"

namespace {

HGLOBAL BlockOf(int value) {
  HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, sizeof value);
  *static_cast<int*>(GlobalLock(block)) = value;
  GlobalUnlock(block);
  return block;
}

TEST(Clipboard, KeepsWhatWasSetUntilEmptied) {
  UINT format = RegisterClipboardFormatW(u"Test Record");
  EXPECT_GE(format, 0xC000u);
  EXPECT_EQ(RegisterClipboardFormatW(u"TEST record"), format);
  EXPECT_NE(RegisterClipboardFormatW(u"Another Record"), format);

  ASSERT_TRUE(OpenClipboard(nullptr));
  EXPECT_TRUE(EmptyClipboard());
  EXPECT_TRUE(SetClipboardData(format, BlockOf(1)));
  EXPECT_TRUE(SetClipboardData(format, BlockOf(2)));  // takes the place of the first
  EXPECT_TRUE(CloseClipboard());

  ASSERT_TRUE(OpenClipboard(nullptr));
  HANDLE block = GetClipboardData(format);
  ASSERT_TRUE(block);
  EXPECT_EQ(*static_cast<int*>(GlobalLock(block)), 2);
  GlobalUnlock(block);
  EXPECT_FALSE(GetClipboardData(CF_UNICODETEXT));
  EXPECT_TRUE(EmptyClipboard());
  EXPECT_FALSE(GetClipboardData(format));
  EXPECT_TRUE(CloseClipboard());
}

TEST(Clipboard, IsOpenForOneThreadOnly) {
  ASSERT_TRUE(OpenClipboard(nullptr));
  std::thread([] {
    EXPECT_FALSE(OpenClipboard(nullptr));
    EXPECT_FALSE(EmptyClipboard());
    EXPECT_FALSE(CloseClipboard());
  }).join();
  EXPECT_TRUE(CloseClipboard());
  SetLastError(0);
  EXPECT_FALSE(GetClipboardData(CF_UNICODETEXT));
  EXPECT_EQ(GetLastError(), ERROR_CLIPBOARD_NOT_OPEN);
}

}  // namespace
