/*
 * Brings a picture into another's pixel format and, up to 8 bits, onto the other's colour table.
 * ConvertToMatch stops early where the tables agree, before or after a conversion, and otherwise
 * renumbers the pixels with what MatchEntries finds. A source of up to 8 bits that fits already
 * comes back as the same handle, not as a copy.
 */
#include "imaging/compositing/SourceColors.h"

#include <algorithm>
#include <climits>

#include "imaging/conversion/ConvertDIB.h"
#include "imaging/core/ParallelRows.h"

namespace {

// The image's table may be the shorter one, as long as its entries equal the other's first ones:
// each index then means the same colour in both. The fourth byte of an entry is not compared.
bool HasColorsOf(const CDIB& image, const CDIB& other) {
  return image.GetBitCount() == other.GetBitCount() && image.GetNumColors() <= other.GetNumColors() &&
         std::equal(image.GetPalette(), image.GetPalette() + image.GetNumColors(), other.GetPalette(),
                    [](const RGBQUAD& a, const RGBQUAD& b) {
                      return a.rgbBlue == b.rgbBlue && a.rgbGreen == b.rgbGreen && a.rgbRed == b.rgbRed;
                    });
}

}  // namespace

std::array<uint8_t, 256> MatchEntries(const CDIB& from, const CDIB& to) {
  std::array<uint8_t, 256> entries = {};
  for (int i = 0; i < from.GetNumColors(); ++i) {
    const RGBQUAD wanted = from.GetPalette()[i];
    int nearest = INT_MAX;
    // An exact match ends the search, and of equally near entries the first wins. If the other
    // table is empty, the index stays 0.
    for (int j = 0; j < to.GetNumColors() && nearest > 0; ++j) {
      const RGBQUAD color = to.GetPalette()[j];
      const int blue = color.rgbBlue - wanted.rgbBlue, green = color.rgbGreen - wanted.rgbGreen,
                red = color.rgbRed - wanted.rgbRed, distance = blue * blue + green * green + red * red;
      if (distance >= nearest) continue;
      nearest = distance;
      entries[i] = static_cast<uint8_t>(j);
    }
  }
  return entries;
}

namespace {

CDIBHandle NewLike(const CDIB& target, SIZE size) {
  DIBShape shape = target.GetShape();
  shape.width = size.cx;
  shape.height = size.cy;
  return NewDIB(shape);
}

}  // namespace

CDIBHandle ConvertToMatch(const CDIBHandle& source, const CDIBHandle& target, const Progress& progress) {
  if (!source || !target) return {};
  const int format = target->GetPixelFormat(), bits = target->GetBitCount();
  if (bits > 8) return ConvertDIBToFormat(source, format, progress.callback, progress.context);
  if (HasColorsOf(*source, *target)) return source;
  auto convert = [&](int to) {
    return ConvertDIBToFormat(source, to, progress.callback, progress.context, target->GetPalette(),
                              target->GetNumColors());
  };
  if (format == kFormatPalette1) {
    // Conversions to one bit know only black and white: two colours take the way over 8 bits.
    CDIBHandle indices = convert(kFormatPalette8),
               packed = indices ? NewLike(*target, source->GetSize()) : CDIBHandle();
    for (int y = 0; packed && y < packed->GetHeight(); ++y)
      PackRow8To1(indices->GetRow(y), packed->GetRow(y), packed->GetWidth());
    return packed;
  }
  CDIBHandle converted = convert(format);
  if (!converted || HasColorsOf(*converted, *target)) return converted;

  // Greys come as plain levels. Whole bytes are exchanged, of 1, 2 or 8 pixels.
  const std::array<uint8_t, 256> entries = MatchEntries(*converted, *target);
  // Translates all pixels of a byte in one lookup: with 4 bits, 0x21 becomes entries[1] |
  // entries[2] << 4.
  std::array<uint8_t, 256> bytes = {};
  for (int byte = 0; byte < 256; ++byte)
    for (int shift = 0; shift < 8; shift += bits)
      bytes[byte] |= static_cast<uint8_t>(entries[byte >> shift & ((1 << bits) - 1)] << shift);
  CDIBHandle matched = NewLike(*target, converted->GetSize());
  if (!matched) return {};
  // Each row depends on its own input alone and the table is only read, so rows can run in
  // parallel.
  ParallelRows(LoopOver(*matched), [&](int y, int) {
    const uint8_t* row = converted->GetRow(y);
    std::transform(row, row + RowBytes(matched->GetWidth(), bits), matched->GetRow(y),
                   [&](uint8_t byte) { return bytes[byte]; });
  });
  return matched;
}
