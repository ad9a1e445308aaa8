// A stack of layers as one picture in full size, 24 megapixels, all threads; from images in memory to an
// image in memory. Then how long the same view takes once more after a change of the uppermost layer.
#include "bench/Compare.h"
#include "bench/OpenCv.h"
#include "bench/Photo.h"
#include "d2d/Direct2DContextWrapper.h"
#include "d2d/Direct2DUtils.h"
#include "imaging/conversion/ConvertDIB.h"
#include "layers/EMLayerRenderer.h"

namespace {

constexpr int kWidth = bench::kPhotoWidth, kHeight = bench::kPhotoHeight;
constexpr LayerView kWhole = {{kWidth, kHeight}, {0, 0, kWidth, kHeight}};
constexpr uint32_t kScreen = 1, kMultiply = 2;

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

// The uppermost one is screened.
void MultiplyAndScreen(const std::vector<CDIBHandle>& images, const cv::Mat& result) {
  bench::InStrips(kHeight, [&](cv::Range rows) {
    static thread_local cv::Mat inverse;
    cv::Mat to = result.rowRange(rows);
    bench::MatOver(images[0]).rowRange(rows).copyTo(to);
    for (size_t i = 1; i < images.size(); i += 2) {
      cv::multiply(to, bench::MatOver(images[i]).rowRange(rows), to, 1 / 255.);
      cv::bitwise_not(to, to);
      cv::bitwise_not(bench::MatOver(images[i + 1]).rowRange(rows), inverse);
      cv::multiply(to, inverse, to, 1 / 255.);
      cv::bitwise_not(to, to);
    }
  });
}

void CompareWhole(CEMLayerRenderer& renderer, const std::vector<CDIBHandle>& images) {
  auto ours = [&] { return renderer.RenderFlattenedImage(kWhole, false); };
  cv::Mat result(kHeight, kWidth, CV_8UC4);
  auto theirs = [&] { MultiplyAndScreen(images, result); };
  theirs();
  bench::Compare(
      {.name = "four layers over a photo: multiply, screen, multiply, screen" + bench::NameDevice(),
       .amount = 24,
       .unit = "MP/s",
       .ours = ours,
       .peer = "OpenCV multiply in memory",
       .theirs = theirs,
       .difference = bench::TellDifference(bench::MatOver(ours()), result)});
}

void TimeViews(CEMLayerRenderer& renderer, CEMMultiLayerManager& stack) {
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
  bench::TellTime("the uppermost layer gets another opacity, until it is drawn", view);
  bench::TellTime("the same without what was kept", [&] {
    stack.GetPartialCompositeCache().Clear();
    view();
  });
}

}  // namespace

int main() {
  CDIBFactory::Startup();
  CreateD2DFactory();
  bench::UseThreads(platform::GetMaxWorkers());
  {
    std::vector<CDIBHandle> images = {ConvertDIBToFormat(bench::LoadPhoto(), kFormat32)};
    for (int i = 1; i <= 4; ++i) images.push_back(MakeLayer(i));
    auto stack = std::make_shared<CEMMultiLayerManager>();
    for (int i = 0; i < 5; ++i) stack->InsertLayer(images[static_cast<size_t>(i)], i);
    for (int i = 1; i < 5; ++i) stack->SetLayerBlendMode(i, i % 2 ? kMultiply : kScreen);
    stack->SelectTopLayer();
    CEMLayerRenderer renderer;
    renderer.SetLayerManager(stack);
    CompareWhole(renderer, images);
    TimeViews(renderer, *stack);
  }
  ReleaseD2DFactory();
  CDIBFactory::Shutdown();
}
