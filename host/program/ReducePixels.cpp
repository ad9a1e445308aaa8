#include "host/program/ReducePixels.h"

#include <algorithm>
#include <cmath>

namespace {

// The old pixels under a new one, and how much of it each covers.
struct Cover {
  int first;
  std::vector<float> shares;
};

std::vector<Cover> FindCovers(int from, int to) {
  std::vector<Cover> covers;
  double step = static_cast<double>(from) / to;
  for (int i = 0; i < to; ++i) {
    double start = i * step, end = std::min<double>(from, (i + 1) * step);
    Cover cover{static_cast<int>(start), {}};
    for (int old = cover.first; old < end; ++old)
      cover.shares.push_back(
          static_cast<float>((std::min<double>(old + 1, end) - std::max<double>(old, start)) / step));
    covers.push_back(std::move(cover));
  }
  return covers;
}

void ReduceRow(const BYTE* row, const std::vector<Cover>& covers, float* reduced) {
  for (const Cover& cover : covers) {
    const BYTE* pixel = row + 3 * cover.first;
    float blue = 0, green = 0, red = 0;
    for (float share : cover.shares) {
      blue += share * pixel[0], green += share * pixel[1], red += share * pixel[2];
      pixel += 3;
    }
    reduced[0] = blue, reduced[1] = green, reduced[2] = red;
    reduced += 3;
  }
}

}  // namespace

Pixels ReducePixels(Pixels source, int width, int height) {
  if (source.width == width && source.height == height) return source;
  Pixels result(width, height);
  std::vector<Cover> across = FindCovers(source.width, width), down = FindCovers(source.height, height);
  std::vector<float> row(size_t(width) * 3), sum(row.size());
  int inRow = -1;  // two new rows may share an old one
  for (int y = 0; y < height; ++y) {
    std::fill(sum.begin(), sum.end(), 0.5f);
    int old = down[size_t(y)].first;
    for (float share : down[size_t(y)].shares) {
      if (old != inRow) ReduceRow(source.At(0, old), across, row.data());
      inRow = old++;
      for (size_t i = 0; i < sum.size(); ++i) sum[i] += share * row[i];
    }
    BYTE* target = result.At(0, y);
    for (float value : sum) *target++ = static_cast<BYTE>(std::min(value, 255.f));
  }
  return result;
}
