/*
 * Splits images of direct colours into three grey planes and joins them again. The pixel type
 * found by WithPixels selects the overload and the depth of the planes: 8 bits for images of 24
 * and 32 bits, 16 bits for those of 64. Each row touches only its own y in the images, so rows can
 * run in parallel. The planes hold no alpha, which is why joining also needs a source image.
 */
#include "imaging/conversion/LumaPlanes.h"

#include <algorithm>
#include <cstring>

#include "imaging/conversion/WideRows.h"
#include "imaging/conversion/YCbCr.h"
#include "imaging/core/DIBFactory.h"
#include "imaging/core/ParallelRows.h"

void SplitPixels(const Bgr24* from, uint8_t* luma, uint8_t* cb, uint8_t* cr, int count) {
  // The last argument is the distance between pixels in channels; 4 steps over an alpha.
  CRGBToYCbCr::ConvertRow8(&from->blue, luma, cb, cr, count, 3);
}
void SplitPixels(const Bgra32* from, uint8_t* luma, uint8_t* cb, uint8_t* cr, int count) {
  CRGBToYCbCr::ConvertRow8(&from->blue, luma, cb, cr, count, 4);
}
void SplitPixels(const Rgba64* from, WORD* luma, WORD* cb, WORD* cr, int count) {
  CRGBToYCbCr::ConvertRow16(&from->red, luma, cb, cr, count, 4);
}

void JoinPixels(const uint8_t* luma, const uint8_t* cb, const uint8_t* cr, const Bgr24*, Bgr24* to,
                int count) {
  CYCbCrToRGB::ConvertRow8(luma, cb, cr, &to->blue, count, 3);
}
void JoinPixels(const uint8_t* luma, const uint8_t* cb, const uint8_t* cr, const Bgra32* from, Bgra32* to,
                int count) {
  CYCbCrToRGB::ConvertRow8(luma, cb, cr, &to->blue, count, 4);
  // The conversion leaves the fourth byte as it was, so a separate target needs the alpha copied.
  for (int x = 0; x < count; ++x) to[x].alpha = from[x].alpha;
}
void JoinPixels(const WORD* luma, const WORD* cb, const WORD* cr, const Rgba64* from, Rgba64* to, int count) {
  // The conversion clears it, perhaps in the very pixels that it comes from. Whole pixels move fastest.
  constexpr int kBlock = 1024;
  // Alpha is the fourth word of a pixel, which is the top one of a little-endian 64-bit value.
  constexpr uint64_t kAlpha = uint64_t{0xFFFF} << 48;
  uint64_t alpha[kBlock];
  // The wide form does its groups with their alpha, and the loop begins where that stopped. If it
  // did none of 3000 pixels, the blocks start at 0, 1024 and 2048, the last with 952 pixels.
  for (int first = JoinYCbCrTo64Wide(luma, cb, cr, &from->red, &to->red, count); first < count;
       first += kBlock) {
    int length = std::min(kBlock, count - first);
    std::memcpy(alpha, from + first, sizeof(Rgba64) * length);
    CYCbCrToRGB::ConvertRow16(luma + first, cb + first, cr + first, &to[first].red, length, 4);
    for (int x = 0; x < length; ++x) {
      uint64_t pixel;
      std::memcpy(&pixel, to + first + x, sizeof(pixel));
      // Or is enough, as ConvertRow16 has just set this channel to 0.
      pixel |= alpha[x] & kAlpha;
      std::memcpy(static_cast<void*>(to + first + x), &pixel, sizeof(pixel));
    }
  }
}

namespace {

template <class Pixel>
typename Pixel::Channel* PlaneRow(const CDIBHandle& plane, int y) {
  return reinterpret_cast<typename Pixel::Channel*>(plane->GetRow(y));
}

}  // namespace

bool SplitIntoPlanes(const CDIB& source, LumaPlanes& planes, const RowLoop& loop) {
  return WithPixels<Bgr24, Bgra32, Rgba64>(source, [&]<class Pixel>() {
    for (CDIBHandle* plane : {&planes.luma, &planes.cb, &planes.cr}) {
      *plane = NewDIB(MakeShape(kFull<Pixel> == 255 ? kFormatGrey8 : kFormatGrey16, source.GetSize()));
      // Planes made before the failure stay in `planes`.
      if (!*plane) return false;
    }
    return ParallelRows(loop, [&](int y, int) {
      SplitPixels(PixelRow<Pixel>(source, y), PlaneRow<Pixel>(planes.luma, y), PlaneRow<Pixel>(planes.cb, y),
                  PlaneRow<Pixel>(planes.cr, y), source.GetWidth());
    });
  });
}

bool JoinPlanes(const LumaPlanes& planes, const CDIB& source, const CDIB& output, const RowLoop& loop) {
  // The pixel type comes from the output alone, yet the source is read with it too, so both need
  // the same format.
  return WithPixels<Bgr24, Bgra32, Rgba64>(output, [&]<class Pixel>() {
    return ParallelRows(loop, [&](int y, int) {
      JoinPixels(PlaneRow<Pixel>(planes.luma, y), PlaneRow<Pixel>(planes.cb, y),
                 PlaneRow<Pixel>(planes.cr, y), PixelRow<Pixel>(source, y), PixelRow<Pixel>(output, y),
                 output.GetWidth());
    });
  });
}
