// The steps for the processor's 256-bit registers.
#include "filters/blur/TentSums.h"
#include "platform/Wide.h"

#ifdef __x86_64__

#include <immintrin.h>

namespace {

// Reads exactly 8 bytes and widens them to 32-bit integers.
AVX2 inline __m256i Load(const uint8_t* from) {
  return _mm256_cvtepu8_epi32(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(from)));
}
AVX2 inline __m256i Load(const uint16_t* from) {
  return _mm256_cvtepu16_epi32(_mm_loadu_si128(reinterpret_cast<const __m128i*>(from)));
}
template <class Sample>
AVX2 inline __m256 LoadFloats(const Sample* from) {
  return _mm256_cvtepi32_ps(Load(from));
}

// Packing works in halves, which are put in order at the end.
AVX2 inline void Store(uint8_t* to, const __m256i (&v)[4]) {
  // The packed halves hold four samples of each vector in turn, 0 to 3 first and then 4 to 7, so
  // the order pairs 0 with 4, 1 with 5 and so on. Packing also saturates, which does the work of
  // the clamp in WriteResult: 300 becomes 255 and -3 becomes 0.
  const __m256i kOrder = _mm256_setr_epi32(0, 4, 1, 5, 2, 6, 3, 7);
  __m256i bytes = _mm256_packus_epi16(_mm256_packs_epi32(v[0], v[1]), _mm256_packs_epi32(v[2], v[3]));
  _mm256_storeu_si256(reinterpret_cast<__m256i*>(to), _mm256_permutevar8x32_epi32(bytes, kOrder));
}
AVX2 inline void Store(uint16_t* to, const __m256i (&v)[2]) {
  // Swaps the two middle quarters, which packing leaves in the wrong order; values are limited to
  // 0 to 65535 on the way.
  __m256i words = _mm256_permute4x64_epi64(_mm256_packus_epi32(v[0], v[1]), 0b11011000);
  _mm256_storeu_si256(reinterpret_cast<__m256i*>(to), words);
}

// Does the work of MakeStep and WriteResult for whole groups, 32 lines of bytes or 16 of words. Of
// 100 lines of bytes it does 96, and the caller does the other 4 with the plain loops.
// Multiplications and additions stay separate and in the order of MakeStep, since a fused
// operation would round differently and neighbouring lines could differ.
template <class Sample>
AVX2 int Make(const TentStep<Sample>& step, const TentState<float>& state,
              const TentResult<float, Sample>& result, int lanes) {
  constexpr int kVectors = 4 / sizeof(Sample), kGroup = 8 * kVectors;
  const __m256 share = _mm256_set1_ps(state.share);
  const __m256 weight = _mm256_set1_ps(result.weight), factor = _mm256_set1_ps(1 / result.weight);
  const __m256 half = _mm256_set1_ps(result.rounding == TentRounding::kNearest ? 0.5f : 0);
  // Relies on MakeIfWide letting through one edge at most, so the sum of both weights is the
  // weight of that edge.
  const Sample* edge = result.firstWeight > 0 ? result.first : result.last;
  const float beyond = result.firstWeight + result.lastWeight;

  int i = 0;
  for (; i + kGroup <= lanes; i += kGroup) {
    __m256 total[kVectors];
    for (int v = 0; v < kVectors; ++v) {
      int at = i + 8 * v;
      __m256 slope = _mm256_loadu_ps(state.slope + at), entering = LoadFloats(step.entering + at);
      __m256 rise = _mm256_add_ps(_mm256_mul_ps(share, entering), slope);
      __m256i middle = Load(step.middle + at);
      // Computed in integers, where it is exact, and turned into floats only afterwards.
      __m256i bend = _mm256_sub_epi32(Load(step.leaving + at), _mm256_add_epi32(middle, middle));
      total[v] = _mm256_add_ps(_mm256_loadu_ps(state.total + at), rise);
      total[v] = _mm256_sub_ps(total[v], _mm256_mul_ps(share, LoadFloats(step.left + at)));
      slope = _mm256_add_ps(_mm256_add_ps(slope, entering), _mm256_cvtepi32_ps(bend));
      // Stored before the share beyond the edge is taken off below, because the running sums must
      // go on with those pixels included.
      _mm256_storeu_ps(state.total + at, total[v]);
      _mm256_storeu_ps(state.slope + at, slope);
    }
    if (!result.to) continue;
    if (beyond > 0) {
      for (int v = 0; v < kVectors; ++v) {
        __m256 share = _mm256_mul_ps(_mm256_set1_ps(beyond), LoadFloats(edge + i + 8 * v));
        total[v] = _mm256_sub_ps(total[v], share);
      }
    }
    __m256i samples[kVectors];
    for (int v = 0; v < kVectors; ++v) {
      // Dividing and multiplying by the reciprocal can differ in the last bit, which the cut-off
      // would turn into a different sample, so each rounding keeps its own operation.
      __m256 value = result.rounding == TentRounding::kDivided ? _mm256_div_ps(total[v], weight)
                                                               : _mm256_mul_ps(total[v], factor);
      // Cuts off like the cast in WriteResult; with a half of 0.5, 2.6 becomes 3.1 and then 3.
      samples[v] = _mm256_cvttps_epi32(_mm256_add_ps(value, half));
    }
    Store(result.to + i, samples);
  }
  return i;
}

template <class Sample>
int MakeIfWide(const TentStep<Sample>& step, const TentState<float>& state,
               const TentResult<float, Sample>& result, int lanes) {
  // The sum of two products would be rounded twice.
  bool hasBothEdges = result.firstWeight > 0 && result.lastWeight > 0;
  // The processor is asked at run time, before any AVX2 instruction of Make can run. An answer of
  // 0 leaves all lines to the plain loops.
  return HasAvx2() && !hasBothEdges ? Make(step, state, result, lanes) : 0;
}

}  // namespace

#else

namespace {

// Takes the same calls on other processors, where all lines go through the plain loops.
template <class... Arguments>
int MakeIfWide(const Arguments&...) {
  return 0;
}

}  // namespace

#endif

int MakeStepWide(const TentStep<uint8_t>& step, const TentState<float>& state,
                 const TentResult<float, uint8_t>& result, int lanes) {
  return MakeIfWide(step, state, result, lanes);
}
int MakeStepWide(const TentStep<uint16_t>& step, const TentState<float>& state,
                 const TentResult<float, uint16_t>& result, int lanes) {
  return MakeIfWide(step, state, result, lanes);
}
