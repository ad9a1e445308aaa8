// The rows of the tone stage: which pixels are worked on, what is counted of them, and how they come into the
// result. Both passes have their arithmetic between reading and writing.
#pragma once

#include "develop/light/TuningMasks.h"
#include "imaging/analysis/LevelCounts.h"
#include "imaging/core/ParallelRows.h"
#include "imaging/processing/ValueCurves.h"

constexpr int GetToneLuma(int red, int green, int blue) {
  return (306 * red + 601 * green + 117 * blue + 512) >> 10;
}

// Counts the levels of one pixel in so many of each row, in so many rows.
class ToneSamples {
 public:
  // Rows count as they lie in memory. With a preview the pixels are also drawn there, instead of being
  // counted a second time behind the tone curves.
  ToneSamples(SIZE picture, const RECT& area, int step, bool countsTwice);

  SIZE GetPreviewSize() const { return {m_columns, m_rows}; }
  void SetPreview(const CDIBHandle& preview) { m_preview = preview; }

  const RECT& GetArea() const { return m_area; }
  bool HasRow(int row) const { return row % m_step == 0; }
  bool CountsTwice() const { return m_countsTwice && !m_preview; }

  // Pixels of a row from this column on, before the tone curves.
  template <class Pixel>
  void CountBefore(int first, int count, const Pixel* pixels, int thread) {
    Count(first, count, pixels, m_before[thread]);
  }
  // As they are in the end.
  template <class Pixel>
  void TakeAfter(int row, int first, int count, const Pixel* pixels, int thread) {
    if (CountsTwice()) Count(first, count, pixels, m_after[thread]);
    if (!m_preview) return;
    auto* to = PixelRow<Pixel>(*m_preview, row / m_step - m_firstRow);
    ForSamples(first, count, [&](int x) { *to++ = pixels[x]; });
  }

  LevelCounts SumBefore() const { return Sum(m_before); }
  LevelCounts SumAfter() const { return Sum(CountsTwice() ? m_after : m_before); }
  int GetPixelCount() const;

 private:
  using Bins = std::array<std::array<uint32_t, 256>, 4>;  // red, green, blue, luminance

  template <class Use>
  void ForSamples(int first, int count, const Use& use) const {
    for (int x = (first + m_step - 1) / m_step * m_step - first; x < count; x += m_step) use(x);
  }
  template <class Pixel>
  void Count(int first, int count, const Pixel* pixels, Bins& bins) const {
    constexpr int kShift = sizeof(typename Pixel::Channel) * 8 - 8;
    ForSamples(first, count, [&](int x) {
      const Pixel& pixel = pixels[x];
      ++bins[0][pixel.red >> kShift], ++bins[1][pixel.green >> kShift], ++bins[2][pixel.blue >> kShift];
      ++bins[3][GetToneLuma(pixel.red, pixel.green, pixel.blue) >> kShift];
    });
  }
  static LevelCounts Sum(const std::vector<Bins>& threads);

  RECT m_area;
  int m_step, m_firstRow, m_rows, m_columns;
  bool m_countsTwice;
  CDIBHandle m_preview;
  std::vector<Bins> m_before, m_after;
};

// What the tone stage reads and writes.
struct ToneFrame {
  CDIBHandle source, output;
  SIZE size = {};                  // of the whole picture
  RECT region = {};                // of it: what the output shows
  bool isPart = false;             // the source has no more than that
  ToneSamples* samples = nullptr;  // null: nothing is counted
  CDIBHandle selection;            // where this mask is 0 the output stays
  MaskPlaces places;
  const TuningMasks* shownMask = nullptr;  // to be painted over the result
  bool marksClipping = false;
  int clippingMargin = 0;  // from the ends of the range
  Progress progress;
  int reportedRows = 1;  // one of so many

  // The source's, in the whole picture.
  POINT GetCorner() const { return isPart ? POINT{region.left, region.top} : POINT{}; }
  // The rows to work on, as they lie in memory.
  int GetFirstRow() const { return size.cy - GetArea().bottom; }
  int GetRowCount() const { return GetArea().bottom - GetArea().top; }
  const RECT& GetArea() const { return samples ? samples->GetArea() : region; }
};

// Pixels of a row to work on, counted in the whole picture from its top left.
struct ToneSpan {
  int y, first, count;
  int thread;
  bool isSampled;
};

