// Smooths the brightness of a photo: the mean of input 1 around a pixel, in which those like the pixel itself
// count, so that edges stay. Eight places on two circles are as good as more.
layout(std140) uniform Constants { float Radius; };

vec4 Draw() {
  vec4 color = Straight(Input(0));
  float luma = Luma(color.rgb), sum = color.a * luma, all = color.a;
#define Read(away) \
  { \
    vec4 near = InputAt(1, away); \
    float there = Luma(near.rgb) / max(near.a, 1e-6), distance = there - luma; \
    float weight = near.a * exp(-50.0 * distance * distance); \
    sum += weight * there; \
    all += weight; \
  }
#define ReadFour(across, down) \
  { \
    ivec2 way = ivec2(floor(Radius * vec2(across, down) + 0.5)); \
    Read(way) Read(-way) Read(ivec2(-way.y, way.x)) Read(ivec2(way.y, -way.x)) \
  }
  Read(ivec2(0))
  ReadFour(0.368424, 0.155767)
  ReadFour(0.289886, 0.745631)
  color.rgb += sum / max(all, 1e-6) - luma;
  return Premultiplied(color);
}
