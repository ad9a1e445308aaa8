// Takes the haze of the air out of a photo. Haze is what the smallest channel has around a pixel (input 1),
// where it isn't dark all around (input 2).
layout(std140) uniform Constants { float Amount; };

float Smallest(vec4 color) {
  color = Straight(color);
  return min(color.r, min(color.g, color.b));
}

vec4 Draw() {
  vec4 color = Straight(Input(0));
  float veil = 0.7 * Amount * Smallest(Input(1)) * smoothstep(0.0, 0.5, Smallest(Input(2)));
  color.rgb = (color.rgb - veil) / (1.0 - veil);
  return Premultiplied(color);
}
