// Hue, saturation and lightness, and a vibrance that strengthens weak colours more than strong ones.
layout(std140) uniform Constants { float Hue, Saturation, Lightness, Vibrance; };

vec4 Draw() {
  vec4 color = Straight(Input(0));
  vec3 hsl = ToHSL(color.rgb);
  float saturation = hsl.y > 0.0 ? clamp(hsl.y + Saturation, 0.0, 1.0) : 0.0;
  saturation += Vibrance * saturation * (1.0 - saturation);
  color.rgb = FromHSL(vec3(hsl.x + Hue, saturation, clamp(hsl.z + Lightness, 0.0, 1.0)));
  return Premultiplied(color);
}
