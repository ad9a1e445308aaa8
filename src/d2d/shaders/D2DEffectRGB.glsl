// Strengthens or weakens each channel by a part of itself.
layout(std140) uniform Constants { float Red, Green, Blue; };

vec4 Draw() {
  vec4 color = Straight(Input(0));
  color.rgb *= 1.0 + vec3(Red, Green, Blue);
  return Premultiplied(color);
}
