// A stack of layers as one picture in full size, 24 megapixels, all threads; from images in memory to an
// image in memory. Then the same view once more after a change of the uppermost layer, with what was kept and
// without it.
#include "bench/Compare.h"
#include "bench/Photo.h"
#include "bench/Vips.h"
#include "d2d/Direct2DContextWrapper.h"
#include "d2d/Direct2DUtils.h"
#include "imaging/conversion/ConvertDIB.h"
#include "layers/EMLayerRenderer.h"

namespace {

constexpr int kWidth = bench::kPhotoWidth, kHeight = bench::kPhotoHeight;
constexpr LayerView kWhole = {{kWidth, kHeight}, {0, 0, kWidth, kHeight}};

CDIBHandle MakeLayer(int seed) {
  CDIBHandle layer = NewDIB({.width = kWidth, .height = kHeight, .bits = 32});
  for (int y = 0; y < kHeight; ++y)
    for (int x = 0; x < kWidth; ++x) {
      uint8_t* pixel = layer->GetRow(y) + 4 * x;
      for (int c = 0; c < 3; ++c) pixel[c] = static_cast<uint8_t>((x * (c + 2) + y * seed) >> 4);
      pixel[3] = 255;
    }
  return layer;
}

void CompareWhole(CEMLayerRenderer& renderer, const std::vector<CDIBHandle>& images, std::vector<int> modes) {
  std::vector<VipsImage*> layers;
  for (const CDIBHandle& image : images) layers.push_back(bench::VipsOver(image));
  auto ours = [&] { return renderer.RenderFlattenedImage(kWhole, false); };
  auto theirs = [&] {
    VipsImage* mixed = nullptr;
    vips_composite(layers.data(), &mixed, static_cast<int>(layers.size()), modes.data(), nullptr);
    return bench::TakePixels(mixed);
  };
  bench::Compare({.name = "four opaque layers over a photo: normal, multiply, screen, normal",
                  .amount = 24,
                  .unit = "MP/s",
                  .ours = ours,
                  .peer = "libvips",
                  .theirs = theirs,
                  .difference = bench::TellDifference(ours(), theirs())});
  for (VipsImage* layer : layers) g_object_unref(layer);
}

void CompareViews(CEMLayerRenderer& renderer, CEMMultiLayerManager& stack) {
  ComPtr<ID3D11Device1> device;
  ComPtr<IDXGIDevice> dxgiDevice;
  const auto wrapper = CreateDirect2DDeviceContext(device, dxgiDevice, false);
  uint32_t opacity = 50;
  auto view = [&] {
    float scale = 1;
    stack.SetLayerOpacity(stack.GetLayerCount() - 1, opacity ^= 1);
    wrapper->BeginDraw();
    auto bitmap = renderer.RenderViewD2D(wrapper, kWhole, CEMLayerRenderer::kKeepPartial, scale);
    wrapper->DeleteD2DBitmap(bitmap);
    wrapper->EndDraw();
  };
  bench::Compare({.name = "the uppermost layer gets another opacity",
                  .amount = 1,
                  .unit = "views/s",
                  .ours = view,
                  .peer = "without what was kept",
                  .theirs = [&] {
                    stack.GetPartialCompositeCache().Clear();
                    view();
                  }});
}

}  // namespace

int main(int, char** arguments) {
  VIPS_INIT(arguments[0]);
  vips_cache_set_max(0);  // or it answers from memory
  CDIBFactory::Startup();
  CreateD2DFactory();
  {
    std::vector<CDIBHandle> images = {ConvertDIBToFormat(bench::LoadPhoto(), kFormat32)};
    for (int i = 1; i <= 4; ++i) images.push_back(MakeLayer(i));
    auto stack = std::make_shared<CEMMultiLayerManager>();
    for (int i = 0; i < 5; ++i) stack->InsertLayer(images[static_cast<size_t>(i)], i);
    stack->SetLayerBlendMode(2, 2);
    stack->SetLayerBlendMode(3, 1);
    stack->SelectTopLayer();
    CEMLayerRenderer renderer;
    renderer.SetLayerManager(stack);
    CompareWhole(
        renderer, images,
        {VIPS_BLEND_MODE_OVER, VIPS_BLEND_MODE_MULTIPLY, VIPS_BLEND_MODE_SCREEN, VIPS_BLEND_MODE_OVER});
    CompareViews(renderer, *stack);
  }
  ReleaseD2DFactory();
  CDIBFactory::Shutdown();
}
