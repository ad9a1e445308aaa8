/*
 * Averages each sample with those nearby whose surroundings look alike, and moves it part of the
 * way to that mean. The image is cut into tiles, and each thread reuses one worker with its
 * buffers. For a tile, the worker copies the samples with a margin, then goes through half of the
 * offsets and adds both partners of a sample to running sums and counts, and finally MoveSamples
 * writes the output. The level is only read and tiles write separate parts of the output, so the
 * order of tiles does not matter.
 */
#include "develop/detail/NLMLevelPass.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <vector>

#include "develop/detail/NLMRows.h"
#include "imaging/core/DIBFactory.h"
#include "imaging/core/ParallelRows.h"
#include "imaging/core/Pixels.h"

namespace {

constexpr int kTileWidth = 256, kTileHeight = 64;
// Bounds the counts: about 3200 places, each counted 9 times at most, stay below 30000 and fit 16
// bits, and their sums fit 32.
constexpr int kMaxRadius = 32;

struct Offset {
  int x, y;
};

// Half of the places around a sample. The other half are those for which the sample itself is one of these.
std::vector<Offset> GetOffsets(float radius) {
  // The sample itself is left out, as MoveSamples adds it. Radius 2 gives 6 offsets, which stand
  // for 12 partners.
  std::vector<Offset> offsets;
  const int reach = static_cast<int>(std::ceil(radius));
  for (int y = -reach; y <= 0; ++y) {
    for (int x = -reach; x <= reach && (y < 0 || x < 0); ++x)
      if (std::sqrt(static_cast<float>(x * x + y * y)) <= radius) offsets.push_back({x, y});
  }
  return offsets;
}

// How far a sample moves, by the upper 8 bits of where it moves to.
BlendTable GetBlendTable(const NLMSettings& settings) {
  BlendTable table;
  for (int i = 0; i < 256; ++i) {
    auto level = static_cast<float>(i);
    // The share falls with the cube of the distance from black, or for chroma from the middle
    // grey. A blend of 0.5 goes from 0.75 down to 0.3.
    float x = settings.plane == NLMPlane::kLuma ? level / 255 : std::abs(level - 127.5F) / 127.5F;
    table[i] = std::min(settings.blend * (1.5F - 0.9F * x * x * x), 1.0F);
  }
  return table;
}

// The range of a tile's places that lies in the image, and so does that of their partners.
struct Range {
  int begin, end;

  // An end below begin is raised to it, so an empty range is never reversed; begin must therefore
  // be declared first. Origin 0, size 100 and offset -3 leave 3 to 100 of the places 0 to 103.
  Range(int origin, int size, int offset, int first, int last)
      : begin(std::max({first, -origin, -origin - offset})),
        end(std::max(begin, std::min({last, size - origin, size - origin - offset}))) {}
  bool Has(int i) const { return i >= begin && i < end; }
};

template <class T>
void ClearOutside(T* row, int first, int count, const Range& range) {
  // The first value of the row stands for place `first`. The clamps let a range that misses the
  // row clear it whole.
  std::fill(row, row + std::clamp(range.begin - first, 0, count), T{});
  std::fill(row + std::clamp(range.end - first, 0, count), row + count, T{});
}

// One thread's work on a tile. All rows and columns are counted from the tile's first sample.
//   differences -> sums over a patch -> alike or not -> how often a pair counts -> sums of the partners
template <class Pixel, int kPatch, int kBlock>
class TileWorker {
 public:
  using Sample = typename Pixel::Channel;

  // The margin lets a patch around the furthest partner be read without a check. The later sizes
  // build on m_margin and m_stride, so these have to stay declared before the buffers.
  TileWorker(const CDIB& level, const std::vector<Offset>& offsets, int reach, int threshold)
      : m_level(level),
        m_offsets(offsets),
        m_threshold(threshold),
        m_margin(reach + kPatch + kBlock),
        m_stride(kTileWidth + 2 * m_margin),
        m_samples(m_stride * (kTileHeight + 2 * m_margin)),
        m_sums(kTileWidth * kTileHeight),
        m_counts(kTileWidth * kTileHeight),
        m_columnSums(m_stride),
        m_differences((2 * kPatch + 1) * m_stride),
        m_alike(m_stride),
        m_alikeRows(3 * m_stride),
        m_weights((reach + 1) * m_stride) {}

