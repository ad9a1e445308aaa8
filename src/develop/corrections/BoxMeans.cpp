/*
 * Softens a picture by means over boxes whose size may differ from pixel to pixel, first along the
 * rows into the output, then along the columns within it. Running sums make each mean the
 * difference of two sums, so its cost doesn't grow with the box. The sums lie in rings as long as
 * the widest box needs. Passes fills them and asks the callbacks for boxes; Soften turns sums and
 * boxes into pixels. Columns start from the finished rows, so the order of the passes is fixed.
 */
#include "develop/corrections/BoxMeans.h"

#include <algorithm>
#include <bit>
#include <vector>

#include "imaging/core/ParallelRows.h"
#include "imaging/core/Pixels.h"
#include "platform/Wide.h"

namespace {

// The channels of a pixel, or their sums, side by side in a register.
typedef uint32_t Sums __attribute__((vector_size(16), aligned(4), may_alias));
typedef int32_t Levels __attribute__((vector_size(16)));
typedef float Floats __attribute__((vector_size(16)));
typedef double Doubles __attribute__((vector_size(32)));

// All of this ends up inside the functions that call it, so nothing is passed in registers.
#pragma GCC diagnostic ignored "-Wpsabi"
#define INLINE [[gnu::always_inline]] static inline

// Read and Write of one pixel type must agree on the order of channels, as nothing in between
// knows it.
INLINE Sums Read(const Bgr24& pixel) { return Sums{pixel.blue, pixel.green, pixel.red, 0}; }
INLINE Sums Read(const Rgba64& pixel) { return Sums{pixel.red, pixel.green, pixel.blue, 0}; }
INLINE Sums Read(const Grey8& pixel) { return Sums{pixel.grey, 0, 0, 0}; }
INLINE Sums Read(const Grey16& pixel) { return Sums{pixel.grey, 0, 0, 0}; }

INLINE void Write(const Levels& levels, Bgr24& pixel) {
  pixel.blue = static_cast<uint8_t>(levels[0]);
  pixel.green = static_cast<uint8_t>(levels[1]);
  pixel.red = static_cast<uint8_t>(levels[2]);
}
// Alpha isn't written, so it stays what the output held already.
INLINE void Write(const Levels& levels, Rgba64& pixel) {
  pixel.red = static_cast<uint16_t>(levels[0]);
  pixel.green = static_cast<uint16_t>(levels[1]);
  pixel.blue = static_cast<uint16_t>(levels[2]);
}
INLINE void Write(const Levels& levels, Grey8& pixel) { pixel.grey = static_cast<uint8_t>(levels[0]); }
INLINE void Write(const Levels& levels, Grey16& pixel) { pixel.grey = static_cast<uint16_t>(levels[0]); }

// Sums of bytes fit an int, which is a double sooner.
template <class Channel>
INLINE Doubles ToDoubles(const Sums& sums) {
  if constexpr (sizeof(Channel) == 1)
    return __builtin_convertvector(__builtin_convertvector(sums, Levels), Doubles);
  else
    return __builtin_convertvector(sums, Doubles);
}

// Both numbers set how many boxes are asked for at a time and how much memory the sums take.
constexpr int kPixelsAtOnce = 256;  // of a row
constexpr int kColumnsAtOnce = 64;

// Neighbouring pixels of an output row that are softened along the row or along their columns. At each place
// of these lines stands the sum of the pixels before it, in memory for as many places as boxes reach over.
struct Stretch {
  DIBPixelFormat format;
  uint8_t* pixels;
  const uint8_t* before;  // along columns: the row before, softened already
  const PixelBox* boxes;
  int count;
  // Lines count from the first pixel softened, not from the edge of the picture.
  ptrdiff_t place;   // of the first pixel in its line
  ptrdiff_t length;  // of the lines
  const Sums* sums;
  ptrdiff_t mask;  // of their places
  const double* inverses;
  bool isInside = false;  // all boxes are, whatever their size
};

template <class Pixel, bool kAlongRow>
INLINE void Soften(const Stretch stretch) {
  // The stretch is taken as a copy: writing bytes could otherwise change its fields as far as the
  // compiler knows, and it would have to read them again.
  auto* pixels = reinterpret_cast<Pixel*>(stretch.pixels);
  const ptrdiff_t length = stretch.length;
  for (int i = 0; i < stretch.count; ++i) {
    const PixelBox box = stretch.boxes[i];
    if (box.radius == 0) continue;
    const ptrdiff_t place = kAlongRow ? stretch.place + i : stretch.place;
    auto sumBefore = [&](ptrdiff_t at) {
      // The mask wraps a place into the ring. Along a row a place holds one sum, along columns one
      // for each of kColumnsAtOnce columns.
      return kAlongRow ? stretch.sums[at & stretch.mask]
                       : stretch.sums[(at & stretch.mask) * kColumnsAtOnce + i];
    };
    auto meanOf = [&](ptrdiff_t first, ptrdiff_t end) {
      // Sums may wrap around, and their difference is still right as long as the box's own sum
      // fits: for 16 bits a channel, up to 65537 pixels.
      const Doubles sum = ToDoubles<typename Pixel::Channel>(sumBefore(end) - sumBefore(first));
      return __builtin_convertvector(sum * stretch.inverses[end - first], Levels);
    };

    Levels level, other;
    if (box.radius == PixelBox::kNeighbours) {
      // The pixel itself is mixed with the mean of its two neighbours: 100 between 80 and 140 with
      // a share of 0.5 gives 105. Nothing is cut at the ends of the line here, so such a box needs
      // a pixel on both sides. Along columns the one above is softened already, the one below
      // isn't.
      Sums before = kAlongRow ? sumBefore(place) - sumBefore(place - 1)
                              : Read(reinterpret_cast<const Pixel*>(stretch.before)[i]);
      level = __builtin_convertvector(sumBefore(place + 1) - sumBefore(place), Levels);
      other = __builtin_convertvector((before + sumBefore(place + 2) - sumBefore(place + 1)) / 2, Levels);
    } else {
      // A second box, smaller by one on each side, allows sizes in between: radius 2 with a share
      // of 0.25 is three quarters of the mean of 5 and a quarter of that of 3.
      ptrdiff_t first = place - box.radius, end = place + box.radius + 1, innerFirst = first + 1,
                innerEnd = end - 1;
      if (!stretch.isInside) {
        // At the ends a box keeps just the pixels that exist, and the mean is taken over that
        // smaller number. The pixel itself remains in both boxes, so neither is empty.
        first = std::max<ptrdiff_t>(first, 0), innerFirst = std::max<ptrdiff_t>(innerFirst, 0);
        end = std::min(end, length), innerEnd = std::min(innerEnd, length);
      }
      level = meanOf(first, end);
      other = meanOf(innerFirst, innerEnd);
    }
    Floats mixed =
        __builtin_convertvector(level, Floats) + __builtin_convertvector(other - level, Floats) * box.share;
    Write(__builtin_convertvector(mixed, Levels), pixels[i]);
  }
}

template <bool kAlongRow>
INLINE void SoftenFormat(const Stretch& stretch) {
  // Chosen once for a stretch, outside the loop over its pixels.
  switch (stretch.format) {
    case kFormat24: return Soften<Bgr24, kAlongRow>(stretch);
    case kFormat64: return Soften<Rgba64, kAlongRow>(stretch);
    case kFormatGrey8: return Soften<Grey8, kAlongRow>(stretch);
    default: return Soften<Grey16, kAlongRow>(stretch);
  }
}
WIDE void SoftenAlongRow(const Stretch& stretch) { SoftenFormat<true>(stretch); }
WIDE void SoftenAlongColumns(const Stretch& stretch) { SoftenFormat<false>(stretch); }

bool AreAllKept(std::span<const PixelBox> boxes) {
  return std::ranges::all_of(boxes, [](const PixelBox& box) { return box.radius == 0; });
}

template <class Pixel>
class Passes {
 public:
  Passes(const BoxPasses& passes)
      : m_passes(passes),
        m_width(passes.endColumn - passes.firstColumn),
        m_height(passes.rows),
        m_threads(ThreadsForPixels(int64_t{m_width} * m_height)) {
    // 1 / n, and so little more that a product cut off is the quotient cut off, whatever is divided.
    m_inverses.resize(std::min(2 * int64_t{passes.reach} + 1, int64_t{std::max(m_width, m_height)}) + 1);
    // Without the little more, 49 * (1 / 49) comes out just below 1 in double and would be cut to
    // 0. Place 0 isn't used. A radius beyond reach would read past the end, so boxes must keep to
    // it.
    for (size_t n = 1; n < m_inverses.size(); ++n) m_inverses[n] = 1.0 / static_cast<double>(n) * (1 + 1e-13);
  }

