/*
 * Resizes an image by one of three routes. Process turns away sizes below 1, sends 8-bit greys
 * with kResampleNearestGrey straight to a table lookup, and hands the rest to the base class if
 * FitsMemory agrees. Render then picks the separable resampler or the kernel one. The overrides
 * for formats, alpha and conversion follow the same choice of method, so a change to one of them
 * has to fit the others.
 */
#include "filters/geometry/Resample.h"

#include <algorithm>
#include <cmath>

#include "foundation/FeatureTable.h"
#include "imaging/conversion/ConvertDIB.h"
#include "imaging/core/DIBFactory.h"
#include "imaging/core/ParallelRows.h"
#include "imaging/scaling/KernelResampler.h"
#include "imaging/scaling/SeparableResampler.h"

namespace {

// By the depth that an image of the source's kind would take.
bool FitsMemory(const CDIB& source, int64_t width, int64_t height) {
  PixelFormatInfo info = GetFormatInfo(source.GetPixelFormat());
  int bytes = info.isGrey || info.hasAlpha ? std::max(info.bits / 8, 1) : 3;
  // Dividing in turn avoids a product that could overflow. The width must be at least 1, which
  // Process has checked. With 3 bytes and a width of 40000, up to 17895 rows fit.
  return height <= INT32_MAX / bytes / width;
}

// The pixel of the source whose place is nearest to each one of the output's, of two the even one.
std::vector<int> NearestPixels(int length, int sourceLength) {
  std::vector<int> pixels(length);
  double step = static_cast<double>(sourceLength) / length;
  // Doubling 2 pixels to 4 gives the places 0, 0.5, 1 and 1.5; lrint makes 0, 0, 1 and 2 of them,
  // and the clamp brings the 2 back to 1, the last pixel.
  for (int i = 0; i < length; ++i)
    pixels[i] = std::clamp(static_cast<int>(std::lrint(static_cast<float>(i * step))), 0, sourceLength - 1);
  return pixels;
}

CDIBHandle ResampleNearestGrey(const CDIBHandle& source, const CResampleParams& params) {
  CDIBHandle output = NewDIB({.width = params.width, .height = params.height, .bits = 8});
  if (output.IsNull()) return output;
  auto columns = NearestPixels(params.width, source->GetWidth());
  auto rows = NearestPixels(params.height, source->GetHeight());
  Progress progress = params;
  // Progress is asked at one row in ten; the other rows just go on. When the loop returns false,
  // the half-filled output is dropped.
  RowLoop loop = {.count = params.height, .report = [&](int y, int finished) {
                    return y % 10 != 0 || progress.Report(finished, params.height);
                  }};
  bool done = ParallelRows(loop, [&](int y, int) {
    const uint8_t* from = source->GetRow(rows[y]);
    uint8_t* to = output->GetRow(y);
    for (int x = 0; x < params.width; ++x) to[x] = from[columns[x]];
  });
  return done ? output : CDIBHandle();
}

}  // namespace

CDIBHandle CResample::Process(const CDIBHandle& source, const CFilterParams* filterParams) {
  const CResampleParams& params = Own(filterParams);
  if (params.width < 1 || params.height < 1) return {};
  if (params.method == kResampleNearestGrey && source->GetPixelFormat() == kFormatGrey8)
    return ResampleNearestGrey(source, params);
  return FitsMemory(*source, params.width, params.height) ? TFilter::Process(source, filterParams)
                                                          : CDIBHandle();
}

bool CResample::Render(const CDIB& source, const CDIB& output, const CResampleParams& params) {
  // The separable method needs a neighbourhood on both sides.
  bool isSmall = std::min({source.GetWidth(), source.GetHeight(), params.width, params.height}) < 8;
  // An image of 7 by 100 pixels goes to the kernel, though params.method still says
  // kResampleSeparable. That path reads m_dibSource and not the parameter, so the member must be
  // set by then.
  if (params.method != kResampleSeparable || isSmall) return ResampleWithKernel(m_dibSource, output, params);
  return ResampleSeparableSIMD(source, output, params.sharpness, params.hueAdaptive, params);
}

bool CResample::IsFormatSupported(int format, const CFilterParams* params) const {
  // The method alone decides here, even if the image is so small that Render will take the kernel.
  if (Own(params).method == kResampleSeparable && (format == kFormatGrey8 || format == kFormat32))
    return false;
  return CImageFilter::IsFormatSupported(format, params);
}

SIZE CResample::GetOutputSize(const CDIBHandle& /*source*/, const CFilterParams* params) const {
  return {Own(params).width, Own(params).height};
}

DIBShape CResample::GetOutputShape(const CDIBHandle& source, const CFilterParams* params) const {
  DIBShape shape = CImageFilter::GetOutputShape(source, params);
  // Indices and 5-5-5 colours may go into an image of 24 bits.
  bool intoColors = params->m_dibOutput && params->m_dibOutput->GetBitCount() == 24 && shape.bits <= 16;
  return intoColors ? DIBShape{.width = shape.width, .height = shape.height} : shape;
}

bool CResample::SupportsAlpha(const CFilterParams* params) const {
  return Own(params).method != kResampleSeparable;
}

CDIBHandle CResample::ConvertToSupportedFormat(const CDIBHandle& source, const CFilterParams* params) {
  // That method knows no alpha; without the feature it gets such an image as it is and refuses it.
  if (Own(params).method == kResampleSeparable && IsFeatureEnabled(kFilterAlpha))
    return ConvertDIBToFormat(source, kFormat24);
  return CImageFilter::ConvertToSupportedFormat(source, params);
}
