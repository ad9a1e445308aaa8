// The small number by which every imaging routine tells what it has in hand, and what turning one format into
// another costs.
#pragma once

#include "platform/gdi/BitmapHeaders.h"

// The low five bits count the bits of a channel (direct colour) or of an index (palettes); 0x20 marks direct
// colour, 0x40 grey, 0x80 a colour palette, 0x100 an alpha channel.
enum DIBPixelFormat : int {
  kFormatNone = 0,
  kFormat555 = 37,    // 16 bits: red in bits 10-14, green 5-9, blue 0-4
  kFormat24 = 40,     // blue, green, red
  kFormat64 = 48,     // four 16-bit words: red, green, blue, alpha
  kFormatGrey1 = 65,  // indices into a table of greys
  kFormatGrey4 = 68,
  kFormatGrey8 = 72,
  kFormatGrey16 = 80,  // one 16-bit grey value
  kFormatPalette1 = 129,
  kFormatPalette4 = 132,
  kFormatPalette8 = 136,
  kFormat32 = 296,  // blue, green, red, alpha
};

struct PixelFormatInfo {
  DIBPixelFormat format;
  int bits;      // of a pixel
  int channels;  // an index counts as one
  int depth;     // bits of a channel, or of an index
  bool hasAlpha = false, isGrey = false;
};
inline constexpr PixelFormatInfo kPixelFormats[] = {
    {kFormat555, 16, 3, 5},
    {kFormat24, 24, 3, 8},
    {kFormat64, 64, 4, 16, true},
    {kFormatGrey1, 1, 1, 1, false, true},
    {kFormatGrey4, 4, 1, 4, false, true},
    {kFormatGrey8, 8, 1, 8, false, true},
    {kFormatGrey16, 16, 1, 16, false, true},
    {kFormatPalette1, 1, 1, 1},
    {kFormatPalette4, 4, 1, 4},
    {kFormatPalette8, 8, 1, 8},
    {kFormat32, 32, 4, 8, true},
};

// What is unknown counts as three channels without bits.
constexpr PixelFormatInfo GetFormatInfo(int format) {
  for (const PixelFormatInfo& info : kPixelFormats)
    if (info.format == format) return info;
  return {kFormatNone, 0, 3, 0};
}

// Marks in biCompression for layouts that the platform doesn't know.
inline constexpr DWORD kCompressionGrey16 = 1000;
inline constexpr DWORD kCompressionWide = 1001;    // 48 and 64 bits
inline constexpr DWORD kCompressionPadded = 1002;  // 32 bits, rows padded to 16 bytes

// The colours behind a header: biClrUsed, at most 256, or all that the bit count can name.
int GetHeaderColorCount(const BITMAPINFOHEADER* header);

// Whether every colour behind the header has equal red, green and blue; an empty table counts as grey.
bool IsGreyPalette(const BITMAPINFOHEADER* header);

DIBPixelFormat GetPixelFormatFromHeader(const BITMAPINFOHEADER* header);

// A rank from 0 (the same) to 10, or -1 where there is no way; `lossy` tells whether information goes.
int GetFormatConversionCost(int from, int to, int* lossy = nullptr);

// The cheapest of `count` formats to reach from `source`, or -1.
int ChooseBestPixelFormat(int source, const int* formats, int count);
