// Brightens what is dark around it, and darkens what is bright. Table 2 has the new tone for each tone, in
// rows by the brightness around it. Darkened by its channels alone white turns blue, by its brightness alone
// it turns grey.
vec4 Draw() {
  vec4 color = Straight(Input(0));
  float around = Luma(Straight(Input(1)).rgb), luma = Luma(color.rgb);
#define Tone(x) Table(2, vec2(x, around)).r
  vec3 each = vec3(Tone(color.r), Tone(color.g), Tone(color.b));
  color.rgb = 0.5 * (each + color.rgb * (Tone(luma) / max(luma, 1e-6)));
  return Premultiplied(color);
}
