// Effects of several steps on an uploaded photograph of 24 megapixels, with all threads, until the result is
// back. The peer takes the same steps in memory, with a blur that keeps edges in a way of its own: that is
// what the first two differ by.
#include <opencv2/imgproc.hpp>
#include <opencv2/photo.hpp>
#include <opencv2/ximgproc/edge_filter.hpp>

#include "bench/Compare.h"
#include "bench/OpenCv.h"
#include "bench/Photo.h"
#include "d2d/Direct2DContextWrapper.h"
#include "d2d/Direct2DUtils.h"
#include "d2d/effects/Denoise.h"
#include "d2d/effects/LCE.h"
#include "d2d/effects/LocalToneMap.h"
#include "develop/color/WhiteBalanceTintTemp.h"
#include "imaging/conversion/ConvertDIB.h"

namespace {

constexpr D2D1_VECTOR_2F kSize = {bench::kPhotoWidth, bench::kPhotoHeight};

struct Setting {
  uint32_t index;
  float value;
};

void CompareEffect(CDirect2DContextWrapper& wrapper, const CDIBHandle& photo, const char* name,
                   const GUID& id, std::initializer_list<Setting> settings, uint32_t sizeIndex,
                   const char* peer, const std::function<void(const cv::Mat& from, cv::Mat& to)>& theirs) {
  auto source = wrapper.GetD2DBitmapFromDIB(photo, false, false, true);
  auto target = wrapper.GetBlankD2DBitmap({bench::kPhotoWidth, bench::kPhotoHeight},
                                          DXGI_FORMAT_B8G8R8A8_UNORM, D2D1_BITMAP_OPTIONS_TARGET, false);
  ComPtr<ID2D1Effect> effect;
  ComPtr<ID2D1Image> output;
  if (wrapper.GetDeviceContext()->CreateEffect(id, effect.Put()) != S_OK) return void(std::puts("NO EFFECT"));
  for (const Setting& setting : settings) effect->SetValue(setting.index, setting.value);
  effect->SetValue(sizeIndex, kSize);
  effect->SetInput(0, source.Get());
  effect->GetOutput(output.Put());
  CDIBHandle result;
  auto ours = [&] {
    wrapper.BeginDraw();
    wrapper.GetDeviceContext()->SetTarget(target.Get());
    wrapper.GetDeviceContext()->Clear();
    wrapper.GetDeviceContext()->DrawImage(output.Get());
    const bool isDrawn = wrapper.EndDraw() == S_OK;
    result = wrapper.GetDIBFromD2DBitmap(target);
    return isDrawn;
  };
  const cv::Mat from = bench::MatOver(photo);
  cv::Mat to, drawn;
  cv::Mat colors;
  cv::cvtColor(from, colors, cv::COLOR_BGRA2BGR);
  theirs(colors, to);
  std::string difference = "NOTHING WAS DRAWN";
  if (ours()) {
    cv::cvtColor(bench::MatOver(result), drawn, cv::COLOR_BGRA2BGR);
    difference = bench::TellDifference(drawn, to);
  }
  bench::Compare({.name = name + bench::NameDevice(),
                  .amount = 24,
                  .unit = "MP/s",
                  .ours = ours,
                  .peer = peer,
                  .theirs = [&] { theirs(colors, to); },
                  .difference = difference});
}

// A blur that keeps edges, of the brightness alone.
void SmoothLuma(const cv::Mat& luma, cv::Mat& smooth, double radius) {
  cv::ximgproc::dtFilter(luma, luma, smooth, radius, 100, cv::ximgproc::DTF_RF, 2);
}

void MapTones(const cv::Mat& from, cv::Mat& to) {
  static cv::Mat luma, smooth;
  cv::cvtColor(from, luma, cv::COLOR_BGR2GRAY);
  SmoothLuma(luma, smooth, 64);
  to.create(from.size(), from.type());
  bench::InStrips(from.rows, [&](cv::Range rows) {
    static thread_local cv::Mat up, down, more, less;
    cv::Mat result = to.rowRange(rows);
    cv::subtract(smooth.rowRange(rows), luma.rowRange(rows), up);
    cv::subtract(luma.rowRange(rows), smooth.rowRange(rows), down);
    cv::cvtColor(up, more, cv::COLOR_GRAY2BGR);
    cv::cvtColor(down, less, cv::COLOR_GRAY2BGR);
    cv::add(from.rowRange(rows), more, result);
    cv::subtract(result, less, result);
  });
}

// The surroundings come from a smaller copy. The darker they are, the more of x - x * x is added.
void Brighten(const cv::Mat& from, cv::Mat& to) {
  constexpr double kAmount = 0.6, kReach = 360, kSmall = 100;
  static const std::array<cv::Mat, 2> tables = [] {
    std::array<cv::Mat, 2> made = {cv::Mat(1, 256, CV_8U), cv::Mat(1, 256, CV_8U)};
    for (int i = 0; i < 256; ++i) {
      const double x = i / 255.0;
      made[0].at<uint8_t>(i) = cv::saturate_cast<uint8_t>(255 * (1 - std::sqrt(x)));
      made[1].at<uint8_t>(i) = cv::saturate_cast<uint8_t>(255 * 4 * kAmount * (x - x * x));
    }
    return made;
  }();
  static cv::Mat reduced, luma, smooth, around;
  cv::resize(from, reduced, {}, kSmall / kReach, kSmall / kReach, cv::INTER_AREA);
  cv::cvtColor(reduced, luma, cv::COLOR_BGR2GRAY);
  SmoothLuma(luma, smooth, kSmall);
  cv::resize(smooth, around, from.size());
  to.create(from.size(), from.type());
  bench::InStrips(from.rows, [&](cv::Range rows) {
    static thread_local cv::Mat dark, share, gain;
    cv::LUT(around.rowRange(rows), tables[0], dark);
    cv::cvtColor(dark, share, cv::COLOR_GRAY2BGR);
    cv::LUT(from.rowRange(rows), tables[1], gain);
    cv::multiply(gain, share, gain, 1 / 255.);
    cv::add(from.rowRange(rows), gain, to.rowRange(rows));
  });
}

// Eight places around each pixel, compared by 3 x 3 pixels each.
void Denoise(const cv::Mat& from, cv::Mat& to) { cv::fastNlMeansDenoisingColored(from, to, 10, 10, 3, 3); }

void CompareWhiteBalance(const CDIBHandle& photo) {
  CWhiteBalanceTintTempParams params;
  params.m_fTemperature = 0.3f, params.m_fTint = 0.1f, params.m_fStrength = 1;
  float red, green, blue;
  CWhiteBalanceTintTemp::GetChannelFactors(0.3f, 0.1f, red, green, blue);
  // The brightest pixels keep their colour.
  cv::Mat shares(1, 256, CV_8U);
  for (int i = 0; i < 256; ++i)
    shares.at<uint8_t>(i) = cv::saturate_cast<uint8_t>(255 * (1 - std::pow(i / 255., 8)));
  const cv::Mat from = bench::MatOver(photo);
  cv::Mat to(from.size(), from.type());
  auto ours = [&] { return CWhiteBalanceTintTemp().Run(photo, &params); };
  auto theirs = [&] {
    bench::InStrips(from.rows, [&](cv::Range rows) {
      static thread_local cv::Mat luma, corrected;
      const cv::Mat own = from.rowRange(rows);
      cv::cvtColor(own, luma, cv::COLOR_BGRA2GRAY);
      cv::LUT(luma, shares, luma);
      cv::multiply(own, cv::Scalar(1 / blue, 1 / green, 1 / red, 1), corrected);
      bench::MixByGreys(corrected, luma, own, to.rowRange(rows));
    });
  };
  bench::UseThreads(1);
  theirs();
  bench::Compare({.name = "white balance, 32 bits, 1 thread",
                  .amount = 24,
                  .unit = "MP/s",
                  .ours = ours,
                  .peer = "OpenCV multiply",
                  .theirs = theirs,
                  .difference = bench::TellDifference(bench::MatOver(ours()), to)});
}

}  // namespace

