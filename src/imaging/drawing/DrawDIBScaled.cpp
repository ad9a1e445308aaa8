/*
 * Builds a part of a picture at its target size in a 24-bit buffer and sends that to the context.
 * The drawing functions check their input with CanDraw, allocate a Drawing, fill it through a
 * reader for the source's depth and leave corrections and output to Finish. Shrinking goes through
 * CAreaSampler; enlarging either blends neighbours or repeats pixels. DrawDIBScaled chooses by
 * size and passes parts of unchanged size directly to the platform. The variants for sections only
 * wrap the bitmap as a DrawSource.
 */
#include "imaging/drawing/DrawDIBScaled.h"

#include <algorithm>
#include <cstring>
#include <numeric>

#include "imaging/conversion/ColorTransform.h"
#include "imaging/conversion/GammaTable.h"
#include "imaging/core/DIB.h"
#include "imaging/core/ParallelRows.h"
#include "imaging/scaling/AreaSampler.h"
#include "platform/gdi/Blits.h"
#include "platform/gdi/DeviceContexts.h"
#include "platform/gdi/Palettes.h"

namespace {

void Put(uint8_t* row, int x, const BgrSum& pixel) { reinterpret_cast<Bgr24*>(row)[x] = Bgr24(pixel); }

// The pixels to draw, 24 bits each. Row 0 lies last in memory; the rows to spare come before all others.
struct Drawing {
  // `stride` is computed from the member `width`, so `width` must stay declared before it. If the
  // allocation fails, `memory` is null, which callers check before they use Row.
  Drawing(const DrawPlace& place, int spareRows)
      : width(place.width), height(place.height), spare(spareRows), stride(RowBytes(width, 24)) {
    memory.reset(AllocatePixels(stride * (height + spare)));
  }
  // With 4 rows and 1 to spare, row 0 starts at 4 strides, row 3 at 1 and the spare row 4 at 0.
  uint8_t* Row(int y) const { return memory.get() + stride * (height + spare - 1 - y); }

