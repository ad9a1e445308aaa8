// What an optional library of lens profiles is asked, and what it knows of a camera and lens: where the
// pixels of a corrected image lie in the uncorrected one. Both sides of that border build on this file.
#pragma once

#include <array>
#include <string>

#include "foundation/Real.h"

struct AutoLensCorrectionParams {
  std::u16string strCameraMaker, m_strCameraModel, m_strLensMaker, m_strLensModel;
  Real<double> m_dFocalLength, m_dAperture, m_dFocalDistance = 1000, m_dScale;
  bool m_bForward = false;  // positions of the uncorrected image are mapped into the corrected one
  bool m_bReserved = true;
  int m_eDistModel = 0;
  std::array<Real<double>, 3> m_dDistortionTerms = {};
  int m_bDoTCA = 0;  // corrects colours that lie beside each other, too
  int m_eTCAModel = 0;
  std::array<Real<double>, 6> m_dTCATerms = {};
  bool operator==(const AutoLensCorrectionParams&) const = default;
};

class CLensFunModWrapper {
 public:
  virtual ~CLensFunModWrapper() = default;

  virtual int Initialize(int height, int width) = 0;  // 0 when it can't
  // For each pixel from x, y on one position (x, y), or three when the channels go apart: red, green, blue.
  virtual void MapPositions(float x, float y, int columns, int rows, float* positions) = 0;
  // Whether this object was made for equal parameters and this size.
  virtual int FitsRequest(const AutoLensCorrectionParams* params, int height, int width) = 0;
  virtual int MapsChannelsApart() = 0;
  virtual void SetMapChannelsApart(int apart) = 0;  // 0 for grey images
};
