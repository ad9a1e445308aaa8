/*
 * Draws a filled ellipse with GDI and blurs it into a mask with a soft rim. CreateEllipseMaskDIB
 * fills a canvas with the surrounding colour, lets DrawEllipse paint the opposite one into a
 * bitmap section made from it, converts the result to 8-bit grey and runs the Gaussian blur over
 * it. An empty handle comes back when a step before the blur fails; otherwise the blur's result is
 * returned as it is.
 */
#include "filters/blur/EllipseMask.h"

#include <algorithm>
#include <cmath>

#include "filters/blur/GaussianBlur.h"
#include "imaging/conversion/ConvertDIB.h"
#include "imaging/core/SaturateToInt.h"
#include "imaging/processing/FillCopy.h"
#include "imaging/processing/Geometry.h"
#include "platform/gdi/DeviceContexts.h"
#include "platform/gdi/Shapes.h"

namespace {

// Draws an upright ellipse while the context is turned about its centre.
bool DrawEllipse(HBITMAP section, double height, const MaskEllipse& ellipse, double length, int brush) {
  double angle = -GetAngleBetweenPOINTs(ellipse.center, ellipse.axis) - 1.570796325;
  double cosine = std::cos(angle), sine = std::sin(angle);
  // The offsets below take the centre (x, y) to (x, height - y) at any angle: with a height of
  // 100, a centre at (30, 20) lands at (30, 80).
  auto [x, y] = ellipse.center;
  // The section's rows are counted from the top.
  const XFORM turn = {static_cast<float>(cosine),
                      static_cast<float>(sine),
                      static_cast<float>(-sine),
                      static_cast<float>(cosine),
                      static_cast<float>(x - x * cosine + y * sine),
                      static_cast<float>(height - y - y * cosine - x * sine)};
  // The box is centred before the turn: a width of 20 reaches from x - 10 to x + 10.
  double left = x - std::trunc((ellipse.width + 1) / 2), top = y - std::trunc((length + 1) / 2);

  HDC context = CreateCompatibleDC(nullptr);
  HGDIOBJ previous = SelectObject(context, section);
  SelectObject(context, GetStockObject(brush));
  // GDI accepts a world transform only in the advanced mode, so this has to come first.
  SetGraphicsMode(context, GM_ADVANCED);
  bool done = previous && SetWorldTransform(context, &turn) &&
              Ellipse(context, SaturateToInt(left), SaturateToInt(top),
                      SaturateToInt(left + std::trunc(ellipse.width + 0.5)),
                      SaturateToInt(top + std::trunc(length + 0.5)));
  // A bitmap cannot be deleted while a context holds it, so the section is released before the
  // caller goes on with it.
  SelectObject(context, previous);
  DeleteDC(context);
  return done;
}

}  // namespace

CDIBHandle CreateEllipseMaskDIB(SIZE size, MaskEllipse ellipse, bool invert, int feather,
                                const Progress& progress) {
  // The ellipse is the function's own copy, so these changes don't reach the caller. They must
  // come before the length is measured, as that depends on both points. A width equal to the
  // mask's height shrinks by 3, from 200 to 197.
  if (ellipse.axis.x == 0) ellipse.axis.x = 1;
  if (ellipse.center.x == size.cx) ellipse.center.x = size.cx - 2;
  if (std::abs(ellipse.width - size.cy) < 0.01) ellipse.width = size.cy - 3;
  CDIBHandle canvas = NewDIB({.width = size.cx, .height = size.cy});
  if (!FillDIB(canvas, invert ? 0 : 0xFFFFFF, 0)) return {};
  HBITMAP section = canvas->CreateDIBSection();
  double length = GetDistanceBetweenPOINTs(ellipse.axis, ellipse.center);
  CDIBHandle mask;
  if (section && DrawEllipse(section, size.cy, ellipse, length, invert ? WHITE_BRUSH : BLACK_BRUSH))
    mask = CDIBFactory::GetInstance()->CreateFromHBITMAP(section);
  if (!mask) DeleteObject(section);
  mask = ConvertDIBToFormat(mask, kFormatGrey8);
  if (!mask) return {};

  // Half of `feather` per cent of the mean of length and width: 300 by 100 with a feather of 10
  // gives a radius of 10.
  double radius = (length + ellipse.width) / 2 * std::max(feather, 1) * 0.01 * 0.5;
  CGaussianBlurParams params({.m_fRadius = static_cast<float>(radius), .m_bRenormalizeEdges = false});
  params.ReportTo(progress);
  return CGaussianBlur().Run(mask, &params);
}
