// Pixels become white above a brightness, and black up to it.
layout(std140) uniform Constants { float Threshold; };

vec4 Draw() {
  vec4 color = Straight(Input(0));
  float mean = (color.r + color.g + color.b) / 3.0;
  color.rgb = vec3(mean > Threshold ? 1.0 : 0.0);
  return Premultiplied(color);
}
