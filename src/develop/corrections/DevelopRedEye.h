// Takes the red out of eyes that a flash has lit, and darkens them. They are marked on the undeveloped
// picture; the geometry of the development tells where they are in the developed one.
//   CDevelopRedEye filter;
//   filter.SetGeometryContext({.image = image->GetRect(), .source = raw->GetSize(), .settings = &settings});
//   CDIBHandle mended = filter.Run(image, &params);
#pragma once

#include <optional>
#include <vector>

#include "filters/framework/FilterOf.h"
#include "filters/framework/params/RetouchParams.h"

class CDevelopParams;
struct RAWImageInfo;

class CDevelopRedEye : public TFilter<CDevelopRedEye, CRedEyeParams> {
 public:
  static constexpr FilterInfo kInfo = {.formats = {kFormat64, kFormat24}};

  struct GeometryContext {
    RECT image = {};                           // the part of the developed picture that is to be mended
    SIZE source = {};                          // of the undeveloped picture
    SIZE output = {};                          // of the whole developed one; 0 x 0: as the settings have it
    const RAWImageInfo* rawInfo = nullptr;     // how the file wants to be turned
    const CDevelopParams* settings = nullptr;  // null: the picture has changed its size at most
  };
  // Without it the eyes are marked on the very picture that comes. What it names has to stay.
  void SetGeometryContext(const GeometryContext& context) { m_context = context; }

 protected:
  CDIBHandle Process(const CDIBHandle& source, const CFilterParams* params) override;

 private:
  // Mends the copy in place.
  bool Mend(const CDIB& image, const CRedEyeParams& params);

  std::optional<GeometryContext> m_context;
  std::vector<double> m_hueWeights;  // how red each hue is
};
