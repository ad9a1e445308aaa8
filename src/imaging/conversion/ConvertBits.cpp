/*
 * Converts images to palette, 5-5-5 and 24-bit formats. ConvertBitsToFormat chooses a path by the
 * source and target formats. Widen copies indices as they are; the other paths read each row as
 * 24-bit pixels through m_rows and pass it to a plain copy, a reducer, a quantizer or a grey
 * conversion. Rows run in order on one thread, and when the progress callback stops the work the
 * unfinished target is dropped and an empty handle returned.
 */
#include "imaging/conversion/ConvertBits.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <vector>

#include "imaging/conversion/ColorQuantizer.h"
#include "imaging/conversion/ColorReducer.h"
#include "imaging/conversion/ConvertRows.h"
#include "imaging/conversion/ExpandRow.h"
#include "imaging/core/RowOps.h"

namespace {

using Palette = std::array<RGBQUAD, 256>;

// Grey formats of up to 8 bits count as well. For example 72 is 0x48 and has the bit 0x40, while
// 40 is 0x28 and has neither bit. The 16-bit grey has to be excluded by name.
bool IsPalette(int format) { return format & (0x40 | 0x80) && format != kFormatGrey16; }

// One conversion: the source's rows as 24-bit pixels, and a target that they go to one by one.
class CBitsConversion {
 public:
  CBitsConversion(const CDIBHandle& source, const Progress& progress)
      : m_source(*source), m_rows(*source), m_progress(progress) {}

  CDIBHandle To24();
  CDIBHandle To555();
  CDIBHandle ToFixedPalette(int bits, int greys);
  CDIBHandle ToGrey8();
  CDIBHandle ToPalette(int bits, const RGBQUAD* palette, int colorCount);
  CDIBHandle Widen(int bits);

 private:
  int Width() const { return m_source.GetWidth(); }
  int Height() const { return m_source.GetHeight(); }

  // Takes one index per byte. Each must fit in `bits`, as nothing is mapped here.
  static void Pack(const uint8_t* indices, uint8_t* to, int width, int bits) {
    if (bits == 1) return PackRow8To1(indices, to, width);
    if (bits == 4) return PackRow8To4(indices, to, width);
    std::memcpy(to, indices, width);
  }

  // Runs `work` for every row and tells of each `every`th, as the rows `first`... of `total`.
  template <class Work>
  bool ForRows(const Work& work, int every = 1, int first = 0, int total = 0) {
    for (int y = 0; y < Height(); ++y) {
      if (Width() > 0) work(y);  // empty rows have no address
      // Row 0 is reported whatever `every` is; with 10, a wish to stop is noticed up to nine rows
      // late. `first` and `total` join two passes into one count: for 100 rows the second pass
      // reports 100 to 199 of 200.
      if (y % every == 0 && !m_progress.Report(first + y, total ? total : Height())) return false;
    }
    return true;
  }

  CDIBHandle Quantize(CColorQuantizer& quantizer, const DIBShape& shape, int every, int first, int total);

