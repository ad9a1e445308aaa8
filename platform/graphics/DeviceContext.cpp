// The factory of all drawing, its devices and their contexts.
#include <algorithm>
#include <cmath>

#include "platform/graphics/Adapters.h"
#include "platform/graphics/Brushes.h"
#include "platform/graphics/EffectGraph.h"
#include "platform/graphics/Effects.h"
#include "platform/graphics/Frames.h"
#include "platform/graphics/GraphicsBitmap.h"
#include "platform/graphics/SwapChain.h"

namespace platform {
namespace {

// Drawing calls return nothing, so the first failure is kept in m_result until EndDraw; later
// calls are still carried out. Rectangles, lines and masks become images through Fill and then go
// the same way as images, through Draw onto the target.
class DeviceContext : public ComObject<ID2D1DeviceContext> {
 public:
  // The classes are shared with the factory, not copied: an effect registered later is known here
  // as well.
  DeviceContext(const AdapterInfo& adapter, std::shared_ptr<EffectClasses> classes)
      : m_home{*adapter.device, std::move(classes)}, m_has16Bits(adapter.has16Bits) {}

  void SetUnitMode(D2D1_UNIT_MODE) override {}  // every size is in pixels as it is
  uint32_t GetMaximumBitmapSize() const override { return m_home.device.GetMaxSize(); }
  BOOL IsBufferPrecisionSupported(D2D1_BUFFER_PRECISION precision) const override {
    return precision != D2D1_BUFFER_PRECISION_16BPC_UNORM || m_has16Bits;
  }

  HRESULT CreateBitmap(D2D1_SIZE_U size, const void* pixels, uint32_t pitch,
                       const D2D1_BITMAP_PROPERTIES1* properties, ID2D1Bitmap1** bitmap) override {
    *bitmap = nullptr;
    return Answer([&] {
      ComPtr<GraphicsBitmap> made(new GraphicsBitmap(m_home.device, size, *properties));
      // If copying fails, the new bitmap is released and the caller is left with null.
      if (pixels) Check(made->CopyFromMemory(nullptr, pixels, pitch));
      *bitmap = made.Detach();
    });
  }

  HRESULT CreateBitmap(D2D1_SIZE_U size, const void* pixels, uint32_t pitch,
                       const D2D1_BITMAP_PROPERTIES* properties, ID2D1Bitmap** bitmap) override {
    // What only the newer structure has stays at its default.
    const D2D1_BITMAP_PROPERTIES1 plain = {properties->pixelFormat, properties->dpiX, properties->dpiY};
    ComPtr<ID2D1Bitmap1> made;
    HRESULT result = CreateBitmap(size, pixels, pitch, &plain, made.Put());
    *bitmap = made.Detach();
    return result;
  }
  HRESULT CreateBitmapFromDxgiSurface(IDXGISurface* surface, const D2D1_BITMAP_PROPERTIES1* properties,
                                      ID2D1Bitmap1** bitmap) override {
    *bitmap = nullptr;
    const TextureRef texture = GetTexture(surface);
    // The format tested is the one in the properties, not the surface's own.
    if (!texture || properties->pixelFormat.format != DXGI_FORMAT_B8G8R8A8_UNORM) return E_INVALIDARG;
    return Answer([&] { *bitmap = new GraphicsBitmap(m_home.device, texture, *properties); });
  }

  HRESULT CreateEffect(const GUID& effectId, ID2D1Effect** effect) override {
    *effect = nullptr;
    return Answer([&] { *effect = new Effect(m_home, effectId); });
  }

  HRESULT CreateImageBrush(ID2D1Image* image, const D2D1_IMAGE_BRUSH_PROPERTIES* properties,
                           ID2D1ImageBrush** brush) override {
    *brush = image ? NewImageBrush(image, *properties).Detach() : nullptr;
    return image ? S_OK : E_INVALIDARG;
  }
  HRESULT CreateBitmapBrush(ID2D1Bitmap* bitmap, ID2D1BitmapBrush** brush) override {
    *brush = bitmap ? NewBitmapBrush(bitmap).Detach() : nullptr;
    return bitmap ? S_OK : E_INVALIDARG;
  }

  HRESULT CreateSolidColorBrush(const D2D1_COLOR_F& color, ID2D1SolidColorBrush** brush) override {
    *brush = nullptr;
    auto byte = [&](float part) { return static_cast<BYTE>(std::clamp(part, 0.0f, 1.0f) * 255 + 0.5f); };
    // Multiplied by alpha first, then limited and rounded. Red 1 at alpha 0.5 gives 0.5 * 255 +
    // 0.5, so the pixel is 0, 0, 128, 128.
    const BYTE pixel[] = {byte(color.b * color.a), byte(color.g * color.a), byte(color.r * color.a),
                          byte(color.a)};
    const D2D1_BITMAP_PROPERTIES kind = {{DXGI_FORMAT_B8G8R8A8_UNORM, D2D1_ALPHA_MODE_PREMULTIPLIED}};
    ComPtr<ID2D1Bitmap> bitmap;
    HRESULT result = CreateBitmap({1, 1}, pixel, sizeof(pixel), &kind, bitmap.Put());
    if (SUCCEEDED(result)) *brush = NewSolidColorBrush(bitmap.Get()).Detach();
    return result;
  }

