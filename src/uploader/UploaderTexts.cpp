/*
 * Loads texts by number and puts values into their numbered places.
 */
#include "uploader/UploaderTexts.h"

#include "foundation/text/ResourceStrings.h"
#include "platform/text/Unicode.h"

std::u16string LoadUploaderText(UINT number) {
  std::u16string text;
  LoadResourceString(text, static_cast<int>(number), g_hResourceModule);
  return text;
}

std::u16string LoadUploaderText(UINT number, std::initializer_list<int> values) {
  std::u16string text = LoadUploaderText(number);
  int place = 0;
  for (int value : values) {
    std::u16string mark = platform::Utf16("%" + std::to_string(++place) + "!d!");
    // Only the first match is replaced, and a missing mark is skipped: "%1!d! of %2!d!" with 3 and
    // 7 gives "3 of 7".
    if (size_t at = text.find(mark); at != text.npos)
      text.replace(at, mark.size(), platform::Utf16(std::to_string(value)));
  }
  return text;
}
