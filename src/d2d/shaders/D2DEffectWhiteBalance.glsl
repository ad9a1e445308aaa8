// Takes the colour of the light out of a photo. Highlights keep their colour. The weights are those of the
// filter that does the same on the processor.
layout(std140) uniform Constants { float Red, Green, Blue; };

vec4 Draw() {
  vec4 color = Straight(Input(0));
  float kept = dot(color.rgb, vec3(0.299, 0.587, 0.114));
  kept *= kept;
  kept *= kept;
  kept *= kept;
  color.rgb = mix(color.rgb / vec3(Red, Green, Blue), color.rgb, kept);
  return Premultiplied(color);
}
