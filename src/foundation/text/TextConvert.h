// Copies of strings, and conversion between UTF-16 and narrow text. What is returned as new text is freed
// with delete[].
#pragma once

#include <cstddef>

#include "platform/Types.h"

// Null gives a copy of the empty text.
char16_t* DuplicateStringW(const char16_t* text);
char* DuplicateStringA(const char* text);

char16_t* CopyStringW(char16_t* destination, const char16_t* source);

// Copies at most size - 2 characters, in upper case.
void CopyUppercase(char16_t* destination, const char16_t* source, int size);

// The buffer, or null when the text doesn't fit; the buffer is empty then.
char* WideToMultiByteBuffer(char* buffer, const char16_t* text, int size, UINT codePage);

// Both answer how much was written with the terminator, or 0. With a size of -1 the text is new; else
// `*result` is the caller's buffer.
int WideToUtf8(const char16_t* text, char** result, int size);
int Utf8ToWide(const char* text, char16_t** result, int size);

// A number from 0 to modulus - 1 for finding text in a table.
unsigned HashString(const char* text, unsigned modulus, int ignoreCase);

int RemoveSpaces(char16_t* text);
