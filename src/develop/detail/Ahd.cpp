/*
 * Fills in a mosaic's missing colours tile by tile. Each tile first gets two full-colour guesses
 * in Planes, one with green taken along the rows and one along the columns, from BayerFrontEnd or,
 * for the pattern of six, from directional_front_end. CountAlike then scores the pixels of both
 * guesses by how closely their neighbours match them, and Choose writes the better guess to the
 * image. Each step reads a ring around the pixels it fills, so work starts kReach pixels outside
 * the tile and closes in on it, and the steps can't change places.
 */
#include "develop/detail/Ahd.h"

#include <algorithm>
#include <memory>

#include "develop/detail/PatternLists.h"

namespace {

// The reach of a tile plus the two pixels that EstimateGreen looks further, so that even the
// outermost tiles read only inside the image.
constexpr int kBorder = 5;  // the pixels that keep the average of their neighbours
// One ring each for EstimateOthers, for CountAlike and for the sums over 3x3 pixels in Choose.
constexpr int kReach = 3;   // what a tile needs around itself
constexpr int kTile = 250, kStride = kTile + 2 * kReach;

using Words = DirectionalPlanes::Words;

struct Planes {
  Words colors[2][kStride * kStride];  // with green from the row, and from the column
  uint8_t alike[2][kStride * kStride];
};

// Greens have odd codes. The other two colours are 0 and 2, so `2 - color` turns one into the
// other.
bool IsGreen(int color) { return color & 1; }

// For patterns of two rows and two columns, what directional_front_end does for that of six.
class BayerFrontEnd {
 public:
  BayerFrontEnd(uint32_t code, const CFASamples& samples, const PixelRange& range, Planes& planes)
      : m_code(code), m_samples(samples), m_range(range), m_planes(planes) {}

  // Green must be complete in the whole range first: EstimateOthers reads it at all neighbours,
  // and so covers one ring less.
  void Run() {
    for (int y = m_range.top; y < m_range.bottom; ++y)
      for (int x = m_range.left; x < m_range.right; ++x) EstimateGreen(y, x);
    const PixelRange inner = m_range.Inset(1);
    for (int y = inner.top; y < inner.bottom; ++y) {
      for (int x = inner.left; x < inner.right; ++x)
        for (auto& plane : m_planes.colors) EstimateOthers(plane, y, x);
    }
  }

 private:
  int ColorAt(int y, int x) const { return cfa_colour_at(m_code, y, x); }
  int SampleAt(int y, int x) const { return m_samples.Row(y)[x]; }
  size_t PlaceOf(int y, int x) const { return (y - m_range.top) * kStride + x - m_range.left; }

  void EstimateGreen(int y, int x) {
    for (int isColumn : {0, 1}) {
      int dy = isColumn, dx = 1 - isColumn, own = SampleAt(y, x);
      if (!IsGreen(ColorAt(y, x))) {
        int before = SampleAt(y - dy, x - dx), after = SampleAt(y + dy, x + dx);
        // The neighbours' mean is corrected by the bend of the pixel's own colour, then kept
        // between the two neighbours. With greens 100 and 120, own 50 and a far sum of 80 it is
        // (270 * 2 - 80) >> 2 = 115.
        int far = SampleAt(y - 2 * dy, x - 2 * dx) + SampleAt(y + 2 * dy, x + 2 * dx);
        own = std::clamp(((before + own + after) * 2 - far) >> 2, std::min(before, after),
                         std::max(before, after));
      }
      m_planes.colors[isColumn][PlaceOf(y, x)][1] = own;
    }
  }

  void EstimateOthers(Words* plane, int y, int x) {
    Words& words = plane[PlaceOf(y, x)];
    // Sample minus green at a neighbour. Only word 1 of the plane is read and only words 0 and 2
    // are set, so the order of the pixels doesn't matter.
    auto difference = [&](int dy, int dx) {
      return SampleAt(y + dy, x + dx) - plane[PlaceOf(y + dy, x + dx)][1];
    };
    auto set = [&](int color, int offset) { words[color] = std::clamp(words[1] + offset, 0, 65535); };
    const int color = ColorAt(y, x);
    if (IsGreen(color)) {
      // At a green cell one colour lies above and below, the other to the left and right.
      int below = ColorAt(y + 1, x);
      set(2 - below, (difference(0, -1) + difference(0, 1)) >> 1);
      set(below, (difference(-1, 0) + difference(1, 0)) >> 1);
    } else {
      set(2 - color,
          (difference(-1, -1) + difference(-1, 1) + difference(1, -1) + difference(1, 1) + 1) >> 2);
      // The sensor's own value stays in both planes, whichever of them wins.
      words[color] = SampleAt(y, x);
    }
  }

