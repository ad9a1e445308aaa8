#include "imaging/compositing/Compositor.h"

#include <algorithm>
#include <cstring>

#include "imaging/compositing/BlendRows.h"
#include "imaging/compositing/RowOpacity.h"
#include "imaging/compositing/SourceColors.h"
#include "imaging/conversion/ConvertDIB.h"
#include "imaging/conversion/GreyRamp.h"
#include "imaging/core/ParallelRows.h"
#include "imaging/processing/FillCopy.h"

namespace {

constexpr int kPiece = 1024;

// Where the pictures meet: columns and memory rows of the destination, and what leads from these to the
// source.
struct Meeting {
  int left = 0, first = 0, width = 0, height = 0;
  int64_t toSourceX = 0, toSourceRow = 0;
};

Meeting FindMeeting(const CDIB& to, const CDIB& from, const CompositeParams& params) {
  const int64_t x = params.x, row = int64_t{to.GetHeight()} - params.y - from.GetHeight();
  int64_t left = std::max<int64_t>(x, 0), right = std::min<int64_t>(x + from.GetWidth(), to.GetWidth());
  int64_t first = std::max<int64_t>(row, 0), end = std::min<int64_t>(row + from.GetHeight(), to.GetHeight());
  if (const RECT* clip = params.clip) {
    left = std::max<int64_t>(left, clip->left);
    right = std::min<int64_t>(right, clip->right);
    first = std::max(first, int64_t{to.GetHeight()} - clip->bottom);
    end = std::min(end, int64_t{to.GetHeight()} - clip->top);
  }
  if (left >= right || first >= end) return {};
  return {static_cast<int>(left),
          static_cast<int>(first),
          static_cast<int>(right - left),
          static_cast<int>(end - first),
          -x,
          -row};
}

bool MaskSuits(const CDIBHandle& mask, const CDIB& image) {
  if (!mask) return true;
  const int format = image.GetPixelFormat(), bits = image.Is16BitPerChannel() ? 16 : 8;
  return format != kFormat555 && mask->GetBitCount() == bits && mask->GetPixelFormat() != kFormat555 &&
         mask->GetWidth() == image.GetWidth() && mask->GetHeight() == image.GetHeight();
}

// One call, whose rows may come in any order.
struct Composite {
  const CDIB& to;
  const CDIB* toMask;
  const CDIB& from;
  const CDIB* fromMask;
  Meeting area;
  RowBlend how;
  int percent;

  bool HasMasks() const { return toMask || fromMask; }
  bool IsPlain() const { return how.mode == BlendMode::Normal && percent == 100; }
  bool IsMaskedCopy() const { return IsPlain() && !toMask && fromMask; }
  bool LaysOver() const { return how.alpha == AlphaHandling::SourceOver && to.HasAlpha(); }

  int SourceRow(int row) const { return static_cast<int>(row + area.toSourceRow); }
  int SourceColumn() const { return static_cast<int>(area.left + area.toSourceX); }

  void CopyRow(int row) const {
    const size_t bytes = to.GetBytesPerPixel();
    std::memcpy(to.GetRow(row) + bytes * area.left, from.GetRow(SourceRow(row)) + bytes * SourceColumn(),
                bytes * area.width);
  }
  void CopyIndices(int row) const;
  template <class Pixel>
  void BlendPixels(int row) const;

