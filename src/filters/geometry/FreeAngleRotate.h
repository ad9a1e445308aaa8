// Turns a picture by any angle, clockwise, in degrees. The result is the frame around the turned picture.
//   CFreeAngleRotateParams params({.m_dAngle = 2.5});
//   CDIBHandle straight = CFreeAngleRotate().Run(image, &params);
#pragma once

#include "filters/framework/FilterOf.h"
#include "filters/framework/params/LensParams.h"

// The size of that frame. Nothing is 0 x 0, as is a turn by no number.
SIZE GetRotatedSize(SIZE size, double angle);

// Where points of a picture of that size land in the frame, both counted from the upper left corner.
void RotatePoints(SIZE size, double angle, POINT* points, int count);
// The same between frames of any size, from the middle of one to that of the other.
void RotatePointsAboutCentre(SIZE before, SIZE after, double angle, POINT* points, int count);

class CFreeAngleRotate : public TFilter<CFreeAngleRotate, CFreeAngleRotateParams> {
 public:
  static constexpr FilterInfo kInfo = {.id = 21,
                                       .name = 8151,
                                       .formats = {kFormatGrey8, kFormat24, kFormat32, kFormat64},
                                       .alphaMode = kAlphaSeparate,
                                       .presetOutput = true,
                                       .directGreys = true};

  bool Render(const CDIB& source, const CDIB& output, const CFreeAngleRotateParams& params) override;
  SIZE GetOutputSize(const CDIBHandle& source, const CFilterParams* params) const override;
  // The part of it that the parameters ask for.
  DIBShape GetOutputShape(const CDIBHandle& source, const CFilterParams* params) const override;
};
