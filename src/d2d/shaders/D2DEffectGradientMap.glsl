// Replaces brightness by a colour between two. The alphas are the share of the photo that stays.
layout(std140) uniform Constants { float Red, Green, Blue, Alpha, RedEnd, GreenEnd, BlueEnd, AlphaEnd; };

vec4 Draw() {
  vec4 color = Straight(Input(0));
  float place = Luma(color.rgb);
  vec3 mapped = mix(vec3(Red, Green, Blue), vec3(RedEnd, GreenEnd, BlueEnd), place);
  color.rgb = mix(mapped, color.rgb, mix(Alpha, AlphaEnd, place));
  return Premultiplied(color);
}
