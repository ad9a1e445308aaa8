// A row of pixels blended onto another, each with an opacity of its own.
#pragma once

#include "imaging/compositing/BlendModes.h"
#include "imaging/core/Pixels.h"
#include "imaging/processing/RandomSequence.h"

struct RowBlend {
  BlendMode mode = BlendMode::Normal;
  AlphaHandling alpha = AlphaHandling::KeepAlpha;
  const int32_t* modeWeight = nullptr;
};

// The same as BlendNormalPixel8 and BlendPixelAlpha8, or their likes for 16 bits, for each of `count` pixels.
// Dissolve draws from the sequence.
void BlendRow(Grey8* to, const Grey8* from, const uint8_t* opacities, int count, const RowBlend& how,
              RandomSequence& random);
void BlendRow(Bgr24* to, const Bgr24* from, const uint8_t* opacities, int count, const RowBlend& how,
              RandomSequence& random);
void BlendRow(Bgra32* to, const Bgra32* from, const uint8_t* opacities, int count, const RowBlend& how,
              RandomSequence& random);
void BlendRow(Grey16* to, const Grey16* from, const WORD* opacities, int count, const RowBlend& how,
              RandomSequence& random);
void BlendRow(Rgba64* to, const Rgba64* from, const WORD* opacities, int count, const RowBlend& how,
              RandomSequence& random);

// Greys through a mask, rounded to the nearest.
void MixGreyRow(uint8_t* to, const uint8_t* from, const uint8_t* mask, int count);
// The same with 16 bits, cut off: a full mask leaves a trace.
void MixGreyRow(WORD* to, const WORD* from, const WORD* mask, int count);
