/*
 * Changes or compares whole images row by row. Each image operation checks the formats, makes a
 * target shaped like its first image and gives ForEachRow a lambda that fills one row; ForEachRow
 * reports progress and answers an empty handle when told to stop. Rows run one after another,
 * which lets DeriveToneCurveDIB add up its sums without locks; it uses the same loop only to read,
 * then writes a text file. Work that depends on a byte alone is put into tables before the loop.
 */
#include "imaging/core/ToneCompare.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <fstream>

#include "imaging/core/DIBFactory.h"
#include "imaging/core/HSL.h"
#include "imaging/core/Pixels.h"

namespace {

// Calls row(y) for each row in memory order, and answers the image, or nothing once the work is to stop.
template <class Row>
CDIBHandle ForEachRow(const CDIBHandle& dib, const Progress& progress, const Row& row) {
  // Lets callers pass on the result of NewDIB unchecked: with an empty handle no row is touched.
  if (!dib) return {};
  int height = dib->GetHeight();
  for (int y = 0; y < height; ++y) {
    row(y);
    // Reports after the row but with its index, so the last report is height - 1 of height.
    if (!progress.Report(y, height)) return {};
  }
  return dib;
}

bool HasFormat(const CDIBHandle& dib, DIBPixelFormat format) {
  return dib && dib->GetPixelFormat() == format;
}

// The adjusted image may be larger because the loops run over the size of the unadjusted one. Rows
// are matched by their index in memory, so the surplus is ignored.
bool CanCompare(const CDIBHandle& unadjusted, const CDIBHandle& adjusted, int bits) {
  return unadjusted && adjusted && unadjusted->GetBitCount() == bits && adjusted->GetBitCount() == bits &&
         adjusted->GetWidth() >= unadjusted->GetWidth() && adjusted->GetHeight() >= unadjusted->GetHeight();
}

}  // namespace

CDIBHandle ApplyOutputLevelsDIB(const CDIBHandle& source, float gamma, uint32_t high, int32_t low,
                                const Progress& progress) {
  if (!HasFormat(source, kFormat24)) return {};
  // The range is divided by 256, so that 255 comes out one lower.
  float scale = (static_cast<float>(high) - static_cast<float>(low)) * (1 / 256.f);
  std::array<uint8_t, 256> table;
  for (int i = 0; i < 256; ++i) {
    // With gamma 2, low 0 and high 255, level 64 gives 127.25, and the added half makes the
    // cut-off round it to 127. A gamma above 1 brightens the middle levels.
    double value = std::pow(i * (1 / 255.0), 1.0 / gamma) * 255 * scale + low + 0.5;
    // Limited before the cast, since converting a double that doesn't fit a byte is undefined; a
    // negative `low` can lead there.
    table[i] = static_cast<uint8_t>(std::clamp(value, 0.0, 255.0));
  }
  CDIBHandle target = NewDIB(source->GetShape());
  return ForEachRow(target, progress, [&](int y) {
    const uint8_t* from = source->GetRow(y);
    // All three channels go through the same table, and only the bytes of the pixels are written,
    // not the padding of the row.
    std::transform(from, from + 3 * source->GetWidth(), target->GetRow(y),
                   [&](uint8_t i) { return table[i]; });
  });
}

namespace {

// What removing a cast divides blue, green and red by.
std::array<double, 3> GetCastFactors(int32_t amount, const uint8_t* reference) {
  // The weights add up to 1024, which the shift divides out. At least 1, so that a black reference
  // causes no division by zero.
  int light = std::max((601 * reference[1] + 306 * reference[2] + 117 * reference[0]) >> 10, 1);
  std::array<double, 3> factors;
  // At 0 per cent each factor is 1; at 100 it is the channel's ratio to the brightness. A
  // reference of 100, 150, 200 has brightness 159, so its red factor is about 1.26, and dividing
  // 200 by that gives about 159, as for the other two.
  for (int i = 0; i < 3; ++i) factors[i] = (double{1} * reference[i] / light - 1) * (amount * 0.01) + 1;
  return factors;
}

template <class Channel>
Channel RemoveCast(Channel value, double factor) {
  // Minus one cast to an unsigned channel is its largest value, 255 or 65535.
  constexpr double kFull = static_cast<Channel>(-1);
  // A factor of 0 makes 1 / factor infinite. Zero times that is not a number and would slip
  // through the clamp, while other values are limited to the full level.
  if (value == 0) return 0;  // also where the factor is 0
  return static_cast<Channel>(std::clamp(value * (1 / factor), 0.0, kFull));
}

}  // namespace

