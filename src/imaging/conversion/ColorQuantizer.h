// Finds the colours that suit an image best, and maps its rows to them.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "imaging/conversion/ErrorDiffusion.h"
#include "platform/gdi/BitmapHeaders.h"

// Either takes a palette, or counts all rows and builds one; then it maps the rows in order. One quantizer
// serves one image.
class CColorQuantizer {
 public:
  // 1 to 256 colours. `palette` may hold blue, green, red of each.
  CColorQuantizer(int colors, bool dither, int width, const uint8_t* palette = nullptr);

  void AddRowToHistogram(const uint8_t* row);
  void BuildPalette();

  // As many colours as were asked for.
  void SetPalette(const RGBQUAD* palette);
  int GetPalette(RGBQUAD* palette) const;

  // Rows are 24-bit ones.
  void MapRow(const uint8_t* row, uint8_t* indices);

 private:
  struct Box;
  Box MakeBox(const std::array<int, 3>& low, const std::array<int, 3>& high) const;
  std::array<uint8_t, 3> GetMeanColor(const Box& box) const;
  int FindIndex(int blue, int green, int red);
  void FillBlock(int blue, int green, int red);

  int m_colorCount, m_width;
  std::array<std::array<uint8_t, 3>, 256> m_palette = {};  // blue, green, red
  // Counts pixels; once there is a palette, remembers index + 1 for the colours met so far.
  std::vector<WORD> m_cells;
  std::optional<CErrorDiffusion> m_diffusion;
  bool m_backwards = false;
};
