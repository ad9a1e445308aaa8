// Goes over the edges of enlarged pictures, which the first pass leaves soft or in steps.
#include <algorithm>
#include <numbers>
#include <vector>

#include "imaging/core/Pixels.h"
#include "imaging/scaling/EdgeFollower.h"
#include "imaging/scaling/RefineRows.h"
#include "imaging/scaling/SimdPasses.h"
#include "imaging/scaling/SimdTables.h"

namespace {

// A soft curve over three pixels.
double QuadraticSpline(double distance) {
  if (distance < 0.5) return 0.75 - distance * distance;
  return distance < 1.5 ? 0.5 * (1.5 - distance) * (1.5 - distance) : 0;
}

// A column or row of the result among those of the source.
template <class Sum>
struct Place {
  int nearest;
  float offset;        // of the centre from it
  Sum smooth[3];       // the weights of the nearest one and its neighbours
  int crispPlaces[6];  // in relation to the nearest one: -2 to 2, and one more on the side of the centre
  Sum crisp[6];

  Place(int at, int length, int sourceLength) {
    SourcePlace place(at, static_cast<float>(sourceLength) / static_cast<float>(length), sourceLength);
    nearest = place.nearest, offset = place.centre - static_cast<float>(nearest);
    const float distances[] = {place.before + 1, place.before,    place.here,
                               place.after,      place.after + 1, std::min(place.before, place.after) + 2};
    const auto& table = InitSimdResampleTables().SimdLanczosTable;
    for (int i = 0; i < 6; ++i) crispPlaces[i] = i - 2, crisp[i] = table.At<Sum>(distances[i]);
    if (place.after > place.before) crispPlaces[5] = -3;
    for (int i = 0; i < 3; ++i) {
      double weight = QuadraticSpline(distances[i + 1]);
      smooth[i] = std::is_same_v<Sum, int> ? ToFixedWeight(weight) : static_cast<Sum>(weight);
    }
  }
};

// Skin is redder than green and poor in blue. Small steps in it are better left alone.
float GetSkinFactor(int red, int green, int blue) {
  const auto& logs = InitSimdResampleTables().SimdLogTable;
  const auto redness = static_cast<float>(logs[red] - logs[green]);
  const float blueness = static_cast<float>(logs[blue]) - static_cast<float>(logs[red] + logs[green]) * 0.5f;
  const float color = PythagoreanSum(redness, blueness);
  const float angle = std::atan2(redness, blueness) * 180 / std::numbers::pi_v<float>;
  auto within = [](float value, float low, float high) { return value >= low && value <= high; };
  if (redness > 130 || !within(color, 5, 130) || !within(angle, 110, 170)) return 3;
  bool isTypical = (within(color, 10, 60) && within(angle, 120, 150)) ||
                   (within(color, 20, 120) && within(angle, 140, 160));
  return isTypical ? 1 : 1.5f;
}

// The latest rows that were made, each kept until the one that lies `slots` rows further needs its memory.
template <class Value, int slots>
class RowRing {
 public:
  template <class Make>
  const Value* Get(int row, size_t size, const Make& make) {
    Slot& slot = m_slots[(row + slots) % slots];
    if (slot.row != row) {
      slot.values.resize(size);
      make(slot.values.data());
      slot.row = row;
    }
    return slot.values.data();
  }

 private:
  struct Slot {
    int row = INT32_MIN;
    std::vector<Value> values;
  };
  Slot m_slots[slots];
};

template <class Pixel>
class Refiner {
 public:
  Refiner(const CDIB& source, const CDIB& output, float sharpness, bool hueAdaptive)
      : m_source(source),
        m_output(output),
        m_count(output.GetWidth() * kStep),
        m_limits(kFull<Pixel> > 255, sharpness),
        m_hueAdaptive(hueAdaptive),
        m_scratch(GetOmpMaxThreads()) {
    for (int x = 0; x < output.GetWidth(); ++x)
      m_columns.emplace_back(x, output.GetWidth(), source.GetWidth());
  }

