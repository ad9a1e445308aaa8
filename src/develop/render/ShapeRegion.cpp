// The geometry of a rectangle of the developed picture: only what it is made of is worked on.
#include <algorithm>
#include <cmath>

#include "develop/corrections/DevelopGeometryMapper.h"
#include "develop/corrections/RegionRects.h"
#include "develop/render/PointFrame.h"
#include "develop/render/RenderSteps.h"
#include "develop/render/ShapeStage.h"
#include "imaging/processing/FlipRotate.h"

namespace {

RECT FlipRect(const RECT& rect, int height) {
  return {rect.left, height - rect.bottom, rect.right, height - rect.top};
}

RECT TurnRect(const RECT& rect, SIZE whole, int angle) {
  POINT corners[] = {{rect.left, rect.top}, {rect.right - 1, rect.bottom - 1}};
  RotatePOINTsByRightAngle(whole, angle, corners);
  auto [left, right] = std::minmax(corners[0].x, corners[1].x);
  auto [top, bottom] = std::minmax(corners[0].y, corners[1].y);
  return {left, top, right + 1, bottom + 1};
}

// How far apart the colours of one place can lie in the source.
double GetColorReach(const CDevelopParams& params, SIZE source) {
  constexpr double kOfProfile = 0.003, kOfStep = 0.00008;  // of the distance from the centre
  const ChromaticAberrationSettings& fringes = params.ChromaticAberration;
  double share = params.IsLensProfileTCAActive() ? kOfProfile : 0;
  if (params.IsLateralColorActive())
    share +=
        kOfStep * std::max(std::abs(double{1} * fringes.nRedCyan), std::abs(double{1} * fringes.nBlueYellow));
  return share * std::hypot(source.cx, source.cy) / 2;
}

}  // namespace

RECT ShapeStage::FindPart(const CDevelopParams& params, SIZE fullSize, const RECT& wanted) const {
  const RAWImageInfo& raw = m_request.rawInfo;
  const GeometryOptions options = {.rotation = m_request.rawPath ? raw.rotation : 0};
  CDevelopParams unbent = params;
  unbent.LensDistortion.bActive = 0;
  PointFrame frame;
  // The lens filter leaves a part where it lies: it needs both, the pixels and their new places.
  for (const CDevelopParams* settings : {&params, static_cast<const CDevelopParams*>(&unbent)}) {
    CDevelopGeometryMapper mapper(settings, fullSize, options);
    constexpr int kSteps = 16;
    auto at = [](int first, int end, int i) {
      return static_cast<int>(first + (int64_t{end} - 1 - first) * i / kSteps);
    };
    for (int i = 0; i <= kSteps; ++i) {
      const int x = at(wanted.left, wanted.right, i), y = at(wanted.top, wanted.bottom, i);
      for (POINT point : {POINT{x, wanted.top}, POINT{x, wanted.bottom - 1}, POINT{wanted.left, y},
                          POINT{wanted.right - 1, y}})
        frame.Include(mapper.MapPointsToSource(point));
    }
    if (!params.IsLensDistortionActive()) break;
  }
  // Room for rounding and for the pixels around a place.
  const double margin = 4 + GetColorReach(params, fullSize);
  frame.left -= margin, frame.top -= margin, frame.right += 1 + margin, frame.bottom += 1 + margin;
  const RECT rect = frame.GetRect(fullSize);
  return m_request.rawPath && raw.flip ? FlipRect(rect, fullSize.cy) : rect;
}

CDIBHandle ShapeStage::ApplyToRegion(CDIBHandle image, const CDevelopParams& params, SIZE fullSize,
                                     const RECT& place, const RECT& wanted, bool inPlace) {
  if (!image) return {};
  const bool isRaw = m_request.rawPath;
  Part part = {place, fullSize};
  StageProgress stages(params, 4);
  image = EvenCorners(image, params, part, inPlace, stages.Next());
  if (image && isRaw && m_request.rawInfo.flip) {
    image = KeepFlags(FlipMirrorDIB(image, false, true), image);
    part.place = FlipRect(part.place, part.whole.cy);
  }
  if (const int angle = GetTurnAngle(params, isRaw ? &m_request.rawInfo : nullptr); image && angle != 0) {
    image = KeepFlags(RotateDIBRightAngle(image, angle), image);
    part = {TurnRect(part.place, part.whole, angle), GetRightAngleRotatedSize(part.whole, angle)};
  }
  if (image && NeedsLens(image, params, true))
    image = CorrectLens(image, params, {.part = part, .isPart = true}, stages.Next());
  if (!image) return {};

  // From here on in the straightened picture, before its crop.
  const SIZE straightened = GetStraightenedSize(part.whole, params);
  POINT corner = {};
  if (params.IsCropActive()) {
    const RECT crop = GetCropRect(params.Crop, straightened);
    corner = {crop.left, crop.top};
  }
  const RECT uncropped = {-corner.x, -corner.y, 0, 0};
  const RECT target = MakeRectRelative(uncropped, wanted);
  if (params.IsPerspectiveActive() || params.IsStraightenActive()) {
    PointFrame frame;
    const RECT drawn = MakeRectRelative(uncropped, m_retouch.Extend(wanted, params, fullSize));
    frame.Include({drawn.left, drawn.top});
    frame.Include({drawn.right, drawn.bottom});
    const RECT limited = frame.GetRect(straightened);
    if (IsRectEmpty(&limited)) return {};
    image = SquareUp(image, params, part, &limited, 2, stages.Next());
    if (!image) return {};
    part.place = limited;
  }
  if (params.IsCloneHealActive()) {
    const double width = straightened.cx, height = straightened.cy;
    CropSettings crop;
    crop.Active = 1;
    crop.Left = part.place.left / width, crop.Right = part.place.right / width;
    crop.Top = part.place.top / height, crop.Bottom = part.place.bottom / height;
    image = m_retouch.DrawStrokes(image, params, fullSize, stages.Next(), &crop);
    if (!image) return {};
  }
  return part.place == target ? image : CutOut(image, MakeRectRelative(part.place, target));
}
