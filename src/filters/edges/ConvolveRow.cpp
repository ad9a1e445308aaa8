#include "filters/edges/ConvolveRow.h"

#include <cstdlib>
#include <cstring>

#include "platform/Wide.h"

namespace {

WIDE void AddNarrow(int16_t* __restrict sums, const uint8_t* const* from, const int32_t* weights,
                    int length) {
  const uint8_t *p = from[0], *q = from[1], *r = from[2], *s = from[3], *t = from[4];
  auto a = static_cast<int16_t>(weights[0]), b = static_cast<int16_t>(weights[1]),
       c = static_cast<int16_t>(weights[2]), d = static_cast<int16_t>(weights[3]),
       e = static_cast<int16_t>(weights[4]);
  for (int i = 0; i < length; ++i)
    sums[i] = static_cast<int16_t>(sums[i] + a * p[i] + b * q[i] + c * r[i] + d * s[i] + e * t[i]);
}
WIDE void AddMiddle(int32_t* sums, const uint8_t* from, int32_t weight, int length) {
  for (int i = 0; i < length; ++i) sums[i] += weight * from[i];
}

// A quotient of integers below 2^24 (2^53) that isn't whole is too far from the next whole one for a float (a
// double) to round it there, so cutting it off is exact.
WIDE void FinishNarrow(const int16_t* sums, uint8_t* to, float divisor, float offset, int length) {
  for (int i = 0; i < length; ++i) {
    float value = static_cast<float>(static_cast<int>(sums[i] / divisor)) + offset;
    to[i] = static_cast<uint8_t>(std::clamp(value, 0.0F, 255.0F));
  }
}
WIDE void FinishMiddle(const int32_t* sums, uint8_t* to, double divisor, double offset, int length) {
  for (int i = 0; i < length; ++i) {
    double value = static_cast<int>(sums[i] / divisor) + offset;
    to[i] = static_cast<uint8_t>(static_cast<int>(std::clamp(value, 0.0, 255.0)));
  }
}

uint8_t Finished(int64_t sum, int64_t divisor, int offset) {
  return static_cast<uint8_t>(std::clamp<int64_t>(sum / divisor + offset, 0, 255));
}

}  // namespace

ConvolvedRow::ConvolvedRow(std::span<const int32_t> weights, int side, int divisor, int offset)
    : m_offset(offset) {
  int taps = 0;
  for (int i = 0; i < side * side; ++i) {
    if (weights[i] == 0) continue;
    if (taps % kTaps == 0) m_taps.emplace_back();
    m_taps.back().rows[taps % kTaps] = i / side;
    m_taps.back().columns[taps % kTaps] = i % side;
    m_taps.back().weights[taps++ % kTaps] = weights[i];
  }
  int64_t sum = 0, largest = 0;
  for (int64_t weight : weights) sum += weight, largest += std::abs(weight) * 255;
  m_divisor = divisor != 0 && divisor != 1 ? divisor : sum != 0 ? sum : 1;
  m_width = largest <= INT16_MAX ? Width::kNarrow : largest <= INT32_MAX ? Width::kMiddle : Width::kWide;
  for (int i = 0; i < 256; ++i) m_flat[i] = Finished(i * sum, m_divisor, offset);
}

void ConvolvedRow::Begin(Sums& sums, int length) const {
  constexpr size_t kSizes[] = {sizeof(int16_t), sizeof(int32_t), sizeof(int64_t)};
  std::memset(&sums, 0, kSizes[static_cast<int>(m_width)] * length);
}

void ConvolvedRow::Add(Sums& sums, const uint8_t* const* from, const int32_t* weights, int length) const {
  if (m_width == Width::kNarrow) return AddNarrow(sums.narrow, from, weights, length);
  for (int tap = 0; tap < kTaps; ++tap) {
    if (m_width == Width::kMiddle)
      AddMiddle(sums.middle, from[tap], weights[tap], length);
    else
      for (int i = 0; i < length; ++i) sums.wide[i] += int64_t{weights[tap]} * from[tap][i];
  }
}

void ConvolvedRow::Finish(const Sums& sums, uint8_t* to, int length) const {
  auto divisor = static_cast<double>(m_divisor);
  switch (m_width) {
    case Width::kNarrow:
      return FinishNarrow(sums.narrow, to, static_cast<float>(divisor), static_cast<float>(m_offset), length);
    case Width::kMiddle: return FinishMiddle(sums.middle, to, divisor, m_offset, length);
    case Width::kWide:
      for (int i = 0; i < length; ++i) to[i] = Finished(sums.wide[i], m_divisor, m_offset);
  }
}
