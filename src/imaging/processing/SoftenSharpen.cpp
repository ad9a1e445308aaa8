/*
 * Runs a 3 by 3 weighted filter over an image; softening and sharpening differ only in the weights
 * made from the amount. The exported functions meet in Filter, which checks the arguments and
 * picks the pixel type. FilterPixels then goes through the rows, FilterRow sees to one row's ends
 * and alpha, and FilterValues does the sums on bare channel values. Separate images without a
 * callback are filtered in parallel, others row by row with copies of the rows about to be
 * overwritten.
 */
#include "imaging/processing/SoftenSharpen.h"

#include <algorithm>
#include <bit>
#include <vector>

#include "imaging/core/DIBFactory.h"
#include "imaging/core/ParallelRows.h"
#include "imaging/core/Pixels.h"
#include "platform/Wide.h"

namespace {

// What a pixel counts, and its neighbourhood of weights 1 2 1, 2 4 2, 1 2 1. Together they are the divisor.
struct Weights {
  int centre, around;

  int Divisor() const { return centre + 16 * around; }
};

// The neighbourhood already gives the pixel itself a weight of 4. Amount 0 has centre 46, so the
// pixel counts 50 of 62; amount 100 has centre -4, so it counts nothing and its neighbours share
// 12. Integer halving makes amounts 1 and 2 alike.
constexpr Weights Softening(int amount) { return {.centre = (100 - amount) / 2 - 4, .around = 1}; }
// Here the neighbours are subtracted: amount 0 gives the pixel 70 over a divisor of 58, amount 100
// gives it 20 over 8.
constexpr Weights Sharpening(int amount) { return {.centre = (140 - amount) / 2 + 4, .around = -1}; }

// The channel values of three rows from one on whose neighbours exist, `step` values apart.
template <class Channel>
struct Rows {
  const Channel *above, *here, *below;
};

// All sums fit 16 bits, and so does a multiplier that divides them exactly.
WIDE void FilterValues(const Rows<uint8_t>& rows, int step, uint8_t* out, int count, Weights weights) {
  const int divisor = weights.Divisor(), shift = std::bit_width(divisor - 1u) - 1;
  // Rounded up, so that exact multiples don't come out one short. Softening by 0 has divisor 62,
  // shift 5 and multiplier 33826; a pixel of 100 among zeros totals 5031, and 5031 * 33826 >> 16
  // >> 5 is 81.
  const auto multiplier = static_cast<uint16_t>(((65536u << shift) + divisor - 1) / divisor);
  const auto centre = static_cast<int16_t>(weights.centre), around = static_cast<int16_t>(weights.around),
             half = static_cast<int16_t>(divisor / 2);
  const uint8_t *above = rows.above, *here = rows.here, *below = rows.below;
  for (int i = 0; i < count; ++i) {
    auto column = [=](int at) { return static_cast<int16_t>(above[at] + 2 * here[at] + below[at]); };
    auto sum = static_cast<int16_t>(column(i - step) + 2 * column(i) + column(i + step));
    auto total = static_cast<int16_t>(sum * around + here[i] * centre + half);
    // Sharpening can bring a dark pixel among bright ones below zero, which as unsigned would
    // become a large value.
    auto positive = static_cast<uint16_t>(total > 0 ? total : 0);
    auto value = static_cast<uint16_t>(static_cast<uint16_t>(uint32_t{positive} * multiplier >> 16) >> shift);
    out[i] = static_cast<uint8_t>(value < 255 ? value : 255);
  }
}

// Totals here reach 65535 * 74 + 29, too much for the 16-bit arithmetic above, hence int sums and
// a float division.
WIDE void FilterValues(const Rows<uint16_t>& rows, int step, uint16_t* out, int count, Weights weights) {
  const int divisor = weights.Divisor();
  const uint16_t *above = rows.above, *here = rows.here, *below = rows.below;
  for (int i = 0; i < count; ++i) {
    auto column = [=](int at) { return above[at] + 2 * here[at] + below[at]; };
    int sum = column(i - step) + 2 * column(i) + column(i + step);
    int total = sum * weights.around + here[i] * weights.centre + divisor / 2;
    // The sums have 23 bits at most: a float's quotient never reaches the next whole number.
    int value = static_cast<int>(static_cast<float>(total) / static_cast<float>(divisor));
    out[i] = static_cast<uint16_t>(std::clamp(value, 0, 65535));
  }
}

// `out` may not be the row `here` or `above`: their values are read again for the next pixel to
// the right.
template <class Pixel>
void FilterRow(const Pixel* above, const Pixel* here, const Pixel* below, Pixel* out, int width,
               Weights weights) {
  using Channel = typename Pixel::Channel;
  constexpr int kStep = sizeof(Pixel) / sizeof(Channel);
  auto second = [](auto* row) { return reinterpret_cast<const Channel*>(row + 1); };
  out[0] = here[0];
  out[width - 1] = here[width - 1];
  if (width < 3) return;
  FilterValues({second(above), second(here), second(below)}, kStep, reinterpret_cast<Channel*>(out + 1),
               kStep * (width - 2), weights);
  // The filter ran over alpha as well, so the original is put back.
  if constexpr (kStep == 4)
    for (int x = 1; x < width - 1; ++x) out[x].alpha = here[x].alpha;
}

template <class Pixel>
bool FilterPixels(const CDIB& source, const CDIB& result, Weights weights, const Progress& progress) {
  const int width = source.GetWidth(), height = source.GetHeight();
  auto from = [&](int y) { return PixelRow<Pixel>(source, y); };
  auto to = [&](int y) { return PixelRow<Pixel>(result, y); };
  auto copy = [&](int y) {
    if (from(y) != to(y)) std::copy_n(from(y), width, to(y));
  };
  if (height < 4) {
    for (int y = 0; y < height; ++y) copy(y);
    return true;
  }
  copy(0);
  // Parallel rows read neighbours that another thread could be writing, so this way needs separate
  // images.
  if (!progress.callback && from(0) != to(0)) {
    RowLoop inner = LoopOver(source);
    inner.count = height - 2;
    ParallelRows(
        inner, [&](int y, int) { FilterRow(from(y), from(y + 1), from(y + 2), to(y + 1), width, weights); });
  } else {
    // The result may be the source: what has been overwritten is kept beside it.
    std::vector<Pixel> above(from(0), from(0) + width), here(width);
    for (int y = 1; y < height - 1; ++y) {
      if (!progress.Report(y, height)) return false;
      std::copy_n(from(y), width, here.data());
      FilterRow<Pixel>(above.data(), here.data(), from(y + 1), to(y), width, weights);
      // The saved row y becomes the row above for y + 1, and the older buffer is free for the next
      // copy.
      above.swap(here);
    }
  }
  copy(height - 1);
  return true;
}

// The images' pixels are one of these.
template <class... Pixels>
bool Filter(const CDIBHandle& source, const CDIBHandle& result, int amount, Weights (*weigh)(int),
            const Progress& progress) try {
  // The range check also keeps the divisor positive: sharpening by 116 would make it zero.
  if (!source || !result || amount < 0 || amount > 100 || !result->HasShape(source->GetShape())) return false;
  return WithPixels<Pixels...>(
      *source, [&]<class Pixel>() { return FilterPixels<Pixel>(*source, *result, weigh(amount), progress); });
} catch (const std::bad_alloc&) {
  return false;
}

CDIBHandle FilterToNew(const CDIBHandle& source, int amount, Weights (*weigh)(int),
                       const Progress& progress) {
  if (!source) return {};
  CDIBHandle result = NewDIB(source->GetShape());
  // Filter also turns down a null result from NewDIB, and a partly filled image is dropped when it
  // fails.
  return Filter<Bgr24, Rgba64, Grey16>(source, result, amount, weigh, progress) ? result : CDIBHandle();
}

}  // namespace