  void RefineRow(int y, int thread) {
    Scratch& scratch = m_scratch[thread];
    const Place<Sum> row(y, m_output.GetHeight(), m_source.GetHeight());
    const int lastRow = m_source.GetHeight() - 1;
    if (std::exchange(scratch.nearest, row.nearest) != row.nearest) Survey(row.nearest, scratch);
    for (auto* sums : {&scratch.steepX, &scratch.steepY, &scratch.crisp}) sums->assign(m_count, 0);
    for (int i = 0; i < 3; ++i) {
      const Sum* steep = GetSteep(row.nearest - 1 + i, scratch);
      AddWeighted(steep, row.smooth[i], scratch.steepX.data(), m_count);
      AddWeighted(steep + m_count, row.smooth[i], scratch.steepY.data(), m_count);
    }
    for (int i = 0; i < 6; ++i) {
      int from = std::clamp(row.nearest + row.crispPlaces[i], 0, lastRow);
      AddWeighted(GetCrisp(from, scratch), row.crisp[i], scratch.crisp.data(), m_count);
    }

    auto* pixels = PixelRow<Pixel>(m_output, y);
    for (int x = 0; x < m_output.GetWidth(); ++x)
      std::fill_n(&scratch.step[x * kStep], kStep, 24 * m_limits.unit / GetFactor(pixels[x]));
    auto* values = reinterpret_cast<Channel*>(pixels);
    RefineValues(values, m_count,
                 {.steepX = scratch.steepX.data(),
                  .steepY = scratch.steepY.data(),
                  .crisp = scratch.crisp.data(),
                  .most = scratch.most.data(),
                  .range = scratch.range.data(),
                  .step = scratch.step.data(),
                  .flat = scratch.flat.data(),
                  .steepness = scratch.steepness.data(),
                  .mixed = scratch.mixed.data()});
    for (int i = 0; i < m_count; ++i)
      if (scratch.steepness[i] > m_limits.edge) values[i] = RefineEdge(i, row, scratch);
  }

 private:
  using Channel = typename Pixel::Channel;
  // Exact integers at 8 bits a channel.
  using Sum = std::conditional_t<kFull<Pixel> == 255, int, float>;
  static constexpr int kStep = sizeof(Pixel) / sizeof(Channel);
  static constexpr int kMargin = 3;  // pixels

  struct Scratch {
    int nearest = -1;
    RowRing<Channel, 8> source;  // with a margin on either side, in which the edges go on
    RowRing<Sum, 4> steep;       // changes across, and then along the columns
    RowRing<Sum, 8> crispAcross;
    std::vector<Channel> mostOf, leastOf, extremesOf;
    std::vector<Sum> steepX, steepY, crisp;
    std::vector<float> most, range, flat, step, steepness, mixed;
  };

  // The first pixel of a row, which may lie outside.
  const Channel* GetSource(int row, Scratch& scratch) const {
    row = std::clamp(row, 0, m_source.GetHeight() - 1);
    const int width = m_source.GetWidth();
    const Channel* padded = scratch.source.Get(row, (width + 2 * kMargin) * kStep, [&](Channel* to) {
      const Pixel* from = PixelRow<Pixel>(m_source, row);
      auto* pixels = reinterpret_cast<Pixel*>(to);
      std::fill_n(pixels, kMargin, from[0]);
      std::copy_n(from, width, pixels + kMargin);
      std::fill_n(pixels + kMargin + width, kMargin, from[width - 1]);
    });
    return padded + kMargin * kStep;
  }

  const Sum* GetSteep(int row, Scratch& scratch) const {
    return scratch.steep.Get(row, 2 * m_count, [&](Sum* across) {
      Sum* along = across + m_count;
      const Channel *below = GetSource(row - 1, scratch), *here = GetSource(row, scratch),
                    *above = GetSource(row + 1, scratch);
      for (const Place<Sum>& column : m_columns) {
        for (int at = column.nearest * kStep; at < (column.nearest + 1) * kStep; ++at) {
          Sum sumX = 0, sumY = 0;
          for (int i = 0; i < 3; ++i) {
            const int middle = at + (i - 1) * kStep;
            sumX += column.smooth[i] * std::abs(here[middle + kStep] - here[middle - kStep]);
            sumY += column.smooth[i] * std::abs(above[middle] - below[middle]);
          }
          *across++ = sumX, *along++ = sumY;
        }
      }
    });
  }

  const Sum* GetCrisp(int row, Scratch& scratch) const {
    return scratch.crispAcross.Get(row, m_count, [&](Sum* to) {
      const Channel* from = GetSource(row, scratch);
      for (const Place<Sum>& column : m_columns) {
        for (int at = column.nearest * kStep; at < (column.nearest + 1) * kStep; ++at) {
          Sum sum = 0;
          for (int i = 0; i < 6; ++i) sum += column.crisp[i] * from[at + column.crispPlaces[i] * kStep];
          *to++ = sum;
        }
      }
    });
  }

