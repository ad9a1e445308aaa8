#include "filters/edges/Sobel.h"

#include <cstdlib>
#include <cstring>

#include "filters/framework/ForRows.h"
#include "imaging/core/Wide.h"

// The larger one of both slopes; `from` is the middle row. Neighbours in a row are three bytes apart.
WIDE static void WriteSlopes(const BYTE* below, const BYTE* from, const BYTE* above, BYTE* to, int count) {
  for (int i = 0; i < count; ++i) {
    int up = below[i - 3] + 2 * below[i] + below[i + 3] - above[i - 3] - 2 * above[i] - above[i + 3];
    int along = below[i - 3] + 2 * from[i - 3] + above[i - 3] - below[i + 3] - 2 * from[i + 3] - above[i + 3];
    auto steepest = static_cast<uint16_t>(std::max(std::abs(up), std::abs(along)));
    to[i] = static_cast<BYTE>(std::min<uint16_t>(steepest, 255));
  }
}

bool CSobel::Render(const CDIB& source, const CDIB& output, const CSobelParams& params) {
  if (source.GetBitCount() != 24) return false;
  int width = source.GetWidth(), height = source.GetHeight();
  auto write = [&](int y) {
    BYTE* to = output.GetRow(y);
    if (y == 0 || y == height - 1 || width < 3) {
      std::memset(to, 0, 3 * width);
      return;
    }
    std::memset(to, 0, 3);
    std::memset(to + 3 * (width - 1), 0, 3);
    WriteSlopes(source.GetRow(y - 1) + 3, source.GetRow(y) + 3, source.GetRow(y + 1) + 3, to + 3,
                3 * (width - 2));
  };
  Progress progress = params;
  return ForRows(params, output, write,
                 [&](int y, int) { return y % 10 != 0 || progress.Report(y, height); });
}
