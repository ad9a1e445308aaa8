#include "imaging/processing/LineDrawing.h"

#include <algorithm>
#include <cstdlib>

#include "imaging/core/Pixels.h"

namespace {

constexpr double kByte = 0.00392156862745098;

// Null outside the image.
Bgr24* PixelAt(const CDIBHandle& image, int64_t x, int64_t y) {
  bool isInside = x >= 0 && y >= 0 && x < image->GetWidth() && y < image->GetHeight();
  return isInside ? PixelRow<Bgr24>(*image, static_cast<int>(y)) + x : nullptr;
}

void SetGrey(Bgr24* pixel, int grey) {
  auto value = static_cast<uint8_t>(grey);
  if (pixel) *pixel = {value, value, value};
}

void BlendTowardGrey(Bgr24* pixel, int coverage, double intensity) {
  if (!pixel) return;
  double share = static_cast<int>((255 - coverage) * kByte * 255 * intensity) * kByte;
  for (uint8_t* channel : {&pixel->blue, &pixel->green, &pixel->red})
    *channel = static_cast<uint8_t>(*channel * (1 - share) + share * 200);
}

// How bright a plain line is: 1 in its middle, half of it at its ends.
class Fade {
 public:
  Fade(int start, int end)
      : m_length(std::abs(int64_t{end} - start)), m_middle(std::min(start, end) + m_length / 2) {}
  double At(int64_t place) const {
    return m_length == 0
               ? 1
               : 1 - static_cast<double>(std::abs(m_middle - place)) / static_cast<double>(m_length);
  }

 private:
  int64_t m_length, m_middle;
};

bool Is24Bit(const CDIBHandle& image) { return image && image->GetPixelFormat() == kFormat24; }

}  // namespace

void BlendPixelTowardGrey24(int x, int y, uint8_t coverage, const CDIBHandle& image, double intensity) {
  if (Is24Bit(image)) BlendTowardGrey(PixelAt(image, x, y), coverage, std::clamp(intensity, 0.0, 1.0));
}

void DrawAxisAlignedLine24(const LineSegment& segment, const CDIBHandle& image, bool isRelief) {
  if (!Is24Bit(image)) return;
  const auto [x0, y0, x1, y1] = segment;
  const bool isFlat = x0 != x1;
  const int start = isFlat ? x0 : y0, end = isFlat ? x1 : y1;
  const Fade fade(start, end);
  const int last = std::min(std::max(start, end), isFlat ? image->GetWidth() : image->GetHeight());
  for (int i = std::max(std::min(start, end), 0); i < last; ++i) {
    const int64_t x = isFlat ? i : x0, y = isFlat ? y0 : i;
    SetGrey(PixelAt(image, x, y), isRelief ? 0 : static_cast<int>(fade.At(i) * 255));
    if (isRelief) SetGrey(PixelAt(image, x + !isFlat, y + isFlat), 254);
  }
}

void DrawAntialiasedLine24(LineSegment& segment, const CDIBHandle& image, bool isRelief, bool blend) {
  if (!Is24Bit(image)) return;
  auto& [x0, y0, x1, y1] = segment;
  if (!blend && (x0 == x1 || y0 == y1)) return DrawAxisAlignedLine24(segment, image, isRelief);
  const bool isFlat = std::abs(int64_t{x1} - x0) > std::abs(int64_t{y1} - y0);
  if (isFlat ? x1 < x0 : y1 < y0) {
    std::swap(x0, x1);
    std::swap(y0, y1);
  }

  // Along the longer side in whole pixels, across it in 65536ths.
  const int start = isFlat ? x0 : y0, end = isFlat ? x1 : y1;
  const int64_t length = int64_t{end} - start, across = isFlat ? y0 : x0,
                rise = isFlat ? int64_t{y1} - y0 : int64_t{x1} - x0;
  if (length == 0) return;
  const int64_t step = rise * 65536 / length;
  const Fade fade(start, end);
  const int last = std::min(end, isFlat ? image->GetWidth() : image->GetHeight());
  const bool shinesThrough = blend && (isFlat || isRelief);
  // A relief lies one pixel further across flat lines, with its dark side before it; steep ones have it
  // behind.
  const int offset = isRelief && isFlat ? 1 : 0;
  for (int i = std::max(start, 0); i < last; ++i) {
    const int64_t place = across * 65536 + step * (int64_t{i} - start), whole = place >> 16;
    const int coverage = static_cast<int>(place >> 8 & 255);
    const double light = isRelief ? 1 : fade.At(i);
    auto pixelAt = [&](int64_t at) { return isFlat ? PixelAt(image, i, at) : PixelAt(image, at, i); };
    auto draw = [&](Bgr24* pixel, int strength) {
      if (shinesThrough) return BlendTowardGrey(pixel, 255 - strength, light);
      SetGrey(pixel, static_cast<int>(strength * kByte * 255 * light));
    };
    draw(pixelAt(whole + offset), 255 - coverage);
    draw(pixelAt(whole + offset + 1), coverage);
    if (isRelief && !blend) SetGrey(pixelAt(isFlat ? whole : whole + 2), 0);
  }
}
