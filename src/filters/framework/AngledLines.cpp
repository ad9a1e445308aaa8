#include "filters/framework/AngledLines.h"

#include <climits>
#include <cmath>
#include <new>

#include "imaging/core/ParallelRows.h"
#include "imaging/core/Pixels.h"
#include "imaging/core/SaturateToInt.h"

namespace {

struct Sector {
  int lastAngle;
  bool steep;   // samples go by the row, and lines start beside each other
  bool before;  // the first line starts outside, so that the last ones needn't
  int direction;
};
constexpr Sector kSectors[] = {{45, false, true, -1},  {90, true, true, -1},       {135, true, false, -1},
                               {180, false, false, 1}, {225, false, true, 1},      {270, true, true, 1},
                               {315, true, false, 1},  {INT_MAX, false, false, -1}};

const Sector& FindSector(int angle) {
  const Sector* sector = kSectors;
  while (angle > sector->lastAngle) ++sector;
  return *sector;
}

}  // namespace

bool CAngledLines::Build(const CDIB& source, int angle, const Progress& progress) {
  if (source.GetPixelFormat() != kFormat24) return false;
  int width = source.GetWidth(), height = source.GetHeight();
  auto [lastAngle, steep, before, direction] = FindSector(angle);
  int length = steep ? height : width, across = steep ? width : height;
  double slope = std::tan((steep ? 90.0 - angle : angle) * 0.0174532925);
  double reach = length / std::sin(0.7853981625);
  int firstOffset = before ? -static_cast<int>(reach) : 0;
  int count = before ? across - firstOffset : static_cast<int>(reach + across);

  // Most samples are never written, and memory that nobody touches costs nothing.
  auto room = static_cast<size_t>(source.GetDiagonal() + 0.5);
  m_samples.reset(new (std::nothrow) AngledLineSample[room * count]);
  if (!m_samples) return false;
  m_lines.assign(count, {});
  m_direction = direction;

  std::vector<const Bgr24*> rows(height);
  for (int y = 0; y < height; ++y) rows[y] = PixelRow<Bgr24>(source, y);
  auto fillLine = [&](int index, int) {
    AngledLine line = {.samples = &m_samples[room * index]};
    for (int k = 0; k < length; ++k) {
      double place = k * slope + (firstOffset + index) + 0.5;
      if (!(place > -1 && place < across)) continue;
      int x = steep ? static_cast<int>(place) : k, y = steep ? k : static_cast<int>(place);
      Bgr24 pixel = rows[y][x];
      line.samples[k] = {x, y, pixel.blue, pixel.green, pixel.red};
      if (line.first < 0) line.first = k;
      line.last = k;
    }
    m_lines[index] = line;
  };
  RowLoop loop = {.count = count, .threads = ThreadsForPixels(int64_t{width} * height)};
  if (progress.callback) {
    int total = SaturateToInt(count / progress.end);
    loop.report = [&progress, total](int, int finished) { return progress.Report(finished, total); };
  }
  return ParallelRows(loop, fillLine);
}
