/*
 * Picks at most one fault for each connection or request: planned ones come first, in their order,
 * and only when none fits do the dice decide.
 */
#include "host/service/Faults.h"

#include <algorithm>

FaultPlan::FaultPlan(std::vector<ServiceFault> faults, const RandomFaults& random)
    : m_random(random), m_dice(random.seed) {
  for (auto& fault : faults) m_planned.push_back({std::move(fault)});
}

std::optional<ServiceFault> FaultPlan::Next(Call call, uint64_t length) {
  std::optional<ServiceFault> found;
  for (auto& [fault, seen] : m_planned) {
    // Call::Any covers requests but not connections, which a fault has to name.
    if (fault.on != call && (fault.on != Call::Any || call == Call::Connection)) continue;
    // Counts on even after a fault was found, so that later ones keep their place.
    ++seen;
    if (!found && (fault.nth == 0 || fault.nth == seen)) found = fault;
  }
  if (!found) found = Roll(call, length);
  if (found) ++m_nFaults;
  return found;
}

std::optional<ServiceFault> FaultPlan::Roll(Call call, uint64_t length) {
  m_bPhotoSeen |= call == Call::Photo;
  if (!m_bPhotoSeen || (call != Call::Connection && call != Call::Photo)) return {};
  int dice = static_cast<int>(m_dice() % 100);
  // Shares one roll of 0 to 99: with reset 10 and failed 5, a 12 becomes 2, then -3, which hits
  // failed.
  auto hit = [&](int percent) { return (dice -= percent) < 0; };
  if (call == Call::Connection)
    return hit(m_random.refused) ? std::optional(ServiceFault{.reset = true}) : std::nullopt;
  // From 0 up to the whole length.
  if (hit(m_random.reset)) return ServiceFault{.afterBytes = m_dice() % (length + 1), .reset = true};
  if (hit(m_random.failed)) return ServiceFault{.status = 500};
  if (!hit(m_random.delayed)) return {};
  auto longest = static_cast<unsigned>(m_random.longestDelay.count());
  return ServiceFault{.delay = std::chrono::milliseconds(m_dice() % (longest + 1))};
}