  bool Run(const Progress& progress, int done, int total) {
    RowLoop rows = {.count = m_height, .threads = m_threads};
    if (progress.callback)
      rows.report = [&](int, int finished) { return progress.ReportShare(done + finished, total); };
    const int reach = std::min(m_passes.reach, m_width);
    std::vector<Scratch> scratch(GetOmpMaxThreads());
    // The rows have to be complete before any column starts. If they were stopped, the columns are
    // left out and the output stays half done.
    if (!ParallelRows(rows, [&](int y, int thread) { SoftenRow(y, reach, scratch[thread]); })) return false;

    RowLoop columns = {.count = (m_width + kColumnsAtOnce - 1) / kColumnsAtOnce, .threads = m_threads};
    if (progress.callback) {
      columns.report = [&](int, int finished) {
        // The last block may be narrower: for a width of 130 the third one would count 192 lines
        // and is held to 130. Both passes together report height plus width, which the caller's
        // total has to allow for.
        int lines = static_cast<int>(std::min<int64_t>(int64_t{finished} * kColumnsAtOnce, m_width));
        return progress.ReportShare(done + m_height + lines, total);
      };
    }
    return ParallelRows(columns, [&](int block, int thread) {
      SoftenColumns(block * kColumnsAtOnce, std::min(m_passes.reach, m_height), scratch[thread]);
    });
  }

