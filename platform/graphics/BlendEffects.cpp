#include "platform/graphics/BlendEffects.h"

#include "platform/graphics/BlendPixels.h"
#include "platform/graphics/MemoryDrawing.h"
#include "platform/graphics/ShaderEffect.h"

namespace platform {
namespace {

class Premultiply : public ShaderEffect, public MemoryDrawing {
 public:
  Premultiply() : ShaderEffect(1) {}
  std::string GetShader() const override { return "vec4 Draw() { return Premultiplied(Input(0)); }"; }
  bool DrawInMemory(GlDevice& device, const GlDrawing& drawing) const override {
    return DrawBytes(device, drawing, PremultiplyRow);
  }
};

// One picture over another.
class TwoPictures : public ShaderEffect, public MemoryDrawing {
 public:
  TwoPictures() : ShaderEffect(2) {}
  bool DrawInMemory(GlDevice& device, const GlDrawing& drawing) const override;

 protected:
  // False when only the shader can.
  virtual bool DrawRow(const BYTE* below, const BYTE* above, BYTE* result, int pixels) const = 0;
};

bool TwoPictures::DrawInMemory(GlDevice& device, const GlDrawing& drawing) const {
  const PlacedTexture &below = drawing.inputs[0], &above = drawing.inputs[1];
  for (const PlacedTexture& picture : {below, above, drawing.target})
    if (!Covers(picture, TexelKind::Bgra8, drawing.area)) return false;
  if (!DrawRow(nullptr, nullptr, nullptr, 0)) return false;
  const PixelRows lower = device.GetRows(*below.texture, GlDevice::Rows::Read),
                  upper = device.GetRows(*above.texture, GlDevice::Rows::Read);
  DrawRows(device, drawing, [&](BYTE* result, LONG x, LONG y) {
    DrawRow(lower.At(x - below.corner.x, y - below.corner.y),
            upper.At(x - above.corner.x, y - above.corner.y), result, drawing.area.right - x);
  });
  return true;
}

class Composite : public TwoPictures {
 public:
  std::string GetShader() const override {
    return "vec4 Draw() { vec4 above = InputWithin(1); return above + (1.0 - above.a) * InputWithin(0); }";
  }
  D2D1_COMPOSITE_MODE mode = D2D1_COMPOSITE_MODE_SOURCE_OVER;  // the only one

 private:
  bool DrawRow(const BYTE* below, const BYTE* above, BYTE* result, int pixels) const override {
    CompositeRow(below, above, result, pixels);
    return true;
  }
};

// What the colours that lie on each other become, all of them straight: b below, s above.
constexpr const char* kMixed[] = {
    "s * b",                                                               // multiply
    "s + b - s * b",                                                       // screen
    "min(s, b)",                                                           // darken
    "max(s, b)",                                                           // lighten
    "",                                                                    // dissolve
    "max(s + b - 1.0, 0.0)",                                               // linear burn
    "min(s + b, 1.0)",                                                     // linear dodge
    "HardLight(s, b)",                                                     // overlay
    "b + (2.0 * s - 1.0) * mix(b - b * b, Lighter(b) - b, step(0.5, s))",  // soft light
    "HardLight(b, s)",                                                     // hard light
    "abs(s - b)",                                                          // difference
    "WithLight(WithRange(s, Range(b)), Light(b))",                         // hue
    "WithLight(WithRange(b, Range(s)), Light(b))",                         // saturation
    "WithLight(s, Light(b))",                                              // colour
    "WithLight(b, Light(s))",                                              // luminosity
};

constexpr char kMixing[] = R"(
vec3 HardLight(vec3 b, vec3 s) { return mix(2.0 * s * b, 1.0 - 2.0 * (1.0 - s) * (1.0 - b), step(0.5, s)); }
vec3 Lighter(vec3 b) { return mix(((16.0 * b - 12.0) * b + 4.0) * b, sqrt(b), step(0.25, b)); }

float Lowest(vec3 c) { return min(c.r, min(c.g, c.b)); }
float Highest(vec3 c) { return max(c.r, max(c.g, c.b)); }
float Range(vec3 c) { return Highest(c) - Lowest(c); }
vec3 WithRange(vec3 c, float range) { return (c - Lowest(c)) * (range / max(Range(c), 1e-9)); }

float Light(vec3 c) { return dot(c, vec3(0.3, 0.59, 0.11)); }
vec3 WithLight(vec3 c, float light) {
  c += light - Light(c);
  // What lies outside comes in along the line to the grey of the same light.
  float low = Lowest(c), high = Highest(c);
  if (low < 0.0) c = light + (c - light) * (light / (light - low));
  if (high > 1.0) c = light + (c - light) * ((1.0 - light) / (high - light));
  return c;
}

vec4 Draw() {
  vec4 below = InputWithin(0), above = InputWithin(1);
  vec3 b = Straight(below).rgb, s = Straight(above).rgb;
  float both = below.a * above.a;
  return vec4((1.0 - below.a) * above.rgb + (1.0 - above.a) * below.rgb + both * (MIXED),
              below.a + above.a - both);
}
)";

// Each pixel has a number of its own, and shows the upper picture in full where that is more opaque.
constexpr char kDissolve[] = R"(
vec4 Draw() {
  uvec2 place = uvec2(Here) * uvec2(0x9E3779B1u, 0x85EBCA77u);
  uint number = (place.x ^ (place.y >> 7) ^ (place.y << 11)) * 0xC2B2AE3Du;
  number = (number ^ (number >> 15)) * 0x27D4EB2Fu;
  vec4 above = InputWithin(1);
  return above.a > float(number >> 9) / 8388608.0 ? vec4(Straight(above).rgb, 1.0) : InputWithin(0);
}
)";

class Blend : public TwoPictures {
 public:
  std::string GetShader() const override {
    if (mode >= std::size(kMixed)) throw GraphicsError{E_INVALIDARG};
    if (mode == D2D1_BLEND_MODE_DISSOLVE) return kDissolve;
    return std::string("#define MIXED ") + kMixed[mode] + kMixing;
  }
  D2D1_BLEND_MODE mode = D2D1_BLEND_MODE_MULTIPLY;

 private:
  bool DrawRow(const BYTE* below, const BYTE* above, BYTE* result, int pixels) const override {
    return BlendRow(mode, below, above, result, pixels);
  }
};

}  // namespace

EffectClass DescribePremultiply() { return Describe<Premultiply>(1); }
EffectClass DescribeComposite() { return Describe<Composite>(2, {kFieldProperty<&Composite::mode>}); }
EffectClass DescribeBlend() { return Describe<Blend>(2, {kFieldProperty<&Blend::mode>}); }

}  // namespace platform