  int width, height, spare;
  int64_t stride;
  PixelBlock memory;
};

// The part must lie inside the picture.
bool CanDraw(const DrawPlace& place, const DrawSource& source, const DrawPart& part) {
  if (place.width <= 0 || place.height <= 0 || part.width <= 0 || part.height <= 0) return false;
  if (!source.header || !source.bits || source.header->biCompression == kCompressionGrey16) return false;
  if (source.header->biBitCount <= 8 && !source.colors) return false;
  // The sums are made in 64 bits, so large values can't wrap around and pass. A negative biHeight
  // fails here too, as the part has at least one row.
  return part.x >= 0 && part.y >= 0 && int64_t{part.x} + part.width <= source.header->biWidth &&
         int64_t{part.y} + part.height <= source.header->biHeight;
}

// The part's first row in memory order.
int FirstRow(const DrawSource& source, const DrawPart& part) {
  // In a picture 100 high, a part 20 high at y = 10 from the top starts at stored row 70.
  return part.fromTop ? source.header->biHeight - part.y - part.height : part.y;
}

int64_t SourceStride(const DrawSource& source) {
  return RowBytes(source.header->biWidth, source.header->biBitCount);
}

RowLoop LoopOver(int rows, const DrawPlace& place) {
  return {.count = rows, .threads = ThreadsForPixels(int64_t{place.width} * place.height)};
}

// Tints a pixel by how many of its channels are clipped; highlights win over shadows. With the
// default limits, blue 255, green 100, red 50 has one bright channel and a share of a third: red
// rises to 118 and green falls to 66. With all three clipped, white becomes pure red.
void ShowClipping(const ClippingDisplay& display, BgrSum& pixel) {
  if (!display.highlights && !display.shadows) return;
  int high = 0, low = 0;
  for (unsigned channel : {pixel.blue, pixel.green, pixel.red}) {
    high += static_cast<int>(channel) >= display.high;
    low += static_cast<int>(channel) <= display.low;
  }
  if (high == 0 && low == 0) return;
  double share = (high > 0 ? high : low) * (1 / 3.0);
  unsigned& marked = high > 0 ? pixel.red : pixel.green;
  // Computed before the loop, which dims the marked channel along with the others.
  double mark = marked * (1 - share) + share * 255;
  for (unsigned* channel : {&pixel.blue, &pixel.green, &pixel.red})
    *channel = static_cast<unsigned>(*channel * (1 - share));
  marked = static_cast<unsigned>(mark);
}

int Finish(const DrawPlace& place, const DrawPart& part, const Drawing& drawing,
           const DrawCorrections& corrections) {
  // Gamma comes before the transform, which therefore sees corrected values; swapping them would
  // change the colours.
  if (corrections.gamma)
    for (int y = 0; y < drawing.height; ++y)
      corrections.gamma->ApplyToRow24InPlace(drawing.Row(y), drawing.width);
  // The last row drawn lies lowest in memory after any spare ones, so `height` strides from here
  // hold exactly the picture.
  uint8_t* first = drawing.Row(drawing.height - 1);
  // Without its transform the picture is still better than none.
  if (corrections.transform)
    corrections.transform->Apply(first, drawing.height, drawing.width, static_cast<int>(drawing.stride));
  // The buffer keeps the source's row order. With `fromTop` the uppermost row therefore comes
  // first in memory, which the negative height tells the platform; otherwise the first stored row
  // lies last and is shown on top.
  BITMAPINFO info = {};
  info.bmiHeader = {.biSize = sizeof info.bmiHeader,
                    .biWidth = drawing.width,
                    .biHeight = part.fromTop ? -drawing.height : drawing.height,
                    .biPlanes = 1,
                    .biBitCount = 24};
  return SetDIBitsToDevice(place.context, place.x, place.y, drawing.width, drawing.height, 0, 0, 0,
                           drawing.height, first, &info, DIB_RGB_COLORS);
}

// Steps from one value towards another: `step` of 2^23 is the whole way.
uint8_t Between(int from, int to, int step) {
  // 23 bits are the most that fit: 255 * 2^23 is still below 2^31. From 100 to 200 a step of 2^22
  // gives 150; fractions are cut off.
  return static_cast<uint8_t>((from * (1 << 23) + (to - from) * step) >> 23);
}

void BlendRows(uint8_t* out, const uint8_t* from, const uint8_t* to, int bytes, int step) {
  for (int i = 0; i < bytes; ++i) out[i] = Between(from[i], to[i], step);
}

// Where the run of each unit begins, and where the last one ends.
std::vector<int> Starts(const std::vector<int>& counts) {
  // Counts of 2, 1, 2 become 0, 2, 3, 5, so unit i fills the places from starts[i] up to, but not
  // including, starts[i + 1].
  std::vector<int> starts(counts.size() + 1);
  std::partial_sum(counts.begin(), counts.end(), starts.begin() + 1);
  return starts;
}

// A section's pixels, with the colours of the context's palette.
struct SectionSource {
  SectionSource(HDC context, HBITMAP bitmap) {
    // On failure `source` keeps its null pointers, which CanDraw refuses.
    if (!bitmap || GetObjectW(bitmap, sizeof section, &section) != sizeof section) return;
    PALETTEENTRY entries[256] = {};
    GetPaletteEntries(static_cast<HPALETTE>(GetCurrentObject(context, OBJ_PAL)), 0, 256, entries);
    // The two structures order their channels differently, so each is copied by name. Entries that
    // the palette lacks stay black.
    for (int i = 0; i < 256; ++i) colors[i] = {entries[i].peBlue, entries[i].peGreen, entries[i].peRed, 0};
    // `source` points into this object, so the object must outlive the drawing, and a copy of it
    // would still point to the first one.
    source = {&section.dsBmih, section.dsBm.bmBits, colors};
  }

  DIBSECTION section;
  RGBQUAD colors[256];
  DrawSource source = {};
};

}  // namespace

