/*
 * Reads and rewrites the alpha of 32- and 64-bit images row by row. ForEachRow picks the pixel
 * type once for an image and hands its rows to ParallelRows, so a body may run for several rows at
 * once and must write only to row y of its images. Sizes and formats are checked beforehand,
 * because the bodies cast raw rows to that type without looking again. The two pattern makers at
 * the end walk their rows in a plain loop.
 */
#include "imaging/processing/AlphaChannel.h"

#include <algorithm>

#include "imaging/core/DIBFactory.h"
#include "imaging/core/ParallelRows.h"
#include "imaging/core/Pixels.h"
#include "imaging/processing/AlphaRows.h"

namespace {

// Calls body<Pixel>(y) for every row of an image that has alpha; false for others.
template <class Body>
bool ForEachRow(const CDIBHandle& dib, const Body& body) {
  return dib && WithPixels<Bgra32, Rgba64>(*dib, [&]<class Pixel>() {
           return ParallelRows(LoopOver(*dib), [&](int y, int) { body.template operator()<Pixel>(y); });
         });
}

bool HasAlpha(const CDIBHandle& dib) { return dib && dib->HasAlpha(); }

// A new image like the source, from kernel(source row, new row, width) over rows of channels.
template <class Kernel>
CDIBHandle MapToNew(const CDIBHandle& source, const Kernel& kernel) {
  // A null source fails the alpha test too, so GetShape isn't reached through a null handle.
  CDIBHandle result = HasAlpha(source) ? NewDIB(source->GetShape()) : CDIBHandle();
  if (!result) return {};
  bool done = ForEachRow(source, [&]<class Pixel>(int y) {
    using Channel = typename Pixel::Channel;
    kernel(reinterpret_cast<const Channel*>(source->GetRow(y)), reinterpret_cast<Channel*>(result->GetRow(y)),
           source->GetWidth());
  });
  // A loop that didn't finish drops the new image rather than hand it out half filled.
  return done ? result : CDIBHandle();
}

// Equal depths copy the grey as it is. Otherwise it is scaled through a fraction of 1 and
// truncated: 32768 in a 16-bit plane is 127.5 of 255 and is stored as 127.
template <class Plane, class Pixel>
void MergeRow(const Plane* plane, Pixel* target, int width) {
  constexpr double kFraction = 1.0 / kFull<Plane>;
  for (int x = 0; x < width; ++x)
    if constexpr (kFull<Plane> == kFull<Pixel>)
      target[x].alpha = plane[x].grey;
    else
      target[x].alpha = static_cast<typename Pixel::Channel>(plane[x].grey * kFraction * kFull<Pixel>);
}

CDIBHandle MaskAlpha(const CDIBHandle& image, const CDIBHandle& mask, bool cut) {
  if (!HasAlpha(image) || !mask || mask->GetBitCount() != 8 || !image->IsSameSize(mask)) return {};
  CDIBHandle result = NewDIB(image->GetShape());
  // Leaving here keeps the image whole: a cut starts only once there is a place for the copy.
  if (!result) return {};
  ForEachRow(image, [&]<class Pixel>(int y) {
    const uint8_t* under = mask->GetRow(y);
    auto* from = PixelRow<Pixel>(*image, y);
    auto* to = PixelRow<Pixel>(*result, y);
    for (int x = 0, width = image->GetWidth(); x < width; ++x) {
      // Copied before the image's own alpha may be cleared, so the copy keeps the old one. With
      // alpha 200, a mask of 0 gives 0 in the copy and leaves 200 in the image; any other mask
      // value leaves 200 in the copy and, when cutting, 0 in the image.
      to[x] = from[x];
      if (!under[x])
        to[x].alpha = 0;
      else if (cut)
        from[x].alpha = 0;
    }
  });
  return result;
}

}  // namespace

bool CopyAlphaChannel(const CDIBHandle& source, const CDIBHandle& target) {
  if (!HasAlpha(source) || !target || !source->IsSameSize(target)) return false;
  // Both rows are cast to the pixel type found for the target, so the formats have to be equal.
  // This also shows that the target has alpha.
  if (source->GetPixelFormat() != target->GetPixelFormat()) return false;
  return ForEachRow(target, [&]<class Pixel>(int y) {
    const auto* from = PixelRow<Pixel>(*source, y);
    auto* to = PixelRow<Pixel>(*target, y);
    for (int x = 0, width = target->GetWidth(); x < width; ++x) to[x].alpha = from[x].alpha;
  });
}

bool SetAlphaConstant(const CDIBHandle& image, float alpha) {
  return ForEachRow(image, [&]<class Pixel>(int y) {
    constexpr float kMost = kFull<Pixel>;
    // Limited before the cast, since a float outside the channel's range has no defined
    // conversion. The cast truncates, so 0.5 gives 127 at 8 bits.
    auto value = static_cast<typename Pixel::Channel>(std::min(kMost, std::max(0.0f, alpha * kMost)));
    auto* row = PixelRow<Pixel>(*image, y);
    for (int x = 0, width = image->GetWidth(); x < width; ++x) row[x].alpha = value;
  });
}

