// Makes skin smoother and brighter. Input 1 is the photo smoothed. Table 2 is a cube of colours: how much
// skin there is to smooth, and to brighten.
vec4 Draw() {
  vec4 color = Straight(Input(0));
  vec3 smoothed = Straight(Input(1)).rgb;
  vec2 skin = Cube(2, color.rgb).rg;
  color.rgb = mix(color.rgb, smoothed, skin.r);
  color.rgb += 0.25 * skin.g * smoothed * (1.0 - color.rgb);
  return Premultiplied(color);
}
