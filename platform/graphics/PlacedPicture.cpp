/*
 * Draws a picture through a matrix into a filled rectangle, with opacity, optional repetition and
 * an optional mask. MapInputRectsToOutputRect inverts the matrix, computes what is reached and
 * hands the constants to the shader; MapOutputRectToInputRects uses the same inverse to tell which
 * part of the picture is read. DrawInMemory handles plain shifts by whole pixels without the
 * shader and returns false for the rest. AffineTransform is the same drawing with one input, whose
 * placement it derives from its matrix and that input's rectangle.
 */
#include "platform/graphics/PlacedPicture.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "platform/graphics/BlendPixels.h"
#include "platform/graphics/Frames.h"
#include "platform/graphics/MemoryDrawing.h"
#include "platform/graphics/ShaderEffect.h"

namespace platform {
namespace {

// What the matrix moves to a place came from there; a row for each of x and y. Empty when there is no way
// back.
struct WayBack {
  float across[3], down[3];
};
std::optional<WayBack> Invert(const D2D1_MATRIX_3X2_F& m) {
  // Computed in doubles and narrowed at the end. Doubling with a shift of 10 across gives across =
  // {0.5, 0, -5}, so place 10 comes from 0.
  double a = m.m11, b = m.m12, c = m.m21, d = m.m22, x = m.dx, y = m.dy, area = a * d - b * c;
  auto real = [](double value) { return static_cast<float>(value); };
  WayBack back = {{real(d / area), real(-c / area), real((c * y - d * x) / area)},
                  {real(-b / area), real(a / area), real((b * x - a * y) / area)}};
  // A matrix that flattens the picture has area 0; the divisions then give infinity or NaN, which
  // these tests catch.
  for (float value : back.across)
    if (!std::isfinite(value)) return {};
  for (float value : back.down)
    if (!std::isfinite(value)) return {};
  return back;
}

// All that the corners reach.
template <class Move>
RECT Bounds(const D2D1_RECT_F& r, const Move& move, float margin) {
  // Lines stay lines under these moves, so the extremes lie at the corners even when the rectangle
  // is turned.
  const D2D1_POINT_2F corners[] = {move(r.left, r.top), move(r.right, r.top), move(r.left, r.bottom),
                                   move(r.right, r.bottom)};
  auto [left, right] = std::minmax({corners[0].x, corners[1].x, corners[2].x, corners[3].x});
  auto [top, bottom] = std::minmax({corners[0].y, corners[1].y, corners[2].y, corners[3].y});
  return RoundOutward({left - margin, top - margin, right + margin, bottom + margin});
}

bool HasMask(const PicturePlacement& placement) {
  const D2D1_RECT_F& mask = placement.mask;
  // An empty mask rectangle, or one with NaN, means that there is no mask.
  return mask.left < mask.right && mask.top < mask.bottom;
}

D2D1_RECT_F Real(const RECT& r) {
  return {static_cast<float>(r.left), static_cast<float>(r.top), static_cast<float>(r.right),
          static_cast<float>(r.bottom)};
}

// As the shader has them.
struct Constants {
  // Must match the uniform block below in order and layout. A vec4 takes 16 bytes, hence four
  // floats where three are used. Here `mask` holds a corner and two scales instead of right and
  // bottom.
  float across[4], down[4];
  D2D1_RECT_F filled, mask;
  RECT shown;
  int32_t isRepeated[2];
  float opacity;
};
// Inside repeats or clamps a place: with four pixels shown from 0, place 5 repeats as 1 and place
// -1 as 3. BETWEEN blends the four pixels around a place; since centres lie at halves, 3.75 takes
// three quarters of pixel 3 and one quarter of pixel 4. `share` softens the edges of the filled
// rectangle: a pixel whose centre lies on an edge counts half, one that is half a pixel inside
// counts fully. Its `pixel` is the size of an output pixel measured in the picture, 0.5 when the
// matrix doubles.
constexpr char kShader[] = R"(
layout(std140) uniform Constants {
  vec4 Across, Down, Filled, Mask;  // Mask: its corner, and its pixels for each one that is filled
  ivec4 Shown;
  ivec2 IsRepeated;
  float Opacity;
};

ivec2 Inside(ivec2 at) {
  ivec2 size = Shown.zw - Shown.xy, away = at - Shown.xy;
  ivec2 again = away - size * ivec2(floor(vec2(away) / vec2(size)));
  return Shown.xy + clamp(ivec2(IsRepeated.x != 0 ? again.x : away.x, IsRepeated.y != 0 ? again.y : away.y),
                          ivec2(0), size - 1);
}
vec4 PictureAt(ivec2 at) {
  return texelFetch(Pictures[0], clamp(Inside(at) - Places[0].xy, ivec2(0), Places[0].zw), 0);
}
float MaskAt(ivec2 at) {
  return texelFetch(Pictures[1], clamp(at - Places[1].xy, ivec2(0), Places[1].zw), 0).a;
}
#define BETWEEN(value, ValueAt, place) \
  { \
    vec2 first = floor(place - 0.5), part = place - 0.5 - first; \
    ivec2 at = ivec2(first); \
    value = mix(mix(ValueAt(at), ValueAt(at + ivec2(1, 0)), part.x), \
                mix(ValueAt(at + ivec2(0, 1)), ValueAt(at + 1), part.x), part.y); \
  }

vec4 Draw() {
  vec3 here = vec3(Position, 1.0);
  vec2 place = vec2(dot(Across.xyz, here), dot(Down.xyz, here));
  // How much of this pixel is filled, for each direction.
  vec2 from = place - Filled.xy, to = Filled.zw - place, pixel = vec2(length(Across.xy), length(Down.xy));
  vec2 share = max(clamp(from / pixel + 0.5, 0.0, 1.0) + clamp(to / pixel + 0.5, 0.0, 1.0) - 1.0, 0.0);
  float opacity = Opacity * share.x * share.y;
#ifdef MASKED
  vec2 inMask = Mask.xy + from * Mask.zw;
  float alpha;
  BETWEEN(alpha, MaskAt, inMask)
  opacity *= alpha;
#endif
  vec4 value;
  BETWEEN(value, PictureAt, place)
  return value * opacity;
}
)";

class PlacedPicture : public ShaderEffect, public MemoryDrawing {
 public:
  explicit PlacedPicture(uint32_t inputs = 2) : ShaderEffect(inputs) {}

