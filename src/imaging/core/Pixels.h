// Pixels as they lie in memory, with names for their channels, so that one kernel serves every depth:
//   return WithPixels<Bgr24, Rgba64>(source, [&]<class Pixel>() {
//     return ParallelRows(source.GetHeight(), [&](int y, int) {
//       const Pixel* from = PixelRow<Pixel>(source, y);
//       ...
#pragma once

#include <cassert>
#include <limits>

#include "imaging/core/DIB.h"

struct Bgr24 {
  using Channel = uint8_t;
  static constexpr DIBPixelFormat kFormat = kFormat24;
  Channel blue, green, red;
  bool operator==(const Bgr24&) const = default;
};

struct Bgra32 {
  using Channel = uint8_t;
  static constexpr DIBPixelFormat kFormat = kFormat32;
  Channel blue, green, red, alpha;
  bool operator==(const Bgra32&) const = default;
};

struct Rgba64 {
  using Channel = uint16_t;
  static constexpr DIBPixelFormat kFormat = kFormat64;
  Channel red, green, blue, alpha;
  bool operator==(const Rgba64&) const = default;
};

// The byte is an index: it tells the brightness once the image has been through MakeGreysDirect.
struct Grey8 {
  using Channel = uint8_t;
  static constexpr DIBPixelFormat kFormat = kFormatGrey8;
  Channel grey;
  bool operator==(const Grey8&) const = default;
};

struct Grey16 {
  using Channel = uint16_t;
  static constexpr DIBPixelFormat kFormat = kFormatGrey16;
  Channel grey;
  bool operator==(const Grey16&) const = default;
};

// The largest value of a channel.
template <class Pixel>
inline constexpr int kFull = std::numeric_limits<typename Pixel::Channel>::max();

// Row y in memory order (0 is the lowest one of the picture); null outside the image.
template <class Pixel>
Pixel* PixelRow(const CDIB& image, int y) {
  static_assert(sizeof(Pixel) * 8 == GetFormatInfo(Pixel::kFormat).bits);
  assert(image.GetBitCount() == sizeof(Pixel) * 8);
  return reinterpret_cast<Pixel*>(image.GetRow(y));
}

// Calls `use` for the one of the pixels that the image consists of, and answers what it does. False for an
// image of another format.
template <class... Pixels, class Use>
bool WithPixels(const CDIB& image, const Use& use) {
  DIBPixelFormat format = image.GetPixelFormat();
  return ((format == Pixels::kFormat && use.template operator()<Pixels>()) || ...);
}
