// Images and thread counts shared with OpenCV, for the comparisons with it.
#pragma once

#include <omp.h>

#include <opencv2/core.hpp>

#include "imaging/core/DIB.h"

namespace bench {

// The image's own memory. Rows count from the bottom, so that turns go the other way round.
inline cv::Mat MatOver(const CDIBHandle& dib) {
  int bits = dib->GetBitCount();
  int type = bits == 64 ? CV_16UC4 : bits == 16 ? CV_16UC1 : CV_8UC(bits / 8);
  return cv::Mat(dib->GetHeight(), dib->GetWidth(), type, dib->GetRow(0), dib->GetStride());
}

inline void UseThreads(int threads) {
  omp_set_num_threads(threads);
  cv::setNumThreads(threads);
}

}  // namespace bench
