// The whole picture through every stage that its settings ask for.
#include <cstring>

#include "develop/render/DevelopProcessor.h"
#include "develop/render/RenderSteps.h"
#include "imaging/core/DIBFactory.h"
#include "imaging/core/ParallelRows.h"

CDIBHandle CDevelopProcessor::RenderMode0(CDIBHandle image, const CDevelopParams& given) {
  if (!image) return {};
  CDevelopParams params = given;  // masks are turned, and each stage has its share of the progress
  const bool isRaw = m_request.rawPath, isLit = params.IsLightingActive();
  const bool isMosaic = isRaw && m_request.demosaic && m_request.rawInfo.patternCode != 0 &&
                        !(image->GetFlags() & kFlagDemosaiced);
  const bool isWarped = IsWarpedByLens(image), isReshaped = params.IsGeometryActive(m_request);
  const bool isRetouched = params.IsCloneHealActive();
  const bool hasTones = params.IsToneColorActive(m_request);
  const bool hasDetail = params.IsDetailActive(m_request);

  const double reshaping = isReshaped * (5. * params.IsLensDistortionActive() + 1 +
                                         2. * (params.IsPerspectiveActive() || params.IsStraightenActive()));
  const double lighting = (isRaw * reshaping + 1) * isLit, tones = 0.5 * hasTones;
  const double detail = 5. * params.IsNoiseReductionActive(m_request) + params.IsSharpeningActive(m_request);
  const double total = 3. * isMosaic + 5. * isWarped + reshaping + 3. * isRetouched + lighting + 2 * tones +
                       params.IsRedEyeActive() + detail;
  StageProgress stages(params, total);

  const SIZE sourceSize = image->GetSize();
  bool inPlace = params.m_bInPlace;
  if (isMosaic) {
    params.ReportTo(stages.Next(3));
    image = DemosaicRaw(image, image->GetRect(), params, inPlace);
    if (!image) return {};
    inPlace = true;
  }
  if (isWarped) {
    image = CorrectFileWarp(image, stages.Next(5));
    if (!image) return {};
    inPlace = true;
  }
  if (isReshaped) {
    TransformLocalMasks(params, isRaw);
    params.ReportTo(stages.Next(reshaping));
    image = ApplyGeometry(image, params, {.inPlace = inPlace, .retouches = true});
    if (!image) return {};
    inPlace = true;
  }
  if (isRetouched && !(image->GetFlags() & kFlagRetouched)) {
    auto cache = std::make_shared<CCloneHealCacheMgr>();
    cache->SetImage(image);
    params.ReportTo(stages.Next(3));
    image = ApplyRetouch(params, cache, sourceSize);
    if (!image) return {};
    inPlace = true;
  }
  if (isLit) {
    params.ReportTo(stages.Next(lighting));
    const CDIBHandle& lit = isRaw && m_request.lightingImage ? m_request.lightingImage : image;
    if (!PrepareLocalContrastImages(lit, params)) return {};
  }

  const ToneStep step = {.wantsHistograms = m_request.histogramsWanted != 0, .inPlace = inPlace};
  if (isRaw) {
    const Progress first = stages.Next(tones);
    image = ApplyRawPair(image, params, step, first, stages.Next(tones));
  } else if (hasTones || m_request.histogramsWanted) {
    params.ReportTo(stages.Next(2 * tones));
    image = ApplyToneAndColor(image, params, step);
  }
  m_localContrast.ClearMinMaxDIBs();
  if (!image) return {};
  inPlace = inPlace || isRaw || hasTones;

  if (m_request.eightBitOutput && !MakeEightBits(image)) return {};
  if (params.IsRedEyeActive()) {
    params.ReportTo(stages.Next(1));
    image = MendRedEyes(image, params, image->GetRect(), sourceSize, image->GetSize(), inPlace);
    if (!image) return {};
  }
  if (hasDetail) {
    params.ReportTo(stages.Next(detail));
    image = ApplyDetail(
        image, params,
        {.region = image->GetRect(), .usesRenderScale = m_request.renderScale != 1, .inPlace = inPlace});
    if (!image) return {};
  }
  m_renderStatus = 1;
  return image;
}

