// Where fringes of colour can sit: the edges of the picture, a little wider than they are.
#include "develop/render/DevelopProcessor.h"
#include "develop/render/RenderSteps.h"
#include "filters/blur/GaussianBlur.h"
#include "filters/edges/Convolve.h"
#include "imaging/conversion/ConvertDIB.h"

CDIBHandle CDevelopProcessor::BuildEdgeMask(const CDIBHandle& source, const CDevelopParams& params,
                                            float scale) {
  if (!source) return {};
  StageProgress stages(params, 2);
  CEdgeDetectParams edgeParams;
  edgeParams.ReportTo(stages.Next());
  CDIBHandle edges = CEdgeDetect().Run(source, &edgeParams);
  if (edges) edges = ConvertDIBToFormat(edges, kFormatGrey8);
  if (!edges) return {};
  const float radius = static_cast<float>(params.ChromaticAberration.nDefringeRadius) * scale + 0.5F;
  CGaussianBlurParams blur({.m_fRadius = radius >= 1 ? radius : 1});
  blur.ReportTo(stages.Next());
  return CGaussianBlur().Run(edges, &blur);
}