CDIBHandle SplitAlphaChannel(const CDIBHandle& source) {
  if (!HasAlpha(source)) return {};
  // The plane is as deep as the source's channels, so its rows can be written through
  // Pixel::Channel without scaling.
  int format = source->Is16BitPerChannel() ? kFormatGrey16 : kFormatGrey8;
  CDIBHandle plane = NewDIB(MakeShape(format, source->GetSize()));
  if (!plane) return {};
  ForEachRow(source, [&]<class Pixel>(int y) {
    const auto* from = PixelRow<Pixel>(*source, y);
    auto* to = reinterpret_cast<typename Pixel::Channel*>(plane->GetRow(y));
    for (int x = 0, width = plane->GetWidth(); x < width; ++x) to[x] = from[x].alpha;
  });
  return plane;
}

bool MergeAlphaChannel(const CDIBHandle& plane, const CDIBHandle& target) {
  if (!plane || !HasAlpha(target) || !plane->IsSameSize(target)) return false;
  // The plane's type is found first and the target's inside it, so all four pairs of depths reach
  // MergeRow.
  return WithPixels<Grey8, Grey16>(*plane, [&]<class Plane>() {
    return ForEachRow(target, [&]<class Pixel>(int y) {
      MergeRow(PixelRow<Plane>(*plane, y), PixelRow<Pixel>(*target, y), target->GetWidth());
    });
  });
}

CDIBHandle FlattenAlphaOntoColor(const CDIBHandle& source, COLORREF background) {
  if (!source || source->GetPixelFormat() != kFormat32) return {};
  CDIBHandle result = NewDIB({.width = source->GetWidth(), .height = source->GetHeight()});
  if (!result) return {};
  // COLORREF holds red in its lowest byte, while the pixels start with blue.
  const float bgr[] = {static_cast<float>(background >> 16 & 255), static_cast<float>(background >> 8 & 255),
                       static_cast<float>(background & 255)};
  ForEachRow(source, [&]<class Pixel>(int y) {
    FlattenRow(source->GetRow(y), result->GetRow(y), source->GetWidth(), bgr);
  });
  return result;
}

CDIBHandle PremultiplyAlpha(const CDIBHandle& source) {
  return MapToNew(source, [](auto* from, auto* to, int width) { PremultiplyRow(from, to, width); });
}

CDIBHandle UnpremultiplyAlpha(const CDIBHandle& source) {
  return MapToNew(source, [](auto* from, auto* to, int width) { UnpremultiplyRow(from, to, width); });
}

CDIBHandle CopyMaskedAlpha(const CDIBHandle& image, const CDIBHandle& mask) {
  return MaskAlpha(image, mask, false);
}

CDIBHandle CutMaskedAlpha(const CDIBHandle& image, const CDIBHandle& mask) {
  return MaskAlpha(image, mask, true);
}

CDIBHandle CreateCheckerboardDIB(int size, uint8_t level1, uint8_t level2) {
  CDIBHandle tile = NewDIB({.width = size, .height = size, .bits = 32});
  if (!tile) return {};
  for (int y = 0; y < size; ++y) {
    auto* row = PixelRow<Bgra32>(*tile, y);
    for (int x = 0; x < size; ++x) {
      // Level1 goes where x and y lie in the same half. An odd size gives the second half the
      // extra pixel: 5 splits into 2 and 3.
      uint8_t level = (x < size / 2) == (y < size / 2) ? level1 : level2;
      row[x] = {level, level, level, 255};
    }
  }
  return tile;
}

CDIBHandle CreateAlphaPatternImage(const CDIBHandle& source) {
  if (!source || source->GetPixelFormat() != kFormat24) return {};
  int width = source->GetWidth(), height = source->GetHeight();
  CDIBHandle result = NewDIB({.width = width, .height = height, .bits = 32});
  if (!result) return {};
  // The hole's half side comes from the width alone and serves both directions, so its sides are
  // equal unless an edge cuts it.
  int band = static_cast<int>(0.3 * height), half = static_cast<int>(0.1 * width);
  int holeX = static_cast<int>(0.25 * width), holeY = static_cast<int>(0.25 * height);
  for (int y = 0; y < height; ++y) {
    int distance = std::abs(height / 2 - y);
    // Alpha grows from 0 on the middle row to 255 at the band's edge: a height of 100 has a band
    // of 30, and 15 rows from the middle give 127. Below a height of 4 the band is 0, and the
    // comparison keeps the division from being reached.
    auto rowAlpha = static_cast<uint8_t>(distance < band ? static_cast<double>(distance) / band * 255 : 255);
    const auto* from = PixelRow<Bgr24>(*source, y);
    auto* to = PixelRow<Bgra32>(*result, y);
    for (int x = 0; x < width; ++x) {
      bool inHole = std::abs(y - holeY) < half && std::abs(x - holeX) < half;
      to[x] = {from[x].blue, from[x].green, from[x].red, inHole ? uint8_t{0} : rowAlpha};
    }
  }
  return result;
}
