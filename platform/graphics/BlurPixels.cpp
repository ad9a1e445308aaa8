#include "platform/graphics/BlurPixels.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <vector>

#include "platform/Wide.h"
#include "platform/graphics/PixelLines.h"
#include "platform/threads/ThreadPool.h"

namespace platform {
namespace {

struct Range {
  int first, end;
};

// How a line of pixels is blurred: it is halved until little is left to do, blurred, and doubled again.
// Halving and doubling weigh four neighbours with 1, 3, 3 and 1, which blurs as well; the kernel does the
// rest.
struct Plan {
  Plan(int length, float deviation);

  int length;
  int halvings = 0;
  std::vector<float> kernel;    // from the middle outwards
  std::vector<Range> down, up;  // what is needed of the line after so many halvings, and on the way back
};

Plan::Plan(int pixels, float deviation) : length(pixels) {
  // Wider, mirrored edges make all pixels alike anyhow.
  double limit = 1.5 * length, sigma = deviation > 0 ? std::min<double>(deviation, limit) : 0;
  double size = 1;  // of a pixel after the halvings
  while (sigma * sigma > 1.5 * (4 * size * size) - 0.5) {
    size *= 2;
    ++halvings;
  }
  double variance = (sigma * sigma - (size * size - 1) / 2) / (size * size);
  int radius = static_cast<int>(std::ceil(3.2 * std::sqrt(variance)));
  double sum = 0;
  for (int i = 0; i <= radius; ++i) {
    kernel.push_back(i ? static_cast<float>(std::exp(-i * i / (2 * variance))) : 1.0f);
    sum += i ? 2 * kernel.back() : 1;
  }
  for (float& weight : kernel) weight = static_cast<float>(weight / sum);

  up = {{0, length}};
  for (int i = 0; i < halvings; ++i) up.push_back({(up[i].first - 1) >> 1, (up[i].end + 2) >> 1});
  down.assign(up.size(), {up.back().first - radius, up.back().end + radius});
  for (int i = halvings; i > 0; --i) down[i - 1] = {2 * down[i].first - 1, 2 * down[i].end + 1};
}

// Two lines to work between; each is addressed from its pixel 0, and reaches beyond both ends.
class Lines {
 public:
  explicit Lines(const Plan& plan) : m_before(static_cast<size_t>(2 - plan.down[0].first)) {
    size_t size = m_before + static_cast<size_t>(plan.down[0].end) + 2;
    for (auto& line : m_lines) line.resize(size);
  }
  Pixel* Current() { return m_lines[m_current].data() + m_before; }
  Pixel* Next() { return m_lines[1 - m_current].data() + m_before; }
  void Turn() { m_current = 1 - m_current; }

 private:
  size_t m_before, m_current = 0;
  std::vector<Pixel> m_lines[2];
};

WIDE void Halve(const Pixel* in, Pixel* out, Range range) {
  for (int i = range.first; i < range.end; ++i)
    out[i] = (in[2 * i - 1] + in[2 * i + 2] + 3 * (in[2 * i] + in[2 * i + 1])) * 0.125f;
}

WIDE void Convolve(const Pixel* in, Pixel* out, Range range, const float* kernel, int radius) {
  for (int i = range.first; i < range.end; ++i) {
    Pixel sum = in[i] * kernel[0];
    for (int k = 1; k <= radius; ++k) sum += (in[i - k] + in[i + k]) * kernel[k];
    out[i] = sum;
  }
}

// May write one pixel before and behind the range.
WIDE void Double(const Pixel* in, Pixel* out, Range range) {
  for (int i = range.first >> 1; i < (range.end + 1) >> 1; ++i) {
    Pixel middle = in[i] * 0.75f;
    out[2 * i] = middle + in[i - 1] * 0.25f;
    out[2 * i + 1] = middle + in[i + 1] * 0.25f;
  }
}

// The current line, halved and blurred.
void Shrink(Lines& lines, const Plan& plan) {
  for (int i = 1; i <= plan.halvings; ++i) {
    Halve(lines.Current(), lines.Next(), plan.down[i]);
    lines.Turn();
  }
  Convolve(lines.Current(), lines.Next(), plan.up.back(), plan.kernel.data(),
           static_cast<int>(plan.kernel.size()) - 1);
  lines.Turn();
}

void Grow(Lines& lines, const Plan& plan) {
  for (int i = plan.halvings; i > 0; --i) {
    Double(lines.Current(), lines.Next(), plan.up[i - 1]);
    lines.Turn();
  }
}

// The pixels before and behind a line are its own, mirrored as often as it takes.
void Mirror(Pixel* line, const Plan& plan) {
  for (int i = plan.down[0].first; i < 0; ++i) line[i] = line[Mirrored(i, plan.length)];
  for (int i = plan.length; i < plan.down[0].end; ++i) line[i] = line[Mirrored(i, plan.length)];
}

// Calls work(lines, i) for all i below the count, in blocks of neighbours.
template <class Work>
void ForLines(int count, const Plan& plan, const Work& work) {
  constexpr int kBlock = 32;
  std::atomic<int> next = 0;
  std::atomic<bool> isOutOfMemory = false;
  ShareWork(GetMaxWorkers(), [&](int) {
    try {
      Lines lines(plan);
      for (int first; (first = next.fetch_add(kBlock)) < count;)
        for (int i = first; i < std::min(first + kBlock, count); ++i) work(lines, i);
    } catch (const std::bad_alloc&) {
      isOutOfMemory = true;
    }
  });
  if (isOutOfMemory) throw GraphicsError{E_OUTOFMEMORY};
}

}  // namespace

void BlurPixels(const PixelRows& source, const PixelRows& result, D2D1_SIZE_U size, float deviation) {
  auto width = static_cast<int>(size.width), height = static_cast<int>(size.height);
  const Plan across(width, deviation), upright(height, deviation);
  // Between the directions the rows stay as short as they have become.
  Range kept = across.up.back();
  int columns = kept.end - kept.first;
  size_t pitch = sizeof(Words) * static_cast<size_t>(columns);
  const std::shared_ptr<BYTE> memory = NewBlock(pitch * size.height);
  auto at = [&](int x, int y) {
    return memory.get() + pitch * static_cast<size_t>(y) + sizeof(Words) * static_cast<size_t>(x);
  };

  ForLines(height, across, [&](Lines& lines, int y) {
    LoadRow(source, y, lines.Current(), width);
    Mirror(lines.Current(), across);
    Shrink(lines, across);
    StoreWords(lines.Current() + kept.first, at(0, y), sizeof(Words), columns);
  });
  ForLines(columns, upright, [&](Lines& lines, int x) {
    LoadWords(at(x, 0), pitch, lines.Current(), height);
    Mirror(lines.Current(), upright);
    Shrink(lines, upright);
    Grow(lines, upright);
    StoreWords(lines.Current(), at(x, 0), pitch, height);
  });
  ForLines(height, across, [&](Lines& lines, int y) {
    LoadWords(at(0, y), sizeof(Words), lines.Current() + kept.first, columns);
    Grow(lines, across);
    StoreRow(result, y, lines.Current(), width, source.kind);
  });
}

}  // namespace platform
