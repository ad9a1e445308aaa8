/*
 * Fills each cell of a grid with the average colour of its pixels. Render turns the two
 * percentages into a cell size and runs one loop step for each row of cells. GetAverage reads a
 * cell from the source before its colour goes to the output, and a step writes only its own band
 * of rows, so the steps need no order among themselves.
 */
#include "filters/artistic/Pixelate.h"

#include <algorithm>

#include "imaging/core/ParallelRows.h"
#include "imaging/core/Pixels.h"

namespace {

Bgr24 GetAverage(const CDIB& source, const RECT& cell) {
  uint64_t blue = 0, green = 0, red = 0;
  for (int y = cell.top; y < cell.bottom; ++y) {
    const Bgr24* row = PixelRow<Bgr24>(source, y);
    for (int x = cell.left; x < cell.right; ++x)
      blue += row[x].blue, green += row[x].green, red += row[x].red;
  }
  // The cell must hold at least one pixel, or the divisions below fail. Starting from a 64-bit 1
  // keeps the product from overflowing.
  const uint64_t count = uint64_t{1} * (cell.right - cell.left) * (cell.bottom - cell.top);
  return {static_cast<uint8_t>(blue / count), static_cast<uint8_t>(green / count),
          static_cast<uint8_t>(red / count)};
}

}  // namespace

bool CPixelate::Render(const CDIB& source, const CDIB& output, const CPixelateParams& params) {
  if (source.GetBitCount() != 24) return false;
  // 100 per cent is a tenth of the diagonal: with a diagonal of 5000, 10 per cent makes 50 pixels.
  // The lower bound of 1 keeps the divisor and the loop's step from being 0.
  auto toPixels = [tenth = source.GetDiagonal() * 0.1](int perCent) {
    return std::max(static_cast<int>(std::clamp(perCent, 1, 100) * 0.01 * tenth), 1);
  };
  const int cellWidth = toPixels(params.m_nCellWidth);
  const int cellHeight = params.m_bSquareCells ? cellWidth : toPixels(params.m_nCellHeight);
  const int width = source.GetWidth(), height = source.GetHeight();

  Progress progress = params;
  RowLoop cells = LoopOver(source);
  // Rounded up, so that a last row of lower cells counts too: 100 rows in cells of 30 make 4.
  cells.count = (height + cellHeight - 1) / cellHeight;
  if (progress.callback)
    cells.report = [&](int row, int) { return progress.Report(row * cellHeight, height); };
  return ParallelRows(cells, [&](int row, int) {
    const int top = row * cellHeight, bottom = std::min(top + cellHeight, height);
    for (int left = 0; left < width; left += cellWidth) {
      const int right = std::min(left + cellWidth, width);
      const Bgr24 average = GetAverage(source, {left, top, right, bottom});
      for (int y = top; y < bottom; ++y)
        std::fill(PixelRow<Bgr24>(output, y) + left, PixelRow<Bgr24>(output, y) + right, average);
    }
  });
}
