#include "develop/light/TuningSteps.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <numeric>

#include "platform/Wide.h"

namespace {

constexpr int kDifferences = 512;  // of two bytes, from -256 on

// To the nearest integer, in single precision.
[[gnu::always_inline]] inline int Round(double value, TuningRange range) {
  const auto least = static_cast<float>(range.least), most = static_cast<float>(range.most);
  return static_cast<int>(std::nearbyint(std::min(std::max(static_cast<float>(value), least), most)));
}

template <class Pixel>
[[gnu::always_inline]] inline void Load(const Pixel* pixels, TuningSamples<Pixel>& samples, int count) {
  for (int x = 0; x < count; ++x)
    if constexpr (std::tuple_size_v<TuningSamples<Pixel>> == 1)
      samples[0][x] = pixels[x].grey;
    else
      samples[0][x] = pixels[x].red, samples[1][x] = pixels[x].green, samples[2][x] = pixels[x].blue;
}
template <class Pixel>
[[gnu::always_inline]] inline void Store(const TuningSamples<Pixel>& samples, Pixel* pixels, int count) {
  auto get = [&](int channel, int x) {
    return static_cast<typename Pixel::Channel>(std::min(std::max(samples[channel][x], 0), kFull<Pixel>));
  };
  for (int x = 0; x < count; ++x)
    if constexpr (std::tuple_size_v<TuningSamples<Pixel>> == 1)
      pixels[x].grey = get(0, x);
    else
      pixels[x].red = get(0, x), pixels[x].green = get(1, x), pixels[x].blue = get(2, x);
}

// The level of a pixel's brightness, as GetTuningLuma and rounding have it: a float holds both numbers, and
// their quotient lies in the middle of two levels only where it does.
WIDE void GetLevels(const Bgr24* pixels, int* levels, int count) {
  for (int x = 0; x < count; ++x) {
    const int sum = 7152 * pixels[x].green + 2126 * pixels[x].red + 722 * pixels[x].blue;
    levels[x] = static_cast<int>(std::nearbyint(static_cast<float>(sum) / 10000.0F));
  }
}

WIDE void AddChanges(uint8_t* samples, const int16_t* changes, int count) {
  for (int i = 0; i < count; ++i) {
    const auto sample = static_cast<int16_t>(samples[i] + changes[i]);
    samples[i] = static_cast<uint8_t>(std::min<int16_t>(std::max<int16_t>(sample, 0), 255));
  }
}

// Of two samples, as shares of the full one.
template <int kFull>
[[gnu::always_inline]] inline int Multiply(int a, int b) {
  return static_cast<int>(static_cast<uint32_t>(a) * static_cast<uint32_t>(b) / kFull);
}

template <int kFull>
[[gnu::always_inline]] inline void Soften(int* samples, const int* blurred, const double* weights,
                                          const SoftFocusAmounts& amounts, int count) {
  constexpr TuningRange kRange = {0, kFull};
  const auto [mix, screen, hardLight] = amounts;
  for (int x = 0; x < count; ++x) {
    const double share = mix * weights[x];
    samples[x] = Round(blurred[x] * share + (1 - share) * samples[x], kRange);
  }
  if (screen != 0) {
    for (int x = 0; x < count; ++x) {
      const int sample = samples[x], more = blurred[x] - Multiply<kFull>(sample, blurred[x]);
      samples[x] = Round(more * (screen * weights[x]) + sample, kRange);
    }
  }
  if (hardLight != 0) {
    for (int x = 0; x < count; ++x) {
      const int sample = samples[x], top = blurred[x], product = Multiply<kFull>(sample, top);
      const int lit = top > kFull / 2 ? 2 * (sample + top - product) - kFull : 2 * product;
      samples[x] = Round((lit - sample) * (hardLight * weights[x]) + sample, kRange);
    }
  }
}

}  // namespace

