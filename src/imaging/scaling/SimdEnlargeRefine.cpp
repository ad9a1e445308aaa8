#include <algorithm>
#include <numbers>
#include <vector>

#include "imaging/core/Pixels.h"
#include "imaging/scaling/SimdPasses.h"
#include "imaging/scaling/SimdTables.h"

namespace {

// A soft curve over three pixels.
double QuadraticSpline(double distance) {
  if (distance < 0.5) return 0.75 - distance * distance;
  return distance < 1.5 ? 0.5 * (1.5 - distance) * (1.5 - distance) : 0;
}

// Sums of weighted values: exact integers at 8 bits a channel.
template <class Pixel>
using Sum = std::conditional_t<kFull<Pixel> == 255, int, float>;

template <class Sum>
constexpr float kUnit = std::is_same_v<Sum, int> ? 1.0f / (1 << 20) : 1.0f;

// A column or row of the result among those of the source.
template <class Sum>
struct Place {
  int nearest;
  int places[6];   // nearest - 2 to nearest + 2, and one more on the side where the centre lies
  float offset;    // of the centre from the nearest one
  Sum smooth[3];   // the weights of the nearest one and its neighbours
  Sum lanczos[6];  // those of all six

  Place(int at, int length, int sourceLength) {
    SourcePlace place(at, static_cast<float>(sourceLength) / static_cast<float>(length), sourceLength);
    nearest = place.nearest, offset = place.centre - static_cast<float>(nearest);
    const bool isBehind = place.after <= place.before;
    auto limit = [&](int place) { return std::clamp(place, 0, sourceLength - 1); };
    for (int i = 0; i < 5; ++i) places[i] = limit(nearest - 2 + i);
    places[5] = limit(isBehind ? nearest + 3 : nearest - 3);

    const float distances[] = {place.before + 1, place.before,    place.here,
                               place.after,      place.after + 1, std::min(place.before, place.after) + 2};
    const auto& table = InitSimdResampleTables().SimdLanczosTable;
    for (int i = 0; i < 6; ++i) lanczos[i] = table.At<Sum>(distances[i]);
    for (int i = 0; i < 3; ++i) {
      double weight = QuadraticSpline(distances[i + 1]);
      smooth[i] = std::is_same_v<Sum, int> ? ToFixedWeight(weight) : static_cast<Sum>(weight);
    }
  }
};

// What counts as a step, in levels of 8 bits, and what follows from the sharpness.
struct Limits {
  float unit;  // a level of 8 bits
  float sharpness, flatness, edge;

