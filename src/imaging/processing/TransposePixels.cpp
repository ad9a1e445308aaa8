#include "imaging/processing/TransposePixels.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <utility>

#include "platform/Wide.h"

// Everything here is inlined into the one wide function below, or it would be compiled for the plain machine.
#define INLINE [[gnu::always_inline]] inline

namespace {

using Rows = std::span<uint8_t* const>;
using SourceRows = std::span<const uint8_t* const>;

constexpr int kVectorBytes = 16;

template <class T>
struct VectorOf {
  typedef T Type __attribute__((vector_size(kVectorBytes)));
};
template <class T>
using Vector = typename VectorOf<T>::Type;

template <class V>
INLINE V Load(const uint8_t* from) {
  // The machine doesn't foresee reading down a column: without this the work takes up to three times as long.
  __builtin_prefetch(from + 128);
  V v;
  std::memcpy(&v, from, sizeof(v));
  return v;
}
template <class V>
INLINE void Store(uint8_t* to, const V& v) {
  std::memcpy(to, &v, sizeof(v));
}

// The lanes of a half of `a` and of the same half of `b` in turn.
template <int half, class V, int... i>
INLINE V Interleave(V a, V b, std::integer_sequence<int, i...>) {
  constexpr int kLanes = sizeof...(i);
  return __builtin_shufflevector(a, b, (half * kLanes / 2 + i / 2 + i % 2 * kLanes)...);
}

// As many vectors as each has lanes: lane j of vector i becomes lane i of vector j.
template <class V, size_t count>
INLINE void TransposeSquare(std::array<V, count>& rows) {
  constexpr auto kLanes = std::make_integer_sequence<int, count>();
  for (size_t done = 1; done < count; done *= 2) {
    std::array<V, count> next;
    for (size_t i = 0; i < count / 2; ++i) {
      next[2 * i] = Interleave<0>(rows[i], rows[i + count / 2], kLanes);
      next[2 * i + 1] = Interleave<1>(rows[i], rows[i + count / 2], kLanes);
    }
    rows = next;
  }
}

// A block of pixels that registers hold: so many rows and columns at once.
template <class T>
struct SquareBlock {
  static constexpr int kPixelBytes = sizeof(T), kSide = kVectorBytes / kPixelBytes;
  static constexpr int kRows = kSide, kColumns = kSide, kColumnsRead = kSide;

  INLINE static void Transpose(SourceRows source, Rows result, int x, int y) {
    std::array<Vector<T>, kSide> block;
    for (int i = 0; i < kSide; ++i) block[i] = Load<Vector<T>>(source[y + i] + x * kPixelBytes);
    TransposeSquare(block);
    for (int i = 0; i < kSide; ++i) Store(result[x + i] + y * kPixelBytes, block[i]);
  }
};

// Three bytes fill no lane: four pixels spread over a vector, and sixteen of a column join in three vectors.
struct Block24 {
  static constexpr int kPixelBytes = 3, kRows = 16, kColumns = 4;
  static constexpr int kColumnsRead = 6;  // a vector reaches into the sixth pixel

  using Bytes = Vector<uint8_t>;
  using Pixels = Vector<uint32_t>;

  template <int... i>
  INLINE static Bytes Spread(Bytes v, std::integer_sequence<int, i...>) {
    return __builtin_shufflevector(v, v, (i / 4 * 3 + i % 4)...);
  }
  template <int part, int... i>
  INLINE static Bytes Join(Bytes a, Bytes b, std::integer_sequence<int, i...>) {
    constexpr int kFirst = part * kVectorBytes;
    return __builtin_shufflevector(a, b, ((kFirst + i) / 3 * 4 + (kFirst + i) % 3 - kFirst)...);
  }

  INLINE static void Transpose(SourceRows source, Rows result, int x, int y) {
    constexpr auto kBytes = std::make_integer_sequence<int, kVectorBytes>();
    std::array<std::array<Pixels, 4>, 4> block;
    for (int four = 0; four < 4; ++four) {
      for (int i = 0; i < 4; ++i)
        block[four][i] =
            reinterpret_cast<Pixels>(Spread(Load<Bytes>(source[y + 4 * four + i] + x * kPixelBytes), kBytes));
      TransposeSquare(block[four]);
    }
    for (int i = 0; i < 4; ++i) {
      uint8_t* to = result[x + i] + y * kPixelBytes;
      Store(to, Join<0>(reinterpret_cast<Bytes>(block[0][i]), reinterpret_cast<Bytes>(block[1][i]), kBytes));
      Store(to + kVectorBytes,
            Join<1>(reinterpret_cast<Bytes>(block[1][i]), reinterpret_cast<Bytes>(block[2][i]), kBytes));
      Store(to + 2 * kVectorBytes,
            Join<2>(reinterpret_cast<Bytes>(block[2][i]), reinterpret_cast<Bytes>(block[3][i]), kBytes));
    }
  }
};

template <int pixelBytes>
INLINE void TransposePlainly(SourceRows source, Rows result, int left, int right, int first, int end) {
  for (int x = left; x < right; ++x)
    for (int y = first; y < end; ++y)
      std::memcpy(result[x] + y * pixelBytes, source[y] + x * pixelBytes, pixelBytes);
}

template <class Block>
INLINE void TransposeInBlocks(SourceRows source, Rows result, int first, int end) {
  int width = static_cast<int>(result.size());
  int right = (width + Block::kColumns - Block::kColumnsRead) / Block::kColumns * Block::kColumns;
  int bottom = first + (end - first) / Block::kRows * Block::kRows;
  for (int x = 0; x < right; x += Block::kColumns)
    for (int y = first; y < bottom; y += Block::kRows) Block::Transpose(source, result, x, y);
  TransposePlainly<Block::kPixelBytes>(source, result, 0, right, bottom, end);
  TransposePlainly<Block::kPixelBytes>(source, result, right, width, first, end);
}

}  // namespace

WIDE void TransposePixels(int pixelBytes, SourceRows source, Rows result, int first, int end) {
  switch (pixelBytes) {
    case 1: return TransposeInBlocks<SquareBlock<uint8_t>>(source, result, first, end);
    case 2: return TransposeInBlocks<SquareBlock<uint16_t>>(source, result, first, end);
    case 3:
      // Older machines move single bytes one by one.
      if (HasAvx2()) return TransposeInBlocks<Block24>(source, result, first, end);
      return TransposePlainly<3>(source, result, 0, static_cast<int>(result.size()), first, end);
    case 4: return TransposeInBlocks<SquareBlock<uint32_t>>(source, result, first, end);
    case 8: return TransposeInBlocks<SquareBlock<uint64_t>>(source, result, first, end);
  }
}
