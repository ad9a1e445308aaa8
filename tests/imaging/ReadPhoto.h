// A photo from a PPM file of 8 bits without comments; empty for any other file.
#pragma once

#include <fstream>
#include <string>
#include <utility>

#include "imaging/core/DIBFactory.h"
#include "imaging/core/Pixels.h"

// Reads the header, then the pixels row by row. A file that ends early leaves the stream failed,
// and the half-filled picture is dropped.
inline CDIBHandle ReadPhoto(const std::string& file) {
  std::ifstream photo(file, std::ios::binary);
  std::string kind;
  int width = 0, height = 0, full = 0;
  photo >> kind >> width >> height >> full;
  // A single whitespace character separates the header from the pixels.
  photo.get();
  if (!photo || kind != "P6" || full != 255) return {};
  CDIBHandle picture = NewDIB({.width = width, .height = height});
  // The file starts with the top row, the DIB with the bottom one.
  for (int y = height - 1; picture && y >= 0; --y) {
    Bgr24* row = PixelRow<Bgr24>(*picture, y);
    photo.read(reinterpret_cast<char*>(row), std::streamsize{3} * width);
    // PPM stores red first, Bgr24 blue first.
    for (int x = 0; x < width; ++x) std::swap(row[x].blue, row[x].red);
  }
  return photo ? picture : CDIBHandle();
}