CDIBHandle RemoveColorCastDIB(const CDIBHandle& source, int32_t amount, const uint8_t* reference,
                              const Progress& progress) {
  // Worked out before the format is checked, so `reference` must hold three bytes even for an
  // image that is then refused.
  auto factors = GetCastFactors(amount, reference);
  CDIBHandle target;
  if (HasFormat(source, kFormat24)) {
    // Each channel has its own factor and hence its own table. The 64-bit branch calculates each
    // pixel directly instead.
    std::array<std::array<uint8_t, 256>, 3> tables;
    for (int i = 0; i < 3; ++i)
      for (int value = 0; value < 256; ++value) tables[i][value] = RemoveCast<uint8_t>(value, factors[i]);
    target = NewDIB(source->GetShape());
    return ForEachRow(target, progress, [&](int y) {
      const uint8_t* from = source->GetRow(y);
      uint8_t* to = target->GetRow(y);
      for (int x = 0; x < source->GetWidth(); ++x, from += 3, to += 3)
        for (int i = 0; i < 3; ++i) to[i] = tables[i][from[i]];
    });
  }
  if (!HasFormat(source, kFormat64)) return {};
  target = NewDIB(source->GetShape());
  return ForEachRow(target, progress, [&](int y) {
    // The factors are in the order blue, green, red but the pixel starts with red, so they are
    // matched by name. Alpha is carried over unchanged.
    auto [blue, green, red] = factors;
    const auto* from = PixelRow<Rgba64>(*source, y);
    auto* to = PixelRow<Rgba64>(*target, y);
    for (int x = 0; x < source->GetWidth(); ++x)
      to[x] = {RemoveCast(from[x].red, red), RemoveCast(from[x].green, green), RemoveCast(from[x].blue, blue),
               from[x].alpha};
  });
}

// Takes the same path as a 24-bit pixel, so the colour agrees with what the image would show. The
// factors are complete before anything is written, so `color` may be `reference` itself.
uint8_t* GetCastRemovedColor(uint8_t* color, int32_t amount, const uint8_t* reference) {
  auto factors = GetCastFactors(amount, reference);
  for (int i = 0; i < 3; ++i) color[i] = RemoveCast(reference[i], factors[i]);
  return color;
}

// The and of the three bytes is 255 only if all of them are; below, the or is 0 only if all are 0.
bool IsWhitePixel(const uint8_t* bgr) { return (bgr[0] & bgr[1] & bgr[2]) == 255; }
bool IsBlackPixel(const uint8_t* bgr) { return (bgr[0] | bgr[1] | bgr[2]) == 0; }

CDIBHandle MarkClippedPixelsDIB(const CDIBHandle& unadjusted, const CDIBHandle& adjusted, COLORREF highlight,
                                COLORREF shadow, const Progress& progress) {
  if (!CanCompare(unadjusted, adjusted, 24)) return {};
  // Taken apart into the byte order of a 24-bit pixel, so that either colour can be copied like a
  // pixel.
  const uint8_t bright[] = {GetBValue(highlight), GetGValue(highlight), GetRValue(highlight)};
  const uint8_t dark[] = {GetBValue(shadow), GetGValue(shadow), GetRValue(shadow)};
  CDIBHandle target = NewDIB(unadjusted->GetShape());
  return ForEachRow(target, progress, [&](int y) {
    const uint8_t *before = unadjusted->GetRow(y), *after = adjusted->GetRow(y);
    uint8_t* to = target->GetRow(y);
    for (int x = 0; x < target->GetWidth(); ++x, before += 3, after += 3, to += 3) {
      const uint8_t* shown = after;
      // Only pixels that the adjustment drove to the end are marked: 250, 250, 250 turned into
      // 255, 255, 255 shows the highlight colour, but one that was white before stays white.
      if (IsWhitePixel(after) && !IsWhitePixel(before)) shown = bright;
      if (IsBlackPixel(after) && !IsBlackPixel(before)) shown = dark;
      std::copy_n(shown, 3, to);
    }
  });
}

