/*
 * Exercises the clipboard through its Windows calls: formats, replacement, who may use it, and
 * exchange with other programs, played by a desktop in memory. Data goes in as movable global
 * blocks between opening and closing, and clipboard state outlasts a single opening, so each test
 * opens it afresh and empties it where old data would disturb.
 */
#include "platform/window/Clipboard.h"

#include <gtest/gtest.h>

#include <thread>

#include "platform/Errors.h"
#include "platform/GlobalMemory.h"
#include "platform/desktop/MemoryDesktop.h"
#include "platform/text/Unicode.h"
#include "platform/window/Windows.h"

namespace {

HGLOBAL BlockOf(int value) {
  HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, sizeof value);
  *static_cast<int*>(GlobalLock(block)) = value;
  GlobalUnlock(block);
  return block;
}

TEST(Clipboard, KeepsWhatWasSetUntilEmptied) {
  UINT format = RegisterClipboardFormatW(u"Test Record");
  // Registered formats lie from 0xC000 up, apart from the predefined ones, and their names are
  // compared without regard to case.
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
  // The calling thread keeps the clipboard open meanwhile, and join makes it wait, so the other
  // thread has to be refused at all three calls.
  std::thread([] {
    EXPECT_FALSE(OpenClipboard(nullptr));
    EXPECT_FALSE(EmptyClipboard());
    EXPECT_FALSE(CloseClipboard());
  }).join();
  EXPECT_TRUE(CloseClipboard());
  // Cleared first, so that an error left by an earlier call cannot pass for this one.
  SetLastError(0);
  EXPECT_FALSE(GetClipboardData(CF_UNICODETEXT));
  EXPECT_EQ(GetLastError(), ERROR_CLIPBOARD_NOT_OPEN);
}

HGLOBAL TextBlock(std::u16string text) {
  // GHND gives zeroed memory. The copy below takes just the text's own characters, so the
  // terminator is the zero already standing in the extra place.
  HGLOBAL block = GlobalAlloc(GHND, (text.size() + 1) * sizeof(char16_t));
  text.copy(static_cast<char16_t*>(GlobalLock(block)), text.size() + 1);
  GlobalUnlock(block);
  return block;
}

// Copies in place of the user of a dialog.
void Copy(UINT format, HGLOBAL block) {
  ASSERT_TRUE(OpenClipboard(nullptr));
  EmptyClipboard();
  SetClipboardData(format, block);
  CloseClipboard();
}

std::string Paste() {
  // ASSERT_TRUE returns without a value and so cannot be used in a function that gives back a
  // string.
  EXPECT_TRUE(OpenClipboard(nullptr));
  HANDLE block = GetClipboardData(CF_UNICODETEXT);
  std::string text = block ? platform::Utf8(static_cast<const char16_t*>(GlobalLock(block))) : "nothing";
  if (block) GlobalUnlock(block);
  CloseClipboard();
  return text;
}

TEST(Clipboard, SharesTextsWithOtherPrograms) {
  platform::MemoryDesktop desktop;
  HWND window =
      CreateWindowExW(0, u"Static", u"", WS_POPUP, 0, 0, 10, 10, nullptr, nullptr, nullptr, nullptr);
  Copy(CF_UNICODETEXT, TextBlock(u"相片"));
  EXPECT_EQ(platform::Utf8(desktop.GetClipboardText()), "相片");
  EXPECT_EQ(Paste(), "相片");
  desktop.SetClipboardText(u"theirs");
  EXPECT_EQ(Paste(), "theirs");

  // Whoever copies last has it all, whatever the format.
  UINT format = RegisterClipboardFormatW(u"Test Record");
  Copy(format, BlockOf(1));
  // The private record has replaced the other program's text, so no text is left to paste. The
  // reverse follows: their new text removes the record.
  EXPECT_EQ(Paste(), "nothing");
  desktop.SetClipboardText(u"theirs");
  ASSERT_TRUE(OpenClipboard(nullptr));
  EXPECT_FALSE(GetClipboardData(format));
  CloseClipboard();
  DestroyWindow(window);
}

}  // namespace