 private:
  // One thread's memory for sums.
  struct Scratch {
    std::vector<uint32_t> memory;

    Sums* Get(size_t places) {
      // Four numbers make one Sums, which is declared to need no more alignment than these. Memory
      // grows but doesn't shrink, so a thread uses it again for its next rows and blocks; old sums
      // remain in it.
      if (memory.size() < places * 4) memory.resize(places * 4);
      return reinterpret_cast<Sums*>(memory.data());
    }
  };

  Pixel* OutputAt(int x, int y) const {
    return PixelRow<Pixel>(m_passes.output, y) + m_passes.firstColumn + x;
  }

  // Place, length and isInside are left to the caller, and so is the row before, which boxes of
  // kNeighbours need along columns.
  Stretch MakeStretch(int x, int y, std::span<const PixelBox> boxes, const Sums* sums, size_t places) const {
    return {.format = Pixel::kFormat,
            .pixels = reinterpret_cast<uint8_t*>(OutputAt(x, y)),
            .before = nullptr,
            .boxes = boxes.data(),
            .count = static_cast<int>(boxes.size()),
            .place = 0,
            .length = 0,
            .sums = sums,
            .mask = static_cast<int>(places) - 1,
            .inverses = m_inverses.data()};
  }

  void SoftenRow(int y, int reach, Scratch& scratch) {
    // A stretch needs the sums from x - reach to x + count + reach, both included. For a reach of
    // 10 that is 277, rounded up to 512 so that a mask can wrap it.
    const size_t places = std::bit_ceil(size_t{kPixelsAtOnce} + 2 * reach + 1), mask = places - 1;
    Sums* sums = scratch.Get(places);
    const Pixel* from = PixelRow<Pixel>(m_passes.input, m_passes.y + y) + m_passes.x + m_passes.firstColumn;
    PixelBox boxes[kPixelsAtOnce];
    int summed = 0;
    sums[0] = Sums{};
    for (int x = 0; x < m_width; x += kPixelsAtOnce) {
      std::span part(boxes, std::min(kPixelsAtOnce, m_width - x));
      const int count = static_cast<int>(part.size());
      m_passes.rowBoxes(y, m_passes.firstColumn + x, part);
      const bool isKept = AreAllKept(part);
      if (!isKept) {
        // Only differences count, so the sums may begin anywhere.
        summed = std::max(summed, x - reach);
        Sums sum = sums[summed & mask];
        for (int end = std::min(x + count + reach, m_width); summed < end;)
          sum += Read(from[summed]), sums[++summed & mask] = sum;
      }
      // Comes before softening, which leaves out alpha and pixels of radius 0. When input and
      // output are the same memory nothing is copied; the pixels that the boxes need are in the
      // sums by then.
      if (OutputAt(x, y) != from + x) std::copy_n(from + x, count, OutputAt(x, y));
      if (isKept) continue;
      Stretch stretch = MakeStretch(x, y, part, sums, places);
      stretch.place = x, stretch.length = m_width;
      // Spares the cuts at the ends for stretches where even the widest box fits.
      stretch.isInside = x >= reach && x + count + reach <= m_width;
      SoftenAlongRow(stretch);
    }
  }