namespace {

// Rounds and stops at 255: a difference of 3 with gain 10 gives 30, one of 30 gives 255. The
// difference must not be negative.
uint8_t Amplify(double difference, uint32_t gain) {
  return static_cast<uint8_t>(std::min(difference * gain + 0.5, 255.0));
}

// Each difference of two rows of bytes, times the gain.
void CompareBytes(const uint8_t* before, const uint8_t* after, uint8_t* to, int count, uint32_t gain) {
  for (int x = 0; x < count; ++x) to[x] = Amplify(std::abs(before[x] - after[x]), gain);
}

// Hue, saturation or lightness, by mode.
float GetComponent(const uint8_t* bgr, uint32_t mode) {
  // The mode is the index into this array, so it must be below 3; CompareDIB sends
  // kCompareChannels elsewhere and refuses what lies beyond.
  float hsl[3];
  RGBToHSL8(bgr[2], bgr[1], bgr[0], hsl[0], hsl[1], hsl[2]);
  return hsl[mode];
}

}  // namespace

CDIBHandle CompareDIB(const CDIBHandle& unadjusted, const CDIBHandle& adjusted, uint32_t gain, uint32_t mode,
                      const Progress& progress) {
  // The mode is checked only for 24 bits; with 8 bits the bytes are compared directly, whatever
  // the mode.
  bool grey = CanCompare(unadjusted, adjusted, 8);
  if (!grey && (!CanCompare(unadjusted, adjusted, 24) || mode > kCompareChannels)) return {};
  CDIBHandle target = NewDIB(unadjusted->GetShape());
  return ForEachRow(target, progress, [&](int y) {
    const uint8_t *before = unadjusted->GetRow(y), *after = adjusted->GetRow(y);
    int width = target->GetWidth();
    if (grey || mode == kCompareChannels)
      return CompareBytes(before, after, target->GetRow(y), width * target->GetBytesPerPixel(), gain);
    auto* to = PixelRow<Bgr24>(*target, y);
    for (int x = 0; x < width; ++x, before += 3, after += 3) {
      float change = GetComponent(after, mode) - GetComponent(before, mode);
      // A change of 0.1 with gain 2 shows as 51. Its sign picks the channel below, and no change
      // leaves the pixel black.
      uint8_t shown = Amplify(std::abs(change) * 255, gain);
      to[x] = {.blue = 0, .green = change > 0 ? shown : uint8_t{0}, .red = change < 0 ? shown : uint8_t{0}};
    }
  });
}

bool DeriveToneCurveDIB(const CDIBHandle& first, const CDIBHandle& second, const Progress& progress) {
  if (!CanCompare(first, second, 24)) return false;
  // The weights add up to 1 and the result is cut off, so it stays from 0 to 255 and can index the
  // arrays.
  auto getLight = [](Bgr24 p) { return static_cast<int>(0.3 * p.red + 0.59 * p.green + 0.11 * p.blue); };
  std::array<int64_t, 256> sums = {}, counts = {};
  // The first image is passed only for its height and as the sign of success; the rows are read,
  // not written.
  CDIBHandle done = ForEachRow(first, progress, [&](int y) {
    const Bgr24 *from = PixelRow<Bgr24>(*first, y), *to = PixelRow<Bgr24>(*second, y);
    for (int x = 0; x < first->GetWidth(); ++x) {
      int light = getLight(from[x]);
      sums[light] += getLight(to[x]);
      ++counts[light];
    }
  });
  if (!done) return false;

  // Opened only after all rows are counted, so a stopped run leaves an earlier file as it was.
  std::ofstream file("Curve.txt");
  int64_t mean = 0;
  for (int i = 0; i < 255; ++i) {  // pure white has no place in the curve
    // A brightness that doesn't occur repeats the mean of the one before it, and those ahead of
    // the first that occurs get 0. If 10 has mean 20 and 11 is missing, both lines say 20.
    if (counts[i] > 0) mean = sums[i] / counts[i];
    file << mean << "\n";
  }
  // Flushing first makes a failure to write the buffered text count in the answer.
  return !!file.flush();
}