  std::string GetShader() const override {
    // kShader begins with a line break, so the define gets a line of its own.
    return (HasMask(placement) ? "#define MASKED" : "") + std::string(kShader);
  }
  HRESULT MapInputRectsToOutputRect(const RECT* inputs, const RECT*, uint32_t, RECT* output,
                                    RECT* opaqueOutput) override;
  HRESULT MapOutputRectToInputRects(const RECT* output, RECT* inputs, uint32_t inputCount) const override;
  bool DrawInMemory(GlDevice& device, const GlDrawing& drawing) const override;

  PicturePlacement placement = {};

 private:
  // Set by MapInputRectsToOutputRect and read by MapOutputRectToInputRects, so the former must run
  // first and again after the placement changes.
  std::optional<WayBack> m_back;
};

HRESULT PlacedPicture::MapInputRectsToOutputRect(const RECT* inputs, const RECT*, uint32_t, RECT* output,
                                                 RECT* opaqueOutput) {
  const D2D1_RECT_F &filled = placement.filled, &mask = placement.mask;
  const D2D1_MATRIX_3X2_F& m = placement.matrix;
  const RECT shown = RoundOutward(placement.picture);
  *output = *opaqueOutput = {};
  // Stored before the early return, so that no inverse of an earlier matrix survives. The output
  // is then empty and the result still S_OK. Writing the comparisons as !(a < b) also turns away
  // NaN.
  m_back = Invert(m);
  if (!m_back || IsRectEmpty(&inputs[0]) || IsRectEmpty(&shown) || !(filled.left < filled.right) ||
      !(filled.top < filled.bottom))
    return S_OK;
  *output = Bounds(
      filled,
      [&](float x, float y) {
        return D2D1_POINT_2F{x * m.m11 + y * m.m21 + m.dx, x * m.m12 + y * m.m22 + m.dy};
      },
      0);

  const auto& [across, down] = *m_back;
  // The checks above make the filled size positive, so the divisions for the mask's scales are
  // sound. A mask 50 wide over 100 filled pixels gives 0.5 mask pixels for each.
  const Constants constants = {
      .across = {across[0], across[1], across[2]},
      .down = {down[0], down[1], down[2]},
      .filled = filled,
      .mask = {mask.left, mask.top, (mask.right - mask.left) / (filled.right - filled.left),
               (mask.bottom - mask.top) / (filled.bottom - filled.top)},
      .shown = shown,
      .isRepeated = {placement.isRepeatedAcross, placement.isRepeatedDown},
      .opacity = placement.opacity};
  return SetConstants(constants);
}

HRESULT PlacedPicture::MapOutputRectToInputRects(const RECT* output, RECT* inputs,
                                                 uint32_t inputCount) const {
  const RECT shown = RoundOutward(placement.picture);
  std::fill_n(inputs, inputCount, RECT{0, 0, 1 << 28, 1 << 28});  // masks are bitmaps, and there as a whole
  inputs[0] = shown;
  // With repetition, places outside the picture lead back to any part of it, so all that is shown
  // stays requested.
  if (placement.isRepeatedAcross || placement.isRepeatedDown) return S_OK;
  // Needs the inverse that the earlier mapping found; it is not tested here.
  const auto& [across, down] = *m_back;
  // The output goes back through the inverse. The margin of one pixel takes in the neighbours that
  // BETWEEN reads.
  RECT read = Bounds(
      Real(*output),
      [&](float x, float y) {
        return D2D1_POINT_2F{x * across[0] + y * across[1] + across[2], x * down[0] + y * down[1] + down[2]};
      },
      1);
  inputs[0] = Nearest(read, shown);
  return S_OK;
}

// Pictures whose pixels stay whole, and so do those of their masks.
bool PlacedPicture::DrawInMemory(GlDevice& device, const GlDrawing& drawing) const {
  const D2D1_MATRIX_3X2_F& matrix = placement.matrix;
  const D2D1_RECT_F &filled = placement.filled, &mask = placement.mask;
  // Turning and scaling are left to the shader. The shift is compared with itself, so it passes
  // unless it is NaN.
  if (matrix != D2D1_MATRIX_3X2_F{1, 0, 0, 1, matrix.dx, matrix.dy}) return false;
  // With fractions, the shader would blend neighbouring pixels. The mask's right and bottom are
  // missing because its size is compared with the filled one further down.
  for (float side :
       {matrix.dx, matrix.dy, filled.left, filled.top, filled.right, filled.bottom, mask.left, mask.top})
    if (side != std::floor(side)) return false;

  const bool hasMask = HasMask(placement);
  // Without a mask the index is 0, so `veil` is the picture itself and a second input is not
  // touched; AffineTransform has none.
  const PlacedTexture &picture = drawing.inputs[0], &veil = drawing.inputs[hasMask];
  const auto x = static_cast<LONG>(matrix.dx), y = static_cast<LONG>(matrix.dy);
  // From a place in the picture to its place in the mask: with filled.left 20 and mask.left 5 the
  // offset is -15, so place 30 reads mask pixel 15.
  const auto maskX = static_cast<LONG>(mask.left - filled.left),
             maskY = static_cast<LONG>(mask.top - filled.top);
  // `area` is the drawing's area in the picture's coordinates: with a shift of 10, columns 10 to
  // 110 become 0 to 100.
  const RECT area = Moved(drawing.area, -x, -y), shown = RoundOutward(placement.picture);
  // The area must lie within what is shown. No place then needs repeating or clamping, which is
  // why isRepeatedAcross and isRepeatedDown aren't looked at.
  if (Common(area, shown) != area || !Covers(picture, TexelKind::Bgra8, area) ||
      !Covers(drawing.target, TexelKind::Bgra8, drawing.area))
    return false;
  // Equal sizes mean one mask pixel for each filled pixel, with nothing to blend.
  if (hasMask && (mask.right - mask.left != filled.right - filled.left ||
                  mask.bottom - mask.top != filled.bottom - filled.top ||
                  !Covers(veil, TexelKind::Alpha8, Moved(area, maskX, maskY))))
    return false;

  const Texture& target = *drawing.target.texture;
  // Both pictures cover the area, and all three sizes are equal, so each pixel goes to the same
  // place in the other texture and a plain copy will do.
  if (!hasMask && placement.opacity == 1 && picture.texture->GetSize() == target.GetSize() &&
      SizeOf(area) == target.GetSize()) {
    device.Copy(*picture.texture, target);
    return true;
  }
  const PixelRows from = device.GetRows(*picture.texture, GlDevice::Rows::Read);
  const PixelRows through = hasMask ? device.GetRows(*veil.texture, GlDevice::Rows::Read) : PixelRows{};
  // Opacity in steps of 255: 0.5 gives 127.5 and rounds to 128.
  const auto opacity = static_cast<int>(std::lround(placement.opacity * 255));
  DrawRows(device, drawing, [&](BYTE* result, LONG left, LONG top) {
    // Into the picture's coordinates, in which `area` is held. The corners are subtracted
    // afterwards to reach places within each texture.
    left -= x;
    top -= y;
    const BYTE* alphas =
        hasMask ? through.At(left + maskX - veil.corner.x, top + maskY - veil.corner.y) : nullptr;
    FadeRow(from.At(left - picture.corner.x, top - picture.corner.y), alphas, opacity, result,
            area.right - left);
  });
  return true;
}

class AffineTransform : public PlacedPicture {
 public:
  AffineTransform() : PlacedPicture(1) {}
  HRESULT MapInputRectsToOutputRect(const RECT* inputs, const RECT* opaqueInputs, uint32_t inputCount,
                                    RECT* output, RECT* opaqueOutput) override {
    // The whole input is both the picture and what is filled. This must come before the call
    // below, which reads `placement`; members not named here take their defaults.
    placement = {.matrix = matrix, .filled = Real(inputs[0]), .picture = Real(inputs[0])};
    return PlacedPicture::MapInputRectsToOutputRect(inputs, opaqueInputs, inputCount, output, opaqueOutput);
  }
  D2D1_MATRIX_3X2_F matrix = {1, 0, 0, 1, 0, 0};
};

}  // namespace

EffectClass DescribePlacedPicture() {
  return Describe<PlacedPicture>(2, {kFieldProperty<&PlacedPicture::placement>});
}

EffectClass Describe2DAffineTransform() {
  // A property's index is its place in this list. The matrix has index 2, as in Direct2D, so two
  // places without a field come before it.
  return Describe<AffineTransform>(1, {kNoProperty, kNoProperty, kFieldProperty<&AffineTransform::matrix>});
}

}  // namespace platform
