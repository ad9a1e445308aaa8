// What tests agree on with the graphics library of their own: two platforms with two cards each, buffers in
// plain memory, and kernels that do nothing.
#pragma once

#include <string>
#include <vector>

// Lives in the test, since the library may go.
struct CardLog {
  std::vector<std::string> calls;
  std::string failing;  // the function that fails from now on, or the kernel that is missing
  int held = 0;         // contexts, queues, programs, kernels, buffers and events that nobody has released
};
// The library's function "WatchCards".
using CardWatcher = void(CardLog*);