  const uint32_t m_code;
  const CFASamples& m_samples;
  const PixelRange m_range;
  Planes& m_planes;
};

int64_t GetDistance(const Words& a, const Words& b) {
  // Three squares of up to 65535 don't fit in 32 bits.
  int64_t sum = 0;
  for (int i = 0; i < 3; ++i) sum += int64_t{a[i] - b[i]} * (a[i] - b[i]);
  return sum;
}

// Counts the direct neighbours that are no further off than those along the better direction.
void CountAlike(Planes& planes, int place) {
  // Two steps along the row, then two along the column; the bound below picks distances by this
  // order.
  constexpr int kDirections[] = {-1, 1, -kStride, kStride};
  int64_t distances[2][4];
  for (int d : {0, 1}) {
    const Words* own = planes.colors[d] + place;
    for (int i = 0; i < 4; ++i) distances[d][i] = GetDistance(*own, own[kDirections[i]]);
  }
  // One bound serves both planes, or their counts couldn't be compared. With 4 and 9 along the row
  // and 25 and 16 along the column it is min(9, 25) = 9.
  int64_t most =
      std::min(std::max(distances[0][0], distances[0][1]), std::max(distances[1][2], distances[1][3]));
  for (int d : {0, 1})
    planes.alike[d][place] =
        std::count_if(distances[d], distances[d] + 4, [&](int64_t x) { return x <= most; });
}

// Each sum covers nine counts of up to 4, so a single odd pixel rarely decides. On a tie both
// planes are averaged.
void Choose(const Planes& planes, int place, uint16_t* pixel) {
  int sums[2] = {};
  for (int d : {0, 1}) {
    for (int dy = -kStride; dy <= kStride; dy += kStride)
      for (int dx = -1; dx <= 1; ++dx) sums[d] += planes.alike[d][place + dy + dx];
  }
  const Words &row = planes.colors[0][place], &column = planes.colors[1][place];
  for (int i = 0; i < 3; ++i)
    pixel[i] = sums[0] > sums[1] ? row[i] : sums[1] > sums[0] ? column[i] : (row[i] + column[i]) >> 1;
}

}  // namespace

bool ahd_interpolate_bands(const CFAImage& image) {
  if (image.PatternCode == kCFA16x16) return false;  // it has greens of two kinds side by side
  fill_border_average(image, kBorder);
  const CFASamples samples(image);
  const PatternListTable table =
      image.PatternCode == kCFA6x6 ? build_pattern_lists(image.PatternCode) : PatternListTable();
  const TileLoop tiles = {.range = {kBorder, image.Height - kBorder, kBorder, image.Width - kBorder},
                          .width = kTile,
                          .height = kTile,
                          .memory = sizeof(Planes),
                          .noMemory = "ahd_interpolate() calloc failure\n"};
  return ForTiles(tiles, [&](const PixelRange& tile, void* memory) {
    Planes& planes = *static_cast<Planes*>(memory);
    const PixelRange range = tile.Inset(-kReach);
    if (image.PatternCode == kCFA6x6) {
      directional_front_end(table, samples, range, {kStride, planes.colors[0], planes.colors[1]});
    } else {
      BayerFrontEnd(image.PatternCode, samples, range, planes).Run();
    }
    auto forPixels = [&](const PixelRange& part, auto work) {
      for (int y = part.top; y < part.bottom; ++y)
        for (int x = part.left; x < part.right; ++x) work(y, x, (y - range.top) * kStride + x - range.left);
    };
    // Counts must be ready one ring around the tile before the first pixel is chosen, as Choose
    // also reads the row below.
    forPixels(tile.Inset(-1), [&](int, int, int place) { CountAlike(planes, place); });
    forPixels(tile, [&](int y, int x, int place) { Choose(planes, place, image.At(y, x)); });
  });
}
