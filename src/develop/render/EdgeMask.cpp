// Where fringes of colour can sit: the edges of the picture, a little wider than they are.
#include "develop/render/RenderSteps.h"
#include "develop/render/ToneStage.h"
#include "filters/blur/GaussianBlur.h"
#include "filters/edges/Convolve.h"
#include "imaging/conversion/ConvertDIB.h"

CDIBHandle ToneStage::BuildEdgeMask(const CDIBHandle& source, const CDevelopParams& params) const {
  StageProgress stages(params, 2);
  CEdgeDetectParams edgeParams;
  edgeParams.ReportTo(stages.Next());
  CDIBHandle edges = CEdgeDetect().Run(source, &edgeParams);
  if (edges) edges = ConvertDIBToFormat(edges, kFormatGrey8);
  if (!edges) return {};
  const auto scale = static_cast<float>(m_request.renderScale);
  const float radius = static_cast<float>(params.ChromaticAberration.nDefringeRadius) * scale + 0.5F;
  CGaussianBlurParams blur({.m_fRadius = radius >= 1 ? radius : 1});
  blur.ReportTo(stages.Next());
  return CGaussianBlur().Run(edges, &blur);
}
