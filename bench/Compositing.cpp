// One opaque picture of 24 megapixels laid onto another through a mask, at 32 bits. Both change the lower one
// in place.
#include <opencv2/imgproc.hpp>

#include "bench/Compare.h"
#include "bench/Pixman.h"
#include "imaging/compositing/Compositor.h"

namespace {

constexpr int kWidth = 6000, kHeight = 4000;

CDIBHandle MakeNoise(int bits, uint32_t state) {
  CDIBHandle image = NewDIB({.width = kWidth, .height = kHeight, .bits = bits});
  for (int y = 0; y < kHeight; ++y)
    for (int i = 0; i < kWidth * bits / 8; ++i)
      image->GetRow(y)[i] = i % 4 == 3 && bits == 32 ? 255 : (state = state * 1664525 + 1013904223) >> 24;
  return image;
}

void LayOver(const cv::Mat& top, const cv::Mat& mask, cv::Mat& below) {
  bench::InStrips(kHeight, [&](cv::Range rows) { bench::Composite(PIXMAN_OP_OVER, top, mask, below, rows); });
}

// What the top takes away, as much of it as the mask lets through.
void Multiply(const cv::Mat& top, const cv::Mat& mask, cv::Mat& below) {
  bench::InStrips(kHeight, [&](cv::Range rows) {
    static thread_local cv::Mat lost, share;
    cv::Mat to = below.rowRange(rows);
    cv::cvtColor(mask.rowRange(rows), share, cv::COLOR_GRAY2BGRA);
    cv::bitwise_not(top.rowRange(rows), lost);
    cv::multiply(lost, share, lost, 1 / 255.);
    cv::bitwise_not(lost, lost);
    cv::multiply(to, lost, to, 1 / 255.);
  });
}

void Screen(const cv::Mat& top, const cv::Mat& mask, cv::Mat& below) {
  bench::InStrips(kHeight, [&](cv::Range rows) {
    static thread_local cv::Mat light, share;
    cv::Mat to = below.rowRange(rows);
    cv::cvtColor(mask.rowRange(rows), share, cv::COLOR_GRAY2BGRA);
    cv::multiply(top.rowRange(rows), share, light, 1 / 255.);
    cv::bitwise_not(light, light);
    cv::bitwise_not(to, to);
    cv::multiply(to, light, to, 1 / 255.);
    cv::bitwise_not(to, to);
  });
}

}  // namespace

int main() {
  CDIBFactory::Startup();
  {
    const CDIBHandle ours = MakeNoise(32, 1), theirs = MakeNoise(32, 1), top = MakeNoise(32, 2),
                     mask = MakeNoise(8, 3);
    const cv::Mat theirTop = bench::MatOver(top), theirMask = bench::MatOver(mask);
    cv::Mat below = bench::MatOver(theirs);
    const struct {
      const char* name;
      BlendMode mode;
      const char* peer;
      void (*theirs)(const cv::Mat& top, const cv::Mat& mask, cv::Mat& below);
    } rows[] = {{"normal", BlendMode::Normal, "pixman", LayOver},
                {"multiply", BlendMode::Multiply, "OpenCV multiply", Multiply},
                {"screen", BlendMode::Screen, "OpenCV multiply", Screen}};
    const int all = platform::GetMaxWorkers();
    for (int threads : {1, all}) {
      bench::UseThreads(threads);
      for (auto& r : rows) {
        auto blend = [&] { CompositeImages(ours, {}, top, mask, {.blendMode = r.mode}); };
        auto blendTheirs = [&] { r.theirs(theirTop, theirMask, below); };
        std::copy_n(ours->GetBits(), ours->GetImageSize(), theirs->GetBits());
        blend();
        blendTheirs();
        bench::Compare({.name = std::string(r.name) + " through a mask, " + bench::NameThreads(threads),
                        .amount = 24,
                        .unit = "MP/s",
                        .ours = blend,
                        .peer = r.peer,
                        .theirs = blendTheirs,
                        .difference = bench::TellDifference(ours, theirs)});
      }
    }
  }
  CDIBFactory::Shutdown();
}
