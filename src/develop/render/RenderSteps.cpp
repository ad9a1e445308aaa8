#include "develop/render/RenderSteps.h"

#include "filters/geometry/Crop.h"
#include "imaging/conversion/ConvertDIB.h"

bool MakeEightBits(CDIBHandle& image) {
  const DWORD flags = image->GetFlags();
  if (!ConvertDIBTo8BitPerChannel(image) || !image) return false;
  image->AddFlags(flags);
  return true;
}

CDIBHandle KeepFlags(CDIBHandle result, const CDIBHandle& source) {
  if (result) result->AddFlags(source->GetFlags());
  return result;
}

CDIBHandle CutOut(const CDIBHandle& image, const RECT& rect) {
  CCropParams crop({.m_rcCrop = rect});
  return KeepFlags(CCrop().Run(image, &crop), image);
}