int DrawDIBScaled(const DrawPlace& place, const BITMAPINFO* info, const void* bits, const DrawPart& part) {
  if (!info) return 0;
  const BITMAPINFOHEADER& header = info->bmiHeader;
  // This way bypasses CanDraw and the readers, so the platform alone decides which formats it
  // accepts.
  if (part.width == place.width && part.height == place.height) {
    auto rows = static_cast<UINT>(std::abs(header.biHeight));
    return SetDIBitsToDevice(place.context, place.x, place.y, place.width, place.height, 0, 0, 0, rows, bits,
                             info, DIB_RGB_COLORS);
  }
  // Pixels may name colours that the table doesn't have.
  RGBQUAD colors[256] = {};
  if (header.biBitCount <= 8) std::copy_n(info->bmiColors, GetHeaderColorCount(&header), colors);
  DrawSource source = {&header, bits, colors};
  // If just one side is unchanged, the other decides between the two calls. Equal sizes have
  // already been handled.
  if (part.width <= place.width && part.height <= place.height) return DrawDIBEnlarged(place, source, part);
  if (part.width >= place.width && part.height >= place.height) return DrawDIBShrunk(place, source, part);
  return 0;
}

int DrawDIBShrunk(const DrawPlace& place, const DrawSource& source, const DrawPart& part,
                  const DrawCorrections& corrections, PixelBlock* keep) {
  if (!CanDraw(place, source, part) || place.width > part.width || place.height > part.height) return 0;
  Drawing drawing(place, 0);
  if (!drawing.memory) return 0;
  CAreaSampler sampler({.bits = static_cast<const uint8_t*>(source.bits),
                        .stride = SourceStride(source),
                        .left = part.x,
                        .top = FirstRow(source, part),
                        .width = part.width,
                        .height = part.height},
                       place.width, place.height);
  bool showsClipping = corrections.clipping.highlights || corrections.clipping.shadows;
  // Stays false if no reader is called for the depth, so that an unfilled buffer isn't drawn.
  bool done = false;
  WithPixelReader(source.header->biBitCount, source.colors, [&](const auto& read) {
    done = ParallelRows(LoopOver(place.height, place), [&](int y, int) {
      uint8_t* row = drawing.Row(y);
      // SampleRow24 writes a whole row at once and leaves no chance to mark single pixels, so
      // showing clipping needs the slower way.
      if (read.kDepth == 24 && !showsClipping) return sampler.SampleRow24(y, row);
      sampler.SampleRow(read, y, [&](int x, BgrSum pixel) {
        ShowClipping(corrections.clipping, pixel);
        Put(row, x, pixel);
      });
    });
  });
  if (!done) return 0;
  int rows = Finish(place, part, drawing, corrections);
  // Handed over after Finish, so the kept pixels include gamma and transform, even if the context
  // took no rows. Until then `keep` is left alone.
  if (keep) *keep = std::move(drawing.memory);
  return rows;
}

