/*
 * Rewrites one row of pixels at a time: unpacking indices, reordering or narrowing channels,
 * thresholding, mirroring, turning inks into colours and picking pixels for another width. Small
 * readers and setters at the top address a pixel by its index, and the public functions loop over
 * them or hand a lambda to PackBits or PickNearest. Loops that widen a row run from right to left,
 * so that source and target may be one buffer. Nothing is kept between calls, and buffer sizes are
 * up to the caller.
 */
#include "imaging/core/RowOps.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "platform/Wide.h"

namespace {

// The leftmost pixel is the highest bit: x = 10 is in byte 1, shifted right by 5.
int Bit(const uint8_t* row, int x) { return row[x / 8] >> (7 - x % 8) & 1; }
// Four pixels to a byte, the leftmost on top: x = 5 is in byte 1, shifted right by 4.
int Pair(const uint8_t* row, int x) { return row[x / 4] >> (6 - x % 4 * 2) & 3; }
int Nibble(const uint8_t* row, int x) { return x % 2 ? row[x / 2] & 15 : row[x / 2] >> 4; }

// Ors the value in, so the target byte must have been cleared before; the value must lie from 0 to
// 15.
void SetNibble(uint8_t* row, int x, int value) {
  row[x / 2] |= static_cast<uint8_t>(x % 2 ? value : value << 4);
}

// Copies the bytes because a row of bytes need not be aligned for a WORD; the word is read in the
// machine's own byte order.
WORD Word(const uint8_t* row, int x) {
  WORD value;
  std::memcpy(&value, row + 2 * x, 2);
  return value;
}
void SetWord(uint8_t* row, int x, int value) {
  auto word = static_cast<WORD>(value);
  std::memcpy(row + 2 * x, &word, 2);
}

void SetBgr(uint8_t* to, int x, int blue, int green, int red) {
  to[3 * x] = static_cast<uint8_t>(blue);
  to[3 * x + 1] = static_cast<uint8_t>(green);
  to[3 * x + 2] = static_cast<uint8_t>(red);
}
void SetBgr(uint8_t* to, int x, RGBQUAD c) { SetBgr(to, x, c.rgbBlue, c.rgbGreen, c.rgbRed); }
// Red goes in the place of blue, which turns the byte order round without a second setter.
void SetRgb(uint8_t* to, int x, RGBQUAD c) { SetBgr(to, x, c.rgbRed, c.rgbGreen, c.rgbBlue); }

// Packs what value(x) answers, 0 or 1, eight to a byte.
template <class Value>
void PackBits(uint8_t* to, int width, const Value& value) {
  // The bits missing from the last byte become 0 and value() isn't asked for them: a width of 10
  // gives a second byte with two pixels above six zeros.
  for (int x = 0; x < width; x += 8) {
    int byte = 0;
    for (int i = 0; i < 8; ++i) byte = byte << 1 | (x + i < width ? value(x + i) : 0);
    to[x / 8] = static_cast<uint8_t>(byte);
  }
}

// The weights add up to 1000, so the limit is a brightness of 127: a grey of 126 is dark, one of
// 127 is not.
bool IsDark(int blue, int green, int red) { return 587 * green + 114 * blue + 299 * red < 127000; }

// The light that an ink and black leave over.
int Cover(int ink, int black, int full) { return full - (black + (full - black) * ink / full); }

}  // namespace

// Pixel x is written at byte 3x but read at byte x / 8, so going down from the right end never
// overwrites indices that are still to be read. Going up would destroy them when both rows share a
// buffer.
void ExpandRow1ToBgr(const uint8_t* from, uint8_t* to, int width, const RGBQUAD* colors) {
  for (int x = width - 1; x >= 0; --x) SetBgr(to, x, colors[Bit(from, x)]);
}
void ExpandRow4ToBgr(const uint8_t* from, uint8_t* to, int width, const RGBQUAD* colors) {
  for (int x = width - 1; x >= 0; --x) SetBgr(to, x, colors[Nibble(from, x)]);
}
void ExpandRow8ToBgr(const uint8_t* from, uint8_t* to, int width, const RGBQUAD* colors) {
  for (int x = width - 1; x >= 0; --x) SetBgr(to, x, colors[from[x]]);
}
void ExpandRow1ToRgb(const uint8_t* from, uint8_t* to, int width, const RGBQUAD* colors) {
  for (int x = width - 1; x >= 0; --x) SetRgb(to, x, colors[Bit(from, x)]);
}
void ExpandRow8ToRgb(const uint8_t* from, uint8_t* to, int width, const RGBQUAD* colors) {
  for (int x = width - 1; x >= 0; --x) SetRgb(to, x, colors[from[x]]);
}

