// Maps rows of pixels to a regular grid of colours, or to 5 bits per channel.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "imaging/conversion/ErrorDiffusion.h"
#include "platform/gdi/BitmapHeaders.h"

enum ColorReducerMethod : int {
  kReducePlain = 0,
  kReduceOrdered = 1,       // a fixed pattern of thresholds
  kReduceDiffused = 2,      // the errors go to the neighbours
  kReduceOrderedTo555 = 3,  // 16 bits, with the pattern
  kReduceOrderedTo24 = 4,   // the same colours in three bytes
};

class CColorReducer {
 public:
  // 8 to 256 colours make a grid of at most so many, for the first three methods. More than 256 mean 5 bits
  // per channel, for the others and the plain one; these read 24-bit rows, whatever `sourceBits` says.
  CColorReducer(int colors, int method, int width, int sourceBits, const RGBQUAD* palette = nullptr,
                int paletteSize = 0);

  // Writes an index, a 5-5-5 word or three bytes for each pixel. Rows come in order, counted from 0.
  void MapRow(const uint8_t* source, void* target, int row);

  // Answers how many colours the grid has; 0 without one.
  int GetPalette(RGBQUAD colors[256]) const;

 private:
  // What a channel adds to the index, and the value that this stands for.
  struct Channel {
    std::array<uint8_t, 256> index, value;
  };
  using Cell = std::array<std::array<uint8_t, 256>, 3>;

  void BuildGrid(int colors);
  void BuildIndexPattern();
  void BuildChannelPattern();
  const uint8_t* ExpandRow(const uint8_t* source);
  void MapPlain(const uint8_t* from, uint8_t* to) const;
  void MapOrdered(const uint8_t* from, uint8_t* to, int row) const;
  void MapDiffused(const uint8_t* from, uint8_t* to, int row);
  void MapOrderedChannels(const uint8_t* from, uint8_t* to, int row) const;

  int m_method, m_width, m_sourceBits;
  bool m_direct;
  std::array<RGBQUAD, 256> m_sourceColors = {};
  std::vector<uint8_t> m_expanded;

  std::array<int, 3> m_levels = {};  // blue, green, red
  std::array<Channel, 3> m_channels = {};
  std::vector<RGBQUAD> m_grid;
  std::vector<Cell> m_pattern;  // 8 x 8 cells
  std::optional<CErrorDiffusion> m_diffusion;
};

// The grid of 240 colours for screens of 256; the caller deletes it.
HPALETTE Create240ColorPalette(double gamma);
