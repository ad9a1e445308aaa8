/*
 * Lays parallel lines over a 24-bit picture and gathers the pixels under them into a single block.
 * The angle's sector decides which axis the lines step along and where the first one starts. A
 * first pass works out which part of each line lies inside and adds up the sample counts. These
 * totals give each line its own slice of the block, so that the second pass can fill the lines in
 * parallel without locks.
 */
#include "filters/framework/AngledLines.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <functional>
#include <ranges>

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
// Sorted by lastAngle, which still belongs to its own sector: 100 degrees takes the row of 135.
// INT_MAX ends the search in FindSector.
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
  // Steep lines take the tangent of the complement, so from 0 to 360 degrees a step moves the
  // place by about one pixel at most; 60 degrees gives tan 30, or 0.58.
  double slope = std::tan((steep ? 90.0 - angle : angle) * 0.0174532925);
  double reach = length / std::sin(0.7853981625);
  int firstOffset = before ? -static_cast<int>(reach) : 0;
  int count = before ? across - firstOffset : static_cast<int>(reach + across);

  auto placeOn = [=](int line, int k) { return k * slope + (firstOffset + line) + 0.5; };

  // Places only rise along a line, or only fall, so that what lies inside is one piece.
  auto countWhile = [length](const auto& holds) {
    auto steps = std::views::iota(0, length);
    return static_cast<int>(std::ranges::partition_point(steps, holds) - steps.begin());
  };
  std::vector<size_t> ends(count);
  m_lines.assign(count, {});
  m_direction = direction;
  size_t total = 0;
  for (int i = 0; i < count; ++i) {
    // The cast to int below cuts towards zero, so a place of -0.5 still lands on 0 and counts as
    // inside, while -1.5 doesn't.
    auto isLow = [&](int k) { return placeOn(i, k) <= -1; };
    auto isHigh = [&](int k) { return placeOn(i, k) >= across; };
    int first = slope < 0 ? countWhile(isHigh) : countWhile(isLow);
    int end = slope < 0 ? countWhile(std::not_fn(isLow)) : countWhile(std::not_fn(isHigh));
    if (end > first) m_lines[i].first = first, total += end - first;
    // An empty line repeats the total before it, which makes its slice empty.
    ends[i] = total;
  }
  m_samples.reset(AllocatePixels(total * sizeof(AngledLineSample)));
  if (!m_samples) return false;

  std::vector<const Bgr24*> rows(height);
  for (int y = 0; y < height; ++y) rows[y] = PixelRow<Bgr24>(source, y);
  auto fillLine = [&](int i, int) {
    auto* samples = reinterpret_cast<AngledLineSample*>(m_samples.get());
    size_t start = i > 0 ? ends[i - 1] : 0;
    m_lines[i].samples = {samples + start, ends[i] - start};
    int k = m_lines[i].first;
    for (size_t at = start; at < ends[i]; ++at, ++k) {
      int place = static_cast<int>(placeOn(i, k));
      int x = steep ? place : k, y = steep ? k : place;
      Bgr24 pixel = rows[y][x];
      samples[at] = {x, y, pixel.blue, pixel.green, pixel.red};
    }
  };
  RowLoop loop = {.count = count, .threads = ThreadsForPixels(int64_t{width} * height)};
  if (progress.callback) {
    // With 200 lines and an end of 0.5, the last report is 200 of 400.
    int reported = SaturateToInt(count / progress.end);
    loop.report = [&progress, reported](int, int finished) { return progress.Report(finished, reported); };
  }
  return ParallelRows(loop, fillLine);
}
