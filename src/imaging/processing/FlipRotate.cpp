/*
 * Mirrors, flips and turns pictures by way of lists of row pointers, so that a flip moves no
 * pixels and a right angle comes down to a row copy or a transpose with one list reversed. The
 * functions that return an image allocate it and call their IP_ counterparts, which check the
 * formats and sizes and build the lists. Flips and mirrors end in CopyRows; turns go through
 * Rotate, which picks the steps for the angle.
 */
#include "imaging/processing/FlipRotate.h"

#include <algorithm>
#include <cstring>
#include <new>
#include <vector>

#include "imaging/core/DIBFactory.h"
#include "imaging/core/ParallelRows.h"
#include "imaging/core/SaturateToInt.h"
#include "imaging/processing/TransposePixels.h"

namespace {

// A picture as the list of its rows, wherever each of them lies: with the list reversed it is upside down.
template <class Byte>
struct Picture {
  int width, bits;
  std::vector<Byte*> rows;

  int GetHeight() const { return static_cast<int>(rows.size()); }
  void Flip() { std::reverse(rows.begin(), rows.end()); }
};
using Source = Picture<const uint8_t>;
using Result = Picture<uint8_t>;

template <class Byte>
Picture<Byte> PictureOf(const CDIBHandle& dib) {
  Picture<Byte> picture{dib->GetWidth(), dib->GetBitCount(), {}};
  for (int y = 0; y < dib->GetHeight(); ++y) picture.rows.push_back(dib->GetRow(y));
  return picture;
}

// Here the address of a row follows from its number, so the bits must hold biHeight rows of
// RowBytes each, the lowest one first.
template <class Byte>
Picture<Byte> PictureOf(const BITMAPINFOHEADER& header, Byte* bits) {
  Picture<Byte> picture{header.biWidth, header.biBitCount, {}};
  for (int y = 0; y < header.biHeight; ++y)
    picture.rows.push_back(bits + y * RowBytes(header.biWidth, header.biBitCount));
  return picture;
}

bool CanArrange(int bits) {
  constexpr int kBits[] = {1, 4, 8, 16, 24, 32, 64};
  return std::ranges::find(kBits, bits) != std::end(kBits);
}

// One of the four right angles, or something else.
int NormalizeAngle(int angle) { return static_cast<int>((int64_t{angle} + 360) % 360); }

// Pixels of 1 and 4 bits; the leftmost one of a byte has its highest bits.
int GetIndex(const uint8_t* row, int x, int bits) {
  // For 4 bits and x = 3, the pixel starts at bit 12: byte 1, shifted by 8 - 4 - 4 = 0, which is
  // the low half.
  return row[x * bits / 8] >> (8 - bits - x * bits % 8) & ((1 << bits) - 1);
}
// Sets bits but clears none, so the pixel must be 0 beforehand. ClearForIndices sees to that.
void AddIndex(uint8_t* row, int x, int bits, int index) {
  row[x * bits / 8] |= static_cast<uint8_t>(index << (8 - bits - x * bits % 8));
}

template <int pixelBytes>
void MirrorPixels(const uint8_t* source, uint8_t* result, int width) {
  // Starts behind the last pixel; the loop steps back before each copy while the result moves
  // forward. The two rows must not overlap, since the result would overwrite pixels still to be
  // read.
  source += int64_t{width} * pixelBytes;
  for (int x = 0; x < width; ++x, result += pixelBytes) std::memcpy(result, source -= pixelBytes, pixelBytes);
}

void MirrorRow(const uint8_t* source, uint8_t* result, int width, int bits) {
  switch (bits) {
    case 8: return MirrorPixels<1>(source, result, width);
    case 16: return MirrorPixels<2>(source, result, width);
    case 24: return MirrorPixels<3>(source, result, width);
    case 32: return MirrorPixels<4>(source, result, width);
    case 64: return MirrorPixels<8>(source, result, width);
    // Only 1 and 4 bits get here, because both ways into this code check CanArrange first.
    default:
      for (int x = 0; x < width; ++x) AddIndex(result, x, bits, GetIndex(source, width - 1 - x, bits));
  }
}

// Pixels smaller than a byte are added to what is there.
void ClearForIndices(const Result& result) {
  // Larger pixels are overwritten whole and need no clearing.
  if (result.bits >= 8) return;
  for (uint8_t* row : result.rows) std::memset(row, 0, RowBytes(result.width, result.bits));
}

// Expects equal widths, heights and bit counts, which the callers have checked. Turning upside
// down isn't done here: it follows from a source list that was reversed before.
bool CopyRows(const Source& source, const Result& result, bool mirror, const Progress& progress) {
  if (mirror) ClearForIndices(result);
  for (int y = 0; y < source.GetHeight(); ++y) {
    if (mirror)
      MirrorRow(source.rows[y], result.rows[y], source.width, source.bits);
    else
      std::memcpy(result.rows[y], source.rows[y], RowBytes(source.width, source.bits));
    if (!progress.ReportRise(y, source.GetHeight())) return false;
  }
  return true;
}

// Rows become columns.
bool Transpose(const Source& source, const Result& result, int threads, const Progress& progress) {
  int height = source.GetHeight();
  if (source.bits < 8) {
    // On one thread, since columns share their bytes.
    ClearForIndices(result);
    for (int y = 0; y < height; ++y) {
      // Row y of the source becomes column y of the result, so the result needs as many rows as
      // the source has columns.
      for (int x = 0; x < source.width; ++x)
        AddIndex(result.rows[x], y, source.bits, GetIndex(source.rows[y], x, source.bits));
      if (!progress.ReportRise(y, height)) return false;
    }
    return true;
  }
  auto endOf = [height](int strip) { return std::min((strip + 1) * kTransposedRows, height); };
  // Asks once for each row of the finished strip, not once per strip, so that progress advances in
  // the same steps as on the path for small pixels.
  auto report = [&](int strip, int) {
    for (int y = strip * kTransposedRows; y < endOf(strip); ++y)
      if (!progress.ReportRise(y, height)) return false;
    return true;
  };
  // Rounded up, so that a shorter last strip is counted; endOf stops it at the picture's height.
  int strips = (height + kTransposedRows - 1) / kTransposedRows;
  // Each strip of source rows fills its own columns of the result. These are whole bytes here, so
  // threads can work on the same result row without sharing a byte.
  return ParallelRows({.count = strips, .threads = threads, .report = report}, [&](int strip, int) {
    TransposePixels(source.bits / 8, source.rows, result.rows, strip * kTransposedRows, endOf(strip));
  });
}

// Takes both pictures by value: Flip reverses these lists and leaves the images behind them alone.
bool Rotate(Source source, Result result, int angle, int threads, const Progress& progress) {
  SIZE size = GetRightAngleRotatedSize({source.width, source.GetHeight()}, angle);
  if (!CanArrange(source.bits) || result.bits != source.bits) return false;
  // An angle that isn't a right one keeps the size and may pass this test, but then matches no
  // case below.
  if (result.width != size.cx || result.GetHeight() != size.cy) return false;
  // Rows are stored from the bottom up, which decides which side is reversed.
  switch (NormalizeAngle(angle)) {
    // The caller's progress isn't passed on here, so a turn by 0 degrees reports nothing to it.
    case 0: return CopyRows(source, result, false, {});
    // In a picture 3 wide and 2 high, the top left pixel is column 0 of memory row 1. The
    // transpose puts it into column 1 of list row 0, which after the flip is memory row 2: the top
    // right.
    case 90: result.Flip(); return Transpose(source, result, threads, progress);
    case 180: source.Flip(); return CopyRows(source, result, true, progress);
    // Reversing the source instead sends that pixel to column 0 of memory row 0, the bottom left.
    case 270: source.Flip(); return Transpose(source, result, threads, progress);
  }
  return false;
}

}  // namespace

