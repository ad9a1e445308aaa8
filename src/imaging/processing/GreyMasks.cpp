#include "imaging/processing/GreyMasks.h"

#include <algorithm>
#include <iterator>
#include <mutex>

#include "imaging/conversion/ConvertDIB.h"
#include "imaging/conversion/GreyRamp.h"
#include "imaging/core/ParallelRows.h"
#include "imaging/core/Pixels.h"

namespace {

bool HasBits(const CDIBHandle& image, int bits) { return image && image->GetBitCount() == bits; }

// Calls `use` for greys of 8 or 16 bits, whatever colours their table names; false for others.
template <class Use>
bool WithGreys(const CDIB& image, const Use& use) {
  if (image.GetBitCount() == 8) return use.template operator()<Grey8>();
  return image.GetPixelFormat() == kFormatGrey16 && use.template operator()<Grey16>();
}

uint16_t Convert(Grey8 from, Grey16) { return static_cast<uint16_t>(from.grey << 8); }
uint8_t Convert(Grey16 from, Grey8) { return static_cast<uint8_t>(from.grey >> 8); }
uint8_t Convert(Grey8 from, Grey8) { return from.grey; }
uint16_t Convert(Grey16 from, Grey16) { return from.grey; }

template <class Pixel>
bool IsSet(const Pixel& pixel) {
  if constexpr (requires { pixel.grey; })
    return pixel.grey != 0;
  else
    return pixel.alpha != 0;
}

}  // namespace

CDIBHandle CreateMaskFromColorKey(const CDIBHandle& source, COLORREF key) {
  if (!HasBits(source, 24)) return {};
  CDIBHandle mask = NewDIB(MakeShape(kFormatGrey8, source->GetSize()));
  if (!mask) return {};
  const Bgr24 transparent = {GetBValue(key), GetGValue(key), GetRValue(key)};
  ParallelRows(LoopOver(*source), [&](int y, int) {
    const auto* row = PixelRow<Bgr24>(*source, y);
    std::transform(row, row + source->GetWidth(), mask->GetRow(y),
                   [=](const Bgr24& pixel) { return pixel == transparent ? uint8_t{0} : uint8_t{255}; });
  });
  return mask;
}

CDIBHandle MultiplyGreyMasks(const CDIBHandle& a, const CDIBHandle& b) {
  if (!a || !a->IsSameSize(b)) return {};
  CDIBHandle first = ConvertDIBToFormat(a, kFormatGrey8), second = ConvertDIBToFormat(b, kFormatGrey8);
  CDIBHandle product = first && second ? NewDIB(MakeShape(kFormatGrey8, a->GetSize())) : CDIBHandle();
  if (!product) return {};
  ParallelRows(LoopOver(*a), [&](int y, int) {
    const uint8_t* row = first->GetRow(y);
    std::transform(row, row + a->GetWidth(), second->GetRow(y), product->GetRow(y),
                   [](uint8_t left, uint8_t right) { return static_cast<uint8_t>(left * right / 255); });
  });
  return product;
}

bool MaxGreyMasksInPlace(const CDIBHandle& a, const CDIBHandle& b) {
  if (!HasBits(a, 8) || !HasBits(b, 8) || !a->IsSameSize(b)) return false;
  return ParallelRows(LoopOver(*a), [&](int y, int) {
    uint8_t* row = a->GetRow(y);
    std::transform(row, row + a->GetWidth(), b->GetRow(y), row,
                   [](uint8_t left, uint8_t right) { return std::max(left, right); });
  });
}

