// Light and tones as the processor has them.
#pragma once

#include "develop/render/ToneStage.h"

struct ToneStages {
  explicit ToneStages(const DevelopRenderRequest& given = {}) : request(given) {}
  ToneStages(const ToneStages&) = delete;

  DevelopRenderRequest request;
  LightStage light{request};
  ToneStage tones{request, light};
};
