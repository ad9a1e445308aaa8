/*
 * Denoises a grey picture through a Laplacian pyramid, and can reduce a picture to its amplified
 * detail. Denoising mixes in medians first, then filters from the coarsest level down. Each
 * filtered level is collapsed into the next finer one before that is filtered in turn, so the
 * finest pass yields the whole picture.
 */
#include "develop/detail/PlaneDenoiser.h"

#include <algorithm>
#include <cmath>

#include "filters/blur/GreyRows.h"
#include "filters/blur/HybridMedian.h"
#include "filters/blur/LaplacianPyramid.h"
#include "imaging/core/DIBFactory.h"

CDIBHandle NLMDenoisePlane(const CDIBHandle& plane, const PlaneDenoising& settings,
                           const Progress& progress) {
  const NLMSettings& finest = settings.level;
  // Written as negations so that settings that are no number also count as nothing to do.
  if (!(finest.similarity > 0 && finest.blend > 0) && !(settings.median > 0)) return plane;

  const int side = std::min(plane->GetWidth(), plane->GetHeight());
  const int levels = std::clamp(static_cast<int>(std::log2(static_cast<float>(side))), 1, 4);
  // The medians and the building of the pyramid take one share each, and every level another.
  const double step = 1. / (levels + 2);
  CDIBHandle picture = NewDIB(plane->GetShape());
  if (!picture || !HybridMedianBlend(*plane, *picture, settings.median, progress.Step(0, step))) return {};
  CLaplacianPyramid pyramid;
  if (!pyramid.Build(*picture->GetInfoHeader(), picture->GetBits(), levels, progress.Step(step, 2 * step)))
    return {};

  for (int i = levels - 1; i >= 0; --i) {
    NLMSettings level = finest;
    // Falls quickly towards coarser levels: a similarity of 0.5 gives 0.25 at level 0 and 0.0375
    // at level 1.
    level.similarity =
        std::min(finest.similarity * finest.similarity * std::pow(0.15F, static_cast<float>(i)), 1.0F);
    if (i > 0) level.blend = std::min(1.2F * finest.blend, 1.0F);
    if (level.similarity > 0) {
      const double done = (levels - i + 1) * step;
      CDIBHandle smooth = NLMLevelPass(*pyramid.GetLevel(i), level, progress.Step(done, done + step));
      if (!smooth) return {};
      pyramid.SetLevel(i, smooth);
      if (i == 0) picture = smooth;
    }
    if (i > 0 && !pyramid.CollapseTopLevel()) return {};
  }
  return picture;
}

bool ShowFinestDetail(const CDIBHandle& image, int coarser, int finest, const Progress& progress) {
  CLaplacianPyramid pyramid;
  if (!pyramid.Build(*image->GetInfoHeader(), image->GetBits(), 3, progress)) return false;
  for (int i = 0; i < 3; ++i) {
    const CDIBHandle level = pyramid.GetLevel(i);
    const int gain = i == 0 ? finest : coarser;
    bool done = WithPixels<Grey8, Grey16>(*level, [&]<class Pixel>() {
      // Mid grey stands for no detail, so the gain works on the distance from it: 10 above becomes
      // 50 above with a gain of 5, and a gain of 0 makes the level flat.
      constexpr int kCenter = kFull<Pixel> / 2;
      return ForGreyBlocks(*level, progress, [&](int y, int first, int count) {
        auto* row = GreyRow<Pixel>(*level, y) + first;
        for (int x = 0; x < count; ++x)
          row[x] = static_cast<typename Pixel::Channel>(
              std::clamp((row[x] - kCenter) * gain + kCenter, 0, kFull<Pixel>));
      });
    });
    if (!done) return false;
  }
  return !pyramid.Collapse(progress).IsNull();
}
