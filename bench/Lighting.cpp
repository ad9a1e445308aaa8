// The levels around each pixel of a photograph of 24 megapixels, which local contrast goes by.
#include <opencv2/imgproc.hpp>

#include "bench/Compare.h"
#include "bench/OpenCv.h"
#include "bench/Photo.h"
#include "develop/light/LocalContrastEnhancement.h"
#include "imaging/conversion/ConvertDIB.h"
#include "imaging/core/ParallelRows.h"

int main() {
  CDIBFactory::Startup();
  const int all = GetOmpMaxThreads();
  CDIBHandle photo = bench::LoadPhoto(), greys = ConvertDIBToFormat(photo, kFormatGrey8),
             ours = ConvertDIBToFormat(photo, kFormatGrey8), theirs = ConvertDIBToFormat(photo, kFormatGrey8);
  const LevelPassTuning tuning = ReadLevelPassTuning(kWeightPower);
  const cv::Mat from = bench::MatOver(greys);
  cv::Mat to = bench::MatOver(theirs);
  for (int threads : {1, all}) {
    const std::string onThreads = ", " + bench::NameThreads(threads);
    bench::UseThreads(threads);
    bench::Compare({.name = "one weighted pass, radius 80, 8-bit greys" + onThreads,
                    .amount = 24,
                    .unit = "MP/s",
                    .ours = [&] { IP_LocalLevelWeightedPass(*greys, *ours, 80, tuning); },
                    .peer = "OpenCV",
                    .theirs = [&] { cv::bilateralFilter(from, to, 5, 30, 30); }});
    CLocalContrastEnhancement filter;
    bench::Compare({.name = "both local levels, radii 2000 and 400, 24 bits" + onThreads,
                    .amount = 24,
                    .unit = "MP/s",
                    .ours = [&] {
                      filter.ClearMinMaxDIBs();
                      filter.PrepareMinMaxDIBs(photo, {.minRadius = 400, .maxRadius = 2000});
                    }});
  }
  photo.Release(), greys.Release(), ours.Release(), theirs.Release();
  CDIBFactory::Shutdown();
}
