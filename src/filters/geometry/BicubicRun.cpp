/*
 * Samples a run of places bicubically with AVX2, two pixels to a register. SampleWide cuts the run
 * to the places whose neighbours can be read, lays out the weights of columns and rows, sums four
 * rows of four neighbours, then rounds and stores each pair. The answer is the number of pixels
 * written from the start; the rest is left to the caller. Without AVX2 the answer is 0 and nothing
 * is written.
 */
#include "filters/geometry/BicubicRun.h"

#ifdef __x86_64__

#include <immintrin.h>

#include <cstring>

#include "filters/geometry/GeometrySampler.h"
#include "platform/Wide.h"

namespace {

// The arrays below have this size, so no run may hold more places.
constexpr int kMost = SampleRun::kMost;

// Of a run, the weights side by side.
struct Axis {
  int centre[kMost];
  // By neighbour first, then by pixel, so that weights[k] + i points at the weights of pixels i
  // and i + 1 for neighbour k.
  alignas(32) float weights[4][kMost];
};

// How many points, from the first on, lie well inside the picture.
AVX2 int CountWellInside(const double* x, const double* y, int width, int height, int count) {
  // With a width of 10, x must lie in 1 <= x < 6. The largest centre is then 5 and the neighbours
  // are columns 4 to 7; a load of 16 bytes from column 4 of a 24 bit row covers bytes 12 to 27 of
  // its 30.
  const __m256d first = _mm256_set1_pd(1), right = _mm256_set1_pd(width - 4),
                top = _mm256_set1_pd(height - 4);
  auto areInside = [&](int i) AVX2 {
    __m256d columns = _mm256_loadu_pd(x + i), rows = _mm256_loadu_pd(y + i);
    __m256d low = _mm256_cmp_pd(_mm256_min_pd(columns, rows), first, _CMP_GE_OQ);
    __m256d high =
        _mm256_and_pd(_mm256_cmp_pd(columns, right, _CMP_LT_OQ), _mm256_cmp_pd(rows, top, _CMP_LT_OQ));
    return _mm256_movemask_pd(_mm256_and_pd(low, high)) == 15;
  };
  // Groups of four go first and stop at one that isn't wholly inside. The second loop then finds
  // the exact place within it, or takes the up to three left over.
  int i = 0;
  while (i + 4 <= count && areInside(i)) i += 4;
  while (i < count && sampling::IsWellInside(x[i], width) && sampling::IsWellInside(y[i], height)) ++i;
  return i;
}

AVX2 void FindColumns(const double* x, int count, Axis& axis) {
  for (int i = 0; i < count; ++i) {
    axis.centre[i] = static_cast<int>(x[i]);
    sampling::FourWeights weights = sampling::ColumnWeights(x[i], axis.centre[i]);
    for (int k = 0; k < 4; ++k) axis.weights[k][i] = weights[k];
  }
}
AVX2 void FindRows(const double* y, int count, Axis& axis) {
  for (int i = 0; i < count; ++i) {
    axis.centre[i] = static_cast<int>(y[i]);
    sampling::FourWeights weights = sampling::RowWeights(y[i], axis.centre[i]);
    for (int k = 0; k < 4; ++k) axis.weights[k][i] = weights[k];
  }
}

// Two neighbouring pixels fill a register: the channels of one, then those of the other.
AVX2 inline __m256 SpreadTwo(const float* weights) {
  const __m256i kOrder = _mm256_setr_epi32(0, 0, 0, 0, 1, 1, 1, 1);
  // Reads two floats as one double; weights {0.2, 0.7} become four times 0.2 and then four times
  // 0.7.
  __m256d both = _mm256_broadcast_sd(reinterpret_cast<const double*>(weights));
  return _mm256_permutevar_ps(_mm256_castpd_ps(both), kOrder);
}
AVX2 inline __m256i LoadTwo(const void* a, const void* b) {
  return _mm256_inserti128_si256(_mm256_castsi128_si256(_mm_loadu_si128(static_cast<const __m128i*>(a))),
                                 _mm_loadu_si128(static_cast<const __m128i*>(b)), 1);
}

// Four neighbours of both pixels. Behind those of 24 bits four more bytes are read, which are the row's.
template <class Pixel>
struct Taps {
  AVX2 Taps(const Pixel* a, const Pixel* b) : bytes(LoadTwo(a, b)) {}
  template <int k>
  AVX2 __m256i Get() const {
    // For k = 2 and 24 bits the bytes 6, 7 and 8 each become the low byte of an integer. An index
    // of -1 gives 0, which fills the upper bytes and the channel that 24 bits lack.
    constexpr int size = sizeof(Pixel), first = k * size, last = size == 3 ? -1 : first + 3;
    const __m256i kOrder = _mm256_broadcastsi128_si256(
        _mm_setr_epi8(first, -1, -1, -1, first + 1, -1, -1, -1, first + 2, -1, -1, -1, last, -1, -1, -1));
    return _mm256_shuffle_epi8(bytes, kOrder);
  }
  __m256i bytes;
};
template <>
struct Taps<Rgba64> {
  // Four pixels of 8 bytes need 32 bytes of each row, hence two loads: neighbours 0 and 1, then 2
  // and 3.
  AVX2 Taps(const Rgba64* a, const Rgba64* b) : words{LoadTwo(a, b), LoadTwo(a + 2, b + 2)} {}
  template <int k>
  AVX2 __m256i Get() const {
    const __m256i zero = _mm256_setzero_si256();
    return k % 2 ? _mm256_unpackhi_epi16(words[k / 2], zero) : _mm256_unpacklo_epi16(words[k / 2], zero);
  }
  __m256i words[2];
};

template <class Pixel>
AVX2 inline void StoreTwo(__m256i channels, Pixel* out) {
  __m256i words = _mm256_packus_epi32(channels, channels);
  if constexpr (sizeof(Pixel) == 8) {
    _mm_storel_epi64(reinterpret_cast<__m128i*>(out), _mm256_castsi256_si128(words));
    _mm_storel_epi64(reinterpret_cast<__m128i*>(out + 1), _mm256_extracti128_si256(words, 1));
  } else {
    __m256i bytes = _mm256_packus_epi16(words, words);
    auto first = static_cast<uint32_t>(_mm_cvtsi128_si32(_mm256_castsi256_si128(bytes)));
    auto second = static_cast<uint32_t>(_mm_cvtsi128_si32(_mm256_extracti128_si256(bytes, 1)));
    // With 24 bits the second pixel is shifted onto the fourth byte of the first. That byte has to
    // be 0, or it would leak into the second's lowest channel.
    uint64_t both = first | uint64_t{second} << (8 * sizeof(Pixel));
    std::memcpy(static_cast<void*>(out), &both, 2 * sizeof(Pixel));
  }
}

template <class Pixel, Rounding rounding>
AVX2 inline __m256i ToChannels(__m256 sum) {
  constexpr float kMostValue = kFull<Pixel>;
  const __m256 low = _mm256_setzero_ps(), high = _mm256_set1_ps(kMostValue);
  if constexpr (rounding == Rounding::Nearest)
    return _mm256_cvtps_epi32(_mm256_min_ps(_mm256_max_ps(sum, low), high));
  sum = _mm256_add_ps(sum, _mm256_set1_ps(sampling::kResidue<Pixel>));
  // After the clamp at 0, cutting off the fraction is the same as rounding down.
  return _mm256_cvttps_epi32(_mm256_min_ps(_mm256_max_ps(sum, low), high));
}

template <class Pixel, Rounding rounding>
AVX2 int SampleWide(const SampleSource<Pixel>& source, const double* x, const double* y, int count,
                    Pixel* out) {
  // Pairs only: 7 places inside give 6, and the seventh is left to the caller.
  count = CountWellInside(x, y, source.width, source.height, count) & ~1;
  if (count == 0) return 0;
  Axis columns, rows;
  FindColumns(x, count, columns);
  FindRows(y, count, rows);
  for (int i = 0; i < count; i += 2) {
    __m256 across[4];
    for (int k = 0; k < 4; ++k) across[k] = SpreadTwo(columns.weights[k] + i);
    const Pixel* const* first = &source.rows[rows.centre[i] - 1];
    const Pixel* const* second = &source.rows[rows.centre[i + 1] - 1];
    // Upright pictures come to the next row with the next row.
    _mm_prefetch(reinterpret_cast<const char*>(second[4] + columns.centre[i + 1]), _MM_HINT_T0);
    __m256 sum = _mm256_setzero_ps();
    for (int j = 0; j < 4; ++j) {
      Taps<Pixel> taps(first[j] + columns.centre[i] - 1, second[j] + columns.centre[i + 1] - 1);
      const __m256 along = SpreadTwo(rows.weights[j] + i);
      auto add = [&](__m256 weight, __m256i tap) AVX2 {
        // Float sums depend on the order of steps. Fusing the multiplication with the addition or
        // regrouping the factors could change the last bit and break the match with single
        // samples.
        sum = _mm256_add_ps(sum, _mm256_mul_ps(_mm256_mul_ps(along, weight), _mm256_cvtepi32_ps(tap)));
      };
      add(across[0], taps.template Get<0>());
      add(across[1], taps.template Get<1>());
      add(across[2], taps.template Get<2>());
      add(across[3], taps.template Get<3>());
    }
    StoreTwo(ToChannels<Pixel, rounding>(sum), out + i);
  }
  return count;
}

template <class Pixel>
int SampleIfWide(const SampleSource<Pixel>& source, const double* x, const double* y, int count,
                 Rounding rounding, Pixel* out) {
  // Has to be asked before SampleWide is entered, whose instructions are illegal on a processor
  // without AVX2.
  if (!HasAvx2()) return 0;
  return rounding == Rounding::Down ? SampleWide<Pixel, Rounding::Down>(source, x, y, count, out)
                                    : SampleWide<Pixel, Rounding::Nearest>(source, x, y, count, out);
}

template <class Pixel>
int SampleApartIfWide(const SampleSource<Pixel>& source, const SampleRun& run, int first, Pixel* out) {
  if (!HasAvx2()) return 0;
  int count = run.count - first;
  // Each pass can only shorten the count, so at the end all three places of every pixel counted
  // are inside.
  for (const SampleRun::Places* places : {&run.places, &run.red, &run.blue})
    count = CountWellInside(places->x + first, places->y + first, source.width, source.height, count);
  if (count < 2) return 0;
  auto sample = [&](const SampleRun::Places& places, Pixel* pixels) {
    return SampleWide<Pixel, Rounding::Down>(source, places.x + first, places.y + first, count, pixels);
  };
  // Whole pixels are sampled for red and for blue, though one channel of each is used. Index 0
  // here and in out is the run's pixel `first`, not the run's start.
  Pixel red[kMost], blue[kMost];
  sample(run.red, red);
  sample(run.blue, blue);
  count = sample(run.places, out);
  for (int i = 0; i < count; ++i) out[i].red = red[i].red, out[i].blue = blue[i].blue;
  return count;
}

}  // namespace

