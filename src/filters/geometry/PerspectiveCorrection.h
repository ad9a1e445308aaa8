// Sets converging lines upright: the frame of a picture goes to four corners, and the rest with it.
//   CPerspectiveCorrectionParams params({.m_vecCorners = {{0, 0}, {w, 0}, {w - 90, h}, {90, h}},
//                                        .m_rcReference = {0, 0, w, h}});
#pragma once

#include <span>

#include "filters/framework/FilterOf.h"
#include "filters/framework/params/LensParams.h"

// The same for points, in place: from the frame to where it went, and back. The corners are the places of the
// upper left, upper right, lower right and lower left one. With fewer of them, or an empty frame, points
// stay.
void PerspectiveMapPointsForward(SIZE frame, std::span<const POINT> corners, POINT* points, int count);
void PerspectiveMapPointsInverse(SIZE frame, std::span<const POINT> corners, POINT* points, int count);
// Without rounding.
void PerspectiveMapCoordsForward(SIZE frame, std::span<const double> cornersX,
                                 std::span<const double> cornersY, double* x, double* y, int count);

class CPerspectiveCorrection : public TFilter<CPerspectiveCorrection, CPerspectiveCorrectionParams> {
 public:
  static constexpr FilterInfo kInfo = {.name = 8157,
                                       .formats = {kFormatGrey8, kFormat24, kFormat32, kFormat64},
                                       .alphaMode = kAlphaSeparate,
                                       .directGreys = true};

  bool Render(const CDIB& source, const CDIB& output, const CPerspectiveCorrectionParams& params) override;
  DIBShape GetOutputShape(const CDIBHandle& source, const CFilterParams* params) const override;

 protected:
  // Corners that give no picture leave it as it is.
  CDIBHandle Process(const CDIBHandle& source, const CFilterParams* params) override;
};
