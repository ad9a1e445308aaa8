// Reduces pictures by looking at no more than 64 source pixels for one of the result: the mean of a block of
// 8 x 8, 4 x 4 or 2 x 2 pixels, or a single sample where less than two fall to a pixel.
#pragma once

#include <algorithm>
#include <vector>

#include "imaging/core/PixelReaders.h"

// Shares `larger` units out among `smaller` ones as evenly as whole numbers allow.
std::vector<int> MakeCountMap(int larger, int smaller);

// A rectangle of a picture; rows are counted as they are stored.
struct SampledArea {
  const BYTE* bits;  // of the picture's first row
  ptrdiff_t stride;
  int left, top, width, height;
};

// What all rows of one reduction share. The area is at least as large as the result.
class CAreaSampler {
 public:
  CAreaSampler(const SampledArea& area, int width, int height);

  // Row y of the result: store(x, blue-green-red) is called for every pixel, from left to right.
  template <class Reader, class Store>
  void SampleRow(const Reader& read, int y, const Store& store) const {
    double exactY = m_area.top + y * m_scaleY;
    auto sourceY = static_cast<int>(exactY);
    const BYTE* row = m_area.bits + m_area.stride * sourceY;
    int rowsLeft = m_area.top + m_area.height - sourceY;
    for (const Column& column : m_columns) {
      int count = std::min(column.count, m_rowCounts[y]);
      int x = static_cast<int>(&column - m_columns.data());
      if (count >= 8 && rowsLeft >= 8) {
        store(x, Mean<8, 6>(read, row, column.x));
      } else if (count >= 4 && rowsLeft >= 4) {
        store(x, Mean<4, 4>(read, row, column.x));
      } else if ((count >= 2 || Reader::kDepth == 1) && rowsLeft >= 2) {
        store(x, Mean<2, 2>(read, row, column.x));
      } else if constexpr (Reader::kDepth == 24) {
        store(x, SampleBilinearQuarter24(row, column.exactX, exactY));
      } else {
        store(x, read(row, column.x));
      }
    }
  }

 private:
  struct Column {
    int x, count;
    double exactX;
  };

  template <int size, int shift, class Reader>
  BgrSum Mean(const Reader& read, const BYTE* row, int x) const {
    BgrSum sum;
    for (int i = 0; i < size; ++i, row += m_area.stride) {
      for (int j = 0; j < size; ++j) {
        // Single bits are averaged even where less than two fall to a pixel: the block may pass the edge.
        sum += read(row, Reader::kDepth == 1 ? std::min(x + j, m_lastColumn) : x + j);
      }
    }
    return {sum.blue >> shift, sum.green >> shift, sum.red >> shift};
  }

  // Between four neighbours, in quarters of a pixel.
  BgrSum SampleBilinearQuarter24(const BYTE* row, double x, double y) const;

  SampledArea m_area;
  int m_lastColumn;
  double m_scaleY;
  std::vector<Column> m_columns;
  std::vector<int> m_rowCounts;
};
