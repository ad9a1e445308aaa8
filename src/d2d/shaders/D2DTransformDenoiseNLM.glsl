// Removes noise: each pixel becomes the mean of itself and its neighbours, in which those count whose own
// neighbours look alike.
layout(std140) uniform Constants { float Sharpness, Share, LumaFactor, ColorFactor; };

// Brightness, and how far red and blue are from it: noise in colours is stronger, and less is lost with it.
vec3 Separated(vec3 color) {
  float luma = Luma(color);
  return vec3(luma, color.r - luma, color.b - luma);
}
vec3 Joined(vec3 c) {
  float red = c.x + c.y, blue = c.x + c.z;
  return vec3(red, (c.x - 0.2126 * red - 0.0722 * blue) / 0.7152, blue);
}

// The neighbours are written out: in a loop over them their places would be looked up, which takes three times
// as long.
vec4 Draw() {
  vec3 near[25];
  for (int i = 0; i < 25; ++i) near[i] = Separated(InputAt(0, ivec2(i % 5, i / 5) - 2).rgb);
  vec3 sum = near[12];
  vec2 all = vec2(1.0);
#define Add(away) \
  { \
    vec2 difference = vec2(0.0); \
    for (int k = 0; k < 9; ++k) { \
      int at = (k / 3 + 1) * 5 + k % 3 + 1; \
      vec3 d = near[at] - near[at + away]; \
      d *= d; \
      difference += vec2(d.x, d.y + d.z); \
    } \
    vec2 weight = exp(-Sharpness * vec2(LumaFactor, ColorFactor) * difference); \
    sum += weight.xyy * near[12 + away]; \
    all += weight; \
  }
  Add(-6) Add(-5) Add(-4) Add(-1) Add(1) Add(4) Add(5) Add(6)
  vec4 color = Input(0);
  color.rgb = clamp(mix(color.rgb, Joined(sum / all.xyy), Share), 0.0, color.a);
  return color;
}
