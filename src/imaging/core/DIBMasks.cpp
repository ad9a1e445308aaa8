/*
 * Makes and applies 8-bit masks, and tests whether an image's alpha is full or zero throughout.
 * The gradient and the alpha test go through ParallelRows, so their row functions write only to
 * their own row or to an atomic. Marking edges and adding a mask are plain loops behind checks of
 * format and size.
 */
#include "imaging/core/DIBMasks.h"

#include <algorithm>
#include <atomic>
#include <cmath>

#include "imaging/core/DIBFactory.h"
#include "imaging/core/ParallelRows.h"
#include "imaging/core/Pixels.h"

namespace {

bool IsMask(const CDIBHandle& dib) { return dib && dib->GetBitCount() == 8; }

// The value at a distance from the start of a gradient of this length, negative before it.
uint8_t GradientAt(double distance, double length) {
  double toStart = std::abs(distance), toEnd = std::abs(distance - length);
  // Beyond either end the two distances add up to more than the length; the 1 allows half a pixel
  // of overshoot. With length 100, a distance of -10 gives 10 + 110 and so 255. Inside, the value
  // falls from 255 through 73 halfway to 2 at the end.
  if (toStart + toEnd > length + 1) return toStart < toEnd ? 255 : 0;
  double share = toStart / length;
  return static_cast<uint8_t>(std::lrint(static_cast<float>(std::exp(-share * share / 0.2) * 255)));
}

int SumAround(const uint8_t* pixel) { return pixel[-1] + pixel[0] + pixel[1]; }

bool IsAlphaAll(const CDIBHandle& image, bool opaque) {
  if (!image) return false;
  std::atomic<bool> all = true;
  bool hasAlpha = WithPixels<Bgra32, Rgba64>(*image, [&]<class Pixel>() {
    const typename Pixel::Channel value = opaque ? kFull<Pixel> : 0;
    return ParallelRows(LoopOver(*image), [&](int y, int) {
      if (!all) return;
      const auto* row = PixelRow<Pixel>(*image, y);
      typename Pixel::Channel differing = 0;
      for (int x = 0, width = image->GetWidth(); x < width; ++x) differing |= row[x].alpha ^ value;
      if (differing) all = false;
    });
  });
  return hasAlpha && all;
}

}  // namespace

CDIBHandle CreateGradientMaskDIB(SIZE size, POINT from, POINT to, const Progress& progress) {
  double left = from.x, top = from.y;
  double dx = to.x - left, dy = to.y - top, length = std::hypot(dx, dy);
  // Equal points give a length of 0, which GradientAt would divide by.
  CDIBHandle mask = length > 0 ? NewDIB({.width = size.cx, .height = size.cy, .bits = 8}) : CDIBHandle();
  if (!mask) return {};
  auto report = [&](int y, int) { return y % 10 != 0 || progress.Report(y, size.cy); };
  bool done = ParallelRows({.count = size.cy, .report = report}, [&](int y, int) {
    uint8_t* row = mask->GetRow(y);
    // The dot product over the length is the distance along the gradient: from (0,0) to (30,40),
    // the pixel (50,0) lies at 1500 / 50 = 30.
    for (int x = 0; x < size.cx; ++x)
      row[x] = GradientAt(((x - left) * dx + (y - top) * dy) / length, length);
  });
  return done ? mask : CDIBHandle();
}

bool MarkMaskEdges(const CDIBHandle& mask, const CDIBHandle& target) {
  if (!IsMask(mask) || !IsMask(target) || !mask->IsSameSize(target)) return false;
  for (int y = 1; y < mask->GetHeight() - 1; ++y) {
    const uint8_t *row = mask->GetRow(y), *below = mask->GetRow(y - 1), *above = mask->GetRow(y + 1);
    for (int x = 1; x < mask->GetWidth() - 1; ++x) {
      if (!row[x]) continue;
      int sum = SumAround(below + x) + SumAround(row + x) + SumAround(above + x) - row[x];
      // A sum of 0 means no set neighbours, and 2040 that all eight are full; neither counts as an
      // edge.
      if (sum > 0 && sum < 8 * 255) target->GetRow(y)[x] = 80;
    }
  }
  return true;
}

bool AddMaskToDIB(const CDIBHandle& image, const CDIBHandle& mask) {
  if (!IsMask(mask) || !mask->IsSameSize(image) || image->GetPixelFormat() != kFormat24) return false;
  for (int y = 0; y < image->GetHeight(); ++y) {
    const uint8_t* change = mask->GetRow(y);
    uint8_t* channel = image->GetRow(y);
    // A mask value of 98 changes nothing; a channel of 200 under 128 becomes 230, and 10 under 0
    // stops at 0.
    for (int i = 0, end = 3 * image->GetWidth(); i < end; ++i)
      channel[i] = static_cast<uint8_t>(std::clamp(channel[i] + change[i / 3] - 98, 0, 255));
  }
  return true;
}

bool IsAlphaOpaque(const CDIBHandle& image) { return IsAlphaAll(image, true); }
bool IsAlphaTransparent(const CDIBHandle& image) { return IsAlphaAll(image, false); }
