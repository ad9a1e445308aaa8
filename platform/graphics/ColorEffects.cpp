/*
 * Changes colours pixel by pixel, by moving them towards or away from grey or by looking up each
 * channel in a table. The same sum stands here twice, as a shader and as a loop over bytes for
 * drawing in memory, so a change to one has to be made to the other. Properties are kept in
 * fields: the loops read them directly, while PrepareForRender passes them to the shader.
 */
#include "platform/graphics/ColorEffects.h"

#include <algorithm>
#include <array>

#include "platform/graphics/GraphicsBitmap.h"
#include "platform/graphics/MemoryDrawing.h"
#include "platform/graphics/ShaderEffect.h"

namespace platform {
namespace {

// The greys that colours become are those of SVG's saturate.
class Saturation : public ShaderEffect, public MemoryDrawing {
 public:
  Saturation() : ShaderEffect(1) {}
  std::string GetShader() const override {
    // Premultiplied colours needn't be divided here, since the grey shrinks with alpha just as
    // they do. The upper limit is alpha, not 1, because an Amount above 1 could otherwise push a
    // colour beyond it.
    return "layout(std140) uniform Constants { float Amount; };"
           "vec4 Draw() {"
           "  vec4 color = Input(0);"
           "  float grey = dot(color.rgb, vec3(0.213, 0.715, 0.072));"
           "  return vec4(clamp(grey + Amount * (color.rgb - grey), 0.0, color.a), color.a);"
           "}";
  }
  HRESULT PrepareForRender(D2D1_CHANGE_TYPE change) override {
    HRESULT result = ShaderEffect::PrepareForRender(change);
    return SUCCEEDED(result) ? SetConstants(amount) : result;
  }
  bool DrawInMemory(GlDevice& device, const GlDrawing& drawing) const override {
    return DrawBytes(device, drawing, [&](const BYTE* source, BYTE* result, int pixels) {
      for (int i = 0; i < 4 * pixels; i += 4) {
        const float alpha = source[i + 3];
        // Blue comes first in memory, so the weights run the other way round than in the shader.
        // Opaque red, 0, 0, 255, has a grey of 54.3; with an amount of 0.5 its red becomes 154.7,
        // stored as 155, and blue and green become 27.
        const float grey = source[i] * 0.072f + source[i + 1] * 0.715f + source[i + 2] * 0.213f;
        for (int c = 0; c < 3; ++c)
          result[i + c] =
              static_cast<BYTE>(std::clamp(grey + amount * (source[i + c] - grey), 0.0f, alpha) + 0.5f);
        result[i + 3] = source[i + 3];
      }
    });
  }

  float amount = 0.5f;
};

// Colours are multiples of 1/255: one that reaches a step mustn't miss it for the last digit.
constexpr float kSlack = 1e-4f;

// Tables hold straight colours, so alpha is divided out before and multiplied in after. Entry
// limits the index, as a full colour in steps would land one behind the last entry. The 1e-4 has
// to stay equal to kSlack.
constexpr char kTransferShader[] = R"(
float Entry(sampler2D table, int i) {
  return texelFetch(table, ivec2(clamp(i, 0, textureSize(table, 0).x - 1), 0), 0).r;
}
float Transfer(sampler2D table, float color) {
  float count = float(textureSize(table, 0).x);
  if (IN_STEPS) return Entry(table, int(color * count + 1e-4));
  float place = min(color, 1.0) * (count - 1.0);
  return mix(Entry(table, int(place)), Entry(table, int(place) + 1), fract(place));
}
vec4 Draw() {
  vec4 color = Straight(Input(0));
  return Premultiplied(vec4(Transfer(Pictures[1], color.r), Transfer(Pictures[2], color.g),
                            Transfer(Pictures[3], color.b), color.a));
}
)";

class Transfer : public ShaderEffect, public MemoryDrawing {
 public:
  explicit Transfer(bool isInSteps) : ShaderEffect(1), m_isInSteps(isInSteps) {}

  std::string GetShader() const override {
    // The choice is written into the text, so the two kinds have different shaders.
    return std::string("#define IN_STEPS ") + (m_isInSteps ? "true" : "false") + kTransferShader;
  }
  HRESULT PrepareForRender(D2D1_CHANGE_TYPE change) override {
    HRESULT result = ShaderEffect::PrepareForRender(change);
    // Table i is Pictures[i + 1] in the shader, behind the one input. The first failure ends the
    // loop and is returned.
    for (uint32_t i = 0; i < 3 && SUCCEEDED(result); ++i) result = SetTable(i, tables[i]);
    return result;
  }
  bool DrawInMemory(GlDevice& device, const GlDrawing& drawing) const override;

