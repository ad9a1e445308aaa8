// How long work reports, and how it is told to stop.
#pragma once

#include "platform/Types.h"

// Receives its context, the work done and the total; 0 asks the work to stop.
using FilterProgressCallback = int32_t (*)(void* context, int32_t done, int32_t total);

struct Progress {
  FilterProgressCallback callback = nullptr;
  void* context = nullptr;

  // False when the work is to stop.
  bool Report(int32_t done, int32_t total) const { return !callback || callback(context, done, total) != 0; }
};