#else

namespace {

// Takes whatever the calls below pass and does no pixel, so they compile unchanged on other
// processors.
template <class... Arguments>
int SampleIfWide(const Arguments&...) {
  return 0;
}
template <class... Arguments>
int SampleApartIfWide(const Arguments&...) {
  return 0;
}

}  // namespace

#endif

int SampleBicubicRun(const SampleSource<Bgr24>& source, const double* x, const double* y, int count,
                     Rounding rounding, Bgr24* out) {
  return SampleIfWide(source, x, y, count, rounding, out);
}
int SampleBicubicRun(const SampleSource<Bgra32>& source, const double* x, const double* y, int count,
                     Rounding rounding, Bgra32* out) {
  return SampleIfWide(source, x, y, count, rounding, out);
}
int SampleBicubicRun(const SampleSource<Rgba64>& source, const double* x, const double* y, int count,
                     Rounding rounding, Rgba64* out) {
  return SampleIfWide(source, x, y, count, rounding, out);
}

int SampleBicubicRunApart(const SampleSource<Bgr24>& source, const SampleRun& run, int first, Bgr24* out) {
  return SampleApartIfWide(source, run, first, out);
}
int SampleBicubicRunApart(const SampleSource<Rgba64>& source, const SampleRun& run, int first, Rgba64* out) {
  return SampleApartIfWide(source, run, first, out);
}
