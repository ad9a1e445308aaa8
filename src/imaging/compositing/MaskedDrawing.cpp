#include "imaging/compositing/MaskedDrawing.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <optional>

#include "imaging/compositing/SourceColors.h"
#include "imaging/conversion/ConvertDIB.h"
#include "imaging/core/ParallelRows.h"
#include "imaging/core/Pixels.h"

namespace {

bool IsMask(const CDIBHandle& mask) { return mask && mask->GetPixelFormat() == kFormatGrey8; }

int ScaleMask(uint8_t mask, const CompositeParams& params, double scale = 1) {
  return static_cast<int>(std::lrint(mask * std::min(params.opacity, 100u) * 0.01 * scale));
}

// One pixel through the mask's value, and with the opacity. Greys of 8 and 16 bits have the mask's alone.
void BlendThrough(Grey8& to, Grey8 from, uint8_t mask, const CompositeParams& params) {
  BlendGrey8(&to.grey, &from.grey, mask, params.blendMode, params.modeWeight);
}
void BlendThrough(Grey16& to, Grey16 from, uint8_t mask, const CompositeParams& params) {
  BlendGrey16(&to.grey, &from.grey, mask * 256, params.blendMode);
}
void BlendThrough(Bgr24& to, Bgr24 from, uint8_t mask, const CompositeParams& params) {
  BlendPixel8(&to.blue, &from.blue, ScaleMask(mask, params), params.blendMode, 3, params.modeWeight);
}
void BlendThrough(Bgra32& to, Bgra32 from, uint8_t mask, const CompositeParams& params) {
  if (params.blendMode == BlendMode::Normal && params.opacity >= 100)
    return BlendNormalPixelTo8(&to.blue, &from.blue, &to.blue, mask, params.alphaHandling);
  BlendPixelAlpha8(&to.blue, &from.blue, ScaleMask(mask, params), params.blendMode, 4, params.alphaHandling,
                   params.modeWeight);
}
void BlendThrough(Rgba64& to, Rgba64 from, uint8_t mask, const CompositeParams& params) {
  BlendPixelRGBA16(&to.red, &from.red, ScaleMask(mask, params, 256), params.blendMode, params.alphaHandling);
}

template <class Pixel>
Pixel ReadAs(const Pixel& pixel) {
  return pixel;
}
template <class Pixel>
Bgr24 ReadAs(const Rgba64& pixel) requires std::is_same_v<Pixel, Bgr24> {
  return {static_cast<uint8_t>(pixel.blue >> 8), static_cast<uint8_t>(pixel.green >> 8),
          static_cast<uint8_t>(pixel.red >> 8)};
}

// The part of the output that is drawn, counted from the top; none when an image ends before it does.
std::optional<RECT> FindArea(const CDIB& output, std::initializer_list<const CDIB*> others,
                             const RECT* clip) {
  RECT area = output.GetRect();
  if (clip) {
    area = {std::max(clip->left, 0), std::max(clip->top, 0), std::min(clip->right, area.right),
            std::min(clip->bottom, area.bottom)};
  }
  if (area.left >= area.right || area.top >= area.bottom) return RECT{};
  const bool fits = std::all_of(others.begin(), others.end(), [=](const CDIB* image) {
    return image->GetWidth() >= area.right && image->GetHeight() >= area.bottom;
  });
  return fits ? std::optional(area) : std::nullopt;
}

// `topAt` answers the pixel to be laid at a column and a row from the top.
template <class Pixel, class Base, class TopAt>
bool Draw(const CDIB& output, const CDIB& base, const CDIB& mask, RECT area, const CompositeParams& params,
          const TopAt& topAt) {
  const int width = area.right - area.left, height = area.bottom - area.top;
  RowLoop loop = {.count = height, .threads = ThreadsForPixels(int64_t{width} * height)};
  if (params.blendMode == BlendMode::Dissolve) loop.threads = 1;  // the generator is everybody's
  return ParallelRows(loop, [&](int row, int) {
    const int y = area.top + row;
    auto* write = PixelRow<Pixel>(output, output.GetHeight() - 1 - y);
    const auto* read = PixelRow<Base>(base, base.GetHeight() - 1 - y);
    const uint8_t* through = mask.GetRow(mask.GetHeight() - 1 - y);
    for (int x = area.left; x < area.right; ++x) {
      Pixel pixel = ReadAs<Pixel>(read[x]);
      BlendThrough(pixel, topAt(x, y), through[x], params);
      write[x] = pixel;
    }
  });
}

// The base has the output's format, or 64 bits where that has 24.
template <class Pixel, class TopAt>
bool DrawOn(const CDIB& output, const CDIB& base, const CDIB& mask, RECT area, const CompositeParams& params,
            const TopAt& topAt) {
  if (base.GetPixelFormat() == output.GetPixelFormat())
    return Draw<Pixel, Pixel>(output, base, mask, area, params, topAt);
  if constexpr (std::is_same_v<Pixel, Bgr24>) {
    if (base.GetPixelFormat() == kFormat64)
      return Draw<Pixel, Rgba64>(output, base, mask, area, params, topAt);
  }
  return false;
}

}  // namespace

