// How the module's inside gives up: the entries turn it into the number that callers get.
#pragma once

#include <exception>
#include <span>
#include <string_view>

#include "platform/Types.h"

struct CFailure {
  enum Code {
    NotInSteps = -8,
    NoSuchPage = -9,
    Cancelled = -11,
    NoProfile = -16,
    // The module's own numbers; IDP_GetError and IEP_GetError word them.
    ForeignFile = -1001,
    DamagedFile = -1002,
    TooLarge = -1003,
    NotWritten = -1004,
  } code;
};

// Refuses a giant whose file is far too small to tell of it. Called before memory is taken for the pixels.
inline void CheckSize(uint64_t pixels, size_t fileSize) {
  constexpr uint64_t kGiant = 1 << 26, kMostForOneByte = 4096;
  if (pixels > kGiant && pixels / kMostForOneByte > fileSize) throw CFailure{CFailure::DamagedFile};
}

// The one place where failures become numbers. Other exceptions are those of a lack of memory.
template <class Work>
int Answer(const Work& work) {
  try {
    work();
    return 0;
  } catch (CFailure failure) {
    return failure.code;
  } catch (const std::exception&) {
    return CFailure::TooLarge;
  }
}

struct FailureText {
  CFailure::Code code;
  std::string_view text;
};
// What GetError entries answer: 0, or -1 for a number without words and for words without room.
inline int WordFailure(std::span<const FailureText> words, int32_t code, char* text, DWORD size) {
  for (auto& row : words) {
    if (row.code != code || row.text.size() >= size) continue;
    text[row.text.copy(text, size)] = 0;
    return 0;
  }
  return -1;
}