// Works in place for the same reason: byte x is written after the bits of pixel x are read, and
// the pixels left to do lie at or before it.
void ExpandRow1To8(const uint8_t* from, uint8_t* to, int width, uint8_t zero, uint8_t one) {
  for (int x = width - 1; x >= 0; --x) to[x] = Bit(from, x) ? one : zero;
}
void ExpandRow2To8(const uint8_t* from, uint8_t* to, int width) {
  for (int x = width - 1; x >= 0; --x) to[x] = static_cast<uint8_t>(Pair(from, x));
}
void ExpandRow4To8(const uint8_t* from, uint8_t* to, int width) {
  for (int x = width - 1; x >= 0; --x) to[x] = static_cast<uint8_t>(Nibble(from, x));
}
// Goes by whole source bytes and writes two for each, so the target needs room for 2 * ((width +
// 3) / 4) bytes: 4 for a width of 5. The byte 0xE4, pixels 3, 2, 1, 0, becomes 0x32 0x10.
void ExpandRow2To4(const uint8_t* from, uint8_t* to, int width) {
  for (int i = (width + 3) / 4 - 1; i >= 0; --i) {
    int byte = from[i];
    to[2 * i + 1] = static_cast<uint8_t>((byte << 2 & 0x30) | (byte & 3));
    to[2 * i] = static_cast<uint8_t>((byte >> 2 & 0x30) | (byte >> 4 & 3));
  }
}

// Only the lowest bit of an index counts, so 255 gives 1 and 2 gives 0.
void PackRow8To1(const uint8_t* from, uint8_t* to, int width) {
  PackBits(to, width, [from](int x) { return from[x] & 1; });
}
// Indices must be below 16, as the right one of a pair isn't masked and would spill into its
// neighbour. An odd width leaves the last low nibble 0.
void PackRow8To4(const uint8_t* from, uint8_t* to, int width) {
  for (int x = 0; x < width; x += 2)
    to[x / 2] = static_cast<uint8_t>(from[x] << 4 | (x + 1 < width ? from[x + 1] : 0));
}

// The low bits are filled with zeros, so the brightest level, 31, becomes 248 and not 255.
void ConvertRow555To24(const uint8_t* from, uint8_t* to, int width) {
  for (int x = 0; x < width; ++x) {
    int v = Word(from, x);
    SetBgr(to, x, (v & 31) << 3, (v >> 5 & 31) << 3, (v >> 10 & 31) << 3);
  }
}
// Green has six bits and moves up by two: 63 becomes 252, while 31 in red or blue becomes 248.
void ConvertRow565To24(const uint8_t* from, uint8_t* to, int width) {
  for (int x = 0; x < width; ++x) {
    int v = Word(from, x);
    SetBgr(to, x, (v & 31) << 3, (v >> 5 & 63) << 2, v >> 11 << 3);
  }
}
// Blue is in the top four bits, red in bits 4-7 and green in bits 0-3; bits 8-11 are ignored. A
// level of 15 becomes 240.
void ConvertRow444To24(const uint8_t* from, uint8_t* to, int width) {
  for (int x = 0; x < width; ++x) {
    int v = Word(from, x);
    SetBgr(to, x, v >> 12 << 4, (v & 15) << 4, (v >> 4 & 15) << 4);
  }
}
// Drops the low three bits of each channel without rounding, so 203 becomes 25, which
// ConvertRow555To24 turns into 200. Bit 15 stays 0.
void ConvertRow24To555(const uint8_t* from, uint8_t* to, int width) {
  for (int x = 0; x < width; ++x, from += 3)
    SetWord(to, x, from[2] >> 3 << 10 | from[1] >> 3 << 5 | from[0] >> 3);
}
WIDE void ConvertRow32To24(const uint8_t* from, uint8_t* to, int width) {
  for (int x = 0; x < width; ++x) {
    to[3 * x] = from[4 * x];
    to[3 * x + 1] = from[4 * x + 1];
    to[3 * x + 2] = from[4 * x + 2];
  }
}
void ConvertRowRgbaToBgr(const uint8_t* from, uint8_t* to, int width) {
  for (int x = 0; x < width; ++x) SetBgr(to, x, from[4 * x + 2], from[4 * x + 1], from[4 * x]);
}
// The first byte is saved before it is overwritten, so the row can be converted in place; the swap
// is its own inverse.
void ConvertRowRgbaToBgra(const uint8_t* from, uint8_t* to, int width) {
  for (int x = 0; x < width; ++x, from += 4, to += 4) {
    uint8_t first = from[0];
    to[0] = from[2];
    to[1] = from[1];
    to[2] = first;
    to[3] = from[3];
  }
}
void SwapRowBgrRgb(const uint8_t* from, uint8_t* to, int width) {
  for (int x = 0; x < width; ++x) SetBgr(to, x, from[3 * x + 2], from[3 * x + 1], from[3 * x]);
}
void CopyRow64Color(const uint8_t* from, uint8_t* to, int width) {
  for (int x = 0; x < width; ++x) std::memcpy(to + 8 * x, from + 8 * x, 6);
}
void ConvertRow64OpaqueAlpha(const uint8_t* from, uint8_t* to, int width) {
  CopyRow64Color(from, to, width);
  for (int x = 0; x < width; ++x) SetWord(to, 4 * x + 3, 65535);
}