  Limits(float unit, float sharpness) : unit(unit), sharpness(sharpness) {
    const float softness = std::max(0.5f - sharpness, 0.0f);
    flatness = (64 + softness * 2 * 64) * unit;
    edge = std::max(48 - softness * 48, 24.0f) * unit;
  }
};

// The values of one channel around a place: five rows and columns, clamped to the image.
using Patch = float[5][5];

// Between the values of a patch; whole numbers are its columns and rows.
float SampleSmoothly(const Patch& patch, float column, float row) {
  struct Three {
    int places[3];
    float weights[3];
    explicit Three(float at) {
      int nearest = static_cast<int>(at + 0.5f);
      float ahead = at - static_cast<float>(nearest);
      for (int i = 0; i < 3; ++i) places[i] = std::clamp(nearest - 1 + i, 0, 4);
      weights[0] = 0.5f * (0.5f - ahead) * (0.5f - ahead);
      weights[1] = 0.75f - ahead * ahead;
      weights[2] = 0.5f * (0.5f + ahead) * (0.5f + ahead);
    }
  };
  const Three x(column), y(row);
  float sum = 0;
  for (int j = 0; j < 3; ++j) {
    float across = 0;
    for (int i = 0; i < 3; ++i) across += x.weights[i] * patch[y.places[j]][x.places[i]];
    sum += y.weights[j] * across;
  }
  return sum;
}

struct Direction {
  float x, y;
};

// Of the slope, y counting upwards.
Direction FindDirection(float slopeX, float slopeY) {
  if (std::abs(slopeY) < 1e-6f) return {slopeX <= 0 ? -1.0f : 1.0f, 0};
  if (std::abs(slopeX) < 1e-6f) return {0, 1};
  const float length = PythagoreanSum(slopeX, slopeY), x = std::abs(slopeX) / length;
  return {(slopeX < 0) == (slopeY < 0) ? x : -x, std::abs(slopeY) / length};
}

struct EdgeValue {
  float value, share;  // a share of 1 or more replaces all else
};

// Smoothed along the edge and sharpened across it.
EdgeValue FollowEdge(const Patch& patch, float offsetX, float offsetY, Direction slope, float steepness,
                     const Limits& limits) {
  float samples[3][3];  // across the edge, then along it
  for (int j = -1; j <= 1; ++j) {
    for (int i = -1; i <= 1; ++i) {
      samples[j + 1][i + 1] = SampleSmoothly(patch, 2 + offsetX + i * slope.y - j * slope.x,
                                             2 + offsetY + i * slope.x + j * slope.y);
    }
  }
  const float bend =
      std::min(1.0f, std::abs(2 * samples[1][1] - samples[1][0] - samples[1][2]) / (384 * limits.unit));
  const float strength = std::min(1.0f, steepness / (144 * limits.unit) + bend);
  const float middle = bend + 1 / 3.0f, side = (1 - middle) / 2;
  const float gain = limits.sharpness / 3 + 1 + strength + bend;
  auto along = [&](int j) { return side * (samples[j][0] + samples[j][2]) + middle * samples[j][1]; };
  return {along(1) * gain + (along(0) + along(2)) * (1 - gain) * 0.5f, strength};
}

// Skin is redder than green and poor in blue. Small steps in it are better left alone.
float GetSkinFactor(int red, int green, int blue) {
  const auto& logs = InitSimdResampleTables().SimdLogTable;
  const int redness = logs[red] - logs[green];
  const float blueness = static_cast<float>(logs[blue]) - static_cast<float>(logs[red] + logs[green]) * 0.5f;
  const float color = PythagoreanSum(static_cast<float>(redness), blueness);
  const float angle = std::atan2(static_cast<float>(redness), blueness) * 180 / std::numbers::pi_v<float>;
  auto within = [](float value, float low, float high) { return value >= low && value <= high; };
  if (redness > 130 || !within(color, 5, 130) || !within(angle, 110, 170)) return 3;
  bool isTypical = (within(color, 10, 60) && within(angle, 120, 150)) ||
                   (within(color, 20, 120) && within(angle, 140, 160));
  return isTypical ? 1 : 1.5f;
}

template <class Pixel>
class Refiner {
 public:
  using Channel = typename Pixel::Channel;
  using Sum = ::Sum<Pixel>;
  static constexpr int kStep = sizeof(Pixel) / sizeof(Channel);

  Refiner(const CDIB& source, const CDIB& output, float sharpness, bool hueAdaptive)
      : m_source(source),
        m_output(output),
        m_limits(kFull<Pixel> == 255 ? 1 : 256, sharpness),
        m_hueAdaptive(hueAdaptive) {
    for (int x = 0; x < output.GetWidth(); ++x)
      m_columns.emplace_back(x, output.GetWidth(), source.GetWidth());
  }

  void RefineRow(int y) const {
    const Place<Sum> row(y, m_output.GetHeight(), m_source.GetHeight());
    const Channel* rows[6];
    for (int i = 0; i < 6; ++i)
      rows[i] = reinterpret_cast<const Channel*>(PixelRow<Pixel>(m_source, row.places[i]));
    auto* to = PixelRow<Pixel>(m_output, y);
    for (const Place<Sum>& column : m_columns) {
      Pixel plain = *to;
      const float step = 24 * m_limits.unit / GetFactor(plain);
      for (int c = 0; c < 3; ++c) {
        auto& value = reinterpret_cast<Channel*>(to)[c];
        value = Refine(rows, c, column, row, value, step);
      }
      ++to;
    }
  }

 private:
  float GetFactor(const Pixel& pixel) const {
    if (!m_hueAdaptive) return 3;
    constexpr int kShift = kFull<Pixel> == 255 ? 0 : 8;
    return GetSkinFactor(pixel.red >> kShift, pixel.green >> kShift, pixel.blue >> kShift);
  }

