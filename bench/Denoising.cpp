// Noise reduction of a picture of 24 megapixels, with all its noise in place.
#include <opencv2/photo.hpp>

#include "bench/Compare.h"
#include "bench/OpenCv.h"
#include "develop/detail/PyramidNLMDenoise.h"
#include "imaging/core/ParallelRows.h"

namespace {

constexpr int kWidth = 6000, kHeight = 4000;

// Fields and slopes under some grain, so that there is something alike.
CDIBHandle MakeGrainyPicture() {
  CDIBHandle picture = bench::MakeNoise(kWidth, kHeight, 24);
  for (int y = 0; y < kHeight; ++y) {
    BYTE* row = picture->GetRow(y);
    for (int x = 0; x < 3 * kWidth; ++x)
      row[x] = static_cast<BYTE>(40 + (x / 3 + y) / 16 % 128 + x % 3 * 15 + row[x] / 16);
  }
  return picture;
}

}  // namespace

int main() {
  CDIBFactory::Startup();
  int all = GetOmpMaxThreads();
  CDIBHandle picture = MakeGrainyPicture(), copy = MakeGrainyPicture(), result;
  cv::Mat from = bench::MatOver(copy), to;
  const CPyramidNLMDenoiseParams params({.m_fLuma = 1, .m_fColor = 1});
  for (int threads : {1, all}) {
    bench::UseThreads(threads);
    bench::Compare({.name = "noise, 24 bits, both amounts 1, " + bench::NameThreads(threads),
                    .amount = 24,
                    .unit = "MP/s",
                    .ours = [&] { result = CPyramidNLMDenoise().Run(picture, &params); },
                    .peer = "OpenCV",
                    .theirs = [&] { cv::fastNlMeansDenoisingColored(from, to, 10, 10, 5, 9); }});
  }
  result.Release(), picture.Release(), copy.Release();
  CDIBFactory::Shutdown();
}
