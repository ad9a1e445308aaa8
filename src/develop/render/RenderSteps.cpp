#include "develop/render/RenderSteps.h"

#include "filters/geometry/Crop.h"

CDIBHandle KeepFlags(CDIBHandle result, const CDIBHandle& source) {
  if (result) result->AddFlags(source->GetFlags());
  return result;
}

CDIBHandle CutOut(const CDIBHandle& image, const RECT& rect) {
  CCropParams crop({.m_rcCrop = rect});
  return KeepFlags(CCrop().Run(image, &crop), image);
}
