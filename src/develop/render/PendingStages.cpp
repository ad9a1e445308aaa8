// Stages that are still being written: settings that need one give an empty result until then.
#include "develop/render/DevelopProcessor.h"

void CDevelopProcessor::SetRenderRequest(const DevelopRenderRequest& request) { m_request = request; }
void CDevelopProcessor::ResetCaches() {}
void CDevelopProcessor::InvalidateCaches(const CDevelopParams&, const CDIBHandle&) {}

CDIBHandle CDevelopProcessor::RenderMode1(CDIBHandle, const CDevelopParams&) { return {}; }
CDIBHandle CDevelopProcessor::RenderMode2(CDIBHandle, const CDevelopParams&) { return {}; }
CDIBHandle CDevelopProcessor::RenderMode3(CDIBHandle, const CDevelopParams&) { return {}; }
CDIBHandle CDevelopProcessor::RenderMode4(CDIBHandle, const CDevelopParams&) { return {}; }
CDIBHandle CDevelopProcessor::RenderRegion(const RECT&, const CDevelopParams&) { return {}; }
