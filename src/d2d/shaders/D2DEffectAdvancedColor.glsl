// Changes colours by their hue. Table 1 tells for each hue how hue, lightness and saturation are moved, around
// a half.
layout(std140) uniform Constants { float Vibrance; };

vec4 Draw() {
  vec4 color = Straight(Input(0));
  vec3 hsl = ToHSL(color.rgb);
  float hue = Table(1, vec2(hsl.x, 0.0)).r - 0.5;
  float lightness = Table(1, vec2(hsl.x, 0.5)).r - 0.5;
  float saturation = clamp(hsl.y * (1.0 + 2.88 * (Table(1, vec2(hsl.x, 1.0)).r - 0.5)), 0.0, 1.0);
  saturation += Vibrance * saturation * (1.0 - saturation);
  float range = max(color.r, max(color.g, color.b)) - min(color.r, min(color.g, color.b));
  color.rgb = FromHSL(vec3(hsl.x + 0.36 * hue, saturation, clamp(hsl.z + 1.44 * lightness * range, 0.0, 1.0)));
  return Premultiplied(color);
}
