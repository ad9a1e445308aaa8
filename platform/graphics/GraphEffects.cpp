/*
 * Scales, passes on and sums pictures as nodes of an effect graph. Each class gives a shader text;
 * Scale and ArithmeticComposite also send their settings to it as constants in PrepareForRender.
 * The same two can work without a shader: DrawInMemory hands the same settings to DrawScaled or
 * DrawSum, which return false for pictures they don't handle. Both ways have to give the same
 * picture, so a change to a formula here belongs in GraphPixels.cpp too. The Describe functions
 * tie the numbered properties to the fields.
 */
#include "platform/graphics/GraphEffects.h"

#include <algorithm>
#include <cmath>

#include "platform/graphics/Frames.h"
#include "platform/graphics/GraphPixels.h"
#include "platform/graphics/MemoryDrawing.h"
#include "platform/graphics/ShaderEffect.h"
#include "platform/graphics/ShaderText.h"

namespace platform {
namespace {

D2D1_RECT_F Scaled(const RECT& r, float x, float y) {
  auto real = [](LONG side) { return static_cast<float>(side); };
  return {real(r.left) * x, real(r.top) * y, real(r.right) * x, real(r.bottom) * y};
}

// Each pixel is the mean of a box around its place in the input: what lies beneath it or, where the picture
// grows, one pixel's size, which reads linearly between two. Outside the picture there is nothing to read.
constexpr char kScaleShader[] = R"(
layout(std140) uniform Constants { vec2 Step; };

vec4 Draw() {
  vec2 place = Position * Step, reach = 0.5 * max(Step, 1.0);
  vec2 low = vec2(Places[0].xy), high = vec2(Places[0].xy + Places[0].zw + 1);
  vec2 first = clamp(place - reach, low, high - 0.001), end = clamp(place + reach, low + 0.001, high);
  ivec2 from = ivec2(floor(first)), to = ivec2(ceil(end));
  vec4 sum = vec4(0.0);
  for (int y = from.y; y < to.y; ++y) {
    vec4 row = vec4(0.0);
    for (int x = from.x; x < to.x; ++x) {
      float share = min(end.x, float(x + 1)) - max(first.x, float(x));
      row += share * texelFetch(Pictures[0], ivec2(x, y) - Places[0].xy, 0);
    }
    sum += (min(end.y, float(y + 1)) - max(first.y, float(y))) * row;
  }
  vec2 size = end - first;
  return sum / (size.x * size.y);
}
)";

// The same where the picture grows, in half the time: such a box lies on four pixels at most.
constexpr char kGrowingShader[] = R"(
layout(std140) uniform Constants { vec2 Step; };

vec4 Draw() {
  vec2 place = Position * Step - 0.5, low = floor(place), second = place - low, first = 1.0 - second;
  ivec2 away = ivec2(low) - Here;
#define Row(y) (first.x * InputAt(0, away + ivec2(0, y)) + second.x * InputAt(0, away + ivec2(1, y)))
  return first.y * Row(0) + second.y * Row(1);
}
)";

class Scale : public ShaderEffect, public PassingNode, public MemoryDrawing {
 public:
  Scale() : ShaderEffect(1) {}

  bool PassesInputOn() const override { return scale.x == 1 && scale.y == 1; }
  std::string GetShader() const override {
    // Only when neither side shrinks is the box one pixel wide each way and within four pixels. A
    // scale of 2 by 0.5 needs the general shader.
    return scale.x >= 1 && scale.y >= 1 ? kGrowingShader : kScaleShader;
  }

  HRESULT PrepareForRender(D2D1_CHANGE_TYPE change) override {
    // Written as a negation so that NaN is refused too. The reciprocal is checked because a tiny
    // factor such as 1e-39 is finite while 1 divided by it is not, and GetStep needs it.
    for (float factor : {scale.x, scale.y})
      if (!(factor > 0) || !std::isfinite(factor) || !std::isfinite(1 / factor)) return E_INVALIDARG;
    HRESULT result = ShaderEffect::PrepareForRender(change);
    return SUCCEEDED(result) ? SetConstants(GetStep()) : result;
  }
  bool DrawInMemory(GlDevice& device, const GlDrawing& drawing) const override {
    return DrawScaled(device, drawing, GetStep());
  }
  bool IsForBytes() const override { return false; }

