/*
 * Copies the source tile by tile onto an output filled with one colour, each tile shifted by a
 * random way. Render fills the output first, because the moved tiles leave gaps, and uses the same
 * colour for their rims. It then draws one number for each tile, row by row, and hands it to
 * MoveTile. Where tiles overlap, the later one covers the earlier, so the order of the loops is
 * part of the result.
 */
#include "filters/artistic/ScatteredTiles.h"

#include <algorithm>

#include "imaging/core/Pixels.h"
#include "imaging/processing/RandomSequence.h"

namespace {

// Moved across and up by the same way. What goes beyond the output is dropped.
void MoveTile(const CDIB& source, const CDIB& output, const RECT& tile, int way, Bgr24 rim) {
  // Keeps only columns that lie in the source and also land in the output. With a width of 100, a
  // way of 3 ends at column 97, and a way of -5 begins at column 5.
  const int first = std::max<int>(tile.left, -way);
  const int end = std::min({tile.right, source.GetWidth(), source.GetWidth() - way});
  if (first >= end) return;
  const int top = std::min({tile.bottom, source.GetHeight(), source.GetHeight() - way});
  for (int y = std::max<int>(tile.top, -way); y < top; ++y) {
    const Bgr24* from = PixelRow<Bgr24>(source, y);
    Bgr24* to = PixelRow<Bgr24>(output, y + way) + way;
    if (y == tile.top || y == tile.bottom - 1) {
      std::fill(to + first, to + end, rim);
      continue;
    }
    std::copy(from + first, from + end, to + first);
    // A side gets its rim only if the tile's own outermost column is still there; where the
    // picture's edge cuts the tile, the pixels run on to the edge.
    if (first == tile.left) to[first] = rim;
    if (end == tile.right) to[end - 1] = rim;
  }
}

}  // namespace

bool CScatteredTiles::Render(const CDIB& source, const CDIB& output, const CScatteredTilesParams& params) {
  const double diagonal = source.GetDiagonal();
  auto toPixels = [](int thousandths, double whole) {
    return std::max(static_cast<int>(std::clamp(thousandths, 1, 1000) * 0.001 * whole), 1);
  };
  const int range = toPixels(params.m_nDisplacement, diagonal * 0.3);
  const int width = toPixels(params.m_nTileWidth, diagonal * 0.1);
  const int height = params.m_bSquareTiles ? width : toPixels(params.m_nTileHeight, diagonal * 0.1);
  const auto color = static_cast<COLORREF>(params.m_nParam5);
  const Bgr24 fill = {GetBValue(color), GetGValue(color), GetRValue(color)};
  for (int y = 0; y < output.GetHeight(); ++y)
    std::fill_n(PixelRow<Bgr24>(output, y), output.GetWidth(), fill);

  RandomSequence random(std::clamp(params.m_nSeed, 1, 999));
  Progress progress = params;
  for (int y = 0; y < source.GetHeight(); y += height) {
    for (int x = 0; x < source.GetWidth(); x += width) {
      // Subtracting half the range lets tiles go either way: with a range of 10, a quotient of 0
      // moves the tile by -5 and one of 8 by 3. The inner maximum prevents a division by 0 when
      // the range exceeds kMax.
      int way = random.Next() / std::max(RandomSequence::kMax / range, 1) - range / 2;
      MoveTile(source, output, {x, y, x + width, y + height}, way, fill);
    }
    if (!progress.Report(y, source.GetHeight())) return false;
  }
  return true;
}