WIDE void LoadSamples(const Grey8* pixels, TuningSamples<Grey8>& samples, int count) {
  Load(pixels, samples, count);
}
WIDE void LoadSamples(const Grey16* pixels, TuningSamples<Grey16>& samples, int count) {
  Load(pixels, samples, count);
}
WIDE void LoadSamples(const Bgr24* pixels, TuningSamples<Bgr24>& samples, int count) {
  Load(pixels, samples, count);
}
WIDE void LoadSamples(const Rgba64* pixels, TuningSamples<Rgba64>& samples, int count) {
  Load(pixels, samples, count);
}
WIDE void StoreSamples(const TuningSamples<Grey8>& samples, Grey8* pixels, int count) {
  Store(samples, pixels, count);
}
WIDE void StoreSamples(const TuningSamples<Grey16>& samples, Grey16* pixels, int count) {
  Store(samples, pixels, count);
}
WIDE void StoreSamples(const TuningSamples<Bgr24>& samples, Bgr24* pixels, int count) {
  Store(samples, pixels, count);
}
WIDE void StoreSamples(const TuningSamples<Rgba64>& samples, Rgba64* pixels, int count) {
  Store(samples, pixels, count);
}

WIDE void GetTuningLuma(const int* red, const int* green, const int* blue, double* luma, int count) {
  for (int x = 0; x < count; ++x) luma[x] = 0.7152 * green[x] + 0.2126 * red[x] + 0.0722 * blue[x];
}

WIDE void AddClarity(int* samples, const int* blurred, const double* weights, const double* details,
                     TuningRange range, int count) {
  for (int x = 0; x < count; ++x) {
    const int difference = samples[x] - blurred[x];
    const double detail = details[std::abs(difference)];
    // A change that is too large for an integer reaches beyond the range from anywhere.
    const TuningRange far = {-(1 << 22), 1 << 22};
    const int change = Round((difference < 0 ? -detail : detail) * weights[x], far);
    samples[x] = std::min(std::max(samples[x] + change, range.least), range.most);
  }
}

std::vector<int16_t> MakeClarityChanges(double amount, const double* midtones, const double* details) {
  std::vector<int16_t> changes(256 * kDifferences);
  const int blurred[256] = {};
  for (int level = 0; level < 256; ++level) {
    int samples[256];
    std::iota(samples, samples + 256, 0);
    const std::vector<double> weights(256, amount * midtones[level]);
    AddClarity(samples, blurred, weights.data(), details, {INT32_MIN, INT32_MAX}, 256);
    int16_t* none = &changes[level * kDifferences + 256];
    for (int i = 0; i < 256; ++i) {
      none[i] = static_cast<int16_t>(std::clamp(samples[i] - i, -255, 255));
      none[-i] = static_cast<int16_t>(-none[i]);
    }
  }
  return changes;
}

// Looking up takes one pixel after the other; all else is done to many at once.
void ClarifyPixels(Bgr24* pixels, const Bgr24* blurred, const int16_t* changes, int count) {
  int levels[kTuningBlock];
  int16_t found[3 * kTuningBlock];
  GetLevels(pixels, levels, count);
  for (int x = 0; x < count; ++x) {
    const int16_t* none = changes + levels[x] * kDifferences + 256;
    found[3 * x] = none[pixels[x].blue - blurred[x].blue];
    found[3 * x + 1] = none[pixels[x].green - blurred[x].green];
    found[3 * x + 2] = none[pixels[x].red - blurred[x].red];
  }
  AddChanges(&pixels->blue, found, 3 * count);
}

WIDE void SoftenFocus(int* samples, const int* blurred, const double* weights,
                      const SoftFocusAmounts& amounts, int full, int count) {
  if (full == 255)
    Soften<255>(samples, blurred, weights, amounts, count);
  else
    Soften<65535>(samples, blurred, weights, amounts, count);
}

void ConvertColors(int* red, int* green, int* blue, const TuningColors& colors, int count) {
  const TuningRange range = {0, static_cast<int>(colors.encoding.size()) - 1};
  for (int x = 0; x < count; ++x) {
    const double light[] = {double{1} * colors.decoding[red[x]], double{1} * colors.decoding[green[x]],
                            double{1} * colors.decoding[blue[x]]};
    auto convert = [&](const double(&row)[3]) {
      return colors.encoding[Round(row[0] * light[0] + row[1] * light[1] + row[2] * light[2], range)];
    };
    red[x] = convert(colors.rows[0]), green[x] = convert(colors.rows[1]), blue[x] = convert(colors.rows[2]);
  }
}

WIDE void DrawTowards(int target, int* samples, const double* shares, int full, int count) {
  for (int x = 0; x < count; ++x)
    samples[x] = Round(target * shares[x] + samples[x] * (1 - shares[x]), {0, full});
}