CDIBHandle FlipMirrorDIB(const CDIBHandle& source, bool mirror, bool flip, const Progress& progress) {
  if (!source) return {};
  CDIBHandle result = NewDIB(source->GetShape());
  // After a stop or a failure the partly written image is dropped.
  return IP_FlipMirror(source, result, mirror, flip, progress) ? result : CDIBHandle();
}

CDIBHandle RotateDIBRightAngle(const CDIBHandle& source, int angle, const Progress& progress) {
  if (!source) return {};
  DIBShape shape = source->GetShape();
  SIZE size = GetRightAngleRotatedSize(source->GetSize(), angle);
  // The other properties of the shape stay those of the source; just the sides are swapped for 90
  // and 270 degrees.
  shape.width = size.cx, shape.height = size.cy;
  CDIBHandle result = NewDIB(shape);
  return IP_RotateRightAngle(source, result, angle, progress) ? result : CDIBHandle();
}

// The try block around the whole function catches the row lists' running out of memory, so that
// callers see false and not an exception.
bool IP_FlipMirror(const CDIBHandle& source, const CDIBHandle& result, bool mirror, bool flip,
                   const Progress& progress) try {
  if (!source || !CanArrange(source->GetBitCount())) return false;
  if (!source->IsSameSize(result) || result->GetBitCount() != source->GetBitCount()) return false;
  auto rows = PictureOf<const uint8_t>(source);
  if (flip) rows.Flip();
  return CopyRows(rows, PictureOf<uint8_t>(result), mirror, progress);
} catch (const std::bad_alloc&) {
  return false;
}

