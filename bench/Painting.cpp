// Effects that painters and photographers know, on a picture of 6 megapixels at 24 bits.
#include <cmath>
#include <opencv2/imgproc.hpp>
#include <opencv2/xphoto.hpp>

#include "bench/Compare.h"
#include "bench/OpenCv.h"
#include "filters/artistic/OilPaint.h"
#include "filters/blur/PathBlurs.h"

namespace {

constexpr int kWidth = 3000, kHeight = 2000;

// Brightness that comes and goes, with some grain.
CDIBHandle MakePicture() {
  CDIBHandle picture = NewDIB({.width = kWidth, .height = kHeight});
  for (int y = 0; y < kHeight; ++y) {
    for (int i = 0; i < kWidth * 3; ++i) {
      double wave = std::sin(i * 0.01 + i % 3) * std::sin(y * 0.03 + i % 3);
      picture->GetRow(y)[i] = static_cast<BYTE>(128 + 100 * wave + (i * 37 + y * 101 + i * y) % 17);
    }
  }
  return picture;
}

CDIBHandle PaintInOil(const CDIBHandle& source) {
  COilPaintParams params({.m_nRadius = 6, .m_nSaturation = 0});
  return COilPaint().Run(source, &params);
}
// Each level of ours holds eight of theirs.
void PaintTheirs(const cv::Mat& from, cv::Mat& to) { cv::xphoto::oilPainting(from, to, 6, 8); }

CDIBHandle Spin(const CDIBHandle& source) { return CRadialBlur().Run(source); }
// A row for each angle, in which pixels are mixed with those behind them, and back. Ours reads a circle in
// steps of 0.4 pixels, so that its 45 degrees are an arc of 18.
void SpinTheirs(const cv::Mat& from, cv::Mat& to) {
  constexpr int kAngles = 4096, kArc = kAngles * 18 / 360;
  static cv::Mat rays, wrapped, blurred;
  const cv::Point2f centre(kWidth / 2.0f, kHeight / 2.0f);
  const double radius = std::hypot(kWidth, kHeight) / 2;
  cv::warpPolar(from, rays, {static_cast<int>(radius), kAngles}, centre, radius, cv::INTER_LINEAR);
  cv::copyMakeBorder(rays, wrapped, kArc, kArc, 0, 0, cv::BORDER_WRAP);
  blurred.create(wrapped.size(), wrapped.type());
  bench::InBands(wrapped.cols, [&](cv::Range columns) {
    cv::blur(wrapped.colRange(columns), blurred.colRange(columns), {1, kArc}, {0, 0});
  });
  cv::warpPolar(blurred.rowRange(kArc, kArc + kAngles), to, from.size(), centre, radius,
                cv::INTER_LINEAR | cv::WARP_INVERSE_MAP);
}

}  // namespace

int main() {
  CDIBFactory::Startup();
  {
    const CDIBHandle source = MakePicture();
    const cv::Mat from = bench::MatOver(source);
    cv::Mat to;
    const struct {
      const char* name;
      CDIBHandle (*ours)(const CDIBHandle& source);
      const char* peer;
      void (*theirs)(const cv::Mat& from, cv::Mat& to);
    } rows[] = {{"oil paint, radius 6", PaintInOil, "OpenCV oilPainting", PaintTheirs},
                {"radial blur, 45 degrees", Spin, "OpenCV warpPolar and blur", SpinTheirs}};
    for (int threads : {1, platform::GetMaxWorkers()}) {
      bench::UseThreads(threads);
      for (auto& row : rows) {
        row.theirs(from, to);
        // Circles that leave the picture end there in ours, and go on in black in theirs.
        const cv::Rect middle(kWidth / 2 - 700, kHeight / 2 - 700, 1400, 1400);
        bench::Compare(
            {.name = std::string(row.name) + ", " + bench::NameThreads(threads),
             .amount = 6,
             .unit = "MP/s",
             .ours = [&] { row.ours(source); },
             .peer = row.peer,
             .theirs = [&] { row.theirs(from, to); },
             .difference = bench::TellDifference(bench::MatOver(row.ours(source))(middle), to(middle))});
      }
    }
  }
  CDIBFactory::Shutdown();
}
