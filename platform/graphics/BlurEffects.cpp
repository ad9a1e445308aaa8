/*
 * Runs the Gaussian and the directional blur as effects whose work is done on the processor. A
 * shared base puts itself into the graph as the single node; when it is drawn, it fetches the rows
 * of both pictures and leaves the blurring to a virtual step, where the two kinds differ. The
 * settings are plain fields, made into numbered properties by the describing functions at the end.
 */
#include "platform/graphics/BlurEffects.h"

#include "platform/graphics/BlurPixels.h"
#include "platform/graphics/LineBlur.h"
#include "platform/graphics/ShaderEffect.h"

namespace platform {
namespace {

// A blur takes all of a picture, on the processor.
class Blur : public ComObject<ID2D1EffectImpl, OwnDrawing> {
 public:
  HRESULT Initialize(ID2D1EffectContext*, ID2D1TransformGraph* graph) override {
    return graph->SetSingleTransformNode(this);
  }
  HRESULT PrepareForRender(D2D1_CHANGE_TYPE) override { return S_OK; }
  HRESULT SetGraph(ID2D1TransformGraph*) override { return E_NOTIMPL; }

  void Draw(GlDevice& device, const Texture& input, const Texture& result) const override {
    // Refused before rows are fetched or anything is written to the result.
    if (input.GetKind() == TexelKind::Float4Opaque) throw GraphicsError{E_INVALIDARG};
    // From a copy, so that the input stays on the device for the shaders that read it as well.
    const auto pixels = device.GetCopy(input);
    // PixelRows takes a pointer that can be written through, hence the cast; these rows serve as
    // the source and mustn't be changed.
    const PixelRows rows = {const_cast<BYTE*>(pixels.get()), input.GetPitch(), input.GetKind()};
    DrawRows(rows, device.GetRows(result, GlDevice::Rows::Replace), input.GetSize());
  }

  // The properties.
  float deviation = 3;
  uint32_t optimization = 1;
  uint32_t borderMode = D2D1_BORDER_MODE_SOFT;

 private:
  virtual void DrawRows(const PixelRows& source, const PixelRows& result, D2D1_SIZE_U size) const = 0;
};

class GaussianBlur : public Blur {
  void DrawRows(const PixelRows& source, const PixelRows& result, D2D1_SIZE_U size) const override {
    BlurPixels(source, result, size, deviation);
  }
};

class DirectionalBlur : public Blur {
 public:
  float angle = 0;

 private:
  void DrawRows(const PixelRows& source, const PixelRows& result, D2D1_SIZE_U size) const override {
    BlurAlongLine(source, result, size, {.deviation = deviation, .degrees = angle});
  }
};

}  // namespace

EffectClass DescribeGaussianBlur() {
  return Describe<GaussianBlur>(
      1, {kFieldProperty<&GaussianBlur::deviation>, kFieldProperty<&GaussianBlur::optimization>,
          kFieldProperty<&GaussianBlur::borderMode>});
}

EffectClass DescribeDirectionalBlur() {
  // The place in the list is the property's number: the angle is 1 here, which moves the
  // optimization to 2 and the border mode to 3.
  return Describe<DirectionalBlur>(
      1, {kFieldProperty<&DirectionalBlur::deviation>, kFieldProperty<&DirectionalBlur::angle>,
          kFieldProperty<&DirectionalBlur::optimization>, kFieldProperty<&DirectionalBlur::borderMode>});
}

}  // namespace platform
