#include "filters/edges/ConvolveRow.h"

#include <cstdlib>
#include <cstring>

#include "imaging/core/Wide.h"

WIDE static void AddNarrow(int16_t* sums, const BYTE* from, int16_t weight, int length) {
  for (int i = 0; i < length; ++i) sums[i] = static_cast<int16_t>(sums[i] + weight * from[i]);
}
WIDE static void AddMiddle(int32_t* sums, const BYTE* from, int32_t weight, int length) {
  for (int i = 0; i < length; ++i) sums[i] += weight * from[i];
}

// A quotient of integers below 2^24 (2^53) that isn't whole is too far from the next whole one for a float (a
// double) to round it there, so cutting it off is exact.
WIDE static void FinishNarrow(const int16_t* sums, BYTE* to, float divisor, float offset, int length) {
  for (int i = 0; i < length; ++i) {
    float value = static_cast<float>(static_cast<int>(sums[i] / divisor)) + offset;
    to[i] = static_cast<BYTE>(std::clamp(value, 0.0F, 255.0F));
  }
}
WIDE static void FinishMiddle(const int32_t* sums, BYTE* to, double divisor, double offset, int length) {
  for (int i = 0; i < length; ++i) {
    double value = static_cast<int>(sums[i] / divisor) + offset;
    to[i] = static_cast<BYTE>(static_cast<int>(std::clamp(value, 0.0, 255.0)));
  }
}
static BYTE Finished(int64_t sum, int64_t divisor, int offset) {
  return static_cast<BYTE>(std::clamp<int64_t>(sum / divisor + offset, 0, 255));
}

ConvolvedRow::ConvolvedRow(std::span<const int32_t> weights, int side, int divisor, int offset)
    : m_weights(weights), m_side(side), m_offset(offset) {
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

void ConvolvedRow::Add(Sums& sums, const BYTE* from, int row, int length) const {
  for (int j = 0; j < m_side; ++j, from += 3) {
    int32_t weight = m_weights[row * m_side + j];
    if (weight == 0) continue;
    switch (m_width) {
      case Width::kNarrow: AddNarrow(sums.narrow, from, static_cast<int16_t>(weight), length); break;
      case Width::kMiddle: AddMiddle(sums.middle, from, weight, length); break;
      case Width::kWide:
        for (int i = 0; i < length; ++i) sums.wide[i] += int64_t{weight} * from[i];
    }
  }
}

void ConvolvedRow::Finish(const Sums& sums, BYTE* to, int length) const {
  auto divisor = static_cast<double>(m_divisor);
  switch (m_width) {
    case Width::kNarrow:
      return FinishNarrow(sums.narrow, to, static_cast<float>(divisor), static_cast<float>(m_offset), length);
    case Width::kMiddle: return FinishMiddle(sums.middle, to, divisor, m_offset, length);
    case Width::kWide:
      for (int i = 0; i < length; ++i) to[i] = Finished(sums.wide[i], m_divisor, m_offset);
  }
}