  // Tiles at the right and bottom edges may be smaller, but rows keep the full stride. Samples
  // must be copied and the totals cleared before the first offset is added.
  void Run(int left, int top, const BlendTable& blend, const CDIB& output) {
    m_left = left, m_top = top;
    m_width = std::min(kTileWidth, m_level.GetWidth() - left);
    m_height = std::min(kTileHeight, m_level.GetHeight() - top);
    CopySamples();
    std::ranges::fill(m_sums, 0);
    std::ranges::fill(m_counts, 0);
    for (Offset offset : m_offsets) AddPairs(offset);
    for (int y = 0; y < m_height; ++y) {
      MoveSamples(&PixelRow<Pixel>(m_level, top + y)[left].grey, &m_sums[y * kTileWidth],
                  &m_counts[y * kTileWidth], blend, &PixelRow<Pixel>(output, top + y)[left].grey, m_width);
    }
  }

 private:
  // The outermost samples go on beyond the edges.
  void CopySamples() {
    const int right = m_level.GetWidth() - 1, bottom = m_level.GetHeight() - 1;
    for (int y = -m_margin; y < m_height + m_margin; ++y) {
      const Pixel* from = PixelRow<Pixel>(m_level, std::clamp(m_top + y, 0, bottom));
      int16_t* to = SampleRow(y);
      const int end = m_width + m_margin;
      // Within the image the margin holds the true samples of the neighbouring tiles; only what
      // lies beyond is filled with the edge sample.
      const int first = std::max(-m_margin, -m_left), last = std::min(end, right + 1 - m_left);
      std::fill(to - m_margin, to + first, Centered(from[0].grey));
      for (int x = first; x < last; ++x) to[x] = Centered(from[m_left + x].grey);
      std::fill(to + last, to + end, Centered(from[right].grey));
    }
  }
  static int16_t Centered(Sample sample) { return static_cast<int16_t>(sample - kSampleCenter<Sample>); }
  int16_t* SampleRow(int y) { return &m_samples[(y + m_margin) * m_stride + m_margin]; }

  // A sample meets its partner at the offset, and then the one whose partner it is itself.
  void AddPairs(Offset offset) {
    // The second partner's weight is stored at its own place, so the columns widen against the
    // offset: -3 makes 0 to 256 into 0 to 259, and 3 makes it -3 to 256.
    const int first = std::min(0, -offset.x), last = m_width + std::max(0, -offset.x), count = last - first;
    const int rows = m_height - offset.y;  // the second ones lie below the tile, too
    const int wide = count + 2 * kBlock, wider = wide + 2 * kPatch;
    const Range columns(m_left, m_level.GetWidth(), 0, first - m_margin, last + m_margin);
    const Range lines(m_top, m_level.GetHeight(), 0, -m_margin, rows + m_margin);
    const Range pairColumns(m_left, m_level.GetWidth(), offset.x, first, last);
    const Range pairLines(m_top, m_level.GetHeight(), offset.y, 0, rows);

    // The first rows subtract what the ring holds, which has to be nothing for a new offset.
    std::ranges::fill(m_columnSums, 0);
    std::ranges::fill(m_differences, 0);
    int oldest = 0;
    for (int y = -kPatch - kBlock; y < rows + kPatch + kBlock; ++y) {
      int32_t* differences = &m_differences[oldest * m_stride];
      oldest = (oldest + 1) % (2 * kPatch + 1);
      const int begin = first - kBlock - kPatch;
      if (lines.Has(y)) {
        SlideColumnSums<Sample>(SampleRow(y) + begin, SampleRow(y + offset.y) + begin + offset.x, differences,
                                m_columnSums.data(), wider);
        if (begin < columns.begin || begin + wider > columns.end) {
          // Both are cleared together: a difference left behind would later be subtracted from a
          // sum that never held it.
          ClearOutside(m_columnSums.data(), begin, wider, columns);
          ClearOutside(differences, begin, wider, columns);
        }
      } else {
        // A row outside the image adds nothing, yet the oldest one still has to leave the sums.
        for (int x = 0; x < wider; ++x) m_columnSums[x] -= differences[x], differences[x] = 0;
      }

      // Once row y is in, the sums cover the patch rows around this one. With a patch of 2 and a
      // block of 1, y starts at -3 and the first full patch, at y = 1, is centred on -1.
      const int center = y - kPatch;
      if (center < -kBlock) continue;
      uint16_t* weights = &m_weights[Wrapped(center - kBlock, 1 - offset.y) * m_stride];
      if constexpr (kBlock == 0) {
        FindAlike<kPatch>(m_columnSums.data(), m_threshold, weights, wide);
      } else {
        FindAlike<kPatch>(m_columnSums.data(), m_threshold, m_alike.data(), wide);
        // A patch centred outside the image gives no vote to the pairs beside it.
        if (!lines.Has(center)) std::ranges::fill(m_alike, 0);
        ClearOutside(m_alike.data(), first - kBlock, wide, columns);
        AddThree(m_alike.data(), &m_alikeRows[Wrapped(center, 3) * m_stride], count);
        if (center < kBlock) continue;
        AddRows(&m_alikeRows[0], &m_alikeRows[m_stride], &m_alikeRows[2 * m_stride], weights, count);
      }

      const int line = center - kBlock;
      // Samples beyond the edges may help to compare, but are never averaged in.
      if (!pairLines.Has(line)) std::fill_n(weights, count, uint16_t{});
      ClearOutside(weights, first, count, pairColumns);
      const int own = line + offset.y;  // whose second partner stands in this line
      if (own < 0) continue;
      const uint16_t* ownWeights = &m_weights[Wrapped(own, 1 - offset.y) * m_stride];
      AddPartners({.first = SampleRow(own + offset.y) + offset.x,
                   .second = SampleRow(own - offset.y) - offset.x,
                   .firstWeights = ownWeights - first,
                   .secondWeights = weights - first - offset.x},
                  &m_sums[own * kTileWidth], &m_counts[own * kTileWidth], m_width);
    }
  }
  // The count is added first because % keeps the sign: row -1 of 3 becomes 2.
  static int Wrapped(int row, int count) { return (row + count) % count; }

