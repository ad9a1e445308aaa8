#include "foundation/text/Base64.h"

#include <algorithm>
#include <array>

#include "platform/Errors.h"

#define ALPHABET "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/"
namespace {

constexpr const char* kAlphabet = ALPHABET;
constexpr const char16_t* kWideAlphabet = u"" ALPHABET;

constexpr uint8_t kOutside = 255;
constexpr auto kValues = [] {
  std::array<uint8_t, 256> values;
  values.fill(kOutside);
  for (uint8_t i = 0; i < 64; ++i) values[static_cast<uint8_t>(kAlphabet[i])] = i;
  return values;
}();

}  // namespace

const char* GetBase64AlphabetA(const char** alphabet) {
  if (alphabet) *alphabet = kAlphabet;
  return kAlphabet;
}

const char16_t* GetBase64AlphabetW(const char16_t** alphabet) {
  if (alphabet) *alphabet = kWideAlphabet;
  return kWideAlphabet;
}

HRESULT Base64EncodeTail(char* output, const uint8_t* bytes, size_t count) {
  if (!output || !bytes) return E_POINTER;
  if (count < 1 || count > 3) return E_INVALIDARG;
  unsigned bits = bytes[0] << 16;
  if (count > 1) bits |= bytes[1] << 8;
  if (count > 2) bits |= bytes[2];
  for (size_t i = 0; i < 4; ++i) output[i] = i <= count ? kAlphabet[bits >> (18 - 6 * i) & 63] : '=';
  return S_OK;
}

HRESULT Base64Encode(char* output, size_t outputSize, const uint8_t* bytes, size_t count) {
  if (!output || !bytes) return E_POINTER;
  if (outputSize / 4 < count / 3 + (count % 3 != 0)) return STRSAFE_E_INSUFFICIENT_BUFFER;
  for (size_t at = 0; at < count; at += 3, output += 4)
    Base64EncodeTail(output, bytes + at, std::min<size_t>(count - at, 3));
  return S_OK;
}

HRESULT Base64DecodeBlock(uint8_t* output, size_t* count, const char* input, size_t length) {
  *count = 0;
  unsigned bits = 0;
  size_t characters = 0;
  for (; characters < 4; ++characters) {
    if (characters == length) return E_UNEXPECTED;
    if (input[characters] == '=') break;
    uint8_t value = kValues[static_cast<uint8_t>(input[characters])];
    if (value == kOutside) return E_UNEXPECTED;
    bits |= value << (18 - 6 * characters);
  }
  if (characters < 2) return E_UNEXPECTED;
  *count = characters - 1;
  for (size_t i = 0; i < *count; ++i) output[i] = static_cast<uint8_t>(bits >> (16 - 8 * i));
  return S_OK;
}

HRESULT Base64Decode(uint8_t* output, size_t* count, const char* input, size_t length) {
  if (!output || !count || !input || length == 0) return E_POINTER;
  *count = 0;
  HRESULT result = S_OK;
  for (size_t at = 0, decoded = 3; at < length && decoded == 3; at += 4) {
    result = Base64DecodeBlock(output + *count, &decoded, input + at, length - at);
    *count += decoded;
  }
  return result;
}
