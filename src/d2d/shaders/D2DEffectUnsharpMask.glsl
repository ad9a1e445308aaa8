// Sharpens a photo by what distinguishes it from its blurred copy (input 1). Small differences count less,
// since they are noise; large ones less again, so that edges get no halo. Detail says how slowly.
layout(std140) uniform Constants { float Strength, Radius, Threshold, Detail; };

vec4 Draw() {
  vec4 color = Straight(Input(0));
  float difference = Luma(color.rgb) - Luma(Straight(Input(1)).rgb);
  float size = abs(difference);
  float width = 1.0 - 0.01 * (75.0 - 0.4 * Detail);
  width *= width;
  float gain = size < Threshold ? size / Threshold : max((Threshold + width - size) / width, 0.0);
  color.rgb += 2.0 * Strength * gain * difference;
  return Premultiplied(color);
}