bool MixImagesThroughMask(const CDIBHandle& output, const CDIBHandle& base, const CDIBHandle& top,
                          const CDIBHandle& mask, const CompositeParams& params) {
  if (!output || !base || !top || !IsMask(mask)) return false;
  const std::optional<RECT> area = FindArea(*output, {base.Get(), top.Get(), mask.Get()}, params.clip);
  if (!area || top->GetPixelFormat() != output->GetPixelFormat()) return false;
  return WithPixels<Grey8, Bgr24, Bgra32, Grey16, Rgba64>(*output, [&]<class Pixel>() {
    auto topAt = [&](int x, int y) { return PixelRow<Pixel>(*top, top->GetHeight() - 1 - y)[x]; };
    return DrawOn<Pixel>(*output, *base, *mask, *area, params, topAt);
  });
}

int FillColourThroughMask(const CDIBHandle& output, const CDIBHandle& base, COLORREF color,
                          const CDIBHandle& mask, const CompositeParams& params) {
  if (!output || !base || !IsMask(mask)) return 0;
  const std::optional<RECT> area = FindArea(*output, {base.Get(), mask.Get()}, params.clip);
  if (!area) return 0;
  const uint8_t red = GetRValue(color), green = GetGValue(color), blue = GetBValue(color);
  auto fill = [&](const auto& pixel) {
    DrawOn<std::remove_cvref_t<decltype(pixel)>>(*output, *base, *mask, *area, params,
                                                 [=](int, int) { return pixel; });
  };
  switch (output->GetBitCount()) {
    case 24: fill(Bgr24{blue, green, red}); break;
    case 32: fill(Bgra32{blue, green, red, 255}); break;
    case 64:
      fill(Rgba64{static_cast<WORD>(red << 8), static_cast<WORD>(green << 8), static_cast<WORD>(blue << 8),
                  65535});
  }
  return 0;
}

void CompositeThroughMaskAt(CDIBHandle& destination, const CDIBHandle& source, const CDIBHandle& mask,
                            const CompositeParams& params, const CDIBHandle& destinationMask) {
  if (!destination || !source || !IsMask(mask) || !destination->IsSameSize(source) ||
      destination->Is16BitPerChannel() ||
      (destinationMask && (!IsMask(destinationMask) || !destination->IsSameSize(destinationMask))))
    return;
  const int width = destination->GetWidth(), height = destination->GetHeight();
  const RECT area = {std::max(params.x, 0), std::max(params.y, 0),
                     static_cast<int>(std::min<int64_t>(int64_t{params.x} + mask->GetWidth(), width)),
                     static_cast<int>(std::min<int64_t>(int64_t{params.y} + mask->GetHeight(), height))};
  if (area.left >= area.right || area.top >= area.bottom) return;

  // Indices and 5-5-5 pixels are mixed as colours.
  CDIBHandle mixed = destination->GetBitCount() >= 24 ? CDIBFactory::GetInstance()->CopyDIB(destination)
                                                      : ConvertDIBToFormat(destination, kFormat24);
  const CDIBHandle top = ConvertToMatch(source, mixed);
  if (!top) return;
  const double percent = std::min(params.opacity, 100u);
  const bool isPlain = percent == 100 && params.blendMode == BlendMode::Normal && !destinationMask;
  const int channels = mixed->GetBytesPerPixel();
  for (int y = area.top; y < area.bottom; ++y) {
    const int row = height - 1 - y;
    const uint8_t* through = mask->GetRow(mask->GetHeight() - 1 - static_cast<int>(int64_t{y} - params.y));
    const uint8_t* takes = destinationMask ? destinationMask->GetRow(row) : nullptr;
    for (int x = area.left; x < area.right; ++x) {
      uint8_t* to = mixed->GetRow(row) + ptrdiff_t{x} * channels;
      const uint8_t* from = top->GetRow(row) + ptrdiff_t{x} * channels;
      const uint8_t value = through[int64_t{x} - params.x];
      if (isPlain) {
        BlendNormalPixel8(to, from, value, channels, params.alphaHandling);
      } else {
        const double share = takes ? takes[x] / 255.0 : 1;
        BlendPixelAlpha8(to, from, static_cast<int>(share * value * percent / 100 + 0.5), params.blendMode,
                         channels, params.alphaHandling, params.modeWeight);
      }
    }
  }
  if (mixed->GetPixelFormat() != destination->GetPixelFormat())
    mixed = CompositeToNewImage(destination, {}, mixed, {}, {.clip = &area});
  if (mixed) destination = mixed;
}
