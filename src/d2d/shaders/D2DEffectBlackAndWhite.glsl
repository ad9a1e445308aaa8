// Mixes the channels into one grey. An opacity below 0 shows nothing but the grey.
layout(std140) uniform Constants { float Red, Green, Blue, Brightness, Opacity; };

vec4 Draw() {
  vec4 color = Straight(Input(0));
  float grey = dot(color.rgb, vec3(Red, Green, Blue)) + Brightness;
  color.rgb = mix(color.rgb, vec3(grey), Opacity < 0.0 ? 1.0 : Opacity);
  return Premultiplied(color);
}
