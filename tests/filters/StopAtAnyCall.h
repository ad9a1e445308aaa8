// Work that tells its progress is stopped at one call after the other.
#pragma once

#include <gtest/gtest.h>

#include "imaging/core/Progress.h"

// `run(progress)` makes something, or nothing when it is stopped; then nobody may work on. Told to go on, it
// reports per cents that rise.
template <class Run>
void ExpectToStopAtAnyCall(const Run& run) {
  struct Listener {
    int stopAt = -1, calls = 0, last = 0;
    bool rises = true;

    static int32_t Hear(void* context, int32_t done, int32_t total) {
      auto* self = static_cast<Listener*>(context);
      self->rises &= total == 100 && done >= self->last && done <= 100;
      self->last = done;
      return self->calls++ != self->stopAt;
    }
  } whole;
  EXPECT_TRUE(run(Progress{Listener::Hear, &whole}));
  EXPECT_TRUE(whole.rises) << "it ended with " << whole.last;
  EXPECT_GT(whole.calls, 0);
  for (int i = 0; i < whole.calls; i += 1 + whole.calls / 50) {
    Listener listener{.stopAt = i};
    EXPECT_FALSE(run(Progress{Listener::Hear, &listener})) << "call " << i << " of " << whole.calls;
    EXPECT_EQ(listener.calls, i + 1) << "worked on";
  }
}