bool IP_RotateRightAngle(const CDIBHandle& source, const CDIBHandle& result, int angle,
                         const Progress& progress) try {
  if (!source || !result) return false;
  int threads = LoopOver(*source).threads;
  return Rotate(PictureOf<const uint8_t>(source), PictureOf<uint8_t>(result), angle, threads, progress);
} catch (const std::bad_alloc&) {
  return false;
}

bool IP_RotateRightAngleBits(const BITMAPINFOHEADER* sourceHeader, const uint8_t* sourceBits,
                             const BITMAPINFOHEADER* resultHeader, uint8_t* resultBits, int angle,
                             const Progress& progress) try {
  // Negative heights would turn the other way.
  if (sourceHeader->biWidth < 0 || sourceHeader->biHeight < 0 || resultHeader->biHeight < 0) return false;
  return Rotate(PictureOf(*sourceHeader, sourceBits), PictureOf(*resultHeader, resultBits), angle, 1,
                progress);
} catch (const std::bad_alloc&) {
  return false;
}

void RotatePOINTsByRightAngle(SIZE size, int angle, std::span<POINT> points) {
  int turned = NormalizeAngle(angle);
  // Counts a place from the opposite side: 0 of 100 becomes 99. In doubles the subtraction can't
  // overflow for points far outside the picture.
  auto fromEnd = [](int side, int place) { return SaturateToInt(double{1} * side - 1 - place); };
  for (POINT& point : points) {
    // Copies both coordinates first, since the assignments below overwrite the point they are read
    // from.
    auto [x, y] = point;
    if (turned == 90) point = {fromEnd(size.cy, y), x};
    if (turned == 180) point = {fromEnd(size.cx, x), fromEnd(size.cy, y)};
    if (turned == 270) point = {y, fromEnd(size.cx, x)};
  }
}

SIZE GetRightAngleRotatedSize(SIZE size, int angle) {
  // NormalizeAngle makes 270 of -90 and 90 of 450. Below -360 the remainder stays negative, so
  // -450 gives -90, matches nothing and leaves the size as it is.
  int turned = NormalizeAngle(angle);
  return turned == 90 || turned == 270 ? SIZE{size.cy, size.cx} : size;
}
