// Turns the hues, and adds to saturation and lightness. Greys stay grey.
layout(std140) uniform Constants { float Hue, Saturation, Lightness; };

vec4 Draw() {
  vec4 color = Straight(Input(0));
  vec3 hsl = ToHSL(color.rgb);
  float saturation = hsl.y > 0.0 ? clamp(hsl.y + Saturation, 0.0, 1.0) : 0.0;
  color.rgb = FromHSL(vec3(hsl.x + Hue, saturation, clamp(hsl.z + Lightness, 0.0, 1.0)));
  return Premultiplied(color);
}
