// The area sampler's rows of 24 bits, with all channels of a few pixels summed at once in words, and of
// greys.
#include <cstring>

#include "imaging/scaling/AreaSampler.h"
#include "platform/Wide.h"

namespace {

using Bytes [[gnu::vector_size(8)]] = uint8_t;
using Words [[gnu::vector_size(16)]] = uint16_t;

Words Load(const uint8_t* bytes) {
  Bytes loaded;
  std::memcpy(&loaded, bytes, sizeof loaded);
  return __builtin_convertvector(loaded, Words);
}

// Writes a fourth byte behind the pixel.
void Store(uint8_t* target, Words pixel) {
  Bytes narrowed = __builtin_convertvector(pixel, Bytes);
  std::memcpy(target, &narrowed, 4);
}

// Moves the words down, so that a later pixel comes to lie on the first one.
template <int by>
Words Skip(Words words) {
  constexpr auto from = [](int i) { return i + by < 8 ? i + by : 8; };
  return __builtin_shufflevector(words, Words{}, from(0), from(1), from(2), from(3), from(4), from(5),
                                 from(6), from(7));
}

Words Mean2(const uint8_t* row, ptrdiff_t stride) {
  Words sum = Load(row) + Load(row + stride);
  return (sum + Skip<3>(sum)) >> 2;
}

Words Mean4(const uint8_t* row, ptrdiff_t stride) {
  Words first = {}, last = {};  // bytes 0 to 7, and 4 to 11
  for (int i = 0; i < 4; ++i, row += stride) {
    first += Load(row);
    last += Load(row + 4);
  }
  return (first + Skip<3>(first) + Skip<2>(last) + Skip<5>(last)) >> 4;
}

Words Mean8(const uint8_t* row, ptrdiff_t stride) {
  Words first = {}, middle = {}, last = {};
  for (int i = 0; i < 8; ++i, row += stride) {
    first += Load(row);
    middle += Load(row + 8);
    last += Load(row + 16);
  }
  // The third pixel and the sixth lie across two vectors.
  Words third = __builtin_shufflevector(first, middle, 6, 7, 8, 8, 8, 8, 8, 8);
  Words sixth = __builtin_shufflevector(middle, last, 7, 8, 9, 9, 9, 9, 9, 9);
  Words sum = first + Skip<3>(first) + third + Skip<1>(middle) + Skip<4>(middle) + sixth;
  return (sum + Skip<2>(last) + Skip<5>(last)) >> 6;
}

WIDE void SampleColumns(const SampledColumn* columns, int count, const SampledRow& row, ptrdiff_t stride,
                        uint8_t* target) {
  static constexpr Words kWeights[] = {{4, 4, 4}, {3, 3, 3, 1, 1, 1}, {2, 2, 2, 2, 2, 2}, {1, 1, 1, 3, 3, 3}};
  auto below = static_cast<uint16_t>(row.below), above = static_cast<uint16_t>(4 - row.below);
  ptrdiff_t next = below ? stride : 0;
  for (int i = 0; i < count; ++i, target += 3) {
    const SampledColumn& column = columns[i];
    const uint8_t* block = row.bits + 3 * column.x;
    int size = std::min(column.count, row.count);
    if (size >= 8) {
      Store(target, Mean8(block, stride));
    } else if (size >= 4) {
      Store(target, Mean4(block, stride));
    } else if (size >= 2) {
      Store(target, Mean2(block, stride));
    } else {
      const uint8_t* upper = row.bits + 3 * column.sample;
      Words sum = (Load(upper) * above + Load(upper + next) * below) * kWeights[column.right];
      Store(target, (sum + Skip<3>(sum)) >> 4);
    }
  }
}

// Exactly half the size: the means that begin at every byte, of which every other pixel is kept. Answers how
// many pixels are done.
WIDE int Halve(const uint8_t* row, ptrdiff_t stride, int count, uint8_t* target) {
  using Vector [[gnu::vector_size(16)]] = uint8_t;
  constexpr int kPixels = 80, kBytes = 6 * kPixels;  // a piece that stays in the innermost cache
  uint8_t means[kBytes + 2];
  int done = 0;
  for (; done + kPixels < count; done += kPixels, row += kBytes) {
    const uint8_t* lower = row + stride;
    for (int i = 0; i < kBytes; ++i)
      means[i] = static_cast<uint8_t>((row[i] + row[i + 3] + lower[i] + lower[i + 3]) >> 2);
    for (int i = 0; i < kBytes; i += 30, target += 15) {
      Vector first, second;
      std::memcpy(&first, means + i, sizeof first);
      std::memcpy(&second, means + i + 16, sizeof second);
      Vector kept =
          __builtin_shufflevector(first, second, 0, 1, 2, 6, 7, 8, 12, 13, 14, 18, 19, 20, 24, 25, 26, 31);
      std::memcpy(target, &kept, sizeof kept);
    }
  }
  return done;
}

WIDE void HalveGreys(const uint8_t* row, ptrdiff_t stride, int count, uint8_t* target) {
  const uint8_t* lower = row + stride;
  for (int i = 0; i < count; ++i)
    target[i] = static_cast<uint8_t>((row[2 * i] + row[2 * i + 1] + lower[2 * i] + lower[2 * i + 1]) >> 2);
}

struct ReaderGrey {
  static constexpr int kDepth = 8;
  BgrSum operator()(const uint8_t* row, int x) const { return {row[x], 0, 0}; }
};

}  // namespace

void CAreaSampler::SampleRow24(int y, uint8_t* target) const {
  SampledRow row = PlaceRow(y);
  int width = static_cast<int>(m_columns.size()), done = 0;
  if (m_area.width == 2 * width && row.count >= 2)
    done = Halve(row.bits + 3 * m_area.left, m_area.stride, width, target);
  // Reading eight bytes and writing four may pass the end of a row, so the last pixels go the plain way.
  int fast = width - 1;
  while (fast > done && std::max(m_columns[fast - 1].x, m_columns[fast - 1].sample) > m_lastColumn - 2)
    --fast;
  if (fast > done) {
    SampleColumns(&m_columns[done], fast - done, row, m_area.stride, target + 3 * done);
    done = fast;
  }
  auto* pixels = reinterpret_cast<Bgr24*>(target);
  SampleFrom(done, Reader24{}, row, [pixels](int x, const BgrSum& pixel) { pixels[x] = Bgr24(pixel); });
}

void CAreaSampler::SampleRowGrey(int y, uint8_t* target) const {
  SampledRow row = PlaceRow(y);
  int width = static_cast<int>(m_columns.size());
  if (m_area.width == 2 * width && row.count >= 2)
    return HalveGreys(row.bits + m_area.left, m_area.stride, width, target);
  SampleFrom(0, ReaderGrey{}, row,
             [target](int x, const BgrSum& pixel) { target[x] = static_cast<uint8_t>(pixel.blue); });
}
