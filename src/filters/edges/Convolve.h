// Weighs every pixel with its neighbours, by whole numbers.
#pragma once

#include "filters/edges/ConvolutionKernels.h"
#include "filters/framework/FilterOf.h"
#include "filters/framework/params/ArtisticParams.h"

struct ConvolveFields {
  std::vector<int32_t> m_vecKernel = {0, -1, 0, -1, 4, -1, 0, -1, 0};  // of a square with odd sides
  // 0 and 1 stand for the sum of the weights, or for no division where that is 0 or 1 as well.
  int32_t m_nDivisor = 1;
  int32_t m_nOffset = 0;             // added after the division
  BOOL m_bKeepSourceBorder = FALSE;  // where the kernel reaches outside
  std::array<int32_t, 9> m_nDefaultKernel = {0, -1, 0, -1, 4, -1, 0, -1, 0};
  bool operator==(const ConvolveFields&) const = default;
};
class CConvolveParams : public TFilterParams<CConvolveParams, ConvolveFields> {
 public:
  using TFilterParams::TFilterParams;
  // With the kernel's weights, divisor and offset.
  explicit CConvolveParams(const ConvolutionKernel& kernel);
};

class CConvolve : public TFilter<CConvolve, CConvolveParams> {
 public:
  static constexpr FilterInfo kInfo = {.id = 4, .name = 8142};

  bool Render(const CDIB& source, const CDIB& output, const CConvolveParams& params) override;
};

// The edges that lie around dark pixels.
class CEdgeDetect : public TFilter<CEdgeDetect, CEdgeDetectParams> {
 public:
  static constexpr FilterInfo kInfo = {.name = 8196};

 protected:
  CDIBHandle Process(const CDIBHandle& source, const CFilterParams* params) override;
};
