// Darkens a photo towards its corners, or lightens it.
layout(std140) uniform Constants { float Strength, Distance, Shape; };

vec4 Draw() {
  vec4 color = Straight(Input(0));
  vec2 centre = (Frame.xy + Frame.zw) * 0.5;
  float radius = distance(Position, centre) / distance(Frame.xy, centre);  // 1 in the corners
  float reach = clamp((radius - Distance) / max(1.0 - Distance, 0.05), 0.0, 1.0);
  float share = abs(Strength) * pow(reach, 1.0 / max(Shape, 0.05));
  color.rgb = mix(color.rgb, vec3(Strength > 0.0 ? 1.0 : 0.0), share);
  return Premultiplied(color);
}