  std::vector<float> tables[3] = {{0, 1}, {0, 1}, {0, 1}};  // of red, green and blue; never empty

 private:
  // From 0 to 1, whatever stands in the table.
  float LookUp(const std::vector<float>& table, float color) const;

  bool m_isInSteps;
};

float Transfer::LookUp(const std::vector<float>& table, float color) const {
  const size_t last = table.size() - 1;
  float value;
  if (m_isInSteps) {
    value = table[std::min(static_cast<size_t>(color * static_cast<float>(table.size()) + kSlack), last)];
  } else {
    const float place = std::min(color, 1.0f) * static_cast<float>(last);
    const auto low = static_cast<size_t>(place);
    value = table[low] + (place - static_cast<float>(low)) * (table[std::min(low + 1, last)] - table[low]);
  }
  // A value that is no number fails the comparison and becomes 0, so the callers can turn the
  // answer into a byte.
  return value > 0 ? std::min(value, 1.0f) : 0;
}

bool Transfer::DrawInMemory(GlDevice& device, const GlDrawing& drawing) const {
  // The tables lie as red, green, blue, but the bytes as blue, green, red.
  const std::vector<float>* const bytewise[] = {&tables[2], &tables[1], &tables[0]};
  // In an opaque pixel the byte is the straight colour, so its answers are worked out once for all
  // 256 values.
  std::array<BYTE, 256> opaque[3];
  for (int c = 0; c < 3; ++c)
    for (int i = 0; i < 256; ++i)
      opaque[c][i] = static_cast<BYTE>(LookUp(*bytewise[c], static_cast<float>(i) / 255) * 255 + 0.5f);
  return DrawBytes(device, drawing, [&](const BYTE* source, BYTE* result, int pixels) {
    for (int i = 0; i < 4 * pixels; i += 4) {
      const BYTE alpha = source[i + 3];
      for (int c = 0; c < 3; ++c) {
        const BYTE color = source[i + c];
        // Other pixels are divided by their alpha first: 64 at alpha 128 is looked up as 0.5, and
        // the answer is multiplied by 128. Alpha 0 gives 0 without a division.
        if (alpha == 255)
          result[i + c] = opaque[c][color];
        else
          result[i + c] = static_cast<BYTE>(
              alpha ? LookUp(*bytewise[c], static_cast<float>(color) / alpha) * alpha + 0.5f : 0);
      }
      result[i + 3] = alpha;
    }
  });
}

template <bool kInSteps>
struct TransferOf : Transfer {
  // Describe is given a type and no arguments, so the choice has to be part of the type.
  TransferOf() : Transfer(kInSteps) {}
};

// A table as floats, of any length but none.
template <int kChannel>
constexpr D2D1_PROPERTY_BINDING kTable = {
    nullptr,
    [](IUnknown* effect, const BYTE* data, uint32_t size) {
      // An empty table must not get in: LookUp takes the size less 1 as its last index.
      if (!size || size % sizeof(float)) return E_INVALIDARG;
      auto& table = static_cast<Transfer*>(static_cast<ID2D1EffectImpl*>(effect))->tables[kChannel];
      return Answer([&] {
        table.resize(size / sizeof(float));
        std::memcpy(table.data(), data, size);
      });
    },
    [](const IUnknown* effect, BYTE* data, uint32_t size, uint32_t*) {
      auto& table =
          static_cast<const Transfer*>(static_cast<const ID2D1EffectImpl*>(effect))->tables[kChannel];
      // The size must fit exactly; a larger buffer is refused too.
      if (size != table.size() * sizeof(float)) return E_INVALIDARG;
      std::memcpy(data, table.data(), size);
      return S_OK;
    }};

template <bool kInSteps>
EffectClass DescribeTransfer() {
  // The tables are properties 0, 2 and 4; the places between are held by kNoProperty.
  return Describe<TransferOf<kInSteps>>(1, {kTable<0>, kNoProperty, kTable<1>, kNoProperty, kTable<2>});
}

}  // namespace

EffectClass DescribeSaturation() { return Describe<Saturation>(1, {kFieldProperty<&Saturation::amount>}); }
EffectClass DescribeDiscreteTransfer() { return DescribeTransfer<true>(); }
EffectClass DescribeTableTransfer() { return DescribeTransfer<false>(); }

}  // namespace platform
