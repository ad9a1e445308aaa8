// A lens that shows everything ten pixels too far to the right. Cameras without a name have none, and
// "broken" ones one that never gets ready.
#include "filters/framework/params/LensFunModWrapper.h"

namespace {

struct ShiftingLens : CLensFunModWrapper {
  explicit ShiftingLens(const AutoLensCorrectionParams& params) : params(params) {}
  int Initialize(int, int) override { return params.m_strCameraModel != u"broken"; }
  void MapPositions(float x, float y, int columns, int, float* to) override {
    for (int i = 0; i < columns; ++i)
      *to++ = x + static_cast<float>(params.m_bForward ? i - 10 : i + 10), *to++ = y;
  }
  int FitsRequest(const AutoLensCorrectionParams* other, int, int) override { return *other == params; }
  int MapsChannelsApart() override { return 0; }
  void SetMapChannelsApart(int) override {}
  const AutoLensCorrectionParams params;
};

}  // namespace

extern "C" __attribute__((visibility("default"))) CLensFunModWrapper* CreateLensFunModWrapper(
    AutoLensCorrectionParams params) {
  return params.m_strCameraModel.empty() ? nullptr : new ShiftingLens(params);
}
