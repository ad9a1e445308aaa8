// How long a photograph of 24 megapixels takes until it shows a change of its settings.
#include "bench/Compare.h"
#include "bench/Photo.h"
#include "develop/render/DevelopProcessor.h"
#include "imaging/scaling/ResampleDIB.h"

namespace {

// As photos are usually developed.
CDevelopParams MakeSettings() {
  CDevelopParams params;
  params.Exposure = {.Active = 1, .Exposure = 0.3, .Contrast = 20, .Vibrance = 20};
  params.Lighting.Active = 1, params.Lighting.Mode = 0, params.Lighting.StoredCurves = 0;
  params.Lighting.Simple.Shadows = 0.4;
  params.Rotation = {.Active = 1, .StraightenAngle = 1.5};
  params.Crop.Active = 1, params.Crop.Left = 0.05, params.Crop.Right = 0.95;
  return params;
}

void TimeChange(const CDIBHandle& photo, int mode, const std::string& name, void (*change)(CDevelopParams&)) {
  DevelopRenderRequest request;
  request.renderMode = mode;
  request.fullImage = photo;
  request.previewImage = ResampleDIBSimple(photo, {2048, 1365}, 5);
  const auto processor = std::make_unique<CDevelopProcessor>();
  processor->SetRenderRequest(request);
  CDevelopParams params = MakeSettings();
  const auto render = [&] {
    change(params);
    if (!processor->Run(photo, &params)) std::abort();
  };
  bench::TellTime(name, render);
  bench::TellTime("the first render for that", [&] { processor->ResetCaches(), render(); });
}

}  // namespace

int main() {
  CDIBFactory::Startup();
  {
    const CDIBHandle photo = bench::LoadPhoto();
    TimeChange(photo, 2, "another exposure, preview of 2048",
               [](CDevelopParams& params) { params.Exposure.Exposure = 0.5 - params.Exposure.Exposure; });
    TimeChange(photo, 2, "sharpen anew, preview of 2048", [](CDevelopParams& params) {
      params.Sharpening = {.Active = 1, .Amount = 50 + (params.Sharpening.Amount + 1) % 50};
    });
    TimeChange(photo, 3, "crop anew, whole frame", [](CDevelopParams& params) {
      params.Crop.Left = params.Crop.Left > 0.2 ? 0.05 : params.Crop.Left + 0.01;
    });
  }
  CDIBFactory::Shutdown();
}
