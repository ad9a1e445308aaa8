// Parameters of filters that look at edges through convolution kernels.
#pragma once

#include "filters/edges/ConvolutionKernels.h"
#include "filters/framework/FilterParams.h"

// Turns the output argument of GetConvolutionKernel into a return value, so that a preset can
// serve as a member's default below. The index is passed on unchecked and has to be one that
// function knows.
inline ConvolutionKernel PresetKernel(int index) {
  ConvolutionKernel kernel;
  GetConvolutionKernel(&kernel, index);
  return kernel;
}

struct WindFields {
  int m_nParam1 = 160;
  int m_nParam2 = 20;
  int m_nParam3 = 60;
  int m_nParam4 = 0xFFFFFF;
  int m_nParam5 = 50;
  int m_nParam6 = 0;
  int m_nParam7 = 1;
  int m_nParam8 = 0;
  // The preset is fetched anew whenever this default is used, and not at all when a kernel is
  // given instead. The kernel has no number of its own here, so m_nParam9 is the tenth field.
  ConvolutionKernel m_Kernel = PresetKernel(3);
  int m_nParam9 = 0;
  bool operator==(const WindFields&) const = default;
};
class CWindParams : public TFilterParams<CWindParams, WindFields> {};

struct FurryEdgesFields {
  int m_nParam1 = 200;
  int m_nParam2 = 60;
  int m_nParam3 = 350;
  // Takes the fourth place, which is why the numbers go from 3 to 5.
  ConvolutionKernel m_Kernel = PresetKernel(8);
  int m_nParam5 = 0;
  int m_nParam6 = 0;
  int m_nParam7 = 1;
  int m_nParam8 = 0xFFFFFF;
  int m_nParam9 = 0;
  int m_nParam10 = 25;
  int m_nParam11 = 1;
  bool operator==(const FurryEdgesFields&) const = default;
};
class CFurryEdgesParams : public TFilterParams<CFurryEdgesParams, FurryEdgesFields> {};

struct ColoredEdgesFields {
  int m_nParam1 = 20;
  int m_nParam2 = 0;
  ConvolutionKernel m_Kernel1 = PresetKernel(8);
  ConvolutionKernel m_Kernel2 = PresetKernel(0);
  int m_nParam5 = 1;
  bool operator==(const ColoredEdgesFields&) const = default;
};
class CColoredEdgesParams : public TFilterParams<CColoredEdgesParams, ColoredEdgesFields> {};
