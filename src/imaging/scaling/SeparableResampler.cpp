#include "imaging/scaling/SeparableResampler.h"

#include "imaging/core/DIBFactory.h"
#include "imaging/scaling/SimdPasses.h"

bool ResampleSeparableSIMD(const CDIB& source, const CDIB& output, double sharpness, bool hueAdaptive,
                           const Progress& progress) {
  const int bits = source.GetBitCount();
  if ((bits != 24 && bits != 64) || output.GetBitCount() != bits) return false;
  const SIZE from = source.GetSize(), to = output.GetSize();
  if (from.cx == to.cx && from.cy == to.cy) return false;
  if (from.cx < 8 || from.cy < 8 || to.cx < 8 || to.cy < 8) return false;
  if (!(sharpness >= 0 && sharpness <= 1.5)) return false;

  const auto crispness = static_cast<float>(sharpness);
  auto pass = bits == 24 ? SimdResamplePass24 : SimdResamplePass64;
  auto refine = bits == 24 ? SimdEnlargeRefine24 : SimdEnlargeRefine64;
  if (!pass(source, output, crispness, progress)) return false;
  bool isEnlarged = to.cx >= from.cx && to.cy >= from.cy;
  return !isEnlarged || refine(source, output, crispness, hueAdaptive, progress);
}

ResampleSIMDResult ResampleDIBSIMD(CDIBHandle* result, const CDIBHandle& source, SIZE size, double sharpness,
                                   bool hueAdaptive, const Progress& progress) {
  *result = {};
  if (!source || source->GetBitCount() != 24) return kResampleSIMDRefused;
  CDIBHandle output;
  if (int64_t{size.cx} * size.cy * 3 <= INT32_MAX) output = NewDIB({.width = size.cx, .height = size.cy});
  if (!output) return kResampleSIMDNoMemory;
  if (!ResampleSeparableSIMD(*source, *output, sharpness, hueAdaptive, progress)) return kResampleSIMDRefused;
  *result = output;
  return kResampleSIMDDone;
}
