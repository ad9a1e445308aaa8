// Images and thread counts shared with OpenCV, for the comparisons with it.
#pragma once

#include <opencv2/core.hpp>

#include "imaging/core/DIB.h"
#include "imaging/core/DIBFactory.h"
#include "platform/threads/ThreadPool.h"

namespace bench {

// The image's own memory. Rows count from the bottom, so that turns go the other way round.
inline cv::Mat MatOver(const CDIBHandle& dib) {
  int bits = dib->GetBitCount();
  int type = bits == 64 ? CV_16UC4 : bits == 16 ? CV_16UC1 : CV_8UC(bits / 8);
  return cv::Mat(dib->GetHeight(), dib->GetWidth(), type, dib->GetRow(0), dib->GetStride());
}

inline CDIBHandle MakeNoise(int width, int height, int bits) {
  CDIBHandle dib = NewDIB({.width = width, .height = height, .bits = bits});
  uint32_t state = 1;
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width * bits / 8; ++x)
      dib->GetRow(y)[x] = static_cast<BYTE>((state = state * 1664525 + 1013904223) >> 24);
  return dib;
}

inline void UseThreads(int threads) {
  platform::SetMaxWorkers(threads);
  cv::setNumThreads(threads);
}

}  // namespace bench
