// The form for patterns of two rows and two columns.
#include <algorithm>
#include <cmath>
#include <memory>

#include "develop/detail/BayerRules.h"
#include "develop/detail/Lmmse.h"
#include "develop/detail/LmmseRows.h"
#include "develop/detail/PixelTiles.h"

namespace {

constexpr int kEdge = 14;  // columns that keep the average of their neighbours; it is 16 for the lower rows
constexpr int kTile = 256;

// Cells of a tile and of what lies around it. Outside the picture all samples are 0.
class Tile {
 public:
  Tile(const CFAImage& image, const CFASamples& samples, const PixelRange& range, float* memory)
      : m_image(image),
        m_samples(samples),
        m_range(range),
        m_margin(GetMargin(image)),
        m_stride(kTile + 2 * m_margin),
        m_memory(memory) {}

  // Twelve cells serve the steps up to FillOther, and each median pass needs one more. The last
  // pass has an inset of 12 + passes, so it ends on the range itself: 3 passes give a margin of
  // 15.
  static int GetMargin(const CFAImage& image) { return 12 + std::max(2, image.MedianPasses); }
  // Nine planes of floats. Without medians the margin is 14 and the side 284, which makes 2903616
  // bytes.
  static size_t GetMemory(const CFAImage& image) {
    size_t side = kTile + 2 * GetMargin(image);
    return sizeof(float) * kPlanes * side * side;
  }

  void Run();

 private:
  // The colours come first and in the order of the pattern's codes, because ColorAt's results and
  // 2 * i serve as planes.
  enum Plane { kRed, kGreen, kBlue, kSample, kAcross, kDown, kAcrossSmooth, kDownSmooth, kFused, kPlanes };
  // For colours that aren't there yet, these planes are free.
  static constexpr Plane kMedians[2] = {kAcross, kDown};

  // Takes places in the picture; the range's first cell lies m_margin rows and columns into the
  // plane.
  float& At(int plane, int y, int x) const {
    int row = y - m_range.top + m_margin, column = x - m_range.left + m_margin;
    return m_memory[(size_t(plane) * m_stride + row) * m_stride + column];
  }
  // Cells may lie left of the picture. 16 is a whole number of periods and keeps the colour: x =
  // -1 becomes 15.
  int ColorAt(int y, int x) const { return cfa_colour_at(m_image.PatternCode, y + 16, x + 16); }
  bool IsGreen(int y, int x) const { return ColorAt(y, x) & 1; }
  template <class Work>
  void ForCells(int inset, const Work& work) const {
    // A negative inset widens the range: with a margin of 14, inset 10 reaches 4 cells beyond it.
    // Insets grow by as much as a step looks around, so it finds what the earlier steps have
    // written.
    const PixelRange part = m_range.Inset(inset - m_margin);
    for (int y = part.top; y < part.bottom; ++y)
      for (int x = part.left; x < part.right; ++x) work(y, x);
  }

  void Subtract(int y, int x, int dy, int dx, Plane plane);
  void Smooth(int y, int x, int dy, int dx, Plane from, Plane to);
  void Fuse(int y, int x);
  void FillAtGreen(int y, int x);
  void FillOther(int y, int x);
  void TakeMedians();

