// Turns the mosaic that a sensor records into a picture in full colour, in the mosaic's own memory: each
// pixel comes with its sample in the word of its own colour.
//   CDemosaikParams params({.m_nCFAPattern = 0x49494949});
//   params.m_nEndRow = mosaic->GetHeight();  // other than elsewhere, 0 and 0 mean no rows
//   CDIBHandle picture = CDemosaik().Run(mosaic, &params);
#pragma once

#include "filters/framework/FilterOf.h"
#include "filters/framework/params/RawParams.h"

// Images whose user flags have this have been through here.
constexpr DWORD kFlagDemosaiced = 32;

class CDemosaik : public TFilter<CDemosaik, CDemosaikParams> {
 public:
  static constexpr FilterInfo kInfo = {
      .id = 25, .name = 8148, .formats = {kFormat64}, .alphaMode = kAlphaKeep, .ignoresAlpha = true};

 protected:
  CDIBHandle Process(const CDIBHandle& source, const CFilterParams* params) override;

 private:
  static bool DemosaicBayer(const CDIB& image, const CDemosaikParams& params);
  // For the pattern of six rows and columns.
  static bool DemosaicWithBackend(const CDIBHandle& image, const CDemosaikParams& params);
};
