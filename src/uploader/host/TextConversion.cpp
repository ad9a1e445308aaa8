#include "uploader/host/TextConversion.h"

#include "platform/text/CodePages.h"

char16_t* MultiByteToWideBuffer(char16_t* buffer, const char* text, int length, UINT codePage) {
  if (!buffer || !text) return nullptr;
  *buffer = 0;
  return MultiByteToWideChar(codePage, 0, text, -1, buffer, length) ? buffer : nullptr;
}