// Pixels of which channels reach an end of the range, or come this near to it, are drawn towards a colour.
template <class Pixel>
void MarkClipping(Pixel* pixels, int count, int margin) {
  constexpr int kMost = kFull<Pixel>;
  for (int x = 0; x < count; ++x) {
    int red = pixels[x].red, green = pixels[x].green, blue = pixels[x].blue;
    BlendPixelByClipCount(red, green, blue, kMost, margin, kMost - margin);
    pixels[x].red = static_cast<typename Pixel::Channel>(red);
    pixels[x].green = static_cast<typename Pixel::Channel>(green);
    pixels[x].blue = static_cast<typename Pixel::Channel>(blue);
  }
}

// Pixels are worked on in colour, whatever the picture has: greys carry theirs three times.
template <class Stored>
using ToneColor = std::conditional_t<sizeof(typename Stored::Channel) == 1, Bgr24, Rgba64>;

// Calls work(span, from, to) for the rows, on all threads. `from` and `to` may be the same. False when it was
// stopped.
template <class Stored, class Work>
bool WorkOnToneRows(const ToneFrame& frame, const Work& work) {
  constexpr bool kIsGrey = sizeof(Stored) == sizeof(typename Stored::Channel);
  using Color = ToneColor<Stored>;
  const auto& [left, top, right, bottom] = frame.region;
  const RECT& area = frame.GetArea();
  const int firstRow = frame.GetFirstRow(), rows = frame.GetRowCount();
  const POINT corner = frame.GetCorner();

  RowLoop loop = {.count = rows, .threads = ThreadsForPixels(int64_t{rows} * (area.right - area.left))};
  if (frame.progress.callback) {
    loop.report = [&](int row, int finished) {
      return row % frame.reportedRows != 0 || frame.progress.ReportShare(finished, rows, PerCents::kNearest);
    };
  }
  std::vector<std::vector<Color>> buffers(GetOmpMaxThreads());
  return ParallelRows(loop, [&](int i, int thread) {
    const int row = firstRow + i, y = frame.size.cy - 1 - row;
    const bool isShown = y >= top && y < bottom, isSampled = frame.samples && frame.samples->HasRow(row);
    if (!isShown && !isSampled) return;
    const ToneSpan span = {.y = y,
                           .first = isSampled ? area.left : left,
                           .count = isSampled ? area.right - area.left : right - left,
                           .thread = thread,
                           .isSampled = isSampled};
    const CDIB& source = *frame.source;
    const Stored* stored =
        PixelRow<Stored>(source, source.GetHeight() - 1 - (y - corner.y)) + (span.first - corner.x);
    Stored* shown = isShown ? PixelRow<Stored>(*frame.output, bottom - 1 - y) : nullptr;

    // Pixels that aren't all shown, or not as they are, stand aside first.
    const bool isDirect = !kIsGrey && isShown && !frame.selection && span.count == right - left;
    std::vector<Color>& buffer = buffers[thread];
    if (!isDirect) buffer.resize(span.count);
    Color* to = buffer.data();
    const Color* from = to;
    if constexpr (kIsGrey) {
      for (int x = 0; x < span.count; ++x) to[x].red = to[x].green = to[x].blue = stored[x].grey;
    } else {
      from = stored;
      if (isDirect) to = shown;
    }
    work(span, from, to);
    if (isSampled) frame.samples->TakeAfter(row, span.first, span.count, to, thread);
    if (!isShown) return;

    to += left - span.first;
    const int count = right - left;
    if (!kIsGrey && frame.marksClipping) MarkClipping(to, count, frame.clippingMargin);
    if (!kIsGrey && frame.shownMask) frame.shownMask->PaintOver(y, left, count, to);
    if (isDirect) return;
    const uint8_t* selection = frame.selection ? frame.places.GetRow(*frame.selection, y) : nullptr;
    for (int x = 0; x < count; ++x) {
      if (selection && selection[frame.places.GetColumn(*frame.selection, left + x)] == 0) continue;
      if constexpr (kIsGrey)
        shown[x].grey =
            static_cast<typename Stored::Channel>(GetToneLuma(to[x].red, to[x].green, to[x].blue));
      else
        shown[x] = to[x];
    }
  });
}
