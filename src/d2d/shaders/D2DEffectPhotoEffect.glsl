// Gives a photo the look of a colour table. Table 1 is a cube of the new colours. Where it is translucent the
// old ones shine through.
vec4 Draw() {
  vec4 color = Straight(Input(0)), look = Cube(1, color.rgb);
  color.rgb = mix(color.rgb, look.rgb, look.a);
  return Premultiplied(color);
}
