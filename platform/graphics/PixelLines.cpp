/*
 * Converts rows between stored pixels and floats from 0 to 65535, so that loops need not know what
 * a picture holds. LoadRow and StoreRow choose by the kind of the picture; bytes are scaled by
 * 257, since 255 * 257 = 65535, and words are taken as they are. Nothing is clamped on the way
 * back, so callers keep values in range.
 */
#include "platform/graphics/PixelLines.h"

#include <cstring>

#include "platform/Wide.h"

namespace platform {
namespace {

using Bytes __attribute__((vector_size(4))) = uint8_t;
using Whole __attribute__((vector_size(16))) = int32_t;

template <class Stored>
Pixel Load(const void* from) {
  Stored pixel;
  // Copying the bytes lets `from` have any alignment.
  std::memcpy(&pixel, from, sizeof(pixel));
  return __builtin_convertvector(pixel, Pixel);
}
template <class Stored>
void Store(Pixel pixel, void* to) {
  // Adding a half before the fraction is cut off rounds to the nearest level: 127.6 becomes 128.
  // This holds for values from 0 up.
  auto stored = __builtin_convertvector(__builtin_convertvector(pixel + 0.5f, Whole), Stored);
  std::memcpy(to, &stored, sizeof(stored));
}

WIDE void LoadBytes(const BYTE* from, Pixel* line, int count) {
  for (int i = 0; i < count; ++i) line[i] = Load<Bytes>(from + 4 * i) * 257.0f;
}
WIDE void StoreBytes(const Pixel* line, BYTE* to, int count) {
  for (int i = 0; i < count; ++i) Store<Bytes>(line[i] * (1 / 257.0f), to + 4 * i);
}

}  // namespace

WIDE void LoadWords(const BYTE* from, size_t step, Pixel* line, int count) {
  for (int i = 0; i < count; ++i, from += step) line[i] = Load<Words>(from);
}
WIDE void StoreWords(const Pixel* line, BYTE* to, size_t step, int count) {
  for (int i = 0; i < count; ++i, to += step) Store<Words>(line[i], to);
}

void LoadRow(const PixelRows& rows, int y, Pixel* line, int count) {
  const BYTE* row = rows.first + rows.pitch * static_cast<size_t>(y);
  switch (rows.kind) {
    case TexelKind::Alpha8:
      for (int i = 0; i < count; ++i) line[i] = Pixel{0, 0, 0, row[i] * 257.0f};
      break;
    case TexelKind::Bgra8: LoadBytes(row, line, count); break;
    // Other kinds are read as four words of 16 bits, so pictures of floats must not come here.
    default: LoadWords(row, sizeof(Words), line, count); break;
  }
}

void SwapRedAndBlue(Pixel* line, int count) {
  // The right side is complete before it is assigned, so no channel is overwritten too early.
  for (int i = 0; i < count; ++i) line[i] = Pixel{line[i][2], line[i][1], line[i][0], line[i][3]};
}

void StoreRow(const PixelRows& rows, int y, Pixel* line, int count, TexelKind from) {
  // Swaps when exactly one side is Bgra8. This changes the caller's line, which must not be stored
  // again as if it still had its old order. For Alpha8 targets the swap has no effect, as only
  // channel 3 is stored.
  if ((from == TexelKind::Bgra8) != (rows.kind == TexelKind::Bgra8)) SwapRedAndBlue(line, count);
  BYTE* row = rows.first + rows.pitch * static_cast<size_t>(y);
  switch (rows.kind) {
    case TexelKind::Alpha8:
      for (int i = 0; i < count; ++i) row[i] = static_cast<BYTE>(line[i][3] * (1 / 257.0f) + 0.5f);
      break;
    case TexelKind::Bgra8: StoreBytes(line, row, count); break;
    default: StoreWords(line, row, sizeof(Words), count); break;
  }
}

}  // namespace platform
