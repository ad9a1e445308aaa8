// Shifts hue and saturation. The new colour is as bright as the old one was.
layout(std140) uniform Constants { float Hue, Saturation, Lightness; };

vec4 Draw() {
  vec4 color = Straight(Input(0));
  vec3 hsl = ToHSL(color.rgb);
  float saturation = hsl.y > 0.0 ? clamp(hsl.y + Saturation, 0.0, 1.0) : 0.0;
  vec3 turned = FromHSL(vec3(hsl.x + Hue, saturation, hsl.z));
  color.rgb = turned + Luma(color.rgb) - Luma(turned) + Lightness;
  return Premultiplied(color);
}
