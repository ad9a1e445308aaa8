// A photograph of 24 megapixels: noise has none of the even areas that slow down some work and speed up
// other.
#pragma once

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <string>

#include "imaging/core/DIBFactory.h"
#include "imaging/core/Pixels.h"
#include "imaging/processing/FillCopy.h"

namespace bench {

inline constexpr int kPhotoWidth = 6000, kPhotoHeight = 4000;

// The sample photograph side by side, at 24 bits. Ends the program when it is missing.
inline CDIBHandle LoadPhoto() {
  std::ifstream file(PHOTO, std::ios::binary);
  std::string kind;
  int width = 0, height = 0, full = 0;
  if (!(file >> kind >> width >> height >> full) || kind != "P6" || full != 255) {
    std::fprintf(stderr, "%s is missing\n", PHOTO);
    std::exit(1);
  }
  file.get();
  CDIBHandle tile = NewDIB({.width = width, .height = height});
  for (int y = 0; y < height; ++y) {
    auto* row = PixelRow<Bgr24>(*tile, y);
    file.read(reinterpret_cast<char*>(row), 3 * width);
    for (int x = 0; x < width; ++x) std::swap(row[x].blue, row[x].red);
  }
  CDIBHandle photo = NewDIB({.width = kPhotoWidth, .height = kPhotoHeight});
  for (int y = 0; y < kPhotoHeight; y += height)
    for (int x = 0; x < kPhotoWidth; x += width) PasteImageAt(photo, tile, {x, y});
  return photo;
}

}  // namespace bench