  void BeginDraw() override {}
  // Hands out the kept failure and forgets it, so that the next drawing starts afresh; Flush
  // reports it but leaves it in place.
  HRESULT EndDraw(D2D1_TAG*, D2D1_TAG*) override { return std::exchange(m_result, S_OK); }
  HRESULT Flush(D2D1_TAG*, D2D1_TAG*) override { return m_result; }

  void SetTarget(ID2D1Image* image) override {
    // Null takes the target away without an error. Another kind of image, or a bitmap without a
    // texture, takes it away too, but is reported by EndDraw.
    auto* bitmap = dynamic_cast<GraphicsBitmap*>(image);
    m_target = ComPtr<GraphicsBitmap>::Share(bitmap && bitmap->GetTexture() ? bitmap : nullptr);
    if (image && !m_target) Keep(E_INVALIDARG);
  }
  // The copy adds a reference, which passes to the caller; m_target keeps its own.
  void GetTarget(ID2D1Image** image) const override { *image = ComPtr<GraphicsBitmap>(m_target).Detach(); }

  void Clear(const D2D1_COLOR_F* color) override {
    D2D1_COLOR_F c = color ? *color : D2D1_COLOR_F{};
    // The colour comes straight and is cleared premultiplied: 1, 0, 0 at alpha 0.5 becomes 0.5, 0,
    // 0, 0.5. TargetTexture is called within Answer, as it throws when there is no target.
    Keep(Answer([&] { m_home.device.Clear(TargetTexture(), {c.r * c.a, c.g * c.a, c.b * c.a, c.a}); }));
  }

  void SetTransform(const D2D1_MATRIX_3X2_F& matrix) override { m_transform = matrix; }
  void GetTransform(D2D1_MATRIX_3X2_F* matrix) const override { *matrix = m_transform; }
  void SetAntialiasMode(D2D1_ANTIALIAS_MODE) override {}

  void FillRectangle(const D2D1_RECT_F& rect, ID2D1Brush* brush) override {
    Keep(Answer([&] {
      Draw(Fill(m_home, {.brush = brush, .transform = m_transform, .filled = rect}).Get(), nullptr);
    }));
  }
  void DrawLine(D2D1_POINT_2F from, D2D1_POINT_2F to, ID2D1Brush* brush, float width) override {
    // The line is a rectangle along the x axis, as long as the line and half its width to either
    // side. From 10, 10 to 13, 14 the length is 5 and the matrix begins with 0.6, 0.8, so that the
    // point 5, 0 lands on 13, 14. The caller's transform stands second in the product and so acts
    // after the turn.
    const float x = to.x - from.x, y = to.y - from.y, length = std::hypot(x, y), half = width / 2;
    const D2D1_MATRIX_3X2_F transform = m_transform;
    // A rectangle that is turned to where the line lies.
    m_transform =
        D2D1_MATRIX_3X2_F{x / length, y / length, -y / length, x / length, from.x, from.y} * transform;
    // With a length of 0 the matrix came from dividing by 0 and mustn't be used. The caller's
    // transform is put back either way.
    if (length > 0) FillRectangle({0, -half, length, half}, brush);
    m_transform = transform;
  }
  void DrawRectangle(const D2D1_RECT_F& r, ID2D1Brush* brush, float width) override {
    // Half of the width lies outside the rectangle and half inside. The strips above and below
    // take the corners and the sides fit between them, so that a translucent brush doesn't cover
    // the corners twice. For 0, 0, 10, 10 and a width of 2, the upper strip is -1, -1, 11, 1 and
    // the left one -1, 1, 1, 9.
    const float half = width / 2;
    FillRectangle({r.left - half, r.top - half, r.right + half, r.top + half}, brush);
    FillRectangle({r.left - half, r.bottom - half, r.right + half, r.bottom + half}, brush);
    FillRectangle({r.left - half, r.top + half, r.left + half, r.bottom - half}, brush);
    FillRectangle({r.right - half, r.top + half, r.right + half, r.bottom - half}, brush);
  }
  void FillOpacityMask(ID2D1Bitmap* mask, ID2D1Brush* brush, const D2D1_RECT_F* destination,
                       const D2D1_RECT_F* source) override {
    Keep(Answer([&] {
      // To Fill a null mask means a plain rectangle, so it has to be refused here.
      if (!mask) throw GraphicsError{E_INVALIDARG};
      // Without either rectangle the whole mask is filled at its own size, from 0, 0 on, before
      // the transform.
      const D2D1_SIZE_F size = mask->GetSize();
      const D2D1_RECT_F all = {0, 0, size.width, size.height};
      Draw(Fill(m_home, {.brush = brush,
                         .transform = m_transform,
                         .filled = destination ? *destination : all,
                         .mask = mask,
                         .maskPart = source ? *source : all})
               .Get(),
           nullptr);
    }));
  }
  void DrawImage(ID2D1Image* image, const D2D1_POINT_2F* offset, const D2D1_RECT_F* part,
                 D2D1_INTERPOLATION_MODE, D2D1_COMPOSITE_MODE) override {
    Keep(Answer([&] {
      // An offset isn't supported and is reported by EndDraw, as a null image is.
      if (!image || offset) throw GraphicsError{E_INVALIDARG};
      Draw(image, part);
    }));
  }

