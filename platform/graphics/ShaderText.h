// What stands before and behind each shader's own text.
#pragma once

namespace platform {

// A picture is read where it ends as if its last pixels went on for ever. Colours are premultiplied.
inline constexpr char kShaderHead[] = R"(#version 330 core
uniform sampler2D Pictures[8];
uniform ivec4 Places[8];  // the first pixel, and the distance to the last one
uniform ivec2 Corner;
uniform int Order;
uniform vec4 Frame;  // left, top, right and bottom of the whole picture that is drawn
out vec4 Result;

// The pixel that is drawn, and its centre.
#define Here (ivec2(gl_FragCoord.xy) + Corner)
#define Position (gl_FragCoord.xy + vec2(Corner))

// Input i at the pixel that is drawn, or some pixels away from there. The sampler ends at the picture's edges by
// itself, which takes less than clamping places.
#define InputAt(i, away) texture(Pictures[i], (vec2(Here + (away) - Places[i].xy) + 0.5) / vec2(Places[i].zw + 1))
#define Input(i) InputAt(i, ivec2(0))
// The same, but nothing outside the picture.
#define InputWithin(i) (clamp(Here, Places[i].xy, Places[i].xy + Places[i].zw) == Here ? Input(i) : vec4(0.0))

// Table i at a place from 0, 0 (its first value) to 1, 1 (its last), interpolated.
vec4 Lookup(sampler2D table, vec2 place) {
  vec2 size = vec2(textureSize(table, 0));
  return texture(table, (clamp(place, 0.0, 1.0) * (size - 1.0) + 0.5) / size);
}
#define Table(i, place) Lookup(Pictures[i], place)

// Table i at a colour: a cube of N levels for each channel, N * N columns wide and N rows high. Column
// N * blue + red, row green, interpolated.
vec4 LookupCube(sampler2D table, vec3 color) {
  ivec2 end = textureSize(table, 0) - 1;
  vec3 place = clamp(color, 0.0, 1.0) * float(end.y);
  ivec3 low = ivec3(place), high = min(low + 1, end.y);
  vec3 part = place - vec3(low);
  ivec2 column = ivec2(low.b, high.b) * (end.y + 1);
#define Texel(r, g, b) texelFetch(table, min(ivec2(b + r, g), end), 0)
#define Slice(b) \
  mix(mix(Texel(low.r, low.g, b), Texel(high.r, low.g, b), part.r), \
      mix(Texel(low.r, high.g, b), Texel(high.r, high.g, b), part.r), part.g)
  return mix(Slice(column.x), Slice(column.y), part.b);
}
#define Cube(i, color) LookupCube(Pictures[i], color)

vec4 Straight(vec4 color) { return vec4(color.rgb * (color.a > 0.0 ? 1.0 / color.a : 0.0), color.a); }
vec4 Premultiplied(vec4 color) { return vec4(clamp(color.rgb, 0.0, 1.0) * color.a, color.a); }

float Luma(vec3 color) { return dot(color, vec3(0.2126, 0.7152, 0.0722)); }

// Hue, saturation and lightness, each from 0 to 1.
vec3 ToHSL(vec3 c) {
  float high = max(c.r, max(c.g, c.b)), low = min(c.r, min(c.g, c.b)), range = high - low, sum = high + low;
  // How far from red, green or blue, and which. One division serves all pixels.
  vec2 turn = c.r == high ? vec2(c.g - c.b, 0.0) : c.g == high ? vec2(c.b - c.r, 2.0) : vec2(c.r - c.g, 4.0);
  float hue = (turn.x / max(range, 1e-9) + turn.y) / 6.0;
  return vec3(fract(hue), range / max(min(sum, 2.0 - sum), 1e-9), sum * 0.5);
}
vec3 FromHSL(vec3 hsl) {
  float reach = hsl.y * min(hsl.z, 1.0 - hsl.z);
  vec3 place = fract(hsl.x + vec3(0.0, 2.0, 1.0) / 3.0) * 6.0;
  return hsl.z + reach * clamp(abs(place - 3.0) - 1.0, 0.0, 1.0) * 2.0 - reach;
}
#line 1
)";

// Bytes lie as blue, green, red, alpha, and masks are alpha alone.
inline constexpr char kShaderTail[] = R"(
void main() {
  vec4 color = Draw();
  Result = Order == 0 ? color : Order == 1 ? color.bgra : color.aaaa;
}
)";

// Covers the whole target with one triangle and needs no vertex data, as the corners come from the
// vertex number alone: 0 gives -1, -1, then 1 gives 3, -1, and 2 gives -1, 3. Its long side runs
// through 1, 1, so the square from -1 to 1 lies just inside, and what sticks out is clipped.
// Drawing must therefore use three vertices, numbered from 0. Two triangles would share a diagonal
// across the picture, this one has no edge there. Nothing is handed on to the pixel shader, which
// finds its place from gl_FragCoord and Corner.
inline constexpr char kVertexShader[] = R"(#version 330 core
void main() { gl_Position = vec4(gl_VertexID == 1 ? 3.0 : -1.0, gl_VertexID == 2 ? 3.0 : -1.0, 0.0, 1.0); }
)";

// Shows its input as it is.
inline constexpr char kCopyShader[] = "vec4 Draw() { return Input(0); }";

}  // namespace platform