  Channel Refine(const Channel* const* rows, int channel, const Place<Sum>& x, const Place<Sum>& y,
                 Channel plain, float step) const {
    Sum values[5][5];
    for (int j = 0; j < 5; ++j)
      for (int i = 0; i < 5; ++i) values[j][i] = rows[j][x.places[i] * kStep + channel];
    Sum most = values[1][1], least = most;
    for (int j = 1; j < 4; ++j)
      for (int i = 1; i < 4; ++i) most = std::max(most, values[j][i]), least = std::min(least, values[j][i]);
    if (most - least <= step) return plain;

    // The slopes as they are, and what they would be if all of them went the same way.
    Sum slopeX = 0, slopeY = 0, steepX = 0, steepY = 0;
    for (int j = 0; j < 3; ++j) {
      Sum rowX = 0, rowY = 0, rowSteepX = 0, rowSteepY = 0;
      for (int i = 0; i < 3; ++i) {
        Sum dx = values[j + 1][i + 2] - values[j + 1][i], dy = values[j][i + 1] - values[j + 2][i + 1];
        rowX += x.smooth[i] * dx, rowSteepX += x.smooth[i] * std::abs(dx);
        rowY += x.smooth[i] * dy, rowSteepY += x.smooth[i] * std::abs(dy);
      }
      slopeX += y.smooth[j] * rowX, steepX += y.smooth[j] * rowSteepX;
      slopeY += y.smooth[j] * rowY, steepY += y.smooth[j] * rowSteepY;
    }
    auto scaled = [](Sum sum) { return static_cast<float>(sum) * kUnit<Sum>; };
    const float steepness = PythagoreanSum(scaled(steepX), scaled(steepY));
    if (steepness <= step) return plain;

    float value = Lanczos(rows, channel, x, y);
    const float flat = Flatness(values, most, least);
    if (steepness < flat) {
      float share = (steepness - step) / (flat - step);
      value = (1 - share) * plain + share * value;
    }
    float towardsX = scaled(steepX), towardsY = scaled(steepY);
    if (steepness > m_limits.edge) {
      towardsX = scaled(slopeX), towardsY = scaled(slopeY);
      const float slope = PythagoreanSum(towardsX, towardsY);
      if (slope > m_limits.edge) {
        Patch patch;
        for (int i = 0; i < 25; ++i) patch[i / 5][i % 5] = static_cast<float>(values[i / 5][i % 5]);
        auto [edge, share] =
            FollowEdge(patch, x.offset, y.offset, FindDirection(towardsX, towardsY), slope, m_limits);
        const float straight = slope / steepness;
        share *= straight * straight * straight * straight;
        value = share < 1 ? (1 - share) * value + share * edge : edge;
      }
    }
    if (value > most) {
      float share =
          std::min(1.0f, PythagoreanSum(towardsX / (scaled(steepX) + 1), towardsY / (scaled(steepY) + 1)));
      value = (1 - share) * value + share * most;
    }
    if (kFull<Pixel> == 255) value += 0.5f;
    return static_cast<Channel>(std::clamp<float>(value, 0, kFull<Pixel>));
  }

  // Rises with the number of values that lie at the ends of the range: there is a plateau on either side.
  float Flatness(const Sum (&values)[5][5], Sum most, Sum least) const {
    int count = 0;
    for (auto& row : values)
      for (Sum value : row) count += value == most || value == least;
    const float extremes = static_cast<float>(count - 2) * 1.2f;
    return extremes * extremes + m_limits.flatness;
  }

  float Lanczos(const Channel* const* rows, int channel, const Place<Sum>& x, const Place<Sum>& y) const {
    Sum sum = 0;
    for (int j = 0; j < 6; ++j) {
      Sum across = 0;
      for (int i = 0; i < 6; ++i) across += x.lanczos[i] * rows[j][x.places[i] * kStep + channel];
      sum += y.lanczos[j] * across;
    }
    return static_cast<float>(sum) * kUnit<Sum>;
  }

  const CDIB& m_source;
  const CDIB& m_output;
  Limits m_limits;
  bool m_hueAdaptive;
  std::vector<Place<Sum>> m_columns;
};

template <class Pixel>
bool EnlargeRefine(const CDIB& source, const CDIB& output, float sharpness, bool hueAdaptive,
                   const Progress& progress) {
  const Refiner<Pixel> refiner(source, output, sharpness, hueAdaptive);
  const int height = output.GetHeight();
  RowLoop loop = ReportInOrder(LoopOver(output), progress,
                               [&](int i, int) { return progress.Report(height + 4 * (i + 1), 5 * height); });
  return ParallelRows(loop, [&](int i, int) { refiner.RefineRow(height - 1 - i); });
}

}  // namespace

bool SimdEnlargeRefine24(const CDIB& source, const CDIB& output, float sharpness, bool hueAdaptive,
                         const Progress& progress) {
  return EnlargeRefine<Bgr24>(source, output, sharpness, hueAdaptive, progress);
}
bool SimdEnlargeRefine64(const CDIB& source, const CDIB& output, float sharpness, bool hueAdaptive,
                         const Progress& progress) {
  return EnlargeRefine<Rgba64>(source, output, sharpness, hueAdaptive, progress);
}