 private:
  // Throws instead of returning null, so calls belong inside Answer. The reference holds only
  // while m_target keeps the bitmap.
  const Texture& TargetTexture() const {
    if (!m_target) throw GraphicsError{E_FAIL};
    return *m_target->GetTexture();
  }
  void Draw(ID2D1Image* image, const D2D1_RECT_F* part) {
    // Without a part, a square of 1048576 pixels a side stands for the whole; it starts at 0, 0,
    // so what lies at negative places isn't in it.
    constexpr D2D1_RECT_F kAll = {0, 0, 1 << 20, 1 << 20};
    DrawImageOn(m_home.device, image, TargetTexture(), RoundOutward(part ? *part : kAll));
  }
  // The first failure stays, as those after it may merely follow from it.
  void Keep(HRESULT result) {
    if (SUCCEEDED(m_result)) m_result = result;
  }

  EffectHome m_home;
  bool m_has16Bits;
  ComPtr<GraphicsBitmap> m_target;
  D2D1_MATRIX_3X2_F m_transform = {1, 0, 0, 1, 0, 0};
  HRESULT m_result = S_OK;
};

class Device : public ComObject<ID2D1Device> {
 public:
  Device(AdapterInfo adapter, std::shared_ptr<EffectClasses> classes)
      : m_adapter(std::move(adapter)), m_classes(std::move(classes)) {}

  HRESULT CreateDeviceContext(D2D1_DEVICE_CONTEXT_OPTIONS, ID2D1DeviceContext** context) override {
    *context = new DeviceContext(m_adapter, m_classes);
    return S_OK;
  }

 private:
  AdapterInfo m_adapter;
  std::shared_ptr<EffectClasses> m_classes;
};

// Where the text names the property; properties are numbered in that order.
size_t FindProperty(std::u16string_view xml, const char16_t* name) {
  // The quotes belong to what is sought, so that a name isn't found as the beginning of a longer
  // one. The text must use single quotes and no spaces around the equals sign; otherwise the
  // answer is npos.
  return xml.find(u"name='" + std::u16string(name) + u"'");
}

// Owns the one collection of effect classes, which its devices and their contexts share and which
// lives on as long as one of them does.
class Factory : public ComObject<ID2D1Factory1> {
 public:
  HRESULT CreateDevice(IDXGIDevice* dxgiDevice, ID2D1Device** device) override {
    *device = nullptr;
    // Only a device of our own class carries the adapter's details that are needed here; null and
    // foreign ones fail the cast.
    auto* own = dynamic_cast<GraphicsDevice*>(dxgiDevice);
    if (!own) return E_INVALIDARG;
    *device = new Device(own->GetInfo(), m_classes);
    return S_OK;
  }

  HRESULT RegisterEffectFromString(const GUID& effectId, const char16_t* xml,
                                   const D2D1_PROPERTY_BINDING* bindings, uint32_t bindingCount,
                                   HRESULT (*create)(IUnknown** effect)) override {
    if (!xml || !create) return E_INVALIDARG;
    return Answer([&] {
      std::u16string_view text = xml;
      EffectClass effect = {.properties = {bindings, bindings + bindingCount}, .create = create};
      constexpr std::u16string_view kInput = u"<Input ";
      // Each input tag in the text counts as one input. The space at the end of the sought text
      // keeps a tag such as <Inputs> from being counted.
      for (size_t at = 0; (at = text.find(kInput, at)) != text.npos; at += kInput.size()) ++effect.inputs;
      // Must come before the sorting: names that are missing would share the place npos and have
      // no order among themselves.
      for (auto& property : effect.properties)
        if (FindProperty(text, property.propertyName) == text.npos) throw GraphicsError{E_INVALIDARG};
      // Callers may list bindings in any order, but values are set by number. If the text names A
      // before B and the bindings come as B, A, then A still gets number 0.
      std::sort(effect.properties.begin(), effect.properties.end(), [&](auto& a, auto& b) {
        return FindProperty(text, a.propertyName) < FindProperty(text, b.propertyName);
      });
      m_classes->Register(effectId, std::move(effect));
    });
  }

 private:
  std::shared_ptr<EffectClasses> m_classes = std::make_shared<EffectClasses>();
};

}  // namespace
}  // namespace platform

HRESULT D2D1CreateFactory(D2D1_FACTORY_TYPE, const GUID& iid, const D2D1_FACTORY_OPTIONS*, void** factory) {
  // Holds the factory during the query. Afterwards the caller's reference keeps it alive, or it is
  // deleted if the interface was refused.
  platform::ComPtr<platform::Factory> made(new platform::Factory);
  return made->QueryInterface(iid, factory);
}
