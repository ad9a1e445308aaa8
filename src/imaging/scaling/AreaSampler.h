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
  const uint8_t* bits;  // of the picture's first row
  ptrdiff_t stride;
  int left, top, width, height;
};

// Where a pixel of the result comes from: a block from x on, or a sample `right` quarters behind `sample`.
struct SampledColumn {
  int x, count, sample, right;
};

struct SampledRow {
  const uint8_t* bits;
  int count;  // no more than are left
  int left;   // to the end of the area
  int below;  // the sample's quarters
};

// What all rows of one reduction share. The area is at least as large as the result.
class CAreaSampler {
 public:
  CAreaSampler(const SampledArea& area, int width, int height);

  // Row y of the result: store(x, blue-green-red) is called for every pixel, from left to right.
  template <class Reader, class Store>
  void SampleRow(const Reader& read, int y, const Store& store) const {
    SampleFrom(0, read, PlaceRow(y), store);
  }

  // The same for 24-bit pictures, several times as fast, into pixels of three bytes.
  void SampleRow24(int y, uint8_t* target) const;
  // And for one byte for each pixel that is its grey.
  void SampleRowGrey(int y, uint8_t* target) const;

 private:
  SampledRow PlaceRow(int y) const;

  template <class Reader, class Store>
  void SampleFrom(int first, const Reader& read, const SampledRow& row, const Store& store) const {
    for (int i = first; i < static_cast<int>(m_columns.size()); ++i) {
      const SampledColumn& column = m_columns[i];
      int count = std::min(column.count, row.count);
      if (count >= 8)
        store(i, Mean<8, 6>(read, row.bits, column.x));
      else if (count >= 4)
        store(i, Mean<4, 4>(read, row.bits, column.x));
      else if (count >= 2 || (Reader::kDepth == 1 && row.left >= 2))
        store(i, Mean<2, 2>(read, row.bits, column.x));
      else if constexpr (Reader::kDepth == 24)
        store(i, SampleBilinearQuarter24(row, column));
      else
        store(i, read(row.bits, column.x));
    }
  }

  template <int size, int shift, class Reader>
  BgrSum Mean(const Reader& read, const uint8_t* row, int x) const {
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
  BgrSum SampleBilinearQuarter24(const SampledRow& row, const SampledColumn& column) const;

  SampledArea m_area;
  int m_lastColumn;
  double m_scaleY;
  std::vector<SampledColumn> m_columns;
  std::vector<int> m_rowCounts;
};
