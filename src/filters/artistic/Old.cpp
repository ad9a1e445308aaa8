#include "filters/artistic/Old.h"

#include <algorithm>

#include "filters/artistic/AddNoise.h"
#include "filters/framework/ForRows.h"
#include "filters/tone/PointFilters.h"
#include "imaging/compositing/BlendRows.h"
#include "imaging/compositing/Compositor.h"
#include "imaging/core/DIBFactory.h"
#include "imaging/core/Pixels.h"
#include "imaging/processing/FillCopy.h"

CDIBHandle COld::MakePaper(const Progress& progress) {
  CCloudParams soft({.m_nOctaves = 10,
                     .m_dPersistence = 0.54,
                     .m_dFrequency = 0.014,
                     .m_nCover = 62,
                     .m_dSharpness = 0.99});
  soft.ReportTo(progress);
  CDIBHandle clouds = GetClouds(soft);
  if (!clouds) return clouds;

  CDIBHandle white = NewDIB(clouds->GetShape());
  if (!white || !FillDIB(white, 0xFFFFFF, 0xFFFF)) return {};
  CAddNoiseParams coarse({.m_nDensity = 900, .m_nAmplitude = 100, .m_nSeed = 1});
  coarse.ReportTo(progress);
  CDIBHandle grain = CAddNoise().Run(white, &coarse);
  white.Release();
  if (!grain) return grain;

  CDIBHandle paper = CompositeToNewImage(clouds, {}, grain, {}, {.opacity = 20}, progress);
  grain.Release();
  CColorizeParams brown;
  brown.ReportTo(progress);
  return CColorize().Run(paper, &brown);
}

bool COld::Render(const CDIB& source, const CDIB& output, const COldParams& params) {
  if (source.GetBitCount() != 24) return false;
  CDIBHandle paper = MakePaper(params);
  if (!m_bCacheEnabled) ClearCaches();
  if (!paper) return false;

  const int width = source.GetWidth();
  const std::vector<uint8_t> opacities(width,
                                       static_cast<uint8_t>(255 - std::clamp(params.m_nAmount, 0, 255)));
  return ForRows(params, output, [&](int y) {
    RandomSequence unused(0);
    Bgr24* to = std::copy_n(PixelRow<Bgr24>(*paper, y), width, PixelRow<Bgr24>(output, y)) - width;
    BlendRow(to, PixelRow<Bgr24>(source, y), opacities.data(), width, {.mode = BlendMode::Luminosity},
             unused);
  });
}
