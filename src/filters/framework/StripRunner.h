// A filter on all cores: each strip of the picture has a thread, a filter object and parameters of its own.
#pragma once

#include "filters/framework/FilterParams.h"

// What a worker thread is given, and what it made of it.
struct FilterStripJob {
  CDIBHandle m_dibSource;  // the strip, or the whole picture for a filter that works on bands
  CDIBHandle m_dibResult;  // empty when it failed
  const CFilterParams* m_pParams = nullptr;
  int m_nFilterID = -1;
};