CDIBHandle SoftenDIB(const CDIBHandle& source, int amount, const Progress& progress) {
  return FilterToNew(source, amount, Softening, progress);
}
CDIBHandle SharpenDIB(const CDIBHandle& source, int amount, const Progress& progress) {
  return FilterToNew(source, amount, Sharpening, progress);
}

HBITMAP SoftenDIBToBitmap(const CDIBHandle& source, int amount, const Progress& progress) {
  CDIBHandle soft = SoftenDIB(source, amount, progress);
  return soft ? soft->CreateDIBSection() : nullptr;
}
HBITMAP SharpenDIBToBitmap(const CDIBHandle& source, int amount, const Progress& progress) {
  CDIBHandle sharp = SharpenDIB(source, amount, progress);
  return sharp ? sharp->CreateDIBSection() : nullptr;
}

bool IP_Soften24(const CDIBHandle& source, const CDIBHandle& result, int amount, const Progress& progress) {
  return Filter<Bgr24>(source, result, amount, Softening, progress);
}
bool IP_Soften64(const CDIBHandle& source, const CDIBHandle& result, int amount, const Progress& progress) {
  return Filter<Rgba64>(source, result, amount, Softening, progress);
}
bool IP_Sharpen24(const CDIBHandle& source, const CDIBHandle& result, int amount, const Progress& progress) {
  return Filter<Bgr24>(source, result, amount, Sharpening, progress);
}
bool IP_Sharpen64(const CDIBHandle& source, const CDIBHandle& result, int amount, const Progress& progress) {
  return Filter<Rgba64>(source, result, amount, Sharpening, progress);
}
