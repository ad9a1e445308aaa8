// What a filter class is made of: a row of facts, a parameter class and the arithmetic.
//   class CSoften : public TFilter<CSoften, CSoftenParams> {
//    public:
//     static constexpr FilterInfo kInfo = {.id = 99, .name = 8199, .formats = {kFormat24, kFormat64}};
//     bool Render(const CDIB& source, const CDIB& output, const CSoftenParams& params) override;
//   };
#pragma once

#include <array>
#include <cassert>

#include "filters/framework/ImageFilter.h"

struct FilterInfo {
  int id = 0;       // by which a worker thread builds the filter anew
  int name = 8134;  // the number of its text
  // In this order: of two that cost the same to reach, the later one is taken.
  std::array<DIBPixelFormat, 11> formats = {kFormat24};
  FilterAlphaMode alphaMode = kAlphaCopy;
  bool ignoresAlpha = false;  // though it knows formats that have it
  bool threads = false;       // strips of an image may be filtered apart
  bool bands = false;         // Render keeps to the band of rows in the parameters
  int overlap = 0;            // the rows above and below a strip that it needs
  bool presetOutput = false;  // writes into the parameters' image; with `bands` in any case
  bool directGreys = false;   // mixes 8-bit greys, whose table may stand in any order
};

template <class Filter, class Params>
class TFilter : public CImageFilter {
 public:
  using ParamsClass = Params;

  using CImageFilter::Run;
  CDIBHandle Run(const CDIBHandle& source) {
    Params defaults;
    return Run(source, &defaults);
  }

  // Fills the output, which has the shape of GetOutputShape. The source's handle is m_dibSource. False when
  // it fails or is stopped. A filter with a Process of its own has none.
  virtual bool Render(const CDIB& /*source*/, const CDIB& /*output*/, const Params& /*params*/) {
    return false;
  }

  int GetFilterID() const override { return Filter::kInfo.id; }
  int GetNameID() const override { return Filter::kInfo.name; }
  bool SupportsThreads() const override { return Filter::kInfo.threads; }
  bool SupportsRowRange() const override { return Filter::kInfo.bands; }
  bool SupportsAlpha(const CFilterParams* params) const override {
    return !Filter::kInfo.ignoresAlpha && CImageFilter::SupportsAlpha(params);
  }
  int GetStripOverlap(int /*height*/, const CFilterParams* /*params*/) const override {
    return Filter::kInfo.overlap;
  }
  bool AcceptsParams(const CFilterParams* params) const override {
    return dynamic_cast<const Params*>(params) != nullptr;
  }

 protected:
  TFilter() {
    static_assert(Filter::kInfo.bands || !Filter::kInfo.threads || !Filter::kInfo.presetOutput,
                  "an image for the whole fits no strip");
    m_vecFormats.clear();
    for (DIBPixelFormat format : Filter::kInfo.formats)
      if (format != kFormatNone) m_vecFormats.push_back(format);
    m_nAlphaMode = Filter::kInfo.alphaMode;
    m_bDirectGreys = Filter::kInfo.directGreys;
  }

  // The parameters as the filter's own class, which Run has checked.
  static const Params& Own(const CFilterParams* params) {
    assert(dynamic_cast<const Params*>(params));
    return static_cast<const Params&>(*params);
  }

  CDIBHandle Process(const CDIBHandle& source, const CFilterParams* params) override {
    CDIBHandle output = MakeOutput(source, params, Filter::kInfo.presetOutput || Filter::kInfo.bands);
    return output && Render(*source, *output, Own(params)) ? output : CDIBHandle();
  }
};
