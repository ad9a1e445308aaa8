#include "platform/graphics/LineBlur.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "platform/Wide.h"
#include "platform/graphics/MemoryDrawing.h"
#include "platform/graphics/PixelLines.h"

namespace platform {
namespace {

// Two pixels that count alike, x, y away from the middle to both sides.
struct Tap {
  int x, y;
  uint16_t weight;  // of each
};
// All weights together are 65536.
struct Pass {
  uint16_t middle;
  std::vector<Tap> taps;  // an even number
};

// A line through pixels: from one to the next along its longer axis, and `slope` along the other one, where
// it passes between two pixels.
struct Direction {
  bool isSteep;
  double slope;
  double length;  // of a step
};

Direction MakeDirection(float degrees) {
  const double angle = std::isfinite(degrees) ? std::fmod(degrees, 360.0) * std::numbers::pi / 180 : 0;
  const double x = std::cos(angle), y = -std::sin(angle);
  const bool isSteep = std::abs(y) > std::abs(x);
  return {isSteep, isSteep ? x / y : y / x, 1 / std::max(std::abs(x), std::abs(y))};
}

// Long lines are blurred a little first, so that some of their pixels stand for all of them.
constexpr int kMostSteps = 32;  // to either side

void AddPasses(std::vector<Pass>& passes, const Direction& direction, double deviation, double reach) {
  const int stride = std::max(static_cast<int>(std::ceil(reach / kMostSteps)), 1);
  double variance = deviation * deviation;
  if (stride > 1) {
    const double first = stride / 1.5;
    AddPasses(passes, direction, first, 3.2 * first);
    variance -= first * first;
  }
  const int steps = static_cast<int>(reach) / stride;
  auto weigh = [&](int i) { return std::exp(-0.5 * i * i * stride * stride / variance); };
  double sum = 1;
  for (int i = 1; i <= steps; ++i) sum += 2 * weigh(i);
  std::vector<Tap> taps;
  int left = 65536;
  for (int i = 1; i <= steps; ++i) {
    const int along = i * stride;
    const double across = along * direction.slope, low = std::floor(across);
    for (int side : {0, 1}) {
      const double share = side ? across - low : 1 - (across - low);
      const int weight = static_cast<int>(weigh(i) / sum * share * 65536 + 0.5);
      if (!weight) continue;
      const int beside = static_cast<int>(low) + side;
      taps.push_back({direction.isSteep ? beside : along, direction.isSteep ? along : beside,
                      static_cast<uint16_t>(weight)});
      left -= 2 * weight;
    }
  }
  if (taps.empty()) return;
  if (taps.size() % 2) taps.push_back({});
  passes.push_back({static_cast<uint16_t>(left), std::move(taps)});
}

// Words with mirrored columns at both sides, as far as taps reach.
class Sheet {
 public:
  Sheet(D2D1_SIZE_U size, const Pass& reader)
      : m_width(static_cast<int>(size.width)), m_height(static_cast<int>(size.height)) {
    int reach = 0;
    for (const Tap& tap : reader.taps) reach = std::max(reach, std::abs(tap.x));
    m_margin = std::min(reach, m_width);
    m_pitch = sizeof(Words) * (m_width + 2 * static_cast<size_t>(m_margin));
    m_memory = NewBlock(m_pitch * size.height);
  }

  BYTE* At(int x, int y) const {
    return m_memory.get() + m_pitch * static_cast<size_t>(y) +
           sizeof(Words) * static_cast<size_t>(x + m_margin);
  }
  // From a place inside or outside; as many pixels follow as the picture is wide, or fewer.
  const uint16_t* Find(int x, int y) const {
    if (m_margin == m_width) x = Wrapped(x);
    return reinterpret_cast<const uint16_t*>(At(x, Mirrored(y, m_height)));
  }
  void MirrorSides(int y) const {
    auto* row = reinterpret_cast<Words*>(At(0, y));
    for (int x = 1; x <= m_margin; ++x) {
      row[-x] = row[x - 1];
      row[m_width + x - 1] = row[m_width - x];
    }
  }

 private:
  // Between -width and width, where the mirrored picture looks the same.
  int Wrapped(int x) const {
    const int period = 2 * m_width;
    return ((x + m_width) % period + period) % period - m_width;
  }

