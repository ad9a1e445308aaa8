// Raises or softens details, and can add a glow and soft light. Input 1 is the photo without its details:
// they are raised most in middle tones, and hardly where they are edges.
layout(std140) uniform Constants { float Clarity, Orton, SoftLight, TonalWidth; };

vec3 SoftLit(vec3 color, vec3 light) {
  vec3 lighter = mix(((16.0 * color - 12.0) * color + 4.0) * color, sqrt(color), step(0.25, color));
  return mix(color - (1.0 - 2.0 * light) * color * (1.0 - color), color + (2.0 * light - 1.0) * (lighter - color),
             step(0.5, light));
}

vec4 Draw() {
  vec4 color = Straight(Input(0));
  vec3 smoothed = Straight(Input(1)).rgb, detail = color.rgb - smoothed;
  float width = 0.1 + 0.2 * TonalWidth, tone = Luma(color.rgb) - 0.5;
  float share = 0.25 * Clarity * exp(-tone * tone / (2.0 * width * width));
  vec3 clear = clamp(color.rgb + share * sign(detail) * sin(3.14159265 * min(abs(detail), 0.5)), 0.0, 1.0);
  vec3 glowing = mix(clear, clear + smoothed - clear * smoothed, 0.5 * Orton);
  color.rgb = mix(glowing, SoftLit(glowing, smoothed), SoftLight);
  return Premultiplied(color);
}
