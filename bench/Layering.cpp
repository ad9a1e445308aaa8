// One picture over another on the graphics device, 24 megapixels that are uploaded before, all threads. The
// peer gets the upper picture as faded as it is to lie there.
#include <algorithm>

#include "bench/Compare.h"
#include "bench/Vips.h"
#include "d2d/Direct2DContextWrapper.h"
#include "d2d/Direct2DUtils.h"
#include "imaging/core/DIBFactory.h"
#include "imaging/processing/AlphaChannel.h"
#include "layers/LayerComposition.h"

namespace {

constexpr int kWidth = 6000, kHeight = 4000;
constexpr D2D1_MATRIX_3X2_F kInPlace = {1, 0, 0, 1, 0, 0};

CDIBHandle MakePicture(int alpha) {
  CDIBHandle picture = NewDIB({.width = kWidth, .height = kHeight, .bits = 32});
  for (int y = 0; y < kHeight; ++y) {
    for (int x = 0; x < kWidth; ++x) {
      BYTE* pixel = picture->GetRow(y) + 4 * x;
      for (int c = 0; c < 3; ++c) pixel[c] = static_cast<BYTE>((x * (c + 2) + y * alpha) >> 3);
      pixel[3] = static_cast<BYTE>(alpha);
    }
  }
  return picture;
}

struct Layering {
  const char* name;
  int alpha;      // of the upper picture
  float opacity;  // of the layer
  uint32_t mode;
  VipsBlendMode theirs;
  bool isMasked = false;
};

void Compare(const std::shared_ptr<CDirect2DContextWrapper>& wrapper, const Layering& work) {
  const CDIBHandle lower = MakePicture(255), upper = MakePicture(work.alpha);
  auto below = wrapper->GetD2DBitmapFromDIB(lower, false, false, true);
  auto above = wrapper->GetD2DBitmapFromDIB(upper, false, false, true);
  CDIBHandle veil = work.isMasked ? NewDIB({.width = kWidth, .height = kHeight, .bits = 8}) : CDIBHandle();
  for (int y = 0; veil && y < kHeight; ++y) std::fill_n(veil->GetRow(y), kWidth, BYTE{255});
  auto mask = wrapper->GetD2DBitmapFromDIB(veil, false, true, true);
  auto ours = [&] {
    wrapper->BeginDraw();
    auto result = CompositeLayerD2D(wrapper, work.opacity, work.mode, below, above, mask, {}, kInPlace, true,
                                    true, D2D1_BITMAP_OPTIONS_TARGET);
    wrapper->EndDraw();
    CDIBHandle image = wrapper->GetDIBFromD2DBitmap(result);
    wrapper->DeleteD2DBitmap(result);
    wrapper->Flush();
    return image;
  };

  const CDIBHandle faded = MakePicture(static_cast<int>(work.alpha * work.opacity + 0.5f));
  for (int y = 0; y < kHeight; ++y)
    for (int x = 0; x < kWidth; ++x) std::copy_n(upper->GetRow(y) + 4 * x, 3, faded->GetRow(y) + 4 * x);
  const CDIBHandle premultiplied = PremultiplyAlpha(faded);
  VipsImage *base = bench::VipsOver(lower), *overlay = bench::VipsOver(premultiplied);
  auto theirs = [&] {
    VipsImage* mixed = nullptr;
    vips_composite2(base, overlay, &mixed, work.theirs, "premultiplied", TRUE, nullptr);
    return bench::TakePixels(mixed);
  };
  bench::Compare({.name = std::string("CompositeLayerD2D, ") + work.name + ", and read back",
                  .amount = 24,
                  .unit = "MP/s",
                  .ours = ours,
                  .peer = "libvips",
                  .theirs = theirs,
                  .difference = bench::TellDifference(ours(), theirs())});
  g_object_unref(base);
  g_object_unref(overlay);
}

}  // namespace

int main(int, char** arguments) {
  VIPS_INIT(arguments[0]);
  vips_cache_set_max(0);  // or it answers from memory
  CDIBFactory::Startup();
  CreateD2DFactory();
  {
    ComPtr<ID3D11Device1> device;
    ComPtr<IDXGIDevice> dxgiDevice;
    auto wrapper = CreateDirect2DDeviceContext(device, dxgiDevice, false);
    for (const Layering& work :
         {Layering{"normal", 128, 1, 0, VIPS_BLEND_MODE_OVER},
          Layering{"half opaque", 255, 0.5f, 0, VIPS_BLEND_MODE_OVER},
          Layering{"half opaque, through a mask", 255, 0.5f, 0, VIPS_BLEND_MODE_OVER, true},
          Layering{"multiplied", 255, 1, 2, VIPS_BLEND_MODE_MULTIPLY},
          Layering{"soft light", 255, 1, 10, VIPS_BLEND_MODE_SOFT_LIGHT}})
      Compare(wrapper, work);
  }
  ReleaseD2DFactory();
  CDIBFactory::Shutdown();
}
