#include "platform/graphics/BuiltInEffects.h"

#include <cstring>

#include "platform/PixelBlocks.h"
#include "platform/graphics/BlurPixels.h"

namespace platform {
namespace {

class GaussianBlur : public ComObject<ID2D1EffectImpl, OwnDrawing> {
 public:
  HRESULT Initialize(ID2D1EffectContext*, ID2D1TransformGraph* graph) override {
    return graph->SetSingleTransformNode(this);
  }
  HRESULT PrepareForRender(D2D1_CHANGE_TYPE) override { return S_OK; }
  HRESULT SetGraph(ID2D1TransformGraph*) override { return E_NOTIMPL; }

  void Draw(GlDevice& device, const Texture& input, const Texture& result) const override {
    if (input.GetKind() == TexelKind::Float4Opaque) throw GraphicsError{E_INVALIDARG};
    D2D1_SIZE_U size = input.GetSize();
    RECT all = {0, 0, static_cast<LONG>(size.width), static_cast<LONG>(size.height)};
    Pixels from(input), to(result);
    device.Read(input, all, from.rows.first, from.rows.pitch);
    BlurPixels(from.rows, to.rows, size, deviation);
    device.Write(result, all, to.rows.first, to.rows.pitch);
  }

  // The properties.
  float deviation = 3;
  uint32_t optimization = 1;
  uint32_t borderMode = D2D1_BORDER_MODE_SOFT;

 private:
  struct Pixels {
    explicit Pixels(const Texture& texture)
        : rows{NewPixels(texture.GetBytes()), BytesOf(texture.GetKind()) * texture.GetSize().width,
               texture.GetKind()} {
      if (!rows.first) throw GraphicsError{E_OUTOFMEMORY};
    }
    ~Pixels() { DeletePixels(rows.first); }
    Pixels(const Pixels&) = delete;
    Pixels& operator=(const Pixels&) = delete;

    PixelRows rows;
  };
};

template <auto kValue>
constexpr D2D1_PROPERTY_BINDING kBinding = {
    nullptr,
    [](IUnknown* effect, const BYTE* data, uint32_t size) {
      auto& value = static_cast<GaussianBlur*>(static_cast<ID2D1EffectImpl*>(effect))->*kValue;
      if (size != sizeof(value)) return E_INVALIDARG;
      std::memcpy(&value, data, size);
      return S_OK;
    },
    [](const IUnknown* effect, BYTE* data, uint32_t size, uint32_t*) {
      auto& value = static_cast<const GaussianBlur*>(static_cast<const ID2D1EffectImpl*>(effect))->*kValue;
      if (size != sizeof(value)) return E_INVALIDARG;
      std::memcpy(data, &value, size);
      return S_OK;
    }};

}  // namespace

EffectClass DescribeGaussianBlur() {
  return {.properties = {kBinding<&GaussianBlur::deviation>, kBinding<&GaussianBlur::optimization>,
                         kBinding<&GaussianBlur::borderMode>},
          .inputs = 1,
          .create = [](IUnknown** effect) {
            *effect = static_cast<ID2D1EffectImpl*>(new GaussianBlur);
            return S_OK;
          }};
}

}  // namespace platform
