/*
 * Uploads tables of values for shaders, as resource textures of custom effects or as a bitmap. The
 * three texture functions differ only in the texel layout that they pass to CreateOrUpdate, which
 * makes the texture on the first call and overwrites its values on later ones. A table given as a
 * function is first sampled into floats and then takes the same path as one float per place.
 */
#include "d2d/LookupTextures.h"

#include <vector>

#include "d2d/Direct2DContextWrapper.h"
#include "d2d/Direct2DUtils.h"

namespace {

// `bytes` is the size of a whole texel and has to agree with the other two: four channels of
// 32-bit floats make 16.
struct Kind {
  D2D1_BUFFER_PRECISION precision;
  uint32_t channels, bytes;
};

HRESULT CreateOrUpdate(ID2D1EffectContext* context, const Kind& kind, const uint32_t (&size)[2],
                       const void* data, ResourceTextureRef& texture, const D2DPlace& place) {
  // A table of 256 by 16 texels of 16 bytes has a stride of 4096 and a count of 65536. Both are
  // 32-bit products, so the table has to stay below 4 GB.
  const uint32_t stride = size[0] * kind.bytes, count = stride * size[1];
  auto* bytes = static_cast<const uint8_t*>(data);
  HRESULT result;
  if (texture) {
    // The update covers the range from the origin up to `size`, which has to lie within the
    // texture as it was created.
    constexpr uint32_t kFirst[] = {0, 0};
    result = texture->Update(kFirst, size, &stride, 2, bytes, count);
  } else {
    // Clamping gives places outside the table the value of the nearest edge texel.
    constexpr D2D1_EXTEND_MODE kModes[] = {D2D1_EXTEND_MODE_CLAMP, D2D1_EXTEND_MODE_CLAMP};
    const D2D1_RESOURCE_TEXTURE_PROPERTIES properties = {
        size, 2, kind.precision, kind.channels, D2D1_FILTER_MIN_MAG_MIP_LINEAR, kModes};
    result = context->CreateResourceTexture(nullptr, &properties, bytes, &stride, count, texture.Put());
  }
  // Other success codes become S_OK too; failures are returned unchanged.
  return place.Succeeded(result) ? S_OK : result;
}

}  // namespace

HRESULT CreateOrUpdateResourceTextureLUT2D1(ID2D1EffectContext* context, uint32_t width, uint32_t height,
                                            const void* data, ResourceTextureRef& texture) {
  return CreateOrUpdate(context, {D2D1_BUFFER_PRECISION_32BPC_FLOAT, 1, 4}, {width, height}, data, texture,
                        {"Direct2DUtils", "CreateOrUpdateResourceTextureLUT2D1"});
}

HRESULT CreateOrUpdateResourceTextureLUT2D4(ID2D1EffectContext* context, uint32_t width, uint32_t height,
                                            const void* data, ResourceTextureRef& texture) {
  return CreateOrUpdate(context, {D2D1_BUFFER_PRECISION_32BPC_FLOAT, 4, 16}, {width, height}, data, texture,
                        {"Direct2DUtils", "CreateOrUpdateResourceTextureLUT2D4"});
}

HRESULT CreateOrUpdateResourceTextureLUT2D4Variant(ID2D1EffectContext* context, uint32_t width,
                                                   uint32_t height, const void* data,
                                                   ResourceTextureRef& texture) {
  // The shader reads each byte as a value from 0 to 1, so 255 arrives as 1.
  return CreateOrUpdate(context, {D2D1_BUFFER_PRECISION_8BPC_UNORM, 4, 4}, {width, height}, data, texture,
                        {"Direct2DUtils", "CreateOrUpdateResourceTextureLUT2D4"});
}

HRESULT CreateResourceTextureLUT2DFromFunction(ID2D1EffectContext* context, uint32_t width, uint32_t height,
                                               const std::function<float(float x, float y)>& function,
                                               ResourceTextureRef& texture) {
  // Dividing by one less than the width puts the last sample exactly at the end: a width of 5
  // gives 0, 0.25, 0.5, 0.75 and 1. A single column or row would divide by zero, so its step is 0.
  const float stepX = width > 1 ? 1.0f / static_cast<float>(width - 1) : 0;
  const float stepY = height > 1 ? 1.0f / static_cast<float>(height - 1) : 0;
  std::vector<float> values;
  values.reserve(size_t{width} * height);
  for (uint32_t y = 0; y < height; ++y)
    for (uint32_t x = 0; x < width; ++x)
      values.push_back(function(static_cast<float>(x) * stepX, static_cast<float>(y) * stepY));
  return CreateOrUpdateResourceTextureLUT2D1(context, width, height, values.data(), texture);
}

ComPtr<ID2D1Bitmap1> CreateFloatLUTBitmap(const std::shared_ptr<CDirect2DContextWrapper>& wrapper,
                                          const float* data, int count) {
  constexpr int kWidth = 256, kChannels = 4;
  // `count` is in floats, 1024 to a row: 16384 give 16 rows, and 1500 give one, with the rest left
  // out.
  const int height = count / kChannels / kWidth;
  if (!wrapper || !wrapper->GetDeviceContext() || !data || height < 1) return {};
  constexpr D2D1_BITMAP_PROPERTIES1 kTable = {
      {DXGI_FORMAT_R32G32B32A32_FLOAT, D2D1_ALPHA_MODE_IGNORE}, 0, 0, D2D1_BITMAP_OPTIONS_NONE, nullptr};
  ComPtr<ID2D1Bitmap1> bitmap;
  wrapper->GetDeviceContext()->CreateBitmap({kWidth, static_cast<uint32_t>(height)}, data,
                                            kWidth * kChannels * sizeof(float), &kTable, bitmap.Put());
  return bitmap;
}
