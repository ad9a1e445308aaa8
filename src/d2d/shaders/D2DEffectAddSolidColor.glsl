// Adds a colour, weighted by its alpha.
layout(std140) uniform Constants { float Red, Green, Blue, Alpha; };

vec4 Draw() {
  vec4 color = Straight(Input(0));
  color.rgb += Alpha * vec3(Red, Green, Blue);
  return Premultiplied(color);
}
