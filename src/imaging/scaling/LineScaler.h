// Reduces a picture while its rows arrive, so that a large one never has to be held whole. Every pixel of the
// result is the mean of the area that falls to it, with shares of pixels at its edges.
#pragma once

#include <vector>

#include "imaging/scaling/RowSharpener.h"
#include "platform/gdi/BitmapHeaders.h"

// Where the pixels of a narrowed row come from: each has as many weights, which add up to 4096, for the
// source pixels from `first` on.
struct LineWeights {
  std::vector<int> first;
  std::vector<int16_t> weights;
  int count;  // for each, an even number
};

class CLineScaler {
 public:
  // Sources have 1, 4, 8, 16 (5-5-5) or 24 bits; up to 8, `colors` has one for every index. The result has 24
  // bits, or 8 when greys are asked for, which takes a source with colours. False for what can't be done:
  // other depths, or a target that is larger than the source in one direction. With `lastRowFirst` the rows
  // arrive, and leave, in the opposite order; they are the same ones.
  bool Init(SIZE source, SIZE target, int sourceBits, bool greyOutput, const RGBQUAD* colors, bool sharpen,
            bool lastRowFirst = false);

  // Takes the next row; true when a row of the result was written. After the last row it is passed again
  // until the result is complete.
  bool ProcessRow(const uint8_t* row, uint8_t* target);
  // The row that was just processed has to be passed once more, before the next.
  bool WantsRowAgain() const { return m_timesAgain > 0; }

  // Makes a single row as narrow as the result, whatever rows were processed.
  void ShrinkRow(const uint8_t* row, uint8_t* target);

 private:
  // One byte for each channel. `fullRange` stretches five bits to eight instead of shifting them up.
  const uint8_t* Expand(const uint8_t* row, bool fullRange);
  void NarrowFinished(uint8_t* target);

  SIZE m_source = {}, m_target = {};
  int m_bits = 0, m_channels = 3;
  std::vector<RGBQUAD> m_colors;
  bool m_isRamp = false;  // greys that equal their index
  bool m_sharpen = false;
  CRowSharpener m_sharpener;

  LineWeights m_weights;
  int m_step = 0;     // what a source row adds to the 4096 that one of the result weighs
  int m_missing = 0;  // what the current row still lacks
  int m_halfRow = 0;  // the row of the result that covers only the half of its area inside the picture
  int m_rowsProduced = 0;
  // Where the last row comes first: what is left out of the first rows, and how often the first one is still
  // to come.
  int m_surplus = 0, m_timesAgain = 0;
  std::vector<uint32_t> m_sums;     // of the current row, as wide as the source
  std::vector<uint8_t> m_expanded;  // the source row by its colours
  std::vector<uint8_t> m_finished;  // a row as wide as the source, and as far as the weights reach
  std::vector<uint8_t> m_narrowed;  // for the sharpener
};
