/*
 * Recolours a photo by a colour table that a provider, shared by all these effects, finds by its
 * number. SetDrawInfo fetches the image, turns it into a texture and sets it as input 1, so the
 * provider must be set before that.
 */
#include "d2d/effects/PhotoEffect.h"

#include "d2d/effects/ShaderFiles.h"
#include "imaging/core/DIB.h"

namespace {

// Not owned: whoever sets it keeps it alive while effects may ask it for tables.
IColorLUTProvider* g_provider = nullptr;

}  // namespace

void CD2DEffectPhotoEffect::SetLUTProvider(IColorLUTProvider* provider) { g_provider = provider; }

HRESULT CD2DEffectPhotoEffect::Initialize(ID2D1EffectContext* context, ID2D1TransformGraph* graph) {
  InitializeWith({}, context, graph);
  return S_OK;
}

HRESULT CD2DEffectPhotoEffect::SetDrawInfo(ID2D1DrawInfo* drawInfo) {
  HRESULT result = CustomEffect::SetDrawInfo(drawInfo);
  if (FAILED(result)) return result;  // which has been reported
  result = UpdateLUTResourceTexture();
  if (SUCCEEDED(result)) result = SetTable(1, m_table.Get());
  Here("SetDrawInfo").Succeeded(result);
  return result;
}

HRESULT CD2DEffectPhotoEffect::UpdateLUTResourceTexture() {
  const CDIBHandle image = g_provider ? g_provider->GetColorLUT(GetValues().ColorLUTID) : CDIBHandle();
  // Without a provider the handle is empty and ends here too. Other depths would not fit the three
  // or four bytes read for each pixel below.
  if (!image || (image->GetBitCount() != 24 && image->GetBitCount() != 32)) return E_FAIL;
  const D2D1_SIZE_U size = {static_cast<uint32_t>(image->GetWidth()),
                            static_cast<uint32_t>(image->GetHeight())};
  const size_t channels = static_cast<size_t>(image->GetBitCount()) / 8;
  std::vector<uint8_t> texels;
  texels.reserve(size_t{4} * size.width * size.height);
  // The row with the highest number comes first in the texture. Each row is fetched anew, so
  // padding at the end of a row does no harm.
  for (int y = image->GetHeight() - 1; y >= 0; --y) {
    const uint8_t* pixel = image->GetRow(y);
    // Swaps the first and third bytes and fills in a missing alpha: 10, 20, 30 becomes 30, 20, 10,
    // 255.
    for (uint32_t x = 0; x < size.width; ++x, pixel += channels)
      texels.insert(texels.end(), {pixel[2], pixel[1], pixel[0], channels == 4 ? pixel[3] : uint8_t{255}});
  }
  // A texture keeps its size, and the next table may have another.
  if (size != m_tableSize) m_table.Reset();
  m_tableSize = size;
  return CreateOrUpdateResourceTextureLUT2D4Variant(GetContext(), size.width, size.height, texels.data(),
                                                    m_table);
}
