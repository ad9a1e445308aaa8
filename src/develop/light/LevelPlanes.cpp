/*
 * Reduces pictures to planes with one byte per pixel, either weighted luminance or the smallest
 * and largest colour channel. Both entry points allocate their planes first, then ForEachRow picks
 * the pixel type and runs the rows in parallel, where each call writes only to its own row of the
 * planes. The caller gets a plane only after all rows are done.
 */
#include "develop/light/LevelPlanes.h"

#include <algorithm>
#include <array>

#include "filters/blur/GreyRows.h"
#include "imaging/conversion/ConvertRows.h"
#include "imaging/core/DIBFactory.h"
#include "platform/Wide.h"

namespace {

template <class Pixel>
[[gnu::always_inline]] inline void ToLuminance(const Pixel* from, uint8_t* to, int count) {
  // Words become bytes on the way, and are cut off.
  constexpr uint32_t kBias = kFull<Pixel> == 255 ? 500 : 0, kUnit = kFull<Pixel> == 255 ? 1000 : 256000;
  for (int x = 0; x < count; ++x) {
    // The weights add up to 1000, so a white pixel of words gives 65535000, which fits 32 bits,
    // and divided by 256000 that is 255. Rounding to the nearest would make it 256, which turns
    // into 0 as a byte. Bytes can be rounded, as 255000 + 500 still gives 255.
    const uint32_t sum = 114u * from[x].blue + 587u * from[x].green + 299u * from[x].red;
    to[x] = static_cast<uint8_t>((sum + kBias) / kUnit);
  }
}
WIDE void WriteLuminance(const Bgr24* from, uint8_t* to, int count) { ToLuminance(from, to, count); }
WIDE void WriteLuminance(const Bgra32* from, uint8_t* to, int count) { ToLuminance(from, to, count); }
WIDE void WriteLuminance(const Rgba64* from, uint8_t* to, int count) { ToLuminance(from, to, count); }
void WriteLuminance(const Grey16* from, uint8_t* to, int count) {
  ConvertGrey16ToGrey8(reinterpret_cast<const uint8_t*>(from), to, count);
}

template <class Pixel>
[[gnu::always_inline]] inline void ToExtremes(const Pixel* from, uint8_t* least, uint8_t* most, int count) {
  constexpr int kShift = kFull<Pixel> == 255 ? 0 : 8;
  for (int x = 0; x < count; ++x) {
    const auto [a, b, c] = std::array{from[x].blue, from[x].green, from[x].red};
    // Either row may be null when its plane isn't wanted. Words are compared in full and only then
    // cut to their high byte, so 0x12FF becomes 0x12.
    if (least) least[x] = static_cast<uint8_t>(std::min(std::min(a, b), c) >> kShift);
    if (most) most[x] = static_cast<uint8_t>(std::max(std::max(a, b), c) >> kShift);
  }
}
WIDE void WriteExtremes(const Bgr24* from, uint8_t* least, uint8_t* most, int count) {
  ToExtremes(from, least, most, count);
}
WIDE void WriteExtremes(const Bgra32* from, uint8_t* least, uint8_t* most, int count) {
  ToExtremes(from, least, most, count);
}
WIDE void WriteExtremes(const Rgba64* from, uint8_t* least, uint8_t* most, int count) {
  ToExtremes(from, least, most, count);
}

// write(pixels, row) gets each row of a picture.
template <class... Pixels>
bool ForEachRow(const CDIB& source, const Progress& progress, const auto& write) {
  return WithPixels<Pixels...>(source, [&]<class Pixel>() {
    return ParallelRows(LoopWithShare(source, progress, PerCents::kNearest),
                        [&](int y, int) { write(PixelRow<Pixel>(source, y), y); });
  });
}

}  // namespace

CDIBHandle NewLevelPlane(const CDIB& source) {
  return NewDIB({.width = source.GetWidth(), .height = source.GetHeight(), .bits = 8});
}

CDIBHandle IP_LuminancePlane(const CDIBHandle& source, const Progress& progress) {
  const CDIBHandle plane = source ? NewLevelPlane(*source) : CDIBHandle();
  // Covers a null source as well as a plane that could not be allocated.
  if (!plane) return {};
  const bool isDone = ForEachRow<Grey16, Bgr24, Bgra32, Rgba64>(
      *source, progress,
      [&](const auto* pixels, int y) { WriteLuminance(pixels, plane->GetRow(y), source->GetWidth()); });
  // A stopped run leaves rows unwritten, so its plane is dropped.
  return isDone ? plane : CDIBHandle();
}

bool IP_ChannelMinMaxPlanes(const CDIBHandle& source, CDIBHandle* min, CDIBHandle* max,
                            const Progress& progress) {
  if (!source) return false;
  const CDIBHandle least = min ? NewLevelPlane(*source) : CDIBHandle(),
                   most = max ? NewLevelPlane(*source) : CDIBHandle();
  // An empty plane is a failure only if the caller asked for it.
  if ((min && !least) || (max && !most)) return false;
  const bool isDone = ForEachRow<Bgr24, Bgra32, Rgba64>(*source, progress, [&](const auto* pixels, int y) {
    WriteExtremes(pixels, least ? least->GetRow(y) : nullptr, most ? most->GetRow(y) : nullptr,
                  source->GetWidth());
  });
  // The caller's handles are set only below this check, so they keep what they held after a
  // failure.
  if (!isDone) return false;
  if (min) *min = least;
  if (max) *max = most;
  return true;
}
