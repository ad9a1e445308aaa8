// A rectangle of the developed picture, from no more of the source than it takes. The detail comes last and
// anew each time; what lies before it is kept.
#include <algorithm>

#include "develop/corrections/RegionRects.h"
#include "develop/render/AlignRegion.h"
#include "develop/render/ApplyDevelopProcessing.h"
#include "develop/render/DevelopProcessor.h"
#include "develop/render/RenderSteps.h"
#include "foundation/system/DebugOutput.h"
#include "imaging/core/DIBFactory.h"

CDIBHandle CDevelopProcessor::RenderRegion(const RECT& region, const CDevelopParams& params) {
  if (IsRectEmpty(&region) || !m_request.fullImage) return {};
  // As the final picture has it, whatever is being looked at.
  const DevelopRenderRequest request = m_request;
  m_request.renderMode = 0;
  CDIBHandle result;
  try {
    CDevelopParams stoppable = params;
    const LastingStop stop(stoppable);
    result = RenderRegionWhole(region, stoppable);
    if (stop.HasCome()) result.Release();
  } catch (...) {
    DebugPrintException(u"CDevelopProcessor::RenderRegion");
  }
  m_request = request;
  return result;
}

CDIBHandle CDevelopProcessor::RenderRegionWhole(const RECT& region, const CDevelopParams& given) {
  CDevelopParams params = given;
  params.m_dibOutput.Release();
  const CDIBHandle source = m_request.fullImage;
  const SIZE size = source->GetSize();
  InvalidateCaches(params, source);
  const RECT part = GeometryReverseTransformROI(params, size, ExtendRegionForCloneHeal(region, params, size));
  if (IsRectEmpty(&part)) return {};

  RenderKey key = MakeSourceKey(source);
  key.Add(region, params.PostCropVignette);
  AddRetouch(key, params);
  AddTones(key, params);
  AddShape(key, params);
  const SIZE developed = GetDevelopedSize(size, 0, params, m_request);
  if (!m_regionBaseCache.Expect(std::move(key))) {
    CDIBHandle image = CutFromSource(source, part, params);
    image = ApplyGeometryToRegion(image, params, size, part, region, image != source);
    if (image) image = RenderRegionTones(image, region, params, developed);
    if (!image || !MakeEightBits(image)) return {};
    if (params.IsRedEyeActive()) image = MendRedEyes(image, params, region, size, {}, true);
    m_regionBaseCache.image = image;
  }
  const CDIBHandle kept = m_regionBaseCache.image;
  if (!kept) return {};
  CDIBHandle result = ApplyDetail(
      kept, params,
      {.region = region, .fullSize = kept->GetSize() == developed ? SIZE{} : developed, .isKept = true});
  return result == kept ? CDIBFactory::GetInstance()->CopyDIB(kept) : result;
}

// The surroundings are those that the region has within itself.
CDIBHandle CDevelopProcessor::RenderRegionTones(const CDIBHandle& image, const RECT& region,
                                                const CDevelopParams& params, SIZE fullSize) {
  auto forget = [this] { m_localContrast.ClearMinMaxDIBs(), m_lightHistogramsValid = false; };
  const ToneStep step = {.region = region, .fullSize = image->GetSize() == fullSize ? SIZE{} : fullSize};
  if (!params.IsLightingActive()) return RenderTones(image, params, step, params);
  forget();
  CDIBHandle result;
  if (PrepareLocalContrastImages(image, params)) result = RenderTones(image, params, step, params);
  forget();
  return result;
}

// The part with all its colours, and freed of the warp that its file tells of.
CDIBHandle CDevelopProcessor::CutFromSource(const CDIBHandle& source, const RECT& part,
                                            const CDevelopParams& params) {
  const SIZE size = source->GetSize();
  const bool isWarped = IsWarpedByLens(source);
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
    image = DemosaicRaw(source, grown, params, false);
    if (image && kept != image->GetRect()) image = CutOut(image, kept);
  } else {
    image = from == source->GetRect() ? source : CutOut(source, from);
  }
  if (!image || !isWarped) return image;
  image = CorrectFileWarp(image, {params.m_pfnProgress, params.m_pProgressContext}, from, size);
  return !image || from == part ? image : CutOut(image, MakeRectRelative(from, part));
}
