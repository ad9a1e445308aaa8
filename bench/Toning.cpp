// Levels, histograms, colour tables and developed tones of a photograph of 24 megapixels at 24 bits.
#include <lcms2.h>

#include <algorithm>
#include <array>
#include <opencv2/imgproc.hpp>

#include "bench/Compare.h"
#include "bench/OpenCv.h"
#include "bench/Photo.h"
#include "develop/color/ColorLUTRows.h"
#include "develop/render/ToneStage.h"
#include "imaging/analysis/LevelCounts.h"
#include "imaging/core/ParallelRows.h"
#include "imaging/core/Pixels.h"
#include "imaging/processing/ToneLevels.h"

namespace {

constexpr int kWidth = bench::kPhotoWidth, kHeight = bench::kPhotoHeight;

void CompareLevels(const CDIBHandle& photo, const std::string& threads) {
  CDIBHandle ours = bench::MakeNoise(kWidth, kHeight, 24), theirs = bench::MakeNoise(kWidth, kHeight, 24);
  const LevelsParams red = {.low = 10, .high = 240, .gamma = 1.2}, green = {.low = 5, .high = 250},
                     blue = {.low = 0, .high = 200, .gamma = 0.9};
  // Its tables are what ours make of every level.
  CDIBHandle ramp = NewDIB({.width = 256, .height = 1});
  for (int i = 0; i < 3 * 256; ++i) ramp->GetRow(0)[i] = static_cast<BYTE>(i / 3);
  CDIBHandle tables = ApplyLevelsRGBDIB(ramp, red, green, blue);
  cv::Mat from = bench::MatOver(photo), to = bench::MatOver(theirs), table = bench::MatOver(tables);
  cv::LUT(from, table, to);
  bool isSame = IP_ApplyLevelsRGB(photo, ours, red, green, blue) &&
                std::equal(ours->GetBits(), ours->GetBits() + ours->GetImageSize(), theirs->GetBits());
  bench::Compare({.name = "levels, three tables, " + threads,
                  .amount = 24,
                  .unit = "MP/s",
                  .ours = [&] { IP_ApplyLevelsRGB(photo, ours, red, green, blue); },
                  .peer = "OpenCV",
                  .theirs = [&] { cv::LUT(from, table, to); },
                  .difference = isSame ? "same pixels" : "DIFFERENT PIXELS"});
}

// A development whose steps come down to a table for each channel.
void CompareDevelopment(const CDIBHandle& photo, const std::string& threads) {
  CDevelopParams params;
  params.Exposure = {.Active = 1, .Exposure = 0.5};
  params.ToneCurves.Active = 1;
  params.ToneCurves.Curves[0].NodeCount = 3;
  params.ToneCurves.Curves[0].NodesX = {0, 0.4, 1}, params.ToneCurves.Curves[0].NodesY = {0, 0.5, 1};
  const DevelopRenderRequest request;
  LightStage light(request);
  ToneStage tones(request, light);
  const auto develop = [&](const CDIBHandle& image) { return tones.ApplyStep(image, params, {}); };

  CDIBHandle ramp = NewDIB({.width = 256, .height = 1});
  for (int i = 0; i < 3 * 256; ++i) ramp->GetRow(0)[i] = static_cast<BYTE>(i / 3);
  ramp = develop(ramp);
  const cv::Mat table = bench::MatOver(ramp), from = bench::MatOver(photo);
  const CDIBHandle ours = develop(photo);
  cv::Mat theirs;
  cv::LUT(from, table, theirs);
  const bool isSame = cv::norm(bench::MatOver(ours), theirs, cv::NORM_INF) == 0;
  bench::Compare({.name = "exposure and a tone curve, " + threads,
                  .amount = 24,
                  .unit = "MP/s",
                  .ours = [&] { develop(photo); },
                  .peer = "OpenCV",
                  .theirs = [&] { cv::LUT(from, table, theirs); },
                  .difference = isSame ? "same pixels" : "DIFFERENT PIXELS"});
}

// Of blue, green, red and grey.
using Histograms = std::array<cv::Mat, 4>;

void CountTheirs(const cv::Mat& from, cv::Mat& grey, Histograms& histograms) {
  const int size = 256;
  const float range[] = {0, 256}, *ranges = range;
  auto count = [&](const cv::Mat& image, int channel, cv::Mat& histogram) {
    cv::calcHist(&image, 1, &channel, {}, histogram, 1, &size, &ranges);
  };
  for (int channel = 0; channel < 3; ++channel) count(from, channel, histograms[channel]);
  cv::cvtColor(from, grey, cv::COLOR_BGR2GRAY);
  count(grey, 0, histograms[3]);
}

// Their counting uses one thread: for more, each has a band of its own.
void CompareHistograms(const CDIBHandle& photo, int threads, const std::string& name) {
  const cv::Mat from = bench::MatOver(photo);
  std::vector<cv::Mat> greys(threads);
  std::vector<Histograms> bands(threads);
  auto count = [&] {
    ParallelRows({.count = threads, .threads = threads}, [&](int band, int) {
      cv::Mat rows = from.rowRange(kHeight * band / threads, kHeight * (band + 1) / threads);
      CountTheirs(rows, greys[band], bands[band]);
    });
    for (int band = 1; band < threads; ++band)
      for (int i = 0; i < 4; ++i) bands[0][i] += bands[band][i];
  };
  cv::setNumThreads(1);
  count();
  auto ours = ComputeHistograms(photo);
  bool isSame = std::equal(ours->red.begin(), ours->red.end(), bands[0][2].begin<float>());
  bench::Compare({.name = "four histograms, " + name,
                  .amount = 24,
                  .unit = "MP/s",
                  .ours = [&] { ComputeHistograms(photo); },
                  .peer = "OpenCV",
                  .theirs = count,
                  .difference = isSame ? "same reds" : "DIFFERENT REDS"});
}

// Theirs is a link profile with the same nodes.
cmsHTRANSFORM MakeTransform(const CColorLUT& table) {
  const auto& params = table.GetParams();
  const cmsHPROFILE profile = cmsCreateProfilePlaceholder(nullptr);
  cmsSetDeviceClass(profile, cmsSigLinkClass);
  cmsSetColorSpace(profile, cmsSigRgbData);
  cmsSetPCS(profile, cmsSigRgbData);
  cmsPipeline* pipeline = cmsPipelineAlloc(nullptr, 3, 3);
  cmsPipelineInsertStage(pipeline, cmsAT_BEGIN,
                         cmsStageAllocCLut16bit(nullptr, params.points[0], 3, 3, params.table));
  cmsWriteTag(profile, cmsSigAToB0Tag, pipeline);
  cmsHPROFILE profiles[] = {profile};
  const cmsHTRANSFORM transform = cmsCreateMultiprofileTransform(profiles, 1, TYPE_BGR_8, TYPE_BGR_8,
                                                                 INTENT_PERCEPTUAL, cmsFLAGS_NOCACHE);
  cmsPipelineFree(pipeline);
  cmsCloseProfile(profile);
  return transform;
}

void CompareColorTables(const CDIBHandle& photo, const std::string& threads) {
  const CDIBHandle ours = bench::MakeNoise(kWidth, kHeight, 24),
                   theirs = bench::MakeNoise(kWidth, kHeight, 24);
  CColorLUT table({8, 8, 8}, 3);
  for (uint32_t i = 0; i < 512; ++i) {
    const uint32_t place[] = {i / 64, i / 8 % 8, i % 8};
    for (int c = 0; c < 3; ++c)
      table.GetNode({})[3 * i + c] = static_cast<uint16_t>(place[c] * 8000 + place[(c + 1) % 3] * 1000);
  }
  const cmsHTRANSFORM transform = MakeTransform(table);
  auto map = [&] {
    const ColorLUTRows rows(table);
    ParallelRows(kHeight, [&](int y, int) {
      rows.Map(PixelRow<Bgr24>(*photo, y), PixelRow<Bgr24>(*ours, y), kWidth);
    });
  };
  auto mapTheirs = [&] {
    ParallelRows(kHeight,
                 [&](int y, int) { cmsDoTransform(transform, photo->GetRow(y), theirs->GetRow(y), kWidth); });
  };
  map(), mapTheirs();
  int most = 0;
  for (int y = 0; y < kHeight; ++y)
    for (int x = 0; x < 3 * kWidth; ++x)
      most = std::max(most, std::abs(ours->GetRow(y)[x] - theirs->GetRow(y)[x]));
  bench::Compare({.name = "colour table, 8 x 8 x 8 nodes, " + threads,
                  .amount = 24,
                  .unit = "MP/s",
                  .ours = map,
                  .peer = "Little CMS",
                  .theirs = mapTheirs,
                  .difference = "up to " + std::to_string(most) + " of 255"});
  cmsDeleteTransform(transform);
}

}  // namespace

int main() {
  CDIBFactory::Startup();
  {
    const CDIBHandle photo = bench::LoadPhoto();
    const int all = GetOmpMaxThreads();
    for (int threads : {1, all}) {
      bench::UseThreads(threads);
      std::string name = bench::NameThreads(threads);
      CompareLevels(photo, name);
      CompareDevelopment(photo, name);
      CompareHistograms(photo, threads, name);
      CompareColorTables(photo, name);
    }
  }
  CDIBFactory::Shutdown();
}