// The flag serves as the byte offset, 1 meaning the second byte of each sample. The exclusive or
// with 255 equals 255 minus the value.
void ConvertRow16To8(const uint8_t* from, uint8_t* to, int width, bool highByte, bool invert) {
  uint8_t flip = invert ? 255 : 0;
  for (int x = 0; x < width; ++x) to[x] = from[2 * x + highByte] ^ flip;
}
void ConvertRow12To8(const uint8_t* from, uint8_t* to, int width, bool invert) {
  for (int x = 0; x < width; ++x) {
    // Two samples share three bytes: the even one has the first byte and the high nibble of the
    // second, the odd one the rest. Pixel 3 is read from bytes 4 and 5.
    const uint8_t* pair = from + x / 2 * 3;
    int sample = x % 2 ? (pair[1] & 15) << 8 | pair[2] : pair[0] << 4 | pair[1] >> 4;
    // Divides by 16 to the nearest, halves going down: 8 gives 0 and 9 gives 1. Samples from 4089
    // up would reach 256, hence the limit.
    int value = std::min(255, (sample + 7) >> 4);
    to[x] = static_cast<uint8_t>(invert ? 255 - value : value);
  }
}
void MapRow8ThroughWordTable(const uint8_t* from, uint8_t* to, int width, const WORD* table) {
  for (int x = 0; x < width; ++x) to[x] = static_cast<uint8_t>(table[from[x]] >> 8);
}
// The table needs 16 entries, of which the top four bits are used: 0xABCD gives 10. With an odd
// width the unused last nibble is mapped too.
void MapRow4ThroughWordTable(const uint8_t* from, uint8_t* to, int width, const WORD* table) {
  for (int i = 0; i < (width + 1) / 2; ++i)
    to[i] = static_cast<uint8_t>((table[from[i] >> 4] >> 8 & 0xF0) | table[from[i] & 15] >> 12);
}

void ThresholdRow24To1(const uint8_t* from, uint8_t* to, int width) {
  PackBits(to, width, [from](int x) { return IsDark(from[3 * x], from[3 * x + 1], from[3 * x + 2]); });
}
void ThresholdRow8To1(const uint8_t* from, uint8_t* to, int width, const RGBQUAD* colors) {
  PackBits(to, width, [=](int x) {
    RGBQUAD c = colors[from[x]];
    return IsDark(c.rgbBlue, c.rgbGreen, c.rgbRed);
  });
}
// Works on whole bytes, so the padding bits after the last pixel are flipped as well.
void InvertRow1(const uint8_t* from, uint8_t* to, int width) {
  for (int i = 0; i < (width + 7) / 8; ++i) to[i] = static_cast<uint8_t>(~from[i]);
}
// The copy is needed because PackBits fills the row from the left while the pixels for the right
// half are still to be read from there. Padding ends up behind the last pixel again, as zeros.
void MirrorRow1(uint8_t* row, int width) {
  std::vector<uint8_t> copy(row, row + (width + 7) / 8);
  PackBits(row, width, [&](int x) { return Bit(copy.data(), width - 1 - x); });
}
void MirrorRow8(uint8_t* row, int width) { std::reverse(row, row + width); }
void MirrorRow24(uint8_t* row, int width) {
  for (int left = 0, right = width - 1; left < right; ++left, --right)
    std::swap_ranges(row + 3 * left, row + 3 * left + 3, row + 3 * right);
}

