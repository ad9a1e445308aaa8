// Changes the light, in steps that double it, and the contrast.
layout(std140) uniform Constants { float Exposure, Contrast; };

vec4 Draw() {
  vec4 color = Straight(Input(0));
  color.rgb = (color.rgb * exp2(Exposure) - 0.5) * (1.0 + Contrast) + 0.5;
  return Premultiplied(color);
}
