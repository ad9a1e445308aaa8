// Noise reduction of a picture of 24 megapixels, with all its noise in place. Both look at 49 places around
// each pixel.
#include <opencv2/photo.hpp>

#include "bench/Compare.h"
#include "bench/OpenCv.h"
#include "develop/detail/PyramidNLMDenoise.h"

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
  {
    const int all = platform::GetMaxWorkers();
    const CDIBHandle picture = MakeGrainyPicture();
    const cv::Mat from = bench::MatOver(picture);
    cv::Mat to;
    const CPyramidNLMDenoiseParams params({.m_fLuma = 1, .m_fColor = 1});
    auto ours = [&] { return CPyramidNLMDenoise().Run(picture, &params); };
    auto theirs = [&] { cv::fastNlMeansDenoisingColored(from, to, 10, 10, 5, 7); };
    for (int threads : {1, all}) {
      bench::UseThreads(threads);
      theirs();
      bench::Compare({.name = "noise, 24 bits, both amounts 1, " + bench::NameThreads(threads),
                      .amount = 24,
                      .unit = "MP/s",
                      .ours = ours,
                      .peer = "OpenCV fastNlMeansDenoisingColored",
                      .theirs = theirs,
                      .difference = bench::TellDifference(bench::MatOver(ours()), to)});
    }
  }
  CDIBFactory::Shutdown();
}