RECT GetNonZeroBounds(const CDIBHandle& image) {
  if (!image) return {0, 0, 0, 0};
  const int width = image->GetWidth(), height = image->GetHeight();
  if (!image->IsGrey() && !image->HasAlpha()) return {0, 0, width, height};
  RECT bounds = {width, height, 0, 0};
  std::mutex lock;
  WithPixels<Grey8, Grey16, Bgra32, Rgba64>(*image, [&]<class Pixel>() {
    return ParallelRows(LoopOver(*image), [&](int y, int) {
      const auto* row = PixelRow<Pixel>(*image, y);
      int left = 0, right = width - 1, fromTop = height - 1 - y;
      while (left < width && !IsSet(row[left])) ++left;
      if (left == width) return;
      while (!IsSet(row[right])) --right;
      std::lock_guard guard(lock);
      bounds = {std::min(bounds.left, left), std::min(bounds.top, fromTop), std::max(bounds.right, right),
                std::max(bounds.bottom, fromTop)};
    });
  });
  return bounds;
}

bool InvertGreyDIB(const CDIBHandle& image) {
  if (!image || !image->IsGrey()) return false;
  WithPixels<Grey8, Grey16>(*image, [&]<class Pixel>() {
    return ParallelRows(LoopOver(*image), [&](int y, int) {
      auto* row = PixelRow<Pixel>(*image, y);
      for (int x = 0, width = image->GetWidth(); x < width; ++x)
        row[x].grey = static_cast<typename Pixel::Channel>(~row[x].grey);
    });
  });
  return true;
}

CDIBHandle CutMaskedGreyPixels(const CDIBHandle& grey, const CDIBHandle& mask, uint8_t fill) {
  if (!grey || !HasBits(mask, 8) || !grey->IsSameSize(mask)) return {};
  CDIBHandle cut;
  WithGreys(*grey, [&]<class Pixel>() {
    cut = NewDIB(MakeShape(Pixel::kFormat, grey->GetSize()));
    if (!cut) return false;
    const auto rest = Convert(Grey8{fill}, Pixel{});
    return ParallelRows(LoopOver(*grey), [&](int y, int) {
      const uint8_t* isSet = mask->GetRow(y);
      auto *from = PixelRow<Pixel>(*grey, y), *to = PixelRow<Pixel>(*cut, y);
      for (int x = 0, width = grey->GetWidth(); x < width; ++x) {
        to[x].grey = isSet[x] ? from[x].grey : 0;
        if (isSet[x]) from[x].grey = rest;
      }
    });
  });
  return cut;
}

void PasteGreyPixelsByMask(const CDIBHandle& target, const CDIBHandle& source, const CDIBHandle& mask) {
  if (!target || !source || !HasBits(mask, 8)) return;
  const int width = std::min({target->GetWidth(), source->GetWidth(), mask->GetWidth()});
  const int height = std::min({target->GetHeight(), source->GetHeight(), mask->GetHeight()});
  WithGreys(*target, [&]<class To>() {
    return WithGreys(*source, [&]<class From>() {
      return ParallelRows({.count = height, .threads = LoopOver(*target).threads}, [&](int y, int) {
        const uint8_t* isSet = mask->GetRow(y);
        const auto* from = PixelRow<From>(*source, y);
        auto* to = PixelRow<To>(*target, y);
        for (int x = 0; x < width; ++x)
          if (isSet[x]) to[x].grey = Convert(from[x], To{});
      });
    });
  });
}

void FillDIB16(const CDIBHandle& image, WORD value) {
  if (!HasBits(image, 16)) return;
  ParallelRows(LoopOver(*image), [&](int y, int) {
    std::fill_n(PixelRow<Grey16>(*image, y), image->GetWidth(), Grey16{value});
  });
}

bool ConvertToWorkingFormat(CDIBHandle& image) {
  if (!image) return false;
  const int formats[] = {kFormat64, kFormat24, kFormatGrey16, kFormatGrey8};
  int format = ChooseBestPixelFormat(image->GetPixelFormat(), formats, static_cast<int>(std::size(formats)));
  image = ConvertDIBToFormat(image, format);
  if (image && format == kFormatGrey8) image = MakeGreysDirect(image);
  return !image.IsNull();
}
