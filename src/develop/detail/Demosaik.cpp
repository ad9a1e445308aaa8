#include "develop/detail/Demosaik.h"

#include "develop/detail/BayerTiles.h"
#include "develop/detail/CFAPattern.h"
#include "develop/detail/DemosaikDuplicateRows.h"
#include "foundation/system/DeltaTimer.h"

CDIBHandle CDemosaik::Process(const CDIBHandle& source, const CFilterParams* params) {
  DeltaTimer timer(u"CDemosaik::Run");
  const CDemosaikParams& own = Own(params);
  if (source->GetPixelFormat() != kFormat64) return {};
  bool done = own.m_nDecimationX > 1 || own.m_nDecimationY > 1 ? CDemosaikDuplicateRows().Run(source, own)
                                                               : DemosaicBayer(*source, own);
  return done ? source : CDIBHandle();
}

bool CDemosaik::DemosaicBayer(const CDIB& image, const CDemosaikParams& params) {
  auto plan = PlanBayerPasses(params);
  if (!plan) return false;
  bool isWhole = params.m_nFirstRow <= 0 && params.m_nEndRow >= image.GetHeight();
  if (isWhole && IsTwoByTwo(params.m_nCFAPattern)) return DemosaicInTiles(image, params, *plan);
  return RunBayerPasses(image, params, *plan);
}
