// Names the operation of an effect that failed, for the report.
#pragma once

#include "platform/graphics/Direct2D.h"

struct EffectPlace {
  const char* unit;  // "D2DEffectClarity"; without one nothing is reported
  const char* operation;

  // Whether the call succeeded.
  bool Succeeded(HRESULT result, int line = __builtin_LINE()) const;
};
