#include "filters/edges/Sobel.h"

#include <algorithm>
#include <cstring>

#include "filters/framework/ForRows.h"
#include "platform/Wide.h"

namespace {

// Rows are added and subtracted first, then neighbours, which are three bytes apart. `sums` and `steps` begin
// one pixel before the first byte that is written.
constexpr int kBlock = 2048;

WIDE void WriteSlopes(const uint8_t* below, const uint8_t* from, const uint8_t* above, uint8_t* to,
                      int count) {
  int16_t sums[kBlock + 6], steps[kBlock + 6];
  for (int i = 0; i < count + 6; ++i) {
    sums[i] = static_cast<int16_t>(below[i - 3] + 2 * from[i - 3] + above[i - 3]);
    steps[i] = static_cast<int16_t>(below[i - 3] - above[i - 3]);
  }
  for (int i = 0; i < count; ++i) {
    auto up = static_cast<int16_t>(steps[i] + 2 * steps[i + 3] + steps[i + 6]);
    auto along = static_cast<int16_t>(sums[i] - sums[i + 6]);
    auto steepest =
        std::max(std::max(up, static_cast<int16_t>(-up)), std::max(along, static_cast<int16_t>(-along)));
    to[i] = static_cast<uint8_t>(std::min<int16_t>(steepest, 255));
  }
}

}  // namespace

bool CSobel::Render(const CDIB& source, const CDIB& output, const CSobelParams& params) {
  if (source.GetBitCount() != 24) return false;
  int width = source.GetWidth(), height = source.GetHeight();
  auto write = [&](int y) {
    uint8_t* to = output.GetRow(y);
    if (y == 0 || y == height - 1 || width < 3) {
      std::memset(to, 0, 3 * width);
      return;
    }
    std::memset(to, 0, 3);
    std::memset(to + 3 * (width - 1), 0, 3);
    const uint8_t *below = source.GetRow(y - 1), *from = source.GetRow(y), *above = source.GetRow(y + 1);
    for (int i = 3, end = 3 * (width - 1); i < end; i += kBlock)
      WriteSlopes(below + i, from + i, above + i, to + i, std::min(kBlock, end - i));
  };
  Progress progress = params;
  return ForRows(params, output, write,
                 [&](int y, int) { return y % 10 != 0 || progress.Report(y, height); });
}