  const CDIB& m_source;
  CRowExpander m_rows;  // as 24-bit pixels
  const Progress& m_progress;
};

CDIBHandle CBitsConversion::To24() {
  CDIBHandle target = NewDIB({.width = Width(), .height = Height(), .bits = 24});
  if (!target) return {};
  auto copy = [&](int y) {
    // Copies the pixels only, without the padding at the end of the row.
    std::memcpy(target->GetRow(y), m_rows.Read(y), 3 * static_cast<size_t>(Width()));
  };
  return ForRows(copy, 10) ? target : CDIBHandle();
}

CDIBHandle CBitsConversion::To555() {
  CDIBHandle target = NewDIB({.width = Width(), .height = Height(), .bits = 16});
  if (!target) return {};
  // A count above 256 selects 5 bits per channel. The last argument is 24 because m_rows delivers
  // 24-bit pixels, whatever the source has. MapRow needs y since its threshold pattern depends on
  // the row.
  CColorReducer reducer(32878, kReduceOrderedTo555, Width(), 24);
  return ForRows([&](int y) { reducer.MapRow(m_rows.Read(y), target->GetRow(y), y); }) ? target
                                                                                       : CDIBHandle();
}

// The mapping pass, shared by the fixed and the fitted palettes. The quantizer must have its
// palette by now, and `shape` must carry the same colours, or the indices would point at others.
CDIBHandle CBitsConversion::Quantize(CColorQuantizer& quantizer, const DIBShape& shape, int every, int first,
                                     int total) {
  CDIBHandle target = NewDIB(shape);
  if (!target) return {};
  std::vector<uint8_t> indices(Width());
  auto map = [&](int y) {
    quantizer.MapRow(m_rows.Read(y), indices.data());
    Pack(indices.data(), target->GetRow(y), Width(), shape.bits);
  };
  return ForRows(map, every, first, total) ? target : CDIBHandle();
}

// A ramp of greys; the errors go to the neighbours.
CDIBHandle CBitsConversion::ToFixedPalette(int bits, int greys) {
  Palette ramp{};
  for (int i = 0; i < greys; ++i) {
    // Spreads the greys evenly from 0 to 255: 16 of them lie 17 apart, 2 give black and white.
    // With fewer than 2 this would divide by zero.
    auto grey = static_cast<uint8_t>(i * 255 / (greys - 1));
    ramp[i] = {grey, grey, grey, 0};
  }
  CColorQuantizer quantizer(greys, true, Width());
  quantizer.SetPalette(ramp.data());
  DIBShape shape{.width = Width(), .height = Height(), .bits = bits, .colors = greys, .palette = ramp.data()};
  return Quantize(quantizer, shape, bits == 1 ? 10 : 1, 0, 0);
}

CDIBHandle CBitsConversion::ToGrey8() {
  CDIBHandle target = NewDIB({.width = Width(), .height = Height(), .bits = 8});
  if (!target) return {};
  // The weighted grey of a pixel serves directly as its index, so no quantizer is needed.
  return ForRows([&](int y) { Convert24ToGrey8(m_rows.Read(y), target->GetRow(y), Width()); }) ? target
                                                                                               : CDIBHandle();
}

CDIBHandle CBitsConversion::ToPalette(int bits, const RGBQUAD* palette, int colorCount) {
  // Progress counts two passes over the rows, one to gather colours and one to map them.
  int most = 1 << bits, total = 2 * Height();
  int format = m_source.GetPixelFormat();
  // Zero or a negative count means as many as the bits allow, and larger ones are cut: 200 colours
  // in 4 bits become 16.
  int count = colorCount > 0 ? std::min(colorCount, most) : most;
  // Deep sources for few colours get all of them.
  if (!palette && bits == 4 && !IsPalette(format)) count = most;
  CColorQuantizer quantizer(count, true, Width());
  Palette colors{};
  if (palette) {
    // A given palette needs no first pass, so the reports then start at the half, with row
    // Height() of the total.
    quantizer.SetPalette(palette);
  } else {
    // The histogram must have seen every row before the palette is built from it, hence a full
    // pass of its own.
    if (!ForRows([&](int y) { quantizer.AddRowToHistogram(m_rows.Read(y)); }, 1, 0, total)) return {};
    quantizer.BuildPalette();
  }
  // From here on the count is the quantizer's own, so the target's palette is as long as what it
  // reports.
  count = quantizer.GetPalette(colors.data());
  DIBShape shape{
      .width = Width(), .height = Height(), .bits = bits, .colors = count, .palette = colors.data()};
  return Quantize(quantizer, shape, 1, Height(), total);
}

// The same indices and colours in more bits, or in as many.
CDIBHandle CBitsConversion::Widen(int bits) {
  // The shape is the source's except for the depth. Callers make sure that the source has no more
  // bits than the target: an index of 200 would not fit in 4.
  DIBShape shape = m_source.GetShape();
  shape.bits = bits;
  CDIBHandle target = NewDIB(shape);
  if (!target) return {};
  std::vector<uint8_t> indices(Width() + 3);
  auto copy = [&](int y) {
    const uint8_t* from = m_source.GetRow(y);
    switch (m_source.GetBitCount()) {
      // The two values make the bits into indices 0 and 1 and not into greys, so they still point
      // into the same palette.
      case 1: ExpandRow1To8(from, indices.data(), Width(), 0, 1); break;
      case 4: ExpandRow4To8(from, indices.data(), Width()); break;
      default: std::memcpy(indices.data(), from, Width());
    }
    Pack(indices.data(), target->GetRow(y), Width(), bits);
  };
  return ForRows(copy) ? target : CDIBHandle();
}

}  // namespace

CDIBHandle ConvertBitsToFormat(const CDIBHandle& source, int format, const Progress& progress,
                               const RGBQUAD* palette, int colorCount) {
  if (!source) return {};
  int from = source->GetPixelFormat(), sourceBits = source->GetBitCount();
  // The caller gets the same image and not a copy. Above 8 bits a palette has no effect, so it
  // doesn't force a conversion.
  if (from == format && (sourceBits > 8 || !palette)) return source;
  // A 32-bit source is taken only on its way to 24 bits; ConvertDIBToFormat relies on that for its
  // first step.
  bool isKnown = from == kFormat555 || from == kFormat24 || IsPalette(from) ||
                 (from == kFormat32 && format == kFormat24);
  if (!isKnown) return {};

  CBitsConversion conversion(source, progress);
  switch (format) {
    case kFormat24: return conversion.To24();
    case kFormat555: return conversion.To555();
    case kFormatGrey1: return conversion.ToFixedPalette(1, 2);
    case kFormatPalette1:
      if (from == kFormatPalette1) return conversion.Widen(1);
      // Two colours of the image's own are for those who ask for them.
      return colorCount > 0 && !palette ? conversion.ToPalette(1, nullptr, colorCount)
                                        : conversion.ToFixedPalette(1, 2);
    case kFormatGrey4:
      // Greys of 1 or 4 bits keep their indices; anything else is mapped anew to 16 even greys.
      return from == kFormatGrey1 || from == kFormatGrey4 ? conversion.Widen(4)
                                                          : conversion.ToFixedPalette(4, 16);
    case kFormatGrey8: return conversion.ToGrey8();
    case kFormatPalette4:
    case kFormatPalette8: {
      int bits = format == kFormatPalette4 ? 4 : 8;
      // If the indices fit and no palette is asked for, they are copied without loss; otherwise
      // the colours are matched again.
      bool fits = IsPalette(from) && sourceBits <= bits;
      return fits && !palette ? conversion.Widen(bits) : conversion.ToPalette(bits, palette, colorCount);
    }
    default: return {};
  }
}
