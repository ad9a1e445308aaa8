#include "foundation/shell/DateClipboard.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <string>

#include "foundation/text/LocaleFormat.h"
#include "platform/Errors.h"
#include "platform/GlobalMemory.h"
#include "platform/text/Locale.h"
#include "platform/text/Strings.h"
#include "platform/window/Clipboard.h"

namespace {

UINT DateFormat() { return RegisterClipboardFormatW(u"FennowSYSTEMTIME"); }

HGLOBAL NewBlock(const void* data, size_t size) {
  HGLOBAL block = GlobalAlloc(GHND, size);
  if (!block) return nullptr;
  std::memcpy(GlobalLock(block), data, size);
  GlobalUnlock(block);
  return block;
}

// Other programs choose the size of their blocks.
std::string Content(HGLOBAL block) {
  const void* data = block ? GlobalLock(block) : nullptr;
  if (!data) return {};
  std::string bytes(static_cast<const char*>(data), GlobalSize(block));
  GlobalUnlock(block);
  return bytes;
}

void ReadDate(SYSTEMTIME* date) {
  std::string bytes = Content(GetClipboardData(DateFormat()));
  if (bytes.size() >= sizeof *date) {
    std::memcpy(date, bytes.data(), sizeof *date);
    return;
  }
  bytes = Content(GetClipboardData(CF_UNICODETEXT));
  std::u16string text(bytes.size() / sizeof(char16_t), u'\0');
  std::memcpy(text.data(), bytes.data(), text.size() * sizeof(char16_t));
  double days = 0;
  if (SUCCEEDED(VarDateFromStr(text.c_str(), LOCALE_USER_DEFAULT, 0, &days)))
    VariantTimeToSystemTime(days, date);
}

}  // namespace

int CopyDateToClipboard(HWND owner, const SYSTEMTIME* date) {
  if (!IsValidSystemTime(date)) return 0;
  char16_t text[128];
  FormatSystemTimeLocal(date, text, std::size(text), 1, 1);
  // The blocks first: without memory for them the old content must not go.
  struct {
    UINT format;
    HGLOBAL block;
  } entries[] = {{DateFormat(), NewBlock(date, sizeof *date)},
                 {CF_UNICODETEXT, NewBlock(text, (wcslen(text) + 1) * sizeof(char16_t))}};
  bool isPlaced = entries[0].block && entries[1].block && OpenClipboard(owner);
  if (isPlaced) {
    EmptyClipboard();
    for (auto& entry : entries)
      if (SetClipboardData(entry.format, entry.block))
        entry.block = nullptr;  // now the clipboard's
      else
        isPlaced = false;
    CloseClipboard();
  }
  for (auto& entry : entries)
    if (entry.block) GlobalFree(entry.block);
  return isPlaced;
}

bool PasteDateFromClipboard(HWND owner, SYSTEMTIME* date) {
  *date = {};
  if (!OpenClipboard(owner)) return false;
  ReadDate(date);
  CloseClipboard();
  return IsValidSystemTime(date);
}
