// Settings that earlier versions stored under other names.
#pragma once

#include <array>
#include <string>

#include "develop/settings/CameraCurves.h"
#include "develop/settings/DevelopEnableMask.h"
#include "develop/settings/DevelopParams.h"
#include "foundation/drawing/Points.h"

class CCommandXMLParser;

// Reads the oldest form into a record that is reset for raw pictures first. Answers 1. The mask loses the
// colour profile when there is none that is known.
int ReadOldestRawSettings(CCommandXMLParser& document, CDevelopParams& params, DevelopEnableMask& mask);

// The curves of a camera, for a request, for settings or for both. They are marked as present in the request;
// the settings stay inactive.
void ReadLegacyCurveSettings(const std::u16string& text, CameraCurves* request, ToneCurveSettings* settings);

// Four corners, as shares of the picture with y upwards, become the angle in degrees by which it is turned
// and the part that is cut out then. Answers 1.
using CropCorners = std::array<DoublePoint, 4>;
int CropFromCorners(const CropCorners& corners, double& angle, DoublePoint& leftTop,
                    DoublePoint& rightBottom);

// The box around a rectangle that was turned.
void GetRotatedBoundingSize(double& width, double& height, double degrees);

// In radians, against the x axis.
double GetSegmentAngle(DoublePoint p, DoublePoint q);
