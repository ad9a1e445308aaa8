/*
 * Fills images with one colour and copies blocks of pixels between images of equal depth. The
 * public copies differ in how they turn their arguments into two starting places and a size,
 * counted in memory rows from the bottom; CopyArea clips these to both images and copies row by
 * row, in parallel where ThreadsForPixels allows it. FillDIB writes each row itself at 64 bits and
 * otherwise fills the lowest row and copies it to the rest.
 */
#include "imaging/processing/FillCopy.h"

#include <algorithm>
#include <cstring>

#include "imaging/core/ParallelRows.h"
#include "imaging/core/Pixels.h"

namespace {

// Neighbouring columns or rows that are copied.
struct Run {
  int from, to, length;
};

// The part of a run that lies in both images.
Run Clip(int64_t from, int64_t to, int64_t length, int fromSize, int toSize) {
  // Both ends are offsets into the run. From 0 to -3, 10 long, with sizes 10 and 5: first is 3 and
  // end is 8, so 5 columns go from 3 to 0. A negative length ends up empty too. The sums need 64
  // bits, since places may lie far outside.
  int64_t first = std::max({int64_t{0}, -from, -to});
  int64_t end = std::min({length, fromSize - from, toSize - to});
  if (first >= end) return {};
  return {static_cast<int>(from + first), static_cast<int>(to + first), static_cast<int>(end - first)};
}

// Pixels of less than a byte, the first one in the highest bits.
void CopyIndices(const uint8_t* from, uint8_t* to, Run columns, int depth) {
  int perByte = 8 / depth, mask = (1 << depth) - 1;
  auto getShift = [=](int x) { return (perByte - 1 - x % perByte) * depth; };
  // Whole bytes can be moved when both sides start on a byte boundary. Ten pixels of 1 bit then
  // move as one byte, and the loop handles the last two; otherwise it handles all ten.
  bool aligned = columns.from % perByte == 0 && columns.to % perByte == 0;
  int whole = aligned ? columns.length / perByte : 0;
  std::memmove(to + columns.to / perByte, from + columns.from / perByte, whole);
  for (int i = whole * perByte; i < columns.length; ++i) {
    int x = columns.from + i, target = columns.to + i, shift = getShift(target);
    int index = from[x / perByte] >> getShift(x) & mask;
    uint8_t& byte = to[target / perByte];
    // Replaces the bits of this pixel alone, so that neighbours in the same byte outside the run
    // survive.
    byte = static_cast<uint8_t>((byte & ~(mask << shift)) | index << shift);
  }
}

// A pixel by its column and its row in memory.
struct Place {
  int64_t x, y;
};

void CopyArea(const CDIBHandle& from, Place source, const CDIBHandle& to, Place target, int64_t width,
              int64_t height) {
  if (!from || !to || from->GetBitCount() != to->GetBitCount()) return;
  Run columns = Clip(source.x, target.x, width, from->GetWidth(), to->GetWidth());
  Run rows = Clip(source.y, target.y, height, from->GetHeight(), to->GetHeight());
  int bits = from->GetBitCount(), threads = ThreadsForPixels(int64_t{columns.length} * rows.length);
  ParallelRows({.count = rows.length, .threads = threads}, [&](int y, int) {
    const uint8_t* read = from->GetRow(rows.from + y);
    uint8_t* write = to->GetRow(rows.to + y);
    if (bits < 8) return CopyIndices(read, write, columns, bits);
    size_t bytes = bits / 8;
    std::memmove(write + bytes * columns.to, read + bytes * columns.from, bytes * columns.length);
  });
}

}  // namespace

bool FillDIB(const CDIBHandle& image, COLORREF color, uint16_t alpha) {
  if (!image) return false;
  int width = image->GetWidth();
  uint8_t red = GetRValue(color), green = GetGValue(color), blue = GetBValue(color);
  // The channel becomes the high byte and the low byte stays 0: 255 gives 65280.
  auto high = [](uint8_t channel) { return static_cast<uint16_t>(channel << 8); };
  if (image->GetBitCount() == 64) {
    const Rgba64 pixel = {high(red), high(green), high(blue), alpha};
    return ParallelRows(LoopOver(*image),
                        [&](int y, int) { std::fill_n(PixelRow<Rgba64>(*image, y), width, pixel); });
  }
  // Below 64 bits the first row serves as the pattern for the others, addressed over its full
  // stride.
  if (!image->GetBits()) return false;
  const uint8_t* first = image->GetRow(0);
  size_t stride = image->GetStride();
  switch (image->GetBitCount()) {
    case 8: std::memset(image->GetRow(0), red, stride); break;
    case 16: std::fill_n(PixelRow<Grey16>(*image, 0), width, Grey16{high(red)}); break;
    case 24: std::fill_n(PixelRow<Bgr24>(*image, 0), width, Bgr24{blue, green, red}); break;
    case 32:
      std::fill_n(PixelRow<Bgra32>(*image, 0), width,
                  Bgra32{blue, green, red, static_cast<uint8_t>(alpha >> 8)});
      break;
    default: return false;
  }
  // Row 0 must be complete before this loop starts, as the threads read it. It is skipped because
  // memcpy may not copy a row onto itself.
  return ParallelRows(LoopOver(*image), [&](int y, int) {
    if (y > 0) std::memcpy(image->GetRow(y), first, stride);
  });
}

bool CopyDIBPixels(const CDIBHandle& source, const CDIBHandle& destination) {
  if (!source || !destination || source->GetPixelFormat() != destination->GetPixelFormat()) return false;
  CopyArea(source, {0, 0}, destination, {0, 0}, source->GetWidth(), source->GetHeight());
  return true;
}

bool PasteDIB24(const CDIBHandle& source, const CDIBHandle& destination, const RECT* rect) {
  // With bottom 10 and top 30, twenty rows land in memory rows 10 to 29. A top below the bottom
  // gives a negative height, which Clip turns into nothing.
  CopyArea(source, {0, 0}, destination, {rect->left, rect->bottom}, int64_t{rect->right} - rect->left,
           int64_t{rect->top} - rect->bottom);
  return true;
}

void CopyDIBRect24(const CDIBHandle& source, const CDIBHandle& destination, const RECT* rect) {
  CopyArea(source, {rect->left, rect->bottom}, destination, {0, 0}, int64_t{rect->right} - rect->left,
           int64_t{rect->top} - rect->bottom);
}

void PasteImageAt(const CDIBHandle& destination, const CDIBHandle& source, POINT place) {
  if (!destination || !source) return;
  int width = source->GetWidth(), height = source->GetHeight();
  // Converts a distance from the top into a memory row. A source 20 high placed at y 10 in a
  // destination 100 high starts at row 70 and ends at row 89, which is y 10 again.
  int64_t lowestRow = int64_t{destination->GetHeight()} - place.y - height;
  CopyArea(source, {0, 0}, destination, {place.x, lowestRow}, width, height);
}

// The right and bottom edges aren't used: the source keeps its own size and may reach beyond the
// rectangle.
void PasteImage(const CDIBHandle& destination, const CDIBHandle& source, const RECT* place) {
  PasteImageAt(destination, source, {place->left, place->top});
}
