#include "develop/light/TuningSteps.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdlib>

#include "platform/Wide.h"

namespace {

// To the nearest integer, in single precision.
[[gnu::always_inline]] inline int Round(double value, TuningRange range) {
  const auto least = static_cast<float>(range.least), most = static_cast<float>(range.most);
  return static_cast<int>(std::nearbyint(std::min(std::max(static_cast<float>(value), least), most)));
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
