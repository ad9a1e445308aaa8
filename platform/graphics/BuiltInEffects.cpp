/*
 * Draws the Gaussian blur on the processor as an effect with a single node: the input's rows are
 * opened for reading and the result's for replacing, and BlurPixels goes from one to the other
 * with the deviation, which is property 0.
 */
#include "platform/graphics/BuiltInEffects.h"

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
    // The input's size is given for both pictures, so the result has to be as large as the input.
    BlurPixels(device.GetRows(input, GlDevice::Rows::Read), device.GetRows(result, GlDevice::Rows::Replace),
               input.GetSize(), deviation);
  }

  // The properties.
  float deviation = 3;
  uint32_t optimization = 1;
  uint32_t borderMode = D2D1_BORDER_MODE_SOFT;
};

}  // namespace

EffectClass DescribeGaussianBlur() {
  return Describe<GaussianBlur>(
      1, {kFieldProperty<&GaussianBlur::deviation>, kFieldProperty<&GaussianBlur::optimization>,
          kFieldProperty<&GaussianBlur::borderMode>});
}

}  // namespace platform
