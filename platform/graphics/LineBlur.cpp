#include "platform/graphics/LineBlur.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "platform/PixelBlocks.h"
#include "platform/Wide.h"
#include "platform/graphics/MemoryDrawing.h"
#include "platform/graphics/PixelLines.h"

namespace platform {
namespace {

// One pixel that counts, and how much: all weights together are 65536.
struct Tap {
  int x, y;
  uint16_t weight;
};
using Taps = std::vector<Tap>;
// Added at once: loading and storing the sums takes longer than adding.
constexpr size_t kTogether = 4;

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

void AddPasses(std::vector<Taps>& passes, const Direction& direction, double deviation, double reach) {
  const int stride = std::max(static_cast<int>(std::ceil(reach / kMostSteps)), 1);
  double variance = deviation * deviation;
  if (stride > 1) {
    const double first = stride / 1.5;
    AddPasses(passes, direction, first, 3.2 * first);
    variance -= first * first;
  }
  const int steps = static_cast<int>(reach) / stride;
  std::vector<double> weights;
  double sum = 0;
  for (int i = -steps; i <= steps; ++i) {
    weights.push_back(std::exp(-0.5 * i * i * stride * stride / variance));
    sum += weights.back();
  }
  Taps taps;
  for (int i = -steps; i <= steps; ++i) {
    if (i == 0) continue;
    const int along = i * stride;
    const double across = along * direction.slope, low = std::floor(across);
    const double weight = weights[i + steps] / sum * 65536;
    for (int side : {0, 1}) {
      const int part = static_cast<int>(weight * (side ? across - low : 1 - (across - low)) + 0.5);
      if (!part) continue;
      const int beside = static_cast<int>(low) + side;
      taps.push_back(direction.isSteep ? Tap{beside, along, static_cast<uint16_t>(part)}
                                       : Tap{along, beside, static_cast<uint16_t>(part)});
    }
  }
  if (taps.empty()) return;
  int left = 65536;
  for (const Tap& tap : taps) left -= tap.weight;
  taps.push_back({0, 0, static_cast<uint16_t>(left)});
  while (taps.size() % kTogether) taps.push_back({});
  passes.push_back(std::move(taps));
}

// Words with mirrored columns at both sides, as far as taps reach.
class Sheet {
 public:
  Sheet(D2D1_SIZE_U size, const Taps& taps)
      : m_width(static_cast<int>(size.width)), m_height(static_cast<int>(size.height)) {
    int reach = 0;
    for (const Tap& tap : taps) reach = std::max(reach, std::abs(tap.x));
    m_margin = std::min(reach, m_width);
    m_pitch = sizeof(Words) * (m_width + 2 * static_cast<size_t>(m_margin));
    m_memory.reset(NewPixels(m_pitch * size.height));
    if (!m_memory) throw GraphicsError{E_OUTOFMEMORY};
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

  struct Delete {
    void operator()(BYTE* pixels) const { DeletePixels(pixels); }
  };
  int m_width, m_height, m_margin;
  size_t m_pitch;
  std::unique_ptr<BYTE, Delete> m_memory;
};

WIDE void Add(const uint16_t* const (&rows)[kTogether], const Tap* taps, uint32_t* sum, int count) {
  const uint16_t *a = rows[0], *b = rows[1], *c = rows[2], *d = rows[3];
  const uint16_t weights[] = {taps[0].weight, taps[1].weight, taps[2].weight, taps[3].weight};
  for (int i = 0; i < count; ++i)
    sum[i] += uint32_t{a[i]} * weights[0] + uint32_t{b[i]} * weights[1] + uint32_t{c[i]} * weights[2] +
              uint32_t{d[i]} * weights[3];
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
  std::vector<Taps> passes;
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
    ForPieces(width, height, passes[i].size(), [&](int x, int y, int count) {
      uint32_t sum[4 * kPiece];
      std::fill_n(sum, 4 * count, 0x8000u);
      for (size_t tap = 0; tap < passes[i].size(); tap += kTogether) {
        const uint16_t* rows[kTogether];
        for (size_t k = 0; k < kTogether; ++k)
          rows[k] = sheet->Find(x + passes[i][tap + k].x, y + passes[i][tap + k].y);
        Add(rows, &passes[i][tap], sum, 4 * count);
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
