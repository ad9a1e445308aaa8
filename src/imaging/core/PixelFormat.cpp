#include "imaging/core/PixelFormat.h"

#include <algorithm>
#include <climits>
#include <iterator>

namespace {

constexpr int kCount = std::size(kPixelFormats);

// Rows are sources, columns targets, in the order of kPixelFormats. Each row is a ranking, every cost once; a
// minus sign marks a loss.
constexpr signed char kCosts[kCount][kCount] = {
    /*  37 */ {0, 1, 3, -10, -8, -6, -7, -9, -5, -4, 2},
    /*  40 */ {-3, 0, 2, -10, -8, -6, -7, -9, -5, -4, 1},
    /*  48 */ {-3, -2, 0, -10, -8, -7, -6, -9, -5, -4, -1},
    /*  65 */ {7, 8, 10, 0, 2, 4, 6, 1, 3, 5, 9},
    /*  68 */ {5, 6, 8, -10, 0, 2, 4, -9, 1, 3, 7},
    /*  72 */ {-6, 3, 5, -10, -8, 0, 2, -9, -7, 1, 4},
    /*  80 */ {-6, -4, 1, -10, -8, -2, 0, -9, -7, -3, -5},
    /* 129 */ {-5, 3, 4, -9, -8, -6, -7, 0, 1, 2, 10},
    /* 132 */ {-5, 2, 3, -10, -8, -6, -7, -9, 0, 1, 4},
    /* 136 */ {-4, 1, 3, -10, -8, -5, -6, -9, -7, 0, 2},
    /* 296 */ {-3, -2, 1, -10, -8, -6, -7, -9, -5, -4, 0},
};

int IndexOf(int format) {
  auto found = std::find_if(std::begin(kPixelFormats), std::end(kPixelFormats),
                            [=](const PixelFormatInfo& info) { return info.format == format; });
  return found == std::end(kPixelFormats) ? -1 : static_cast<int>(found - kPixelFormats);
}

}  // namespace

int GetHeaderColorCount(const BITMAPINFOHEADER* header) {
  if (header->biClrUsed != 0) return static_cast<int>(std::min<DWORD>(header->biClrUsed, 256));
  return header->biBitCount <= 8 ? 1 << header->biBitCount : 0;
}

bool IsGreyPalette(const BITMAPINFOHEADER* header) {
  if (header->biBitCount > 8) return false;
  auto* colors = reinterpret_cast<const RGBQUAD*>(header + 1);
  return std::all_of(colors, colors + GetHeaderColorCount(header),
                     [](RGBQUAD c) { return c.rgbBlue == c.rgbGreen && c.rgbGreen == c.rgbRed; });
}

DIBPixelFormat GetPixelFormatFromHeader(const BITMAPINFOHEADER* header) {
  if (header->biCompression == kCompressionGrey16) return kFormatGrey16;
  for (const PixelFormatInfo& info : kPixelFormats)
    if (info.bits == header->biBitCount && info.isGrey == IsGreyPalette(header)) return info.format;
  return kFormatNone;
}

int GetFormatConversionCost(int from, int to, int* lossy) {
  int row = IndexOf(from), column = IndexOf(to);
  int cost = row < 0 || column < 0 ? INT_MIN : kCosts[row][column];
  if (lossy) *lossy = cost != INT_MIN && cost < 0;
  return cost == INT_MIN ? -1 : cost < 0 ? -cost : cost;
}

int ChooseBestPixelFormat(int source, const int* formats, int count) {
  int best = -1, bestCost = INT_MAX;
  for (int i = count - 1; i >= 0; --i) {
    int cost = GetFormatConversionCost(source, formats[i]);
    if (cost < 0 || cost >= bestCost) continue;
    best = formats[i];
    bestCost = cost;
  }
  return best;
}