  bool MixesIndices() const;
  bool Run(const Progress& progress) const;
  bool ForRows(const Progress& progress, const std::function<void(int row)>& body) const;
};

// Indices of 1 and 4 bits are taken or left.
void Composite::CopyIndices(int row) const {
  const int bits = to.GetBitCount(), perByte = 8 / bits, all = (1 << bits) - 1;
  const uint8_t* read = from.GetRow(SourceRow(row));
  const uint8_t* shows = fromMask ? fromMask->GetRow(SourceRow(row)) : nullptr;
  const uint8_t* takes = toMask ? toMask->GetRow(row) : nullptr;
  uint8_t* write = to.GetRow(row);
  for (int i = 0; i < area.width; ++i) {
    const int x = area.left + i, source = SourceColumn() + i;
    if ((shows && !shows[source]) || (takes && !takes[x])) continue;
    const int index = read[source / perByte] >> (perByte - 1 - source % perByte) * bits & all;
    const int shift = (perByte - 1 - x % perByte) * bits;
    write[x / perByte] = static_cast<uint8_t>((write[x / perByte] & ~(all << shift)) | index << shift);
  }
}

// A picture with alpha over an opaque one.
void LayRowOver(Bgra32* to, const Bgra32* from, int count) {
  for (int x = 0; x < count; ++x) {
    if (to[x].alpha != 255) {
      BlendNormalPixel8(&to[x].blue, &from[x].blue, 255, 4, AlphaHandling::SourceOver);
      continue;
    }
    const float above = from[x].alpha / 255.0f;
    auto mix = [=](uint8_t below, uint8_t color) {
      return static_cast<uint8_t>(std::min(255.0f, color * above + below * (1 - above)));
    };
    to[x] = {mix(to[x].blue, from[x].blue), mix(to[x].green, from[x].green), mix(to[x].red, from[x].red),
             255};
  }
}

template <class Pixel>
void Composite::BlendPixels(int row) const {
  using Channel = typename Pixel::Channel;
  constexpr bool isGrey = requires(Pixel pixel) { pixel.grey; };
  auto* write = PixelRow<Pixel>(to, row) + area.left;
  const auto* read = PixelRow<Pixel>(from, SourceRow(row)) + SourceColumn();
  auto startOf = [](const CDIB* mask, int y, int x) {
    return mask ? reinterpret_cast<const Channel*>(mask->GetRow(y)) + x : nullptr;
  };
  RowOpacity<Channel> opacity = {startOf(fromMask, SourceRow(row), SourceColumn()),
                                 startOf(toMask, row, area.left), percent * kFull<Pixel> / 100, isGrey};
  const bool isMaskedCopy = IsMaskedCopy();
  RandomSequence random(1, row);

  for (int x = 0; x < area.width; x += kPiece) {
    const int count = std::min(kPiece, area.width - x);
    if constexpr (std::is_same_v<Pixel, Bgra32>) {
      if (IsPlain() && !HasMasks() && LaysOver()) {
        LayRowOver(write + x, read + x, count);
        continue;
      }
    }
    Channel buffer[kPiece];
    const Channel* opacities = opacity.Find(x, count, buffer);
    if constexpr (isGrey) {
      if (isMaskedCopy) {
        MixGreyRow(&write[x].grey, &read[x].grey, opacities, count);
        continue;
      }
    }
    BlendRow(write + x, read + x, opacities, count, how, random);
    if constexpr (std::is_same_v<Pixel, Rgba64>) {
      // A full mask takes alpha as well.
      if (!isMaskedCopy || how.alpha != AlphaHandling::KeepAlpha) continue;
      for (int i = x; i < x + count; ++i)
        if (opacities[i - x] == kFull<Pixel>) write[i].alpha = read[i].alpha;
    }
  }
}

// Whether values between "all" and "nothing" would fall on pixels that name a colour.
bool Composite::MixesIndices() const {
  if (how.mode == BlendMode::Dissolve) return false;
  if (!IsPlain()) return true;
  auto isPartial = [](uint8_t value) { return value != 0 && value != 255; };
  for (int row = area.first; row < area.first + area.height; ++row) {
    for (auto [mask, y, x] :
         {std::tuple(toMask, row, area.left), std::tuple(fromMask, SourceRow(row), SourceColumn())})
      if (mask && std::any_of(mask->GetRow(y) + x, mask->GetRow(y) + x + area.width, isPartial)) return true;
  }
  return false;
}

bool Composite::ForRows(const Progress& progress, const std::function<void(int row)>& body) const {
  RowLoop loop = {.count = area.height, .threads = ThreadsForPixels(int64_t{area.width} * area.height)};
  if (progress.callback && progress.context) {
    loop.report = [&](int row, int finished) {
      return (area.first + row) % 10 != 0 || progress.Report(finished, area.height);
    };
  }
  return ParallelRows(loop, [&](int row, int) { body(area.first + row); });
}

bool Composite::Run(const Progress& progress) const {
  const int bits = to.GetBitCount();
  if (bits < 8) return ForRows(progress, [this](int row) { CopyIndices(row); });
  if (IsPlain() && !HasMasks() && !LaysOver()) return ForRows({}, [this](int row) { CopyRow(row); });
  if (percent == 0) return true;
  auto blend = [&]<class Pixel>() {
    return ForRows(IsMaskedCopy() ? Progress() : progress, [this](int row) { BlendPixels<Pixel>(row); });
  };
  switch (bits) {
    case 8: return blend.template operator()<Grey8>();
    case 16: return blend.template operator()<Grey16>();
    case 24: return blend.template operator()<Bgr24>();
    case 32: return blend.template operator()<Bgra32>();
    case 64: return blend.template operator()<Rgba64>();
    default: return true;  // no other depth is known
  }
}

// Gives greys that have changed the entries of the destination's table.
void StoreLevels(const CDIB& levels, const CDIB& destination, const Meeting& area) {
  const std::array<uint8_t, 256> entries = MatchEntries(levels, destination);
  const RGBQUAD* table = destination.GetPalette();
  for (int row = area.first; row < area.first + area.height; ++row) {
    const uint8_t* read = levels.GetRow(row) + area.left;
    uint8_t* write = destination.GetRow(row) + area.left;
    for (int x = 0; x < area.width; ++x)
      if (table[write[x]].rgbRed != read[x]) write[x] = entries[read[x]];
  }
}

}  // namespace