  const CDIB& m_level;
  const std::vector<Offset>& m_offsets;
  const int m_threshold, m_margin, m_stride;
  int m_left = 0, m_top = 0, m_width = 0, m_height = 0;

  std::vector<int16_t> m_samples;
  std::vector<int32_t> m_sums;
  std::vector<uint16_t> m_counts;
  std::vector<int32_t> m_columnSums, m_differences;  // the last rows that are in the sums
  std::vector<uint16_t> m_alike, m_alikeRows, m_weights;
};

template <class Pixel, int kPatch, int kBlock>
bool Run(const CDIB& level, const CDIB& output, const NLMSettings& settings, const Progress& progress) {
  constexpr int kSide = 2 * kPatch + 1;
  const float radius = std::min(settings.radius, float{kMaxRadius});
  // Grows with the number of samples in a patch. Similarity 0 gives 0, and as sums must stay below
  // it, the image is left as it is.
  const auto threshold = static_cast<int>(settings.similarity * 8 * kFull<Pixel> * (kSide * kSide) + 0.5F);
  const std::vector<Offset> offsets = GetOffsets(radius);
  const BlendTable blend = GetBlendTable(settings);

  // Rounded up, so that a width of 600 takes 3 tiles.
  const int across = (level.GetWidth() + kTileWidth - 1) / kTileWidth;
  const int down = (level.GetHeight() + kTileHeight - 1) / kTileHeight;
  RowLoop loop = {.count = across * down, .threads = LoopOver(level).threads};
  if (progress.callback)
    loop.report = [&](int, int finished) { return progress.ReportShare(finished, across * down); };
  std::vector<std::unique_ptr<TileWorker<Pixel, kPatch, kBlock>>> workers(GetOmpMaxThreads());
  return ParallelRows(loop, [&](int tile, int thread) {
    auto& worker = workers[thread];
    if (!worker)
      worker = std::make_unique<TileWorker<Pixel, kPatch, kBlock>>(
          level, offsets, static_cast<int>(std::ceil(radius)), threshold);
    // With 3 tiles across, tile 7 starts at column 256 and row 128.
    worker->Run(tile % across * kTileWidth, tile / across * kTileHeight, blend, output);
  });
}

}  // namespace

CDIBHandle NLMLevelPass(const CDIB& level, const NLMSettings& settings, const Progress& progress) {
  CDIBHandle output = NewDIB(level.GetShape());
  bool done = output && WithPixels<Grey8, Grey16>(level, [&]<class Pixel>() {
                return settings.plane == NLMPlane::kLuma
                           ? Run<Pixel, 2, 1>(level, *output, settings, progress)
                           : Run<Pixel, 1, 0>(level, *output, settings, progress);
              });
  // A partly written image is dropped.
  return done ? output : CDIBHandle();
}