  int m_width, m_height, m_margin;
  size_t m_pitch;
  std::shared_ptr<BYTE> m_memory;
};

WIDE void Begin(const uint16_t* middle, uint16_t weight, uint32_t* sum, int count) {
  for (int i = 0; i < count; ++i) sum[i] = 0x8000 + uint32_t{middle[i]} * weight;
}

// Two taps at once: loading and storing the sums takes longer than adding.
WIDE void Add(const uint16_t* const (&rows)[4], uint16_t first, uint16_t second, uint32_t* sum, int count) {
  const uint16_t *a = rows[0], *b = rows[1], *c = rows[2], *d = rows[3];
  for (int i = 0; i < count; ++i)
    sum[i] +=
        uint32_t{a[i]} * first + uint32_t{b[i]} * first + uint32_t{c[i]} * second + uint32_t{d[i]} * second;
}

WIDE void Round(const uint32_t* sum, BYTE* to, int count) {
  auto* words = reinterpret_cast<uint16_t*>(to);
  for (int i = 0; i < count; ++i) words[i] = static_cast<uint16_t>(sum[i] >> 16);
}

// Pictures are worked on in pieces of rows, whose surroundings stay close to the processor.
constexpr int kPiece = 512, kBand = 32;

// Calls work(x, y, count) for all pieces; `taps` tells how much there is to do for each pixel.
template <class Work>
void ForPieces(int width, int height, size_t taps, const Work& work) {
  const int columns = (width + kPiece - 1) / kPiece, bands = (height + kBand - 1) / kBand;
  ForRows({0, 0, 1, columns * bands}, sizeof(Words) * kPiece * kBand * taps, [&](LONG i) {
    const int x = i / bands * kPiece, y = i % bands * kBand;
    for (int row = y; row < std::min(y + kBand, height); ++row) work(x, row, std::min(kPiece, width - x));
  });
}

PixelRows From(const PixelRows& rows, int x) { return {rows.At(x, 0), rows.pitch, rows.kind}; }

}  // namespace

void BlurAlongLine(const PixelRows& source, const PixelRows& result, D2D1_SIZE_U size, const BlurLine& line) {
  const auto width = static_cast<int>(size.width), height = static_cast<int>(size.height);
  const Direction direction = MakeDirection(line.degrees);
  const double diagonal = std::hypot(width, height), deviation = line.deviation > 0 ? line.deviation : 0;
  std::vector<Pass> passes;
  AddPasses(passes, direction, deviation / direction.length,
            std::min(3.2 * deviation, diagonal) / direction.length);

  if (passes.empty()) {
    ForPieces(width, height, 1, [&](int x, int y, int count) {
      Pixel pixels[kPiece];
      LoadRow(From(source, x), y, pixels, count);
      StoreRow(From(result, x), y, pixels, count, source.kind);
    });
    return;
  }

  auto sheet = std::make_unique<Sheet>(size, passes[0]);
  ForPieces(width, height, 1, [&](int x, int y, int count) {
    Pixel pixels[kPiece];
    LoadRow(From(source, x), y, pixels, count);
    StoreWords(pixels, sheet->At(x, y), sizeof(Words), count);
  });
  for (size_t i = 0; i < passes.size(); ++i) {
    ForRows({0, 0, 1, height}, sizeof(Words) * size.width, [&](LONG y) { sheet->MirrorSides(y); });
    auto next = i + 1 < passes.size() ? std::make_unique<Sheet>(size, passes[i + 1]) : nullptr;
    ForPieces(width, height, passes[i].taps.size(), [&](int x, int y, int count) {
      uint32_t sum[4 * kPiece];
      Begin(sheet->Find(x, y), passes[i].middle, sum, 4 * count);
      for (auto tap = passes[i].taps.begin(); tap != passes[i].taps.end(); tap += 2) {
        const Tap &a = tap[0], &b = tap[1];
        Add({sheet->Find(x + a.x, y + a.y), sheet->Find(x - a.x, y - a.y), sheet->Find(x + b.x, y + b.y),
             sheet->Find(x - b.x, y - b.y)},
            a.weight, b.weight, sum, 4 * count);
      }
      if (next) return Round(sum, next->At(x, y), 4 * count);
      alignas(Words) BYTE words[sizeof(Words) * kPiece];
      Pixel pixels[kPiece];
      Round(sum, words, 4 * count);
      LoadWords(words, sizeof(Words), pixels, count);
      StoreRow(From(result, x), y, pixels, count, source.kind);
    });
    sheet = std::move(next);
  }
}

}  // namespace platform
