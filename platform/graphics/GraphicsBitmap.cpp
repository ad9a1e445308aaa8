/*
 * Keeps a bitmap either as a texture of the device or, with the CPU_READ option, as memory that
 * pixels are read back into. A readable bitmap starts with neither texture nor copy:
 * CopyFromBitmap fetches the pixels of another bitmap's texture into m_copy, and Map then hands
 * out that memory, so the copy must come before the map. Copying and writing report failures by
 * throwing GraphicsError, which Answer turns into a result, while the constructors let it through
 * to whoever creates the bitmap.
 */
#include "platform/graphics/GraphicsBitmap.h"

#include "platform/graphics/Frames.h"

namespace platform {
namespace {

TexelKind KindOf(const D2D1_BITMAP_PROPERTIES1& properties) {
  // Float pixels pass only with alpha ignored and no options set; any other use of that format
  // throws.
  const bool isTable = properties.pixelFormat.alphaMode == D2D1_ALPHA_MODE_IGNORE &&
                       properties.bitmapOptions == D2D1_BITMAP_OPTIONS_NONE;
  switch (properties.pixelFormat.format) {
    case DXGI_FORMAT_R32G32B32A32_FLOAT:
      return isTable ? TexelKind::Float4Opaque : throw GraphicsError{E_INVALIDARG};
    case DXGI_FORMAT_A8_UNORM: return TexelKind::Alpha8;
    case DXGI_FORMAT_B8G8R8A8_UNORM: return TexelKind::Bgra8;
    case DXGI_FORMAT_R16G16B16A16_UNORM: return TexelKind::Rgba16;
    default: throw GraphicsError{E_INVALIDARG};
  }
}

// The area of the bitmap that callers name; none is all of it.
RECT Within(const D2D1_RECT_U* area, D2D1_SIZE_U size) {
  D2D1_RECT_U r = area ? *area : D2D1_RECT_U{0, 0, size.width, size.height};
  // Checked before the casts to LONG. Empty areas are refused as well, so a bitmap without pixels
  // fails here even when no area is named.
  if (r.left >= r.right || r.top >= r.bottom || r.right > size.width || r.bottom > size.height)
    throw GraphicsError{E_INVALIDARG};
  return {static_cast<LONG>(r.left), static_cast<LONG>(r.top), static_cast<LONG>(r.right),
          static_cast<LONG>(r.bottom)};
}

}  // namespace

GraphicsBitmap::GraphicsBitmap(GlDevice& device, D2D1_SIZE_U size, const D2D1_BITMAP_PROPERTIES1& properties)
    : m_device(device), m_size(size), m_format(properties.pixelFormat), m_options(properties.bitmapOptions) {
  TexelKind kind = KindOf(properties);
  m_pitch = BytesOf(kind) * size.width;
  if (!(m_options & D2D1_BITMAP_OPTIONS_CPU_READ)) {
    m_texture = device.NewTexture(size, kind);
    return;
  }
  // No texture is made on this path, so empty sizes are refused here.
  if (!size.width || !size.height) throw GraphicsError{E_INVALIDARG};
}

// Members are initialised in the order of their declaration, so m_texture must stay declared after
// m_size and m_pitch: it moves away the texture that both ask.
GraphicsBitmap::GraphicsBitmap(GlDevice& device, TextureRef texture,
                               const D2D1_BITMAP_PROPERTIES1& properties)
    : m_device(device),
      m_size(texture->GetSize()),
      m_format(properties.pixelFormat),
      m_options(properties.bitmapOptions),
      m_pitch(texture->GetPitch()),
      m_texture(std::move(texture)) {}

D2D1_SIZE_F GraphicsBitmap::GetSize() const {
  return {static_cast<float>(m_size.width), static_cast<float>(m_size.height)};
}

HRESULT GraphicsBitmap::CopyFromMemory(const D2D1_RECT_U* to, const void* pixels, uint32_t pitch) {
  return Answer([&] {
    if (!m_texture || !pixels) throw GraphicsError{E_INVALIDARG};
    m_device.Write(*m_texture, Within(to, m_size), pixels, pitch);
  });
}

HRESULT GraphicsBitmap::CopyFromBitmap(const D2D1_POINT_2U* to, ID2D1Bitmap1* source,
                                       const D2D1_RECT_U* from) {
  return Answer([&] {
    auto* other = dynamic_cast<GraphicsBitmap*>(source);
    // Only whole copies count: the target point is absent or 0, 0, the area is the full bitmap,
    // and both sizes agree. A source of another class gives null and ends the test first.
    const bool isWhole = other && other->m_size == m_size && (!to || (!to->x && !to->y)) &&
                         SizeOf(Within(from, m_size)) == m_size;
    if (!isWhole || !other->m_texture || m_texture || other->m_format.format != m_format.format)
      throw GraphicsError{E_INVALIDARG};
    m_copy = other->m_device.GetCopy(*other->m_texture);
  });
}

HRESULT GraphicsBitmap::Map(D2D1_MAP_OPTIONS, D2D1_MAPPED_RECT* mapped) {
  // There is nothing to map until CopyFromBitmap has succeeded. The pointer relies on m_copy,
  // which the next copy replaces.
  if (!m_copy) return E_INVALIDARG;
  *mapped = {static_cast<uint32_t>(m_pitch), const_cast<BYTE*>(m_copy.get())};
  return S_OK;
}

}  // namespace platform
