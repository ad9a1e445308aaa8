// What goes wrong at the service, as a test or a curious user asks for it.
#pragma once

#include <chrono>
#include <cstdint>
#include <optional>
#include <random>
#include <string>
#include <vector>

#include "host/service/Request.h"

// Waits, then resets the connection, or gives another answer, or does what it always does. A request that got
// another answer has no effect.
struct ServiceFault {
  Call on = Call::Any;
  int nth = 1;                              // which of these, counted from now on; 0 is each
  std::optional<uint64_t> afterBytes = {};  // acts once so much of the body was read; without it after all
  std::chrono::milliseconds delay{0};
  bool reset = false;  // on Call::Connection: the client finds nobody
  int status = 0;      // of another answer
  std::string body = {}, location = {};
  std::optional<std::chrono::milliseconds> repeat = {};  // the body comes again and again, with this pause
};

// Faults by chance, of a hundred each, from the first photo on. A seed gives the same row of them each time.
struct RandomFaults {
  unsigned seed = 1;
  int refused = 0, reset = 0, failed = 0, delayed = 0;
  std::chrono::milliseconds longestDelay{50};
};

// Tells for each connection and request in turn what goes wrong with it.
class FaultPlan {
 public:
  FaultPlan() = default;
  FaultPlan(std::vector<ServiceFault> faults, const RandomFaults& random);

  std::optional<ServiceFault> Next(Call call, uint64_t length = 0);
  int CountFaults() const { return m_nFaults; }  // those until now

 private:
  std::optional<ServiceFault> Roll(Call call, uint64_t length);

  struct Planned {
    ServiceFault fault;
    int seen = 0;
  };
  std::vector<Planned> m_planned;
  RandomFaults m_random;
  std::mt19937 m_dice;
  bool m_bPhotoSeen = false;
  int m_nFaults = 0;
};
