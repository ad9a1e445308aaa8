#include "filters/edges/UnsharpMask.h"

#include <algorithm>

#include "filters/blur/GaussianBlur.h"
#include "filters/edges/UnsharpPasses.h"
#include "filters/geometry/Crop.h"
#include "imaging/conversion/ConvertDIB.h"
#include "imaging/core/DIBFactory.h"
#include "imaging/core/ParallelRows.h"
#include "imaging/processing/Geometry.h"
#include "imaging/scaling/ResampleDIB.h"

void CUnsharpMask::ReleaseCache() {
  m_planes = {};
  m_referenceKey = {};
  m_edgeMap.Release();
  ClearCaches();
}

void CUnsharpMask::EnableCache(bool enable) {
  if (!enable) ReleaseCache();
  TFilter::EnableCache(enable);
}

namespace {

// Larger than any photo: its memory would only be gone.
bool IsBeyondReason(SIZE mask) { return double{1} * mask.cx * mask.cy > (1 << 29); }

}  // namespace

CDIBHandle CUnsharpMask::Process(const CDIBHandle& source, const CFilterParams* allParams) {
  const CUnsharpMaskParams& params = Own(allParams);
  const Progress all = params;
  LocalSharpness local;
  if (params.m_pDevelopParams) local = GetLocalSharpness(*params.m_pDevelopParams, params.m_bShowDetailMask);

  bool masksEdges = params.m_nMaskAmount > 0 || params.m_bShowMask;
  if (masksEdges &&
      (IsBeyondReason(params.m_sizeMaskTarget) || IsBeyondReason(GetRectSize(params.m_rcMaskCrop))))
    return {};
  CDIBHandle output = source;
  if (!params.m_bInPlace || masksEdges) {
    DIBShape shape = source->GetShape();
    if (!IsRectEmpty(&local.updateRect)) {
      shape.width = local.updateRect.right - local.updateRect.left;
      shape.height = local.updateRect.bottom - local.updateRect.top;
    }
    output = NewDIB(shape);
    if (!output) return {};
  }
  LocalRegion region(*source, *output, params.m_rcMaskCrop, params.m_sizeMaskTarget.cx, local);
  ClearOutside(region, *output);

  int threads = std::clamp(GetThreadCountImpl(), 1, LoopOver(*output).threads);
  bool isFused = source->GetPixelFormat() == kFormat64 && params.m_nDetail != 100 && params.m_fRadius < 16 &&
                 params.m_bFastPath16 && !params.m_pDevelopParams;
  if (isFused) {
    if (!SharpenFused16(*source, *output, params, threads, all.Step(0.4, 0.6))) return {};
  } else {
    CDIBHandle blurred = GetBlurredLuma(params.m_fRadius, all.Step(0, 0.2), all.Step(0.2, 0.4));
    if (!blurred) return {};
    LumaPlanes planes = source->IsGrey() ? LumaPlanes{source, {}, {}} : m_planes;
    SharpenJob job = {*source, *output, planes, *blurred, params, local, region, threads};
    if (!Sharpen(job, all.Step(0.4, 0.6))) return {};
  }

  if (!masksEdges) return output;
  const CDIBHandle& edgeSource = params.m_bShowMask || !params.m_dibMask ? source : params.m_dibMask;
  if (!MakeEdgeMap(edgeSource, params, all.Step(0.6, 0.8))) return {};
  CDIBHandle map = FitEdgeMap(*source, params);
  if (map && !KeepEdges(*source, *output, *map, region, params, all.Step(0.8, 1))) return {};
  return output;
}

CDIBHandle CUnsharpMask::GetBlurredLuma(float radius, const Progress& split, const Progress& blur) {
  ReferenceKey key = {radius, m_dibSource->GetSize(), m_dibSource->GetPixelFormat()};
  if (key != m_referenceKey) {
    m_planes = {};
    m_referenceKey = {};
    ClearCaches();
    if (!m_dibSource->IsGrey() && !SplitColors(*m_dibSource, split)) {
      m_planes = {};
      return {};
    }
  }
  CDIBHandle blurred = GetBlurred(radius, false, blur, m_planes.luma);
  if (blurred) {
    m_referenceKey = key;
  } else {
    m_planes = {};
    m_referenceKey = {};
  }
  return blurred;
}

bool CUnsharpMask::SplitColors(const CDIB& source, const Progress& progress) {
  RowLoop loop = LoopOver(source);
  loop.threads = std::clamp(GetThreadCountImpl(), 1, loop.threads);
  if (progress.callback) {
    int height = source.GetHeight();
    loop.report = [=, &progress](int y, int) { return y % 10 != 0 || progress.ReportShare(y, height); };
  }
  return SplitIntoPlanes(source, m_planes, loop);
}

bool CUnsharpMask::MakeEdgeMap(const CDIBHandle& input, const CUnsharpMaskParams& params,
                               const Progress& progress) {
  EdgeKey key = {params.m_sizeMaskRef, params.m_bCropMask, params.m_rcMaskCrop};
  if (!key.isRegion) key.region = {};
  bool hasKey = key.size.cx != 0 && key.size.cy != 0;
  if (m_edgeMap && hasKey && key == m_edgeKey && m_edgeMap->GetSize() == input->GetSize()) return true;

  m_edgeMap.Release();
  CDIBHandle greys = ConvertDIBToFormat(input, input->Is16BitPerChannel() ? kFormatGrey16 : kFormatGrey8);
  CGaussianBlurParams blur({.m_fRadius = 1});
  if (greys) greys = CGaussianBlur().Run(greys, &blur);
  if (!greys) return false;
  m_edgeKey = key;
  return MakeSlopeMap(*greys, m_edgeMap, progress);
}

// The map may have been made of the whole picture, or of one of another size. Empty when it tells nothing of
// the source.
CDIBHandle CUnsharpMask::FitEdgeMap(const CDIB& source, const CUnsharpMaskParams& params) const {
  SIZE made = params.m_sizeMaskRef, wanted = params.m_sizeMaskTarget;
  CDIBHandle map = m_edgeMap;
  if (map && made.cx != 0 && made.cy != 0 && made != wanted) {
    if (wanted.cx < 1 || wanted.cy < 1) return {};
    map = ResampleDIB(map, wanted, 2);
    if (!map) throw std::bad_alloc();
  }
  if (!map) return map;
  bool hasOtherWidth = map->GetWidth() != source.GetWidth(),
       hasOtherHeight = map->GetHeight() != source.GetHeight();
  if ((params.m_bCropMask && hasOtherWidth) || hasOtherHeight) {
    CCropParams crop({.m_rcCrop = params.m_rcMaskCrop});
    if (!CCrop::IsInside(*map, crop.m_rcCrop)) return {};
    map = CCrop().Run(map, &crop);
    if (!map) throw std::bad_alloc();
  }
  return map;
}
