#include "imaging/processing/ImageStatistics.h"

#include <atomic>

#include "imaging/core/ParallelRows.h"
#include "imaging/core/Pixels.h"

namespace {

template <class Pixel>
int GetMeanBrightness(const CDIB& image, const CDIBHandle& mask) {
  const int width = image.GetWidth(), maskBits = mask ? mask->GetBitCount() : 0;
  std::atomic<int64_t> sum = 0, count = 0;
  ParallelRows(LoopOver(image), [&](int y, int) {
    const auto* row = PixelRow<Pixel>(image, y);
    auto add = [&](const auto& counts) {
      int64_t rowSum = 0;
      int rowCount = 0;
      for (int x = 0; x < width; ++x) {
        if (!counts(x)) continue;
        rowSum += (row[x].red + row[x].green + row[x].blue) / 3;
        ++rowCount;
      }
      sum += rowSum;
      count += rowCount;
    };
    const uint8_t* marks = mask ? mask->GetRow(y) : nullptr;
    if (marks && maskBits == 8) return add([=](int x) { return marks[x] != 0; });
    if (marks && maskBits == 16) return add([=](int x) { return (marks[2 * x] | marks[2 * x + 1]) != 0; });
    add([](int) { return true; });
  });
  return count == 0 ? 0 : static_cast<int>(sum / count);
}

}  // namespace

int GetMeanBrightness24(const CDIBHandle& image, const CDIBHandle& mask) {
  if (!image || image->GetPixelFormat() != kFormat24) return -1;
  if (mask && (mask->GetBitCount() != 8 || mask->GetWidth() < image->GetWidth() ||
               mask->GetHeight() < image->GetHeight()))
    return -1;
  return GetMeanBrightness<Bgr24>(*image, mask);
}

int GetMeanBrightness64(const CDIBHandle& image, const CDIBHandle& mask) {
  if (!image || image->GetPixelFormat() != kFormat64) return -1;
  bool isMask = mask && (mask->GetBitCount() == 8 || mask->GetBitCount() == 16);
  if (isMask && mask->GetWidth() < image->GetWidth()) return -1;
  return GetMeanBrightness<Rgba64>(*image, mask);
}

COLORREF GetAverageColor24(const CDIBHandle& image) {
  if (!image || image->GetPixelFormat() != kFormat24) return 0;
  int width = image->GetWidth(), height = image->GetHeight();
  if (width == 0 || height == 0) return 0;
  int64_t red = 0, green = 0, blue = 0;
  for (int y = 0; y < height; ++y) {
    const auto* row = PixelRow<Bgr24>(*image, y);
    int64_t rowRed = 0, rowGreen = 0, rowBlue = 0;
    for (int x = 0; x < width; ++x) {
      rowRed += row[x].red;
      rowGreen += row[x].green;
      rowBlue += row[x].blue;
    }
    red += rowRed / width;
    green += rowGreen / width;
    blue += rowBlue / width;
  }
  return static_cast<COLORREF>(red / height | green / height << 8 | blue / height << 16);
}
