// Exchanges the rows and the columns of a picture: all that a quarter turn needs besides reversing either.
#pragma once

#include <span>

#include "platform/Types.h"

// So many rows at a time go fastest: they fill whole cache lines of the result and still fit the cache.
inline constexpr int kTransposedRows = 128;

// The pixels of the source's rows from `first` to `end`, of 1, 2, 3, 4 or 8 bytes, go to the same columns of
// the result, which has a row for each column of the source.
void TransposePixels(int pixelBytes, std::span<const uint8_t* const> source, std::span<uint8_t* const> result,
                     int first, int end);
