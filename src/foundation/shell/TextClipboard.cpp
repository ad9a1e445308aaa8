#include "foundation/shell/TextClipboard.h"

#include <algorithm>

#include "platform/GlobalMemory.h"
#include "platform/text/Strings.h"
#include "platform/window/Clipboard.h"

BOOL CopyTextToClipboard(const char16_t* text) {
  if (!text) return FALSE;
  // The block first: without memory for it the old content must not go.
  size_t size = wcslen(text) + 1;
  HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, size * sizeof(char16_t));
  if (!block) return FALSE;
  std::copy_n(text, size, static_cast<char16_t*>(GlobalLock(block)));
  GlobalUnlock(block);

  bool isPlaced = false;
  if (OpenClipboard(nullptr)) {
    isPlaced = EmptyClipboard() && SetClipboardData(CF_UNICODETEXT, block);
    CloseClipboard();
  }
  if (!isPlaced) GlobalFree(block);
  return isPlaced;
}
