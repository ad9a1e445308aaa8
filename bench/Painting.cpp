// Effects that painters and photographers know, on a picture of 6 megapixels at 24 bits. Both sides make a
// new picture.
#include <magick/MagickCore.h>

#include <cmath>
#include <thread>

#include "bench/Compare.h"
#include "filters/artistic/OilPaint.h"
#include "filters/blur/PathBlurs.h"
#include "imaging/core/DIBFactory.h"
#include "platform/threads/ThreadPool.h"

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

}  // namespace

int main() {
  CDIBFactory::Startup();
  MagickCoreGenesis(nullptr, MagickFalse);
  {
    CDIBHandle source = MakePicture();
    ExceptionInfo* exception = AcquireExceptionInfo();
    Image* from = ConstituteImage(kWidth, kHeight, "BGR", CharPixel, source->GetBits(), exception);
    for (int threads : {1, static_cast<int>(std::thread::hardware_concurrency())}) {
      platform::SetMaxWorkers(threads);
      SetMagickResourceLimit(ThreadResource, threads);
      const std::string suffix = ", " + bench::NameThreads(threads);
      auto compare = [&](const char* name, const std::function<void()>& ours,
                         const std::function<Image*()>& theirs) {
        bench::Compare({.name = name + suffix,
                        .amount = 6,
                        .unit = "MP/s",
                        .ours = ours,
                        .peer = "ImageMagick",
                        .theirs = [&] { DestroyImage(theirs()); }});
      };
      compare(
          "oil paint, radius 6",
          [&] {
            COilPaintParams params({.m_nRadius = 6, .m_nSaturation = 0});
            COilPaint().Run(source, &params);
          },
          [&] { return OilPaintImage(from, 6, exception); });
      compare(
          "radial blur, 45 degrees", [&] { CRadialBlur().Run(source); },
          [&] { return RotationalBlurImage(from, 45, exception); });
    }
    DestroyImage(from);
    DestroyExceptionInfo(exception);
  }
  MagickCoreTerminus();
  CDIBFactory::Shutdown();
}
