/*
 * Turns the settings of a development into settings for the plane denoiser and runs it on the
 * planes of an image. Greys go through directly in their own depth. Coloured pixels are split into
 * 16 bit planes of luma, cb and cr, denoised one after the other and merged again. Each step hands
 * on an empty handle when it fails or is stopped, and that ends the whole run.
 */
#include "develop/detail/PyramidNLMDenoise.h"

#include <algorithm>
#include <cmath>

#include "develop/detail/CompandedYCbCr.h"
#include "develop/detail/PlaneDenoiser.h"
#include "filters/blur/GreyRows.h"
#include "imaging/core/DIBFactory.h"

namespace {

// Settings come from documents; what is no number counts as 0.
float NotBelowZero(float value) { return value > 0 ? value : 0; }

// How strong the noise is in an image of that scale.
float GetNoise(float amount, float scale) {
  // The amount counts squared, and a scale above 1 adds nothing: an amount of 0.5 at a scale of
  // 0.25 gives 0.25 * 0.5 = 0.125.
  amount = NotBelowZero(amount);
  return amount * amount * std::min(std::sqrt(NotBelowZero(scale)), 1.0F);
}

PlaneDenoising ForLuma(const PyramidNLMDenoiseFields& params) {
  // A strength of 0 still blends in 0.1. The radius stays at 2 until the noise exceeds 0.25; noise
  // of 0.64 gives 3.2.
  const float noise = GetNoise(params.m_fLuma, params.m_fScale);
  return {.level = {.plane = NLMPlane::kLuma,
                    .similarity = noise,
                    .blend = NotBelowZero(0.65F * params.m_fLumaStrength + 0.1F),
                    .radius = std::max(4 * std::sqrt(noise), 2.0F)},
          .median = std::min(2 * noise, 1.0F)};
}
PlaneDenoising ForChroma(const PyramidNLMDenoiseFields& params) {
  // For the same noise, colours get twice the similarity of luma and a larger blend, 1 at full
  // strength, but only half the median.
  const float noise = GetNoise(params.m_fColor, params.m_fScale);
  return {.level = {.plane = NLMPlane::kChroma,
                    .similarity = 2 * noise,
                    .blend = NotBelowZero(0.65F * params.m_fColorStrength + 0.35F),
                    .radius = std::max(4 * std::sqrt(noise), 2.0F)},
          .median = std::min(noise, 1.0F)};
}

// Detail that is shown is this much stronger than in the picture.
constexpr int kDetailGain = 5;

CDIBHandle DenoiseGreys(const CDIBHandle& source, const CPyramidNLMDenoiseParams& params) {
  const Progress progress = params;
  CDIBHandle result = NLMDenoisePlane(source, ForLuma(params), progress);
  if (!result || !params.m_nShowLumaDetail) return result;
  // Showing detail overwrites the image it is given. When the denoiser had nothing to do, that
  // would be the caller's source, so it is copied first unless work in place is wanted.
  if (result == source && !params.m_bInPlace) result = CDIBFactory::GetInstance()->CopyDIB(source);
  return result && ShowFinestDetail(result, 0, kDetailGain, progress.Step(1, 1)) ? result : CDIBHandle();
}

template <class Pixel>
CDIBHandle DenoiseColors(const CDIBHandle& source, const CPyramidNLMDenoiseParams& params) {
  const Progress progress = params;
  const DIBShape shape = {
      .width = source->GetWidth(), .height = source->GetHeight(), .bits = 16, .grey16 = true};
  CDIBHandle luma = NewDIB(shape), cb = NewDIB(shape), cr = NewDIB(shape);
  if (!luma || !cb || !cr) return {};
  const CCompandedYCbCr companded;
  auto row = [](const CDIBHandle& plane, int y) { return GreyRow<Grey16>(*plane, y); };
  if (!ParallelRows(LoopWithShare(*source, progress.Step(0, 0.2)), [&](int y, int) {
        companded.SplitRow(PixelRow<Pixel>(*source, y), row(luma, y), row(cb, y), row(cr, y), shape.width);
      }))
    return {};

  luma = NLMDenoisePlane(luma, ForLuma(params), progress.Step(0.2, 0.4));
  if (luma) cb = NLMDenoisePlane(cb, ForChroma(params), progress.Step(0.4, 0.6));
  if (luma && cb) cr = NLMDenoisePlane(cr, ForChroma(params), progress.Step(0.6, 0.8));
  if (!luma || !cb || !cr) return {};
  if (params.m_nShowLumaDetail || params.m_nShowColorDetail) {
    // Both ends are the same, so this step takes no share of the progress.
    const Progress here = progress.Step(0.8, 0.8);
    // A gain of 0 flattens a plane to mid grey. With only luma detail asked for, the colour planes
    // therefore lose all their content, and the other way round.
    const int colorGain = params.m_nShowColorDetail ? kDetailGain : 0;
    if (!ShowFinestDetail(luma, 0, params.m_nShowLumaDetail ? kDetailGain : 0, here) ||
        !ShowFinestDetail(cb, 0, colorGain, here) || !ShowFinestDetail(cr, 0, colorGain, here))
      return {};
  }

  // Up to here the source was only read, so a run that stops earlier leaves it unchanged even in
  // place. From here on, source and output rows may be the same memory, which MergeRow has to cope
  // with.
  CDIBHandle output = params.m_bInPlace ? source : NewDIB(source->GetShape());
  if (!output) return {};
  bool done = ParallelRows(LoopWithShare(*source, progress.Step(0.8, 1)), [&](int y, int) {
    Pixel* to = PixelRow<Pixel>(*output, y);
    if constexpr (std::is_same_v<Pixel, Bgr24>)
      companded.MergeRow(row(luma, y), row(cb, y), row(cr, y), to, shape.width, y);
    else
      companded.MergeRow(row(luma, y), row(cb, y), row(cr, y), PixelRow<Pixel>(*source, y), to, shape.width);
  });
  return done ? output : CDIBHandle();
}

}  // namespace

CDIBHandle CPyramidNLMDenoise::Process(const CDIBHandle& source, const CFilterParams* allParams) {
  const CPyramidNLMDenoiseParams& params = Own(allParams);
  switch (source->GetPixelFormat()) {
    case kFormatGrey8:
    case kFormatGrey16: return DenoiseGreys(source, params);
    case kFormat24: return DenoiseColors<Bgr24>(source, params);
    case kFormat64: return DenoiseColors<Rgba64>(source, params);
    default: return source;
  }
}
