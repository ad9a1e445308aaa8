// The fast ways to another size, on 24 megapixels, beside OpenCV's. The line scaler weighs every pixel that
// falls to one of the result, as its mean of areas does, but its areas begin half of one earlier: the smaller
// the result, the more it differs. The fast scaler looks at a few pixels, as its linear way; they are others,
// with other grain.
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
  const CDIBHandle ours = NewDIB({.width = width, .height = width * 2 / 3}),
                   theirs = NewDIB(ours->GetShape());
  const cv::Mat from = bench::MatOver(source);
  cv::Mat to = bench::MatOver(theirs);
  auto compare = [&](const char* name, const std::function<CDIBHandle()>& scale, int way) {
    auto resize = [&] { cv::resize(from, to, to.size(), 0, 0, way); };
    resize();
    bench::Compare(
        {.name = std::string(name) + " to " + std::to_string(width) + ", " + bench::NameThreads(threads),
         .amount = 24,
         .unit = "MP/s",
         .ours = scale,
         .peer = way == cv::INTER_AREA ? "OpenCV's area" : "OpenCV's linear",
         .theirs = resize,
         .difference = bench::TellDifference(scale(), theirs)});
  };
  // At 750 it takes the mean of every block, whole. For less it leaves pixels out, which no peer does.
  const int fastWay = width == 750 ? cv::INTER_AREA : cv::INTER_LINEAR;
  if (width >= 750) {
    compare(
        "fast scaler", [&] { return ScaleFast(source, ours), ours; }, fastWay);
    compare(
        "into a new picture", [&] { return ScaleDIBFast(source, ours->GetSize(), true); }, fastWay);
  }
  // Exactly half is a case of its own for the peer.
  if (threads == 1 && width != 3000)
    compare(
        "line scaler", [&] { return ScaleLines(source, ours), ours; }, cv::INTER_AREA);
}

}  // namespace

int main() {
  CDIBFactory::Startup();
  {
    const int all = platform::GetMaxWorkers();
    const CDIBHandle photo = MakePhoto(6000, 4000);
    for (int threads : {1, all})
      for (int width : {4000, 3000, 2048, 750, 160}) CompareScalers(photo, width, threads);
  }
  CDIBFactory::Shutdown();
}