void ConvertRowCmykToBgr(const uint8_t* from, uint8_t* to, int width, bool invert, bool planar) {
  // Distance from pixel to pixel and from ink to ink. In a planar row of width 100, pixel 5 has
  // its inks at bytes 5, 105, 205 and 305.
  int pixel = planar ? 1 : 4, ink = planar ? width : 1;
  uint8_t flip = invert ? 255 : 0;
  for (int x = 0; x < width; ++x) {
    const uint8_t* at = from + pixel * x;
    int black = at[3 * ink] ^ flip;
    // The third ink takes away blue, the second green, the first red. An ink of 128 over a black
    // of 55 covers 55 + 200 * 128 / 255 = 155, which leaves 100.
    SetBgr(to, x, Cover(at[2 * ink] ^ flip, black, 255), Cover(at[ink] ^ flip, black, 255),
           Cover(at[0] ^ flip, black, 255));
  }
}
// Byte i of the inks gives byte i of the target, so the inks must already stand in the order of
// the colours they take away: blue, green, red. Black comes in a row of its own, one byte a pixel.
void ConvertRowCmyWithBlackToBgr(const uint8_t* from, uint8_t* to, int width, const uint8_t* black,
                                 bool invert) {
  uint8_t flip = invert ? 255 : 0;
  for (int i = 0; i < 3 * width; ++i)
    to[i] = static_cast<uint8_t>(Cover(from[i] ^ flip, black[i / 3] ^ flip, 255));
}
void ConvertRowCmyk16ToRgb16(const uint8_t* from, uint8_t* to, int width, const uint8_t* black, bool invert) {
  auto read = [invert](const uint8_t* at) {
    // Held in 64 bits because the product of two 16-bit values below can exceed what an int holds.
    int64_t value = at[0] << 8 | at[1];
    return invert ? 65535 - value : value;
  };
  for (int x = 0; x < width; ++x) {
    int64_t k = read(black + 2 * x);
    for (int i = 0; i < 3; ++i) {
      int64_t ink = read(from + 8 * x + 2 * i);
      SetWord(to, 4 * x + i, static_cast<int>(65535 - (k + ink * (65535 - k) / 65535)));
    }
  }
}

namespace {

// Calls copy(source pixel, target pixel) for every pixel of the target.
template <class Copy>
void PickNearest(int fromWidth, int toWidth, const Copy& copy) {
  // Steps through the source with integers alone. After the first pixel, the source index is x *
  // fromWidth / toWidth rounded up, less one, so it stays below fromWidth. From 5 pixels to 3 it
  // picks 0, 1 and 3.
  int64_t sum = 0;
  int source = 0;
  for (int x = 0; x < toWidth; ++x) {
    copy(source, x);
    for (sum += fromWidth; sum > toWidth; sum -= toWidth) ++source;
  }
}

template <int size>
void PickBytes(const uint8_t* from, int fromWidth, uint8_t* to, int toWidth) {
  PickNearest(fromWidth, toWidth,
              [=](int source, int x) { std::memcpy(to + size * x, from + size * source, size); });
}

// Goes through the source instead, so that no row of bits is read past its end.
void PickBits(const uint8_t* from, int fromWidth, uint8_t* to, int toWidth) {
  // Bits are only ored in below, so the target has to start at zero.
  std::memset(to, 0, (toWidth + 7) / 8);
  int64_t sum = 0;
  for (int source = 0, x = 0; source < fromWidth && x < toWidth; ++source) {
    // Each source pixel adds toWidth, and one is taken whenever the sum reaches fromWidth: from 10
    // pixels to 4 it takes 2, 4, 7 and 9. A source pixel is taken at most once, which is why this
    // can't widen a row.
    sum += toWidth;
    if (sum < fromWidth) continue;
    sum -= fromWidth;
    to[x / 8] |= static_cast<uint8_t>(Bit(from, source) << (7 - x % 8));
    ++x;
  }
}

}  // namespace

bool ScaleRowNearest(const uint8_t* from, int fromWidth, uint8_t* to, int toWidth, int bits) {
  if (toWidth <= 0) return false;
  switch (bits) {
    case 1: PickBits(from, fromWidth, to, toWidth); break;
    case 4:
      // SetNibble needs cleared bytes; an odd width is rounded up to cover its last half byte.
      std::memset(to, 0, (toWidth + 1) / 2);
      PickNearest(fromWidth, toWidth, [=](int source, int x) { SetNibble(to, x, Nibble(from, source)); });
      break;
    case 8: PickBytes<1>(from, fromWidth, to, toWidth); break;
    case 16: PickBytes<2>(from, fromWidth, to, toWidth); break;
    case 24: PickBytes<3>(from, fromWidth, to, toWidth); break;
    case 32: PickBytes<4>(from, fromWidth, to, toWidth); break;
    case 64: PickBytes<8>(from, fromWidth, to, toWidth); break;
    default: return false;
  }
  return true;
}

// Converts each picked pixel as a row of one, so no scaled 5-5-5 row is needed in between.
void ScaleRow555To24Nearest(const uint8_t* from, int fromWidth, uint8_t* to, int toWidth) {
  PickNearest(fromWidth, toWidth,
              [=](int source, int x) { ConvertRow555To24(from + 2 * source, to + 3 * x, 1); });
}
