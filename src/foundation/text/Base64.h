// Base64 with the standard alphabet, "=" as the fill character and no line breaks.
#pragma once

#include <cstddef>

#include "platform/Types.h"

// Answer the alphabet, and store it where `alphabet` points unless that is null.
const char* GetBase64AlphabetA(const char** alphabet = nullptr);
const char16_t* GetBase64AlphabetW(const char16_t** alphabet = nullptr);

// Writes 4 characters for each 3 bytes begun, without a terminator.
HRESULT Base64Encode(char* output, size_t outputSize, const uint8_t* bytes, size_t count);
HRESULT Base64EncodeTail(char* output, const uint8_t* bytes, size_t count);  // 1 to 3 bytes, 4 characters

// Decodes up to the first block that is short or damaged, and answers how that one ended. The output needs
// room for 3 bytes for each 4 characters begun.
HRESULT Base64Decode(uint8_t* output, size_t* count, const char* input, size_t length);
HRESULT Base64DecodeBlock(uint8_t* output, size_t* count, const char* input, size_t length);
