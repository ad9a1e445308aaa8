#include "platform/graphics/BuiltInEffects.h"

#include "platform/PixelBlocks.h"
#include "platform/graphics/BlurPixels.h"
#include "platform/graphics/ShaderEffect.h"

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

}  // namespace

EffectClass DescribeGaussianBlur() {
  return Describe<GaussianBlur>(
      1, {kFieldProperty<&GaussianBlur::deviation>, kFieldProperty<&GaussianBlur::optimization>,
          kFieldProperty<&GaussianBlur::borderMode>});
}

}  // namespace platform
