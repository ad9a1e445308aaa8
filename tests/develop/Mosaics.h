// Mosaics for tests.
#pragma once

#include <random>

#include "develop/detail/Demosaik.h"
#include "imaging/core/Pixels.h"
#include "tests/imaging/ImagingTest.h"

inline uint16_t* WordsAt(const CDIBHandle& image, int x, int y) {
  return reinterpret_cast<uint16_t*>(image->GetRow(y)) + size_t{4} * x;
}

// Samples in all words, as if somebody had used the memory before: soft shapes under strong noise.
inline CDIBHandle MakeMosaic(int width, int height) {
  CDIBHandle image = NewDIB({.width = width, .height = height, .bits = 64});
  std::minstd_rand random(width * 1000 + height);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      for (int i = 0; i < 4; ++i) {
        int shape = (x / 5 + y / 7) % 3 * 20000 + 500 * i, noise = random() % 9000;
        WordsAt(image, x, y)[i] = random() % 50 == 0 ? random() % 65536 : std::min(shape + noise, 65535);
      }
    }
  }
  return image;
}

// With the whole image as their band.
inline CDemosaikParams MakeDemosaikParams(const CDIBHandle& image, const DemosaikFields& fields) {
  CDemosaikParams params(fields);
  params.m_nEndRow = image->GetHeight();
  return params;
}
