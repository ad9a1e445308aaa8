// Rows of pixels as loops over them work: four channels from 0 to 65535, whatever the picture holds.
#pragma once

#include "platform/graphics/GlDevice.h"

namespace platform {

using Pixel __attribute__((vector_size(16))) = float;
using Words __attribute__((vector_size(8))) = uint16_t;

// `step` bytes lie between two pixels.
void LoadWords(const BYTE* from, size_t step, Pixel* line, int count);
void StoreWords(const Pixel* line, BYTE* to, size_t step, int count);

// A picture of bytes gives blue, green and red, others red, green and blue. Who stores a row tells which
// kind it comes from; the line may change.
void LoadRow(const PixelRows& rows, int y, Pixel* line, int count);
void StoreRow(const PixelRows& rows, int y, Pixel* line, int count, TexelKind from);
void SwapRedAndBlue(Pixel* line, int count);

// Where place i of a line lies when it is mirrored at both ends, as often as it takes.
constexpr int Mirrored(int i, int length) {
  const int place = ((i % (2 * length)) + 2 * length) % (2 * length);
  return place < length ? place : 2 * length - 1 - place;
}

}  // namespace platform