CDIBHandle CDevelopProcessor::DemosaicRaw(const CDIBHandle& source, const RECT& region,
                                          const CDevelopParams& params, bool inPlace) {
  if (!source || source->GetPixelFormat() != kFormat64) return {};
  CDIBHandle image = source;
  if (!inPlace) {
    const SIZE size = {region.right - region.left, region.bottom - region.top};
    if (region.left < 0 || region.top < 0 || size.cx < 1 || size.cy < 1 ||
        region.right > source->GetWidth() || region.bottom > source->GetHeight())
      return {};
    image = NewDIB({.width = size.cx, .height = size.cy, .bits = 64});
    if (!image) return {};
    image->AddFlags(source->GetFlags());
    const int lowest = source->GetHeight() - region.bottom;
    ParallelRows(LoopOver(*image), [&](int y, int) {
      std::memcpy(image->GetRow(y), source->GetRow(lowest + y) + size_t{8} * region.left,
                  size_t{8} * size.cx);
    });
  }
  const RAWImageInfo& info = m_request.rawInfo;
  CDemosaikParams demosaik({.m_nCFAPattern = static_cast<int>(info.patternCode),
                            .m_nParam2 = m_request.demosaicOption,
                            .m_nDecimationX = info.decimation,
                            .m_nDecimationY = info.columnDecimation,
                            .m_nColors = info.colorPlanes,
                            .m_dFactors = {{info.multipliers}}});
  demosaik.ReportTo(params);
  demosaik.m_bConvertFormat = false;
  demosaik.m_nEndRow = image->GetHeight() / std::max(info.decimation, 1);
  CDIBHandle result = m_demosaic.Run(image, &demosaik);
  if (result) result->AddFlags(kFlagDemosaiced);
  return result;
}

// Masks in state 1 lie upright already, so they don't get the raw file's turn again.
void CDevelopProcessor::TransformLocalMasks(CDevelopParams& params, bool isRaw) {
  CDevelopParams::GroupList groups;
  params.CollectLocalAdjustmentGroups(&groups);
  std::unique_ptr<CDevelopProcessor> nested;  // is large, and few pictures have masks
  for (LocalAdjustmentGroup& group : groups) {
    const bool isActive = group.HasActiveAdjustment();
    const bool isTurned = group.MaskState == 1;
    for (LocalAdjustment& entry : group.Entries) {
      if (!isActive || !entry.IsInUse()) {
        entry.Mask.Release();
      } else if (group.MaskState == 0 || (isRaw && isTurned)) {
        if (!nested) {
          nested = std::make_unique<CDevelopProcessor>();
          nested->SetRenderRequest(m_request);
        }
        entry.Mask = nested->ApplyGeometry(entry.Mask, params,
                                           {.skipsVignette = true,
                                            .skipsColorCorrections = true,
                                            .skipsRawOrientation = isTurned,
                                            .isMask = true});
      }
    }
  }
}

bool CDevelopProcessor::PrepareLocalContrastImages(const CDIBHandle& image, const CDevelopParams& params) {
  if (!image) return false;
  const CDIBHandle kept = m_localContrast.GetMaxDIB();
  if (kept && kept->GetSize() == image->GetSize()) return true;

  const bool isRaw = m_request.rawPath;
  const double parts = 5 + isRaw;
  const Progress all = params;
  CDIBHandle plain = image;
  if (isRaw) {
    // As the picture looks without any settings.
    CDevelopParams neutral;
    neutral.ReportTo(all.Step(0, 1 / parts));
    plain = ApplyToneAndColor(image, neutral, {});
  }
  if (!plain || !MakeEightBits(plain)) return false;

  const bool hasResponse = params.Lighting.ResponseCurves;
  const int radius = std::min(image->GetWidth(), image->GetHeight()) / 2;
  m_localContrast.EnableCache(true);
  m_localContrast.SetCreateHistograms(false);
  m_localContrast.SetCollectOutputHistogram(false);
  const LocalMinMaxSettings settings = {.minRadius = hasResponse ? radius : radius / 5,
                                        .maxRadius = radius,
                                        .mode = hasResponse ? kLevelsOfLuminance : kLevelsOfExtremes,
                                        .weightModel = 2};
  return m_localContrast.PrepareMinMaxDIBs(plain, settings, false, all.Step(isRaw / parts, 1));
}
