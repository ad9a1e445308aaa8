#include "develop/render/SourceStage.h"

#include <algorithm>
#include <cstring>

#include "develop/corrections/RegionRects.h"
#include "develop/render/AlignRegion.h"
#include "develop/render/RenderSteps.h"
#include "imaging/core/DIBFactory.h"
#include "imaging/core/ParallelRows.h"

namespace {

SIZE SizeOf(const CDIBHandle& image) { return image ? image->GetSize() : SIZE{}; }

void AddCamera(RenderKey& key, const DevelopRenderRequest& request) {
  const RAWImageInfo& info = request.rawInfo;
  const CRAWRenderParams& render = info.renderParams;
  const dng_camera_profile& profile = render.m_profile;
  key.Add(request.asShotMultipliers, request.cameraCurvesPresent, request.demosaic, request.demosaicOption,
          info.colorPlanes, info.whiteLevel, info.patternCode, info.decimation, info.columnDecimation,
          info.rotation, info.flip, info.multipliers, render.m_warp, render.GetWhiteLevel(),
          render.GetBaselineExposure(), std::u16string(render.GetColorProfileName()), profile.colorMatrix1,
          profile.colorMatrix2, profile.reductionMatrix1, profile.reductionMatrix2,
          profile.calibrationIlluminant1, profile.calibrationIlluminant2);
  if (request.cameraCurvesPresent) key.Add(request.cameraCurves);
}

}  // namespace

CDIBHandle SourceStage::Demosaic(const CDIBHandle& source, const RECT& region, bool inPlace,
                                 const Progress& progress) {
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
  demosaik.ReportTo(progress);
  demosaik.m_bConvertFormat = false;
  demosaik.m_nEndRow = image->GetHeight() / std::max(info.decimation, 1);
  CDIBHandle result = m_demosaic.Run(image, &demosaik);
  if (result) result->AddFlags(kFlagDemosaiced);
  return result;
}

bool SourceStage::IsWarped(const CDIBHandle& image) const {
  return m_request.rawPath && !m_request.rawInfo.renderParams.m_warp.IsNOPAll() &&
         !(image->GetFlags() & kFlagUnwarped);
}

CDIBHandle SourceStage::Unwarp(const CDIBHandle& image, const Progress& progress, const RECT& part,
                               SIZE fullSize) {
  CDNGLensCorrectionParams params(
      {.m_WarpParams = m_request.rawInfo.renderParams.m_warp, .m_rcSource = part, .m_sizeFull = fullSize});
  params.ReportTo(progress);
  CDIBHandle result = m_lensCorrection.Run(image, &params);
  if (result) result->AddFlags(kFlagUnwarped);
  return result;
}

CDIBHandle SourceStage::Cut(const CDIBHandle& source, const RECT& part, const Progress& progress) {
  const SIZE size = source->GetSize();
  const bool isWarped = IsWarped(source);
  StageProgress stages(progress, 2);
  RECT from = part;
  if (isWarped) {
    const CDNGLensCorrectionParams warp(
        {.m_WarpParams = m_request.rawInfo.renderParams.m_warp, .m_sizeFull = size});
    const RECT needed = CDNGLensCorrection::CalcSourceRect(part, warp);
    from = {std::clamp(needed.left, 0, part.left), std::clamp(needed.top, 0, part.top),
            std::clamp(needed.right, part.right, size.cx), std::clamp(needed.bottom, part.bottom, size.cy)};
  }
  CDIBHandle image;
  if (m_request.rawPath && m_request.rawInfo.patternCode != 0 && !(source->GetFlags() & kFlagDemosaiced)) {
    RECT grown = from;
    const RECT kept = AlignRegionForDemosaic(m_request, size, grown);
    image = Demosaic(source, grown, false, stages.Next());
    if (image && kept != image->GetRect()) image = CutOut(image, kept);
  } else {
    image = from == source->GetRect() ? source : CutOut(source, from);
  }
  if (!image || !isWarped) return image;
  image = Unwarp(image, stages.Next(), from, size);
  return !image || from == part ? image : CutOut(image, MakeRectRelative(from, part));
}

RenderKey SourceStage::MakeKey(const CDIBHandle& source) const {
  const DevelopRenderRequest& request = m_request;
  RenderKey key;
  key.Add(request.renderMode, request.rawPath, request.regionLensFlag, request.geometryFilterOption,
          request.fullImageScale, request.renderScale, SizeOf(request.fullImage),
          SizeOf(request.lightingImage), SizeOf(request.previewImage), SizeOf(source),
          source->GetPixelFormat(), source->GetFlags());
  if (request.rawPath) AddCamera(key, request);
  return key;
}
