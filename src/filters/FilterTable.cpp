#include "filters/FilterTable.h"

#include "filters/blur/GaussianBlur.h"
#include "filters/edges/Convolve.h"
#include "filters/edges/Sobel.h"
#include "filters/edges/UnsharpMask.h"
#include "filters/geometry/Resample.h"
#include "filters/tone/HSL.h"
#include "filters/tone/PointFilters.h"

namespace {

struct FilterRow {
  int id;
  std::unique_ptr<CImageFilter> (*make)();
};

template <class Filter>
constexpr FilterRow kRow = {Filter::kInfo.id,
                            []() -> std::unique_ptr<CImageFilter> { return std::make_unique<Filter>(); }};

constexpr FilterRow kFilters[] = {
    kRow<CHSL>,      kRow<CSobel>,     kRow<CConvolve>, kRow<CResample>,    kRow<CGaussianBlur>,
    kRow<CSolarize>, kRow<CThreshold>, kRow<CColorize>, kRow<CUnsharpMask>,
};

}  // namespace

std::unique_ptr<CImageFilter> MakeFilter(int id) {
  for (const FilterRow& row : kFilters) {
    if (row.id == id) return row.make();
  }
  return nullptr;
}
