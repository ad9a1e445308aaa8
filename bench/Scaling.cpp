// The fast ways to another size, on 24 megapixels, beside OpenCV's mean of areas. It weighs every pixel that
// falls to one of the result, as the line scaler does; the area sampler looks at some of them.
#include <omp.h>

#include <cmath>
#include <opencv2/imgproc.hpp>

#include "bench/Compare.h"
#include "imaging/core/AreaSampler.h"
#include "imaging/core/DIBFactory.h"
#include "imaging/core/LineScaler.h"
#include "imaging/core/ParallelRows.h"
#include "imaging/core/ScaleDIB.h"

static constexpr int kWidth = 6000, kHeight = 4000;

// Soft shapes with some grain, as photographs have them.
static CDIBHandle MakePhoto() {
  CDIBHandle photo = NewDIB({.width = kWidth, .height = kHeight});
  uint32_t noise = 1;
  for (int y = 0; y < kHeight; ++y) {
    for (int i = 0; i < 3 * kWidth; ++i) {
      noise = noise * 1664525 + 1013904223;
      double shape = std::sin(i / 700.0) * std::cos(y / 150.0 + i % 3);
      photo->GetRow(y)[i] = static_cast<BYTE>(120 + 100 * shape + (noise >> 28));
    }
  }
  return photo;
}

static cv::Mat View(const CDIBHandle& dib) {
  return cv::Mat(dib->GetHeight(), dib->GetWidth(), CV_8UC3, dib->GetBits(), dib->GetStride());
}

static void CompareInto(const CDIBHandle& target, const char* name, int threads, const CDIBHandle& photo,
                        const std::function<void()>& ours) {
  cv::Mat theirs(target->GetHeight(), target->GetWidth(), CV_8UC3);
  auto resize = [&] { cv::resize(View(photo), theirs, theirs.size(), 0, 0, cv::INTER_AREA); };
  ours();
  resize();
  double most = cv::norm(View(target), theirs, cv::NORM_INF);
  double mean =
      cv::norm(View(target), theirs, cv::NORM_L1) / (3.0 * target->GetWidth() * target->GetHeight());
  bench::Work work = {.name = std::string(name) + " to " + std::to_string(target->GetWidth()) + ", " +
                              std::to_string(threads) + (threads == 1 ? " thread" : " threads"),
                      .amount = kWidth * kHeight / 1e6,
                      .unit = "MP/s",
                      .ours = ours,
                      .peer = "OpenCV",
                      .theirs = resize};
  work.difference = "differ by " + std::to_string(mean).substr(0, 4) + ", at most " +
                    std::to_string(static_cast<int>(most));
  bench::Compare(work);
}

int main() {
  CDIBFactory::Startup();
  CDIBHandle photo = MakePhoto();
  const int cores = omp_get_max_threads();
  for (int threads : {1, cores}) {
    omp_set_num_threads(threads);
    cv::setNumThreads(threads);
    for (int width : {4000, 3000, 2048, 750, 160}) {
      SIZE size = {width, width * 2 / 3};
      CDIBHandle target = NewDIB({.width = size.cx, .height = size.cy});
      SampledArea area = {photo->GetBits(), photo->GetStride(), 0, 0, kWidth, kHeight};
      CompareInto(target, "fast scaler", threads, photo, [&] {
        CAreaSampler sampler(area, size.cx, size.cy);
        ParallelRows(size.cy, [&](int y, int) { sampler.SampleRow24(y, target->GetRow(y)); });
      });
      if (threads == 1) {
        CompareInto(target, "line scaler", threads, photo, [&] {
          CLineScaler scaler;
          scaler.Init({kWidth, kHeight}, size, 24, false, nullptr, false);
          for (int y = 0, done = 0; done < size.cy; ++y)
            done += scaler.ProcessRow(photo->GetRow(std::min(y, kHeight - 1)), target->GetRow(done));
        });
      }
      bench::Compare({.name = "  into a new picture",
                      .amount = kWidth * kHeight / 1e6,
                      .unit = "MP/s",
                      .ours = [&] { ScaleDIBFast(photo, size, true); },
                      .peer = "OpenCV",
                      .theirs =
                          [&] {
                            cv::Mat made;
                            cv::resize(View(photo), made, {size.cx, size.cy}, 0, 0, cv::INTER_AREA);
                          }});
    }
  }
}
