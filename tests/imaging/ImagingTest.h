// What every test of the imaging rooms needs: an allocator that runs, and images made from a formula.
#pragma once

#include <gtest/gtest.h>

#include <cstring>
#include <functional>

#include "imaging/core/DIBFactory.h"

class ImagingTest : public testing::Test {
 protected:
  ~ImagingTest() override { CDIBFactory::Shutdown(); }

  int started = CDIBFactory::Startup();
  CDIBFactoryHandle factory = CDIBFactory::GetInstance();
};

// An image whose bytes follow from their place, so that no two neighbours are alike. Padding stays out of it.
inline CDIBHandle MakePattern(const DIBShape& shape) {
  CDIBHandle dib = NewDIB(shape);
  if (!dib) return dib;
  auto length = (dib->GetWidth() * dib->GetBitCount() + 7) / 8;
  for (int y = 0; y < dib->GetHeight(); ++y) {
    std::memset(dib->GetRow(y), 0, dib->GetStride());
    for (int x = 0; x < length; ++x) dib->GetRow(y)[x] = static_cast<BYTE>(x * 37 + y * 101 + x * y);
  }
  return dib;
}

// Whether both hold the same pixels, row by row; what lies behind a row's last pixel doesn't count.
inline bool SamePixels(const CDIBHandle& a, const CDIBHandle& b) {
  if (!a || !b || !a->IsSameSize(b) || a->GetPixelFormat() != b->GetPixelFormat()) return false;
  auto length = static_cast<size_t>(a->GetWidth()) * a->GetBitCount() / 8;
  for (int y = 0; y < a->GetHeight(); ++y)
    if (std::memcmp(a->GetRow(y), b->GetRow(y), length) != 0) return false;
  return true;
}