  const CFAImage& m_image;
  const CFASamples& m_samples;
  const PixelRange m_range;
  const int m_margin, m_stride;
  float* const m_memory;
};

// Green minus the other colour of the line, at each of its cells.
void Tile::Subtract(int y, int x, int dy, int dx, Plane plane) {
  auto at = [&](int k) { return At(kSample, y + k * dy, x + k * dx); };
  // near - far estimates the colour missing here: the mean of both neighbours, plus half of what
  // the own sample rises above the mean of the cells two away.
  const float own = at(0), near = 0.5f * (at(-1) + own + at(1)), far = 0.25f * (at(-2) + at(2));
  if (IsGreen(y, x)) {
    // The sign is turned, so the clamp holds the estimate between 0 and 1. In a flat area with
    // green 0.5 and red 0.25 this gives 0.25, as it does at the red cells, so Smooth can mix both
    // kinds.
    At(plane, y, x) = std::clamp(far - near, -1.0f, 0.0f) + own;
    return;
  }
  float diagonals = At(kSample, y - 1, x - 1) + At(kSample, y - 1, x + 1) + At(kSample, y + 1, x - 1) +
                    At(kSample, y + 1, x + 1);
  float green = near - far, brightness = 0.0625f * diagonals + 0.25f * own + 0.5f * green;
  // Where the sample stands out, green can't be trusted beyond its neighbours.
  bool standsOut = own > 1.75f * brightness;
  // A sample of 1 amid samples of 0.1 has near 0.6, far 0.05 and brightness 0.55. As 1 is more
  // than 0.9625, green drops from 0.55 to 0.1.
  green = std::clamp(green, standsOut ? std::min(at(-1), at(1)) : 0, standsOut ? std::max(at(-1), at(1)) : 1);
  At(plane, y, x) = green - own;
}

void Tile::Smooth(int y, int x, int dy, int dx, Plane from, Plane to) {
  // Built by the first call and shared by all tiles.
  static const LowPass filter = MakeLowPass(4, 8);
  float sum = At(from, y, x) * filter.weights[0];
  for (int k = 1; k <= 4; ++k)
    sum += (At(from, y - k * dy, x - k * dx) + At(from, y + k * dy, x + k * dx)) * filter.weights[k];
  At(to, y, x) = sum;
}

// The difference that both directions agree on, each with the other's error as its weight.
void Tile::Fuse(int y, int x) {
  float estimates[2], errors[2];
  for (int isDown : {0, 1}) {
    Plane plane = isDown ? kDown : kAcross, smoothPlane = isDown ? kDownSmooth : kAcrossSmooth;
    auto at = [&](Plane plane, int k) { return isDown ? At(plane, y + k, x) : At(plane, y, x + k); };
    float mean = 0, signal = 0, noise = 0;
    for (int k = -4; k <= 4; ++k) mean += at(smoothPlane, k);
    mean *= 0.11111111f;
    for (int k = -4; k <= 4; ++k) {
      float smooth = at(smoothPlane, k), error = at(plane, k) - smooth;
      signal += (smooth - mean) * (smooth - mean), noise += error * error;
    }
    // Keeps the divisions below from being 0 / 0 in flat areas.
    signal += 1e-7f, noise += 1e-7f;
    // The stronger the signal, the more the value itself counts against the smoothed one: signal 3
    // and noise 1 give it three quarters.
    estimates[isDown] = (at(plane, 0) * signal + at(smoothPlane, 0) * noise) / (signal + noise);
    errors[isDown] = signal * noise / (signal + noise);
  }
  // An error of 1 across and 3 down gives the estimate across three quarters of the weight.
  At(kFused, y, x) = (errors[1] * estimates[0] + errors[0] * estimates[1]) / (errors[1] + errors[0]);
}

// In the row the neighbours have one of the other colours and in the column the second one, so the
// two directions fill both red and blue.
void Tile::FillAtGreen(int y, int x) {
  for (int isDown : {0, 1}) {
    int dy = isDown, dx = 1 - isDown, color = ColorAt(y + dy, x + dx);
    float sum = At(color, y - dy, x - dx) - At(kGreen, y - dy, x - dx) + At(color, y + dy, x + dx) -
                At(kGreen, y + dy, x + dx);
    At(color, y, x) = At(kGreen, y, x) + 0.5f * sum;
  }
}

void Tile::FillOther(int y, int x) {
  // Red is 0 and blue is 2, so this is the one that is missing. The four neighbours are green
  // cells, which FillAtGreen must have filled before.
  int color = 2 - ColorAt(y, x);
  auto difference = [&](int dy, int dx) { return At(color, y + dy, x + dx) - At(kGreen, y + dy, x + dx); };
  At(color, y, x) = At(kGreen, y, x) +
                    0.25f * (difference(-1, 0) + difference(0, -1) + difference(0, 1) + difference(1, 0));
}

void Tile::TakeMedians() {
  for (int pass = 0; pass < m_image.MedianPasses; ++pass) {
    const int inset = 13 + pass;
    for (int i : {0, 1}) {
      // Both medians go to planes of their own before any colour changes, so each window sees the
      // values from before this pass.
      ForCells(inset, [&](int y, int x) {
        float window[9];
        for (int k = 0; k < 9; ++k) {
          int row = y + k / 3 - 1, column = x + k % 3 - 1;
          window[k] = At(2 * i, row, column) - At(kGreen, row, column);
        }
        bayer::TakeMedian(window, At(kMedians[i], y, x));
      });
    }
    ForCells(inset, [&](int y, int x) {
      const float red = At(kMedians[0], y, x), blue = At(kMedians[1], y, x);
      const int color = ColorAt(y, x);
      if (color != kCFARed) At(kRed, y, x) = At(kGreen, y, x) + red;
      if (color != kCFABlue) At(kBlue, y, x) = At(kGreen, y, x) + blue;
      // The colour filled in above still gives the old green, which is averaged with the one that
      // the sample suggests. Red 0.5, green 0.4 and a red median of 0.05 give 0.425.
      if (!IsGreen(y, x)) At(kGreen, y, x) = 0.5f * (At(kRed, y, x) - red + At(kBlue, y, x) - blue);
    });
  }
}

void Tile::Run() {
  ForCells(0, [&](int y, int x) {
    bool isInside = y >= 0 && y < m_image.Height && x >= 0 && x < m_image.Width;
    At(kSample, y, x) = isInside ? m_samples.Row(y)[x] * kSampleScale : 0;
  });
  ForCells(2, [&](int y, int x) {
    Subtract(y, x, 0, 1, kAcross);
    Subtract(y, x, 1, 0, kDown);
  });
  ForCells(6, [&](int y, int x) {
    Smooth(y, x, 0, 1, kAcross, kAcrossSmooth);
    Smooth(y, x, 1, 0, kDown, kDownSmooth);
  });
  ForCells(10, [&](int y, int x) {
    const float own = At(kSample, y, x);
    if (IsGreen(y, x)) {
      At(kGreen, y, x) = own;
      return;
    }
    Fuse(y, x);
    At(ColorAt(y, x), y, x) = own;
    At(kGreen, y, x) = own + At(kFused, y, x);
  });
  ForCells(11, [&](int y, int x) {
    if (IsGreen(y, x)) FillAtGreen(y, x);
  });
  ForCells(12, [&](int y, int x) {
    if (!IsGreen(y, x)) FillOther(y, x);
  });
  TakeMedians();
  ForCells(m_margin, [&](int y, int x) {
    for (int i = 0; i < 3; ++i) {
      // The word of the cell's own colour isn't written.
      if (i == ColorAt(y, x)) continue;
      float value = At(i, y, x) * 65535 + 0.5f;
      // Limited before the cast, which isn't defined for values that don't fit.
      m_image.At(y, x)[i] = value > 0 ? static_cast<uint16_t>(std::min(value, 65535.0f)) : 0;
    }
  });
}

}  // namespace

bool lmmse_interpolate(const CFAImage& image) {
  const CFASamples samples(image);
  // Pixels outside this range keep the averages that lmmse_interpolate_bands has filled in before.
  const TileLoop tiles = {.range = {16, image.Height - kEdge, kEdge, image.Width - kEdge},
                          .width = kTile,
                          .height = kTile,
                          .memory = Tile::GetMemory(image),
                          .noMemory = "lmmse_interpolate() calloc failure\n"};
  return ForTiles(tiles, [&](const PixelRange& tile, void* memory) {
    Tile(image, samples, tile, static_cast<float*>(memory)).Run();
  });
}
