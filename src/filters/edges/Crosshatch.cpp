#include "filters/edges/Crosshatch.h"

#include "filters/edges/Convolve.h"

int CCrosshatch::GetStripOverlap(int height, const CFilterParams* params) const {
  // Strips of a row or two would be too low for the kernel: such a picture stays whole.
  return height < 2 * GetThreadCount() ? height : TFilter::GetStripOverlap(height, params);
}

CDIBHandle CCrosshatch::Process(const CDIBHandle& source, const CFilterParams* params) {
  CConvolveParams hatches({.m_vecKernel = {1,  0, -1, 0, 1,   //
                                           0,  0, 1,  0, 0,   //
                                           -1, 1, 1,  1, -1,  //
                                           0,  0, 1,  0, 0,   //
                                           1,  0, -1, 0, 1}});
  hatches.ReportTo(*params);
  return CConvolve().Run(source, &hatches);
}