  // In place, row by row.
  void SoftenColumns(int x, int reach, Scratch& scratch) {
    // Sums from y - reach to y + reach + 1 are needed. For a reach of 10 that is 22, so 32 places
    // of 64 sums, or 32 KB.
    const size_t places = std::bit_ceil(size_t{2} * reach + 2), mask = places - 1;
    Sums* sums = scratch.Get(places * kColumnsAtOnce);
    std::fill_n(sums, kColumnsAtOnce, Sums{});
    PixelBox boxes[kColumnsAtOnce];
    std::span part(boxes, std::min(kColumnsAtOnce, m_width - x));
    int summed = 0;
    for (int y = 0; y < m_height; ++y) {
      m_passes.columnBoxes(y, m_passes.firstColumn + x, part);
      // Rows that stay add no sums. The next row that changes catches up, from its own reach at
      // the earliest.
      if (AreAllKept(part)) continue;
      summed = std::max(summed, y - reach);
      // A row enters the sums before it is softened itself, as this runs to beyond y first. That
      // is what makes working in place possible.
      for (int end = std::min(y + reach + 1, m_height); summed < end; ++summed) {
        const Pixel* from = OutputAt(x, summed);
        const Sums* before = sums + (summed & mask) * kColumnsAtOnce;
        Sums* after = sums + ((summed + 1) & mask) * kColumnsAtOnce;
        for (size_t i = 0; i < part.size(); ++i) after[i] = before[i] + Read(from[i]);
      }
      Stretch stretch = MakeStretch(x, y, part, sums, places);
      // In the first row it stays null, so the callback must not ask for kNeighbours there.
      if (y > 0) stretch.before = reinterpret_cast<const uint8_t*>(OutputAt(x, y - 1));
      stretch.place = y, stretch.length = m_height;
      stretch.isInside = y >= reach && y + reach < m_height;
      SoftenAlongColumns(stretch);
    }
  }

  const BoxPasses& m_passes;
  const int m_width, m_height, m_threads;
  std::vector<double> m_inverses;
};

}  // namespace

bool SoftenByBoxes(const BoxPasses& passes, const Progress& progress, int done, int total) {
  // The format of the output decides how the input is read too, so both must have the same.
  return WithPixels<Bgr24, Rgba64, Grey8, Grey16>(
      passes.output, [&]<class Pixel>() { return Passes<Pixel>(passes).Run(progress, done, total); });
}
