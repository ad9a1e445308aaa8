// From the colours of a camera to those that eyes see, by the matrices that a raw file brings.
#pragma once

#include "develop/color/ColorSystemData.h"
#include "develop/dng/DngCameraProfile.h"

// XYZ under D50 is the space between all others.
struct dng_color_space {
  dng_matrix toPCS, fromPCS;
};
dng_color_space dng_space_sRGB();
dng_color_space dng_space_AdobeRGB();
dng_color_space dng_space_ColorMatch();
dng_color_space dng_space_ProPhoto();

struct dng_temperature {
  double temperature = 0;  // in kelvin
  double tint = 0;         // positive for light with more green, up to 150 in both directions

  Chromaticity Get_xy_coord() const;
};

class dng_color_spec {
 public:
  // For a profile that is valid for as many planes.
  explicit dng_color_spec(const dng_camera_profile& profile);

  // The light under which the camera sees this as grey.
  Chromaticity NeutralToXY(const dng_vector& neutral) const;

  void SetWhiteXY(const Chromaticity& white);
  // What the camera sees of white, the largest channel as 1.
  const dng_vector& CameraWhite() const { return m_cameraWhite; }
  const dng_matrix& CameraToPCS() const { return m_cameraToPCS; }

 private:
  struct Matrices {
    dng_matrix color, reduction;
  };
  Matrices FindMatrices(const Chromaticity& white) const;

  dng_camera_profile m_profile;
  double m_mired1 = 0, m_mired2 = 0;  // of the two matrices; equal when one serves all lights
  dng_vector m_cameraWhite;
  dng_matrix m_cameraToPCS;
};