int DrawDIBEnlarged(const DrawPlace& place, const DrawSource& source, const DrawPart& part,
                    const DrawCorrections& corrections) {
  if (!CanDraw(place, source, part) || place.width < part.width || place.height < part.height) return 0;
  // The last rows run towards one more, which isn't drawn.
  Drawing drawing(place, 1);
  if (!drawing.memory) return 0;
  const std::vector<int> columns = MakeCountMap(place.width, part.width);
  // If Starts gives 0, 3, 5, the first pass writes rows 0, 3 and 5, where 5 is the spare one. The
  // second pass then blends rows 1, 2 and 4 from them.
  const std::vector<int> rows = Starts(MakeCountMap(place.height, part.height));
  const auto* bits = static_cast<const uint8_t*>(source.bits);
  const int64_t stride = SourceStride(source);
  int top = FirstRow(source, part);
  int lastColumn = source.header->biWidth - 1, lastRow = source.header->biHeight - 1;

  bool done = false;
  WithPixelReader(source.header->biBitCount, source.colors, [&](const auto& read) {
    done = ParallelRows(LoopOver(part.height + 1, place), [&](int y, int) {
      // The extra row comes from beyond the part if the picture goes on there, else the last row
      // is repeated. Columns are treated likewise.
      const uint8_t* from = bits + stride * std::min(top + y, lastRow);
      uint8_t* to = drawing.Row(rows[y]);
      for (int x = 0; x < part.width; ++x) {
        BgrSum pixel = read(from, part.x + x), next = read(from, std::min(part.x + x + 1, lastColumn));
        // A run of 4 takes steps of 0, 1/4, 1/2 and 3/4. It stops short of the next colour, which
        // begins the next run.
        int share = (1 << 23) / columns[x];
        for (int i = 0; i < columns[x]; ++i, to += 3) {
          to[0] = Between(pixel.blue, next.blue, i * share);
          to[1] = Between(pixel.green, next.green, i * share);
          to[2] = Between(pixel.red, next.red, i * share);
        }
      }
    });
  });
  // Starts only after the first pass has ended, because each run also reads the row that begins
  // the next one. Those rows are no longer written, so threads may share them.
  done = done && ParallelRows(LoopOver(part.height, place), [&](int y, int) {
           int run = rows[y + 1] - rows[y], share = (1 << 23) / run;
           const uint8_t *from = drawing.Row(rows[y]), *to = drawing.Row(rows[y + 1]);
           for (int i = 1; i < run; ++i)
             BlendRows(drawing.Row(rows[y] + i), from, to, drawing.width * 3, i * share);
         });
  return done ? Finish(place, part, drawing, corrections) : 0;
}

int DrawDIBReplicated(const DrawPlace& place, const DrawSource& source, const DrawPart& part,
                      const DrawCorrections& corrections) {
  if (!CanDraw(place, source, part) || place.width < part.width || place.height < part.height) return 0;
  Drawing drawing(place, 0);
  if (!drawing.memory) return 0;
  const std::vector<int> columns = Starts(MakeCountMap(place.width, part.width));
  const std::vector<int> rows = Starts(MakeCountMap(place.height, part.height));
  const auto* bits = static_cast<const uint8_t*>(source.bits);
  const int64_t stride = SourceStride(source);
  int top = FirstRow(source, part);

  bool known = WithPixelReader(source.header->biBitCount, source.colors, [&](const auto& read) {
    for (int y = 0; y < part.height; ++y) {
      const uint8_t* from = bits + stride * (top + y);
      uint8_t* to = drawing.Row(rows[y]);
      for (int x = 0; x < part.width; ++x) {
        BgrSum pixel = read(from, part.x + x);
        // Marked once before the pixel is repeated, so a block has one colour throughout.
        ShowClipping(corrections.clipping, pixel);
        for (int i = columns[x]; i < columns[x + 1]; ++i) Put(to, i, pixel);
      }
      // The other rows of a run are copies: with starts of 4 and 7, row 4 goes to rows 5 and 6.
      for (int i = rows[y] + 1; i < rows[y + 1]; ++i) std::memcpy(drawing.Row(i), to, drawing.width * 3);
    }
  });
  return known ? Finish(place, part, drawing, corrections) : 0;
}

int DrawDIBSectionShrunk(const DrawPlace& place, HBITMAP bitmap, const DrawPart& part,
                         const DrawCorrections& corrections, PixelBlock* keep) {
  // The temporary SectionSource lives until the call returns, so the pointers passed stay valid
  // throughout.
  return DrawDIBShrunk(place, SectionSource(place.context, bitmap).source, part, corrections, keep);
}

int DrawDIBSectionEnlarged(const DrawPlace& place, HBITMAP bitmap, const DrawPart& part,
                           const DrawCorrections& corrections) {
  return DrawDIBEnlarged(place, SectionSource(place.context, bitmap).source, part, corrections);
}

int DrawDIBSectionReplicated(const DrawPlace& place, HBITMAP bitmap, const DrawPart& part,
                             const DrawCorrections& corrections) {
  return DrawDIBReplicated(place, SectionSource(place.context, bitmap).source, part, corrections);
}
