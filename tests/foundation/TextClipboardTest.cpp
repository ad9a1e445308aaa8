/*
 * Checks that copied text replaces what the clipboard held and that a null text leaves it in
 * place.
 */
#include "foundation/shell/TextClipboard.h"

#include <gtest/gtest.h>

#include "platform/GlobalMemory.h"
#include "platform/text/Unicode.h"
#include "platform/window/Clipboard.h"

namespace {

std::string Pasted() {
  OpenClipboard(nullptr);
  HANDLE block = GetClipboardData(CF_UNICODETEXT);
  // The clipboard keeps the block, so the text is copied out before unlocking and closing, and
  // nothing is freed.
  std::string text = block ? platform::Utf8(static_cast<char16_t*>(GlobalLock(block))) : "nothing";
  GlobalUnlock(block);
  CloseClipboard();
  return text;
}

TEST(TextClipboard, TakesTheNewestText) {
  EXPECT_TRUE(CopyTextToClipboard(u"One"));
  EXPECT_TRUE(CopyTextToClipboard(u"照片"));
  EXPECT_FALSE(CopyTextToClipboard(nullptr));
  EXPECT_EQ(Pasted(), "照片");
}

}  // namespace
