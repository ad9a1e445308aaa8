// What users read of an image: a line with its name, size and format.
#pragma once

#include <string>

#include "platform/Types.h"

struct ImageCaption {
  const char16_t* path = nullptr;
  DWORD formatId = 0;
  SIZE size = {0, 0};  // of its first page
  int depth = 0;       // bits of a pixel
  int pageCount = 1;
  bool parenthesize = false, withFolder = false, withFormat = false;
};

std::u16string BuildImageCaptionText(const ImageCaption& caption);
