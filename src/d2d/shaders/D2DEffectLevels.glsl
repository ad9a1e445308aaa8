// Stretches what lies between a black and a white point, for each channel and then for all of them.
layout(std140) uniform Constants {
  float BlackPointRGB, WhitePointRGB, GammaRGB;
  float BlackPointRed, WhitePointRed, GammaRed;
  float BlackPointGreen, WhitePointGreen, GammaGreen;
  float BlackPointBlue, WhitePointBlue, GammaBlue;
};

vec3 Stretch(vec3 color, vec3 black, vec3 white, vec3 gamma) {
  vec3 place = clamp((color - black) / max(white - black, 1.0 / 255.0), 0.0, 1.0);
  return pow(place, 1.0 / max(gamma, 0.01));
}

vec4 Draw() {
  vec4 color = Straight(Input(0));
  color.rgb = Stretch(color.rgb, vec3(BlackPointRed, BlackPointGreen, BlackPointBlue),
                      vec3(WhitePointRed, WhitePointGreen, WhitePointBlue), vec3(GammaRed, GammaGreen, GammaBlue));
  color.rgb = Stretch(color.rgb, vec3(BlackPointRGB), vec3(WhitePointRGB), vec3(GammaRGB));
  return Premultiplied(color);
}
