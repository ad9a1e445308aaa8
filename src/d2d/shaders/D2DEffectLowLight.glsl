// Turns day into night. By night eyes see brightness alone, and blue light brighter than red. Table 1 tells
// for each brightness how much of the night there is.
layout(std140) uniform Constants {
  vec3 White;  // of the night, in XYZ
  float Brightness, LeastX;
};

// sRGB as linear light and back, for the white of D50. Columns stand side by side.
const mat3 kToXYZ = mat3(0.4360747, 0.2225045, 0.0139322, 0.3850649, 0.7168786, 0.0971045, 0.1430804, 0.0606169, 0.7141733);
const mat3 kFromXYZ = mat3(3.1338561, -0.9787684, 0.0719453, -1.6168667, 1.9161415, -0.2289914, -0.4906146, 0.0334540, 1.4052427);

vec3 Decoded(vec3 c) { return mix(c / 12.92, pow((c + 0.055) / 1.055, vec3(2.4)), step(0.04045, c)); }
vec3 Encoded(vec3 c) { return mix(c * 12.92, 1.055 * pow(c, vec3(1.0 / 2.4)) - 0.055, step(0.0031308, c)); }

vec4 Draw() {
  vec4 color = Straight(Input(0));
  vec3 xyz = kToXYZ * Decoded(color.rgb);
  float seen = max(xyz.y * (0.613 * (1.0 + (xyz.y + xyz.z) / max(xyz.x, LeastX)) - 0.774), 0.0);
  vec3 night = Encoded(clamp(kFromXYZ * (Brightness * seen * White), 0.0, 1.0));
  color.rgb = mix(color.rgb, night, Table(1, vec2(Luma(color.rgb), 0.0)).r);
  return Premultiplied(color);
}
