// Noise that is the same on every run.
#pragma once

#include <cstdint>

// Random numbers from 0 to 32767. A seed gives the same sequence on every thread and machine, and
// neighbouring seeds give sequences that have nothing in common.
class RandomSequence {
 public:
  static constexpr int kMax = 32767;

  constexpr explicit RandomSequence(uint32_t seed) : m_state(seed) {}

  // A sequence for each row of a picture, so that rows may be drawn in any order and on any thread.
  constexpr RandomSequence(uint32_t seed, uint32_t row) : m_state(uint64_t{row} << 32 | seed) {}

  constexpr int Next() {
    m_state += 0x9E3779B97F4A7C15;
    uint64_t bits = m_state;
    bits = (bits ^ bits >> 30) * 0xBF58476D1CE4E5B9;
    bits = (bits ^ bits >> 27) * 0x94D049BB133111EB;
    return static_cast<int>((bits ^ bits >> 31) >> 49);
  }

 private:
  uint64_t m_state;
};
