// For tests of single filters.
#pragma once

#include "tests/imaging/ImagingTest.h"

// What the filter makes of the source:
//   CDIBHandle soft = Make<CGaussianBlur>(source, {.m_fRadius = 3});
template <class Filter>
CDIBHandle Make(const CDIBHandle& source, typename Filter::ParamsClass::FieldsRecord fields) {
  typename Filter::ParamsClass params(fields);
  return Filter().Run(source, &params);
}