  // Goes back from output to input, with one pixel more on each side for the neighbours that are
  // mixed in. At scale 2, output pixel 10 has its middle at 5.25 in the input and takes from
  // pixels 4 and 5, although 10 / 2 is 5.
  HRESULT MapOutputRectToInputRects(const RECT* output, RECT* inputs, uint32_t) const override {
    const D2D1_RECT_F read = Scaled(*output, 1 / scale.x, 1 / scale.y);
    inputs[0] = RoundOutward({read.left - 1, read.top - 1, read.right + 1, read.bottom + 1});
    return S_OK;
  }
  // Nothing is promised to be opaque. An empty input stays empty, while one with pixels gets at
  // least one pixel each way, however small the scale.
  HRESULT MapInputRectsToOutputRect(const RECT* inputs, const RECT*, uint32_t, RECT* output,
                                    RECT* opaqueOutput) override {
    *output = *opaqueOutput = {};
    if (IsRectEmpty(&inputs[0])) return S_OK;
    *output = RoundOutward(Scaled(inputs[0], scale.x, scale.y));
    output->right = std::max(output->right, output->left + 1);
    output->bottom = std::max(output->bottom, output->top + 1);
    return S_OK;
  }

  // Output size over input size. PrepareForRender refuses what isn't positive and finite, and the
  // divisions here rely on that.
  D2D1_VECTOR_2F scale = {1, 1};
  uint32_t interpolation = 1;
  D2D1_BORDER_MODE borderMode = D2D1_BORDER_MODE_SOFT;

 private:
  // How many input pixels one output pixel moves on by: a scale of 0.25 gives 4.
  D2D1_VECTOR_2F GetStep() const { return {1 / scale.x, 1 / scale.y}; }
};

// Whoever reads outside a picture gets its nearest pixel anyhow.
class Border : public ShaderEffect, public PassingNode {
 public:
  Border() : ShaderEffect(1) {}
  bool PassesInputOn() const override { return true; }
  std::string GetShader() const override { return kCopyShader; }

  uint32_t modeX = 0, modeY = 0;
};

class ArithmeticComposite : public ShaderEffect, public MemoryDrawing {
 public:
  ArithmeticComposite() : ShaderEffect(2) {}
  std::string GetShader() const override {
    return "layout(std140) uniform Constants { vec4 C; };"
           "vec4 Draw() { vec4 a = Input(0), b = Input(1); return C.x * a * b + C.y * a + C.z * b + C.w; }";
  }
  HRESULT PrepareForRender(D2D1_CHANGE_TYPE change) override {
    HRESULT result = ShaderEffect::PrepareForRender(change);
    return SUCCEEDED(result) ? SetConstants(coefficients) : result;
  }
  bool DrawInMemory(GlDevice& device, const GlDrawing& drawing) const override {
    return DrawSum(device, drawing, coefficients);
  }
  bool IsForBytes() const override { return false; }
  // The result covers what the first input covers; a second one that is larger doesn't widen it,
  // nor does the constant in w.
  HRESULT MapInputRectsToOutputRect(const RECT* inputs, const RECT*, uint32_t, RECT* output,
                                    RECT* opaqueOutput) override {
    *output = inputs[0];
    *opaqueOutput = {};
    return S_OK;
  }

  // Weights of the product, the first input and the second, then a constant that is added. As it
  // stands, the two pictures are multiplied.
  D2D1_VECTOR_4F coefficients = {1, 0, 0, 0};
};

}  // namespace

EffectClass DescribeScale() {
  // A property's number is its place in this list: scale is 0, interpolation 2 and the border mode
  // 3. kNoProperty holds place 1, without which the later ones would move up.
  return Describe<Scale>(1, {kFieldProperty<&Scale::scale>, kNoProperty,
                             kFieldProperty<&Scale::interpolation>, kFieldProperty<&Scale::borderMode>});
}
EffectClass DescribeBorder() {
  return Describe<Border>(1, {kFieldProperty<&Border::modeX>, kFieldProperty<&Border::modeY>});
}
EffectClass DescribeArithmeticComposite() {
  return Describe<ArithmeticComposite>(2, {kFieldProperty<&ArithmeticComposite::coefficients>});
}

}  // namespace platform
