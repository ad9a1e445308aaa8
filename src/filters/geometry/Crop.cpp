/*
 * Copies a rectangle of the source into an output of that size, row by row. Process refuses a
 * rectangle that isn't wholly inside the source and answers an empty handle, so Render can rely on
 * places that exist; GetOutputShape gives the output its size.
 */
#include "filters/geometry/Crop.h"

#include <cstring>

#include "imaging/processing/Geometry.h"

namespace {

// The bits of pixels from `first` on, moved to the row's start. What lies behind the last one is 0.
void CopyPacked(const uint8_t* from, int first, uint8_t* to, int stride, int width, int bits) {
  // Has to come first, as the pixels are only ORed in.
  std::memset(to, 0, stride);
  int perByte = 8 / bits, mask = (1 << bits) - 1;
  // The leftmost pixel has the highest bits: with 1 bit, pixel 1 of a byte is shifted by 6.
  auto shift = [&](int x) { return (perByte - 1 - x % perByte) * bits; };
  for (int x = 0; x < width; ++x) {
    int pixel = from[(first + x) / perByte] >> shift(first + x) & mask;
    to[x / perByte] |= static_cast<uint8_t>(pixel << shift(x));
  }
}

}  // namespace

bool CCrop::IsInside(const CDIB& source, const RECT& part) {
  // Right and bottom are the first column and row outside, so they may equal the size.
  return part.left >= 0 && part.top >= 0 && part.right <= source.GetWidth() &&
         part.bottom <= source.GetHeight() && part.left < part.right && part.top < part.bottom;
}

CDIBHandle CCrop::Process(const CDIBHandle& source, const CFilterParams* params) {
  return IsInside(*source, Own(params).m_rcCrop) ? TFilter::Process(source, params) : CDIBHandle();
}

bool CCrop::Render(const CDIB& source, const CDIB& output, const CCropParams& params) {
  Progress progress = params;
  int left = params.m_rcCrop.left, width = output.GetWidth(), bits = output.GetBitCount();
  for (int row = 0; row < output.GetHeight(); ++row) {
    // The crop counts from the top and GetRow from the bottom: with a height of 100 and top 10,
    // the first row is 89.
    const uint8_t* from = source.GetRow(source.GetHeight() - 1 - params.m_rcCrop.top - row);
    uint8_t* to = output.GetRow(output.GetHeight() - 1 - row);
    if (bits < 8)
      CopyPacked(from, left, to, output.GetStride(), width, bits);
    else
      std::memcpy(to, from + size_t{1} * left * (bits / 8), size_t{1} * width * (bits / 8));
    // Against the source's height, so a part of it ends before the whole is reached.
    if (!progress.ReportRise(row, source.GetHeight())) return false;
  }
  return true;
}

DIBShape CCrop::GetOutputShape(const CDIBHandle& source, const CFilterParams* params) const {
  DIBShape shape = source->GetShape();
  const SIZE size = GetRectSize(Own(params).m_rcCrop);
  shape.width = size.cx, shape.height = size.cy;
  return shape;
}