int main() {
  CDIBFactory::Startup();
  CreateD2DFactory();
  {
    ID2D1Factory1* factory = GetD2DFactory()->factory.Get();
    for (auto* registerEffect :
         {CD2DEffectLCE::Register, CD2DEffectLocalToneMap::Register, CD2DEffectDenoise::Register})
      registerEffect(factory);
    const CDIBHandle photo = ConvertDIBToFormat(bench::LoadPhoto(), kFormat32);
    bench::UseThreads(platform::GetMaxWorkers());
    ComPtr<ID3D11Device1> device;
    ComPtr<IDXGIDevice> dxgiDevice;
    auto wrapper = CreateDirect2DDeviceContext(device, dxgiDevice, false);
    constexpr uint32_t kNone = 99;
    CompareEffect(*wrapper, photo, "local contrast", CD2DEffectLCE::kInfo.id, {{0, 0.6f}}, 7,
                  "OpenCV dtFilter", Brighten);
    CompareEffect(*wrapper, photo, "tone map, radius 64, four levels", CD2DEffectLocalToneMap::kInfo.id,
                  {{0, 64}}, kNone, "OpenCV dtFilter", MapTones);
    CompareEffect(*wrapper, photo, "denoise, both amounts 0.5", CD2DEffectDenoise::kInfo.id,
                  {{0, 0.5f}, {1, 0.5f}}, 2, "OpenCV fastNlMeansDenoisingColored", Denoise);
    CompareWhiteBalance(photo);
  }
  ReleaseD2DFactory();
  CDIBFactory::Shutdown();
}
