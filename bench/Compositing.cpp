// One opaque picture of 24 megapixels laid onto another through a mask, at 32 bits.
#include <pixman.h>

#include <memory>

#include "bench/Compare.h"
#include "imaging/compositing/Compositor.h"
#include "imaging/core/DIBFactory.h"
#include "imaging/core/ParallelRows.h"
#include "platform/threads/ThreadPool.h"

namespace {

constexpr int kWidth = 6000, kHeight = 4000;

CDIBHandle MakeNoise(int bits, uint32_t state) {
  CDIBHandle image = NewDIB({.width = kWidth, .height = kHeight, .bits = bits});
  for (int y = 0; y < kHeight; ++y)
    for (int i = 0; i < kWidth * bits / 8; ++i)
      image->GetRow(y)[i] = i % 4 == 3 && bits == 32 ? 255 : (state = state * 1664525 + 1013904223) >> 24;
  return image;
}

// Some rows of an image, in its own memory.
using Band = std::unique_ptr<pixman_image_t, decltype(&pixman_image_unref)>;
Band MakeBand(const CDIBHandle& image, pixman_format_code_t format, int first, int end) {
  auto* bits = reinterpret_cast<uint32_t*>(image->GetRow(first));
  return {pixman_image_create_bits_no_clear(format, kWidth, end - first, bits, image->GetStride()),
          pixman_image_unref};
}

}  // namespace

int main() {
  CDIBFactory::Startup();
  {
    const CDIBHandle ours = MakeNoise(32, 1), theirs = MakeNoise(32, 1), top = MakeNoise(32, 2),
                     mask = MakeNoise(8, 3);
    struct {
      const char* name;
      BlendMode mode;
      pixman_op_t operation;
    } rows[] = {{"normal", BlendMode::Normal, PIXMAN_OP_OVER},
                {"multiply", BlendMode::Multiply, PIXMAN_OP_MULTIPLY},
                {"screen", BlendMode::Screen, PIXMAN_OP_SCREEN}};
    const int all = GetOmpMaxThreads();
    for (int threads : {1, all}) {
      platform::SetMaxWorkers(threads);
      for (auto& r : rows) {
        auto blend = [&] { CompositeImages(ours, {}, top, mask, {.blendMode = r.mode}); };
        auto blendTheirs = [&] {
          ParallelRows({.count = threads, .threads = threads}, [&](int band, int) {
            const int first = kHeight * band / threads, end = kHeight * (band + 1) / threads;
            const Band to = MakeBand(theirs, PIXMAN_a8r8g8b8, first, end),
                       from = MakeBand(top, PIXMAN_a8r8g8b8, first, end),
                       through = MakeBand(mask, PIXMAN_a8, first, end);
            pixman_image_composite32(r.operation, from.get(), through.get(), to.get(), 0, 0, 0, 0, 0, 0,
                                     kWidth, end - first);
          });
        };
        std::copy_n(ours->GetBits(), ours->GetImageSize(), theirs->GetBits());
        blend();
        blendTheirs();
        int most = 0;
        for (DWORD i = 0; i < ours->GetImageSize(); ++i)
          most = std::max(most, std::abs(ours->GetBits()[i] - theirs->GetBits()[i]));
        bench::Compare({.name = std::string(r.name) + " through a mask, " + bench::NameThreads(threads),
                        .amount = 24,
                        .unit = "MP/s",
                        .ours = blend,
                        .peer = "pixman",
                        .theirs = blendTheirs,
                        .difference = "at most " + std::to_string(most) + " levels"});
      }
    }
  }
  CDIBFactory::Shutdown();
}
