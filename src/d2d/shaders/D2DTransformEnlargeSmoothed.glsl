// The smoothed photo from a smoothed copy that is smaller (input 2), as sharp as the photo itself: of the four
// pixels around each place those count that were like the photo before they were smoothed (input 1). What none
// of them is like, as a wire against the sky, stays more as it is.
layout(std140) uniform Constants { float Scale; };

vec4 Draw() {
  vec4 color = Straight(Input(0)), sum = vec4(0.0);
  vec2 place = Position * Scale - 0.5, low = floor(place), second = place - low, first = 1.0 - second;
  ivec2 away = ivec2(low) - Here;
#define Read(x, y, share) \
  { \
    vec4 there = InputAt(1, away + ivec2(x, y)); \
    vec3 distance = there.rgb - there.a * color.rgb; \
    sum += share * exp(-25.0 * Luma(distance * distance)) * InputAt(2, away + ivec2(x, y)); \
  }
  Read(0, 0, first.x * first.y)
  Read(1, 0, second.x * first.y)
  Read(0, 1, first.x * second.y)
  Read(1, 1, second.x * second.y)
  float own = 0.3 * (1.0 - sum.a);
  color.rgb = (sum.rgb + own * color.rgb) / (sum.a + own);
  return Premultiplied(color);
}
