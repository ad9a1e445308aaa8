// The fast ways to another size, on 24 megapixels, beside OpenCV's. The line scaler weighs every pixel that
// falls to one of the result, as its mean of areas does; the fast scaler looks at a few of them, as its
// bilinear way.
#include <cmath>
#include <opencv2/imgproc.hpp>

#include "bench/Compare.h"
#include "bench/OpenCv.h"
#include "imaging/core/DIBFactory.h"
#include "imaging/core/ParallelRows.h"
#include "imaging/scaling/AreaSampler.h"
#include "imaging/scaling/LineScaler.h"
#include "imaging/scaling/ScaleDIB.h"

namespace {

// Soft shapes with some grain, as photographs have them.
CDIBHandle MakePhoto(int width, int height) {
  CDIBHandle photo = NewDIB({.width = width, .height = height});
  uint32_t noise = 1;
  for (int y = 0; y < height; ++y) {
    for (int i = 0; i < 3 * width; ++i) {
      noise = noise * 1664525 + 1013904223;
      double shape = std::sin(i / 700.0) * std::cos(y / 150.0 + i % 3);
      photo->GetRow(y)[i] = static_cast<BYTE>(120 + 100 * shape + (noise >> 28));
    }
  }
  return photo;
}

void ScaleFast(const CDIBHandle& source, const CDIBHandle& target) {
  SampledArea area = {source->GetBits(), source->GetStride(), 0, 0, source->GetWidth(), source->GetHeight()};
  CAreaSampler sampler(area, target->GetWidth(), target->GetHeight());
  ParallelRows(target->GetHeight(), [&](int y, int) { sampler.SampleRow24(y, target->GetRow(y)); });
}

void ScaleLines(const CDIBHandle& source, const CDIBHandle& target) {
  CLineScaler scaler;
  scaler.Init(source->GetSize(), target->GetSize(), 24, false, nullptr, false);
  for (int y = 0, done = 0; done < target->GetHeight(); ++y)
    done += scaler.ProcessRow(source->GetRow(std::min(y, source->GetHeight() - 1)), target->GetRow(done));
}

void CompareScalers(const CDIBHandle& source, int width, int threads) {
  bench::UseThreads(threads);
  CDIBHandle ours = NewDIB({.width = width, .height = width * 2 / 3});
  CDIBHandle theirs = NewDIB(ours->GetShape());
  cv::Mat from = bench::MatOver(source), to = bench::MatOver(theirs);
  int way = cv::INTER_LINEAR;
  auto resize = [&](cv::Mat result) { cv::resize(from, result, to.size(), 0, 0, way); };

  std::string size = " to " + std::to_string(width) + ", " + std::to_string(threads) + " threads";
  bench::Work work = {.amount = 24, .unit = "MP/s", .peer = "OpenCV", .theirs = [&] { resize(to); }};
  auto compare = [&](const char* name, void (*scale)(const CDIBHandle&, const CDIBHandle&)) {
    scale(source, ours);
    resize(to);
    char difference[60];
    double mean = cv::norm(bench::MatOver(ours), to, cv::NORM_L1) / static_cast<double>(3 * to.total());
    std::snprintf(difference, sizeof difference, "differs by %.1f, at most %.0f", mean,
                  cv::norm(bench::MatOver(ours), to, cv::NORM_INF));
    work.name = name + size;
    work.ours = [&] { scale(source, ours); };
    work.difference = difference;
    bench::Compare(work);
  };
  compare("fast scaler", ScaleFast);
  way = cv::INTER_AREA;
  if (threads == 1) compare("line scaler", ScaleLines);
  way = cv::INTER_LINEAR;
  work = {.name = "into a new picture" + size,
          .amount = 24,
          .unit = "MP/s",
          .ours = [&] { ScaleDIBFast(source, ours->GetSize(), true); },
          .peer = "OpenCV",
          .theirs = [&] { resize({}); }};
  bench::Compare(work);
}

}  // namespace

int main() {
  CDIBFactory::Startup();
  int all = GetOmpMaxThreads();
  CDIBHandle photo = MakePhoto(6000, 4000);
  for (int threads : {1, all})
    for (int width : {4000, 3000, 2048, 750, 160}) CompareScalers(photo, width, threads);
  photo.Release();
  CDIBFactory::Shutdown();
}