  // What lies around each value of the output in the source.
  void Survey(int nearest, Scratch& scratch) const {
    const int sourceCount = m_source.GetWidth() * kStep;
    for (auto* row : {&scratch.mostOf, &scratch.leastOf, &scratch.extremesOf}) row->resize(sourceCount);
    for (auto* row :
         {&scratch.most, &scratch.range, &scratch.flat, &scratch.step, &scratch.steepness, &scratch.mixed})
      row->resize(m_count);
    const Channel* rows[5];
    for (int i = 0; i < 5; ++i) rows[i] = GetSource(nearest - 2 + i, scratch);
    FindSurroundings(rows, kStep, sourceCount,
                     {scratch.mostOf.data(), scratch.leastOf.data(), scratch.extremesOf.data()});
    int to = 0;
    for (const Place<Sum>& column : m_columns) {
      for (int c = 0; c < kStep; ++c, ++to) {
        const int at = column.nearest * kStep + c;
        // There is a plateau on either side of an edge.
        const float plateau = static_cast<float>(scratch.extremesOf[at] - 2) * 1.2f;
        scratch.most[to] = scratch.mostOf[at];
        scratch.range[to] = c < 3 ? static_cast<float>(scratch.mostOf[at] - scratch.leastOf[at]) : 0;
        scratch.flat[to] = plateau * plateau + m_limits.flatness;
      }
    }
  }

  float GetFactor(const Pixel& pixel) const {
    if (!m_hueAdaptive) return 3;
    constexpr int kShift = kFull<Pixel> == 255 ? 0 : 8;
    return GetSkinFactor(pixel.red >> kShift, pixel.green >> kShift, pixel.blue >> kShift);
  }

  Channel RefineEdge(int i, const Place<Sum>& row, Scratch& scratch) const {
    const Place<Sum>& column = m_columns[i / kStep];
    const int middle = column.nearest * kStep + i % kStep;
    Sum values[5][5];
    EdgePatch patch;
    for (int y = 0; y < 5; ++y) {
      const Channel* from = GetSource(row.nearest - 2 + y, scratch) + middle;
      for (int x = 0; x < 5; ++x) patch[y][x] = values[y][x] = from[(x - 2) * kStep];
    }
    Sum slopeX = 0, slopeY = 0;
    for (int y = 0; y < 3; ++y) {
      Sum rowX = 0, rowY = 0;
      for (int x = 0; x < 3; ++x) {
        rowX += column.smooth[x] * (values[y + 1][x + 2] - values[y + 1][x]);
        rowY += column.smooth[x] * (values[y][x + 1] - values[y + 2][x + 1]);
      }
      slopeX += row.smooth[y] * rowX, slopeY += row.smooth[y] * rowY;
    }
    auto scaled = [](Sum sum) { return static_cast<float>(sum) * kSumUnit<Sum>; };
    const Slope slope = {scaled(slopeX), scaled(slopeY)};
    float value = scratch.mixed[i];
    if (PythagoreanSum(slope.x, slope.y) > m_limits.edge)
      value = FollowEdge(patch, column.offset, row.offset, slope, scratch.steepness[i], m_limits, value);
    return FinishValue<Channel>(value, scratch.most[i], slope.x / (scaled(scratch.steepX[i]) + 1),
                                slope.y / (scaled(scratch.steepY[i]) + 1));
  }

  const CDIB& m_source;
  const CDIB& m_output;
  int m_count;  // the values of a row of the output
  EdgeLimits m_limits;
  bool m_hueAdaptive;
  std::vector<Place<Sum>> m_columns;
  std::vector<Scratch> m_scratch;
};

template <class Pixel>
bool EnlargeRefine(const CDIB& source, const CDIB& output, float sharpness, bool hueAdaptive,
                   const Progress& progress) {
  Refiner<Pixel> refiner(source, output, sharpness, hueAdaptive);
  const int height = output.GetHeight();
  RowLoop loop = ReportInOrder(LoopOver(output), progress,
                               [&](int i, int) { return progress.Report(height + 4 * (i + 1), 5 * height); });
  return ParallelRows(loop, [&](int i, int thread) { refiner.RefineRow(height - 1 - i, thread); });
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