bool CompositeImages(const CDIBHandle& destination, const CDIBHandle& destinationMask,
                     const CDIBHandle& source, const CDIBHandle& sourceMask, const CompositeParams& params,
                     const Progress& progress) {
  if (!destination || !source || destination->GetBitCount() != source->GetBitCount() ||
      destination->Is16BitPerChannel() != source->Is16BitPerChannel() ||
      !MaskSuits(destinationMask, *destination) || !MaskSuits(sourceMask, *source))
    return false;
  const BlendMode last = destination->Is16BitPerChannel() ? BlendMode::Dissolve : BlendMode::OverlayScreenMix;
  const BlendMode mode = params.blendMode > last ? BlendMode::Normal : params.blendMode;
  const int format = destination->GetPixelFormat(),
            percent = static_cast<int>(std::min(params.opacity, 100u));
  const bool isCopy = mode == BlendMode::Normal && percent == 100 && !destinationMask && !sourceMask;

  // A picture laid onto itself would read what it has just written.
  CDIBHandle from = source == destination ? CDIBFactory::GetInstance()->CopyDIB(source) : source;
  CDIBHandle to = destination;
  const bool isGrey8 = format == kFormatGrey8 && source->GetPixelFormat() == kFormatGrey8;
  if (isGrey8 && !isCopy && from) {
    // What is mixed are levels, whatever order the tables have.
    from = MakeGreysDirect(from);
    to = MakeGreysDirect(to);
  }
  if (!from || !to) return false;

  const Composite composite = {
      .to = *to,
      .toMask = destinationMask.Get(),
      .from = *from,
      .fromMask = sourceMask.Get(),
      .area = FindMeeting(*to, *from, params),
      .how = {mode, params.alphaHandling, format == kFormat24 ? params.modeWeight : nullptr},
      .percent = percent};
  if (composite.area.height == 0) return true;
  const bool isIndexed = format == kFormat555 || (destination->GetBitCount() == 8 && !isGrey8);
  if (isIndexed && composite.MixesIndices()) return false;
  const bool done = composite.Run(progress);
  if (to != destination) StoreLevels(*to, *destination, composite.area);
  return done;
}

bool CompositeWithMask(const CDIBHandle& destination, const CDIBHandle& destinationMask,
                       const CDIBHandle& source, const CDIBHandle& sourceMask, const CompositeParams& params,
                       const Progress& progress) {
  return CompositeImages(destination, destinationMask, ConvertToMatch(source, destination, progress),
                         sourceMask, params);
}

CDIBHandle CompositeToNewImage(const CDIBHandle& destination, const CDIBHandle& destinationMask,
                               const CDIBHandle& source, const CDIBHandle& sourceMask,
                               const CompositeParams& params, const Progress& progress) {
  CDIBHandle from = ConvertToMatch(source, destination);
  if (!from) return {};
  // False when a mask is there and can't be had in 16 bits.
  auto promote = [&](CDIBHandle& mask) {
    if (!mask || !destination->Is16BitPerChannel() || mask->Is16BitPerChannel()) return true;
    mask = ConvertDIBGrey8ToGrey16(mask, progress.callback, progress.context);
    // That fills the high byte only, but a full mask is to let all through.
    return mask && ParallelRows(LoopOver(*mask), [&](int y, int) {
             auto* row = PixelRow<Grey16>(*mask, y);
             for (int x = 0, width = mask->GetWidth(); x < width; ++x) row[x].grey |= row[x].grey >> 8;
           });
  };
  CDIBHandle toMask = destinationMask, fromMask = sourceMask;
  if (!promote(fromMask) || !promote(toMask)) return {};
  CDIBHandle result = CDIBFactory::GetInstance()->CopyDIB(destination);
  return CompositeImages(result, toMask, from, fromMask, params, progress) ? result : CDIBHandle();
}

CDIBHandle PasteToNewImage(const CDIBHandle& destination, const CDIBHandle& source, const RECT& place) {
  CDIBHandle from = ConvertToMatch(source, destination);
  CDIBHandle result = from ? CDIBFactory::GetInstance()->CopyDIB(destination) : CDIBHandle();
  if (result) PasteImage(result, from, &place);
  return result;
}
