// Raises what distinguishes a photo from its blurred copy, as far as the mask (input 2) is bright.
layout(std140) uniform Constants { float Radius, Amount; };

vec4 Draw() {
  vec4 color = Straight(Input(0));
  color.rgb += Amount * Luma(Straight(Input(2)).rgb) * (color.rgb - Straight(Input(1)).rgb);
  return Premultiplied(color);
}
