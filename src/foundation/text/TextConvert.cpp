#include "foundation/text/TextConvert.h"

#include <algorithm>
#include <memory>
#include <string>

#include "platform/text/CodePages.h"
#include "platform/text/Strings.h"

namespace {

template <class Char>
Char* Duplicate(const Char* text) {
  static constexpr Char kEmpty[1] = {};
  if (!text) text = kEmpty;
  size_t size = std::char_traits<Char>::length(text) + 1;
  Char* copy = new Char[size];
  std::copy_n(text, size, copy);
  return copy;
}

int Convert(const char16_t* text, char* buffer, int size) {
  return WideCharToMultiByte(CP_UTF8, 0, text, -1, buffer, size, nullptr, nullptr);
}
int Convert(const char* text, char16_t* buffer, int size) {
  return MultiByteToWideChar(CP_UTF8, 0, text, -1, buffer, size);
}

template <class From, class To>
int ConvertUtf8(const From* text, To** result, int size) {
  if (size != -1) return *result && size > 0 ? Convert(text, *result, size) : 0;
  *result = nullptr;
  size = Convert(text, static_cast<To*>(nullptr), 0);
  if (size <= 0) return 0;
  auto buffer = std::make_unique<To[]>(size);
  int written = Convert(text, buffer.get(), size);
  if (written) *result = buffer.release();
  return written;
}

}  // namespace

char16_t* DuplicateStringW(const char16_t* text) { return Duplicate(text); }
char* DuplicateStringA(const char* text) { return Duplicate(text); }

char16_t* CopyStringW(char16_t* destination, const char16_t* source) {
  std::copy_n(source, wcslen(source) + 1, destination);
  return destination;
}

void CopyUppercase(char16_t* destination, const char16_t* source, int size) {
  if (size < 1) return;
  for (int left = size - 2; left > 0 && *source; --left) *destination++ = towupper(*source++);
  *destination = 0;
}

char* WideToMultiByteBuffer(char* buffer, const char16_t* text, int size, UINT codePage) {
  if (!buffer || !text || size < 1) return nullptr;
  if (WideCharToMultiByte(codePage, 0, text, -1, buffer, size, nullptr, nullptr)) return buffer;
  *buffer = 0;
  return nullptr;
}

int WideToUtf8(const char16_t* text, char** result, int size) { return ConvertUtf8(text, result, size); }
int Utf8ToWide(const char* text, char16_t** result, int size) { return ConvertUtf8(text, result, size); }

unsigned HashString(const char* text, unsigned modulus, int ignoreCase) {
  unsigned hash = 0;
  for (; text && *text; ++text) {
    signed char c = ignoreCase && *text >= 'a' && *text <= 'z' ? *text - 0x20 : *text;
    hash = (hash + 1) * static_cast<unsigned>(c);
  }
  return hash % modulus;
}

int RemoveSpaces(char16_t* text) {
  *std::remove(text, text + wcslen(text), u' ') = 0;
  return 0;
}
