// Tables that shaders look values up in: rows one after the other, interpolated between, and continued beyond
// their ends. A texture that is there already gets the new values; it keeps its size. Failures are reported.
#pragma once

#include <functional>
#include <memory>

#include "platform/graphics/CustomEffects.h"

class CDirect2DContextWrapper;

using ResourceTextureRef = platform::ComPtr<ID2D1ResourceTexture>;

// One float for each place, four floats, and four bytes.
HRESULT CreateOrUpdateResourceTextureLUT2D1(ID2D1EffectContext* context, uint32_t width, uint32_t height,
                                            const void* data, ResourceTextureRef& texture);
HRESULT CreateOrUpdateResourceTextureLUT2D4(ID2D1EffectContext* context, uint32_t width, uint32_t height,
                                            const void* data, ResourceTextureRef& texture);
HRESULT CreateOrUpdateResourceTextureLUT2D4Variant(ID2D1EffectContext* context, uint32_t width,
                                                   uint32_t height, const void* data,
                                                   ResourceTextureRef& texture);

// The function's values for x and y from 0 to 1; y is 0 in a table of one row.
HRESULT CreateResourceTextureLUT2DFromFunction(ID2D1EffectContext* context, uint32_t width, uint32_t height,
                                               const std::function<float(float x, float y)>& function,
                                               ResourceTextureRef& texture);

// A table as an effect's input: 256 texels a row, each of four floats; the alpha counts as 1. Empty when
// there is less than one row, or when it can't be made.
platform::ComPtr<ID2D1Bitmap1> CreateFloatLUTBitmap(const std::shared_ptr<CDirect2DContextWrapper>& wrapper,
                                                    const float* data, int count);
