// Turns the mosaic that a sensor records into a picture in full colour, in the mosaic's own memory: each
// pixel comes with its sample in the word of its own colour.
//   CDemosaikParams params({.m_nCFAPattern = 0x49494949});
//   params.m_nEndRow = mosaic->GetHeight();  // other than elsewhere, 0 and 0 mean no rows
//   CDIBHandle picture = CDemosaik().Run(mosaic, &params);
#pragma once

#include "develop/settings/RawParams.h"
#include "filters/framework/FilterOf.h"
#include "imaging/core/CountedRef.h"

class COpenCLContext;

// Images whose user flags have this have been through here.
constexpr DWORD kFlagDemosaiced = 32;

class CDemosaik : public TFilter<CDemosaik, CDemosaikParams> {
 public:
  static constexpr FilterInfo kInfo = {
      .id = 25, .name = 8148, .formats = {kFormat64}, .alphaMode = kAlphaKeep, .ignoresAlpha = true};

 protected:
  CDIBHandle Process(const CDIBHandle& source, const CFilterParams* params) override;
  bool CanUseGPU(const CFilterParams* params) const override;
  // Always at full quality, and of the whole image.
  CDIBHandle ProcessGPU(const CDIBHandle& source, const CFilterParams* params, int32_t* fallsBack) override;

 private:
  static bool DemosaicBayer(const CDIB& image, const CDemosaikParams& params);
  // For the pattern of six rows and columns.
  static bool DemosaicWithBackend(const CDIBHandle& image, const CDemosaikParams& params);

  // Made on the first use of a graphics context, and again for another one. Null when that fails.
  struct Kernels;
  const Kernels* CreateKernels(const CountedRef<COpenCLContext>& context);
  std::shared_ptr<const Kernels> m_kernels;
};
