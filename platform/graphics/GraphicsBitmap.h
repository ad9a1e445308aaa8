// Bitmaps of the graphics device, and those that the processor reads them back into.
#pragma once

#include "platform/ComObject.h"
#include "platform/graphics/GlDevice.h"

namespace platform {

class GraphicsBitmap : public ComObject<ID2D1Bitmap1> {
 public:
  GraphicsBitmap(GlDevice& device, D2D1_SIZE_U size, const D2D1_BITMAP_PROPERTIES1& properties);
  GraphicsBitmap(GlDevice& device, TextureRef texture, const D2D1_BITMAP_PROPERTIES1& properties);

  D2D1_SIZE_F GetSize() const override;
  D2D1_PIXEL_FORMAT GetPixelFormat() const override { return m_format; }
  D2D1_BITMAP_OPTIONS GetOptions() const override { return m_options; }
  HRESULT CopyFromMemory(const D2D1_RECT_U* to, const void* pixels, uint32_t pitch) override;
  HRESULT CopyFromBitmap(const D2D1_POINT_2U* to, ID2D1Bitmap1* source, const D2D1_RECT_U* from) override;
  HRESULT Map(D2D1_MAP_OPTIONS options, D2D1_MAPPED_RECT* mapped) override;
  HRESULT Unmap() override { return S_OK; }

  // Null for one that the processor reads.
  const TextureRef& GetTexture() const { return m_texture; }

 private:
  GlDevice& m_device;
  D2D1_SIZE_U m_size;
  D2D1_PIXEL_FORMAT m_format;
  D2D1_BITMAP_OPTIONS m_options;
  size_t m_pitch;
  TextureRef m_texture;
  std::shared_ptr<const BYTE> m_copy;  // of what the processor reads
};

// Runs what may throw and answers the number that callers get.
template <class Work>
HRESULT Answer(const Work& work) noexcept {
  try {
    work();
    return S_OK;
  } catch (const GraphicsError& error) {
    return error.result;
  } catch (const std::bad_alloc&) {
    return E_OUTOFMEMORY;
  } catch (...) {
    return E_FAIL;
  }
}

}  // namespace platform
