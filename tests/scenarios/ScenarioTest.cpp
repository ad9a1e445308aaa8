/*
 * Stores a sign-in token and turns the requests the service has recorded into one line of words
 * that a scenario can compare.
 */
#include "tests/scenarios/ScenarioTest.h"

#include "platform/text/Unicode.h"
#include "uploader/signin/TokenStore.h"

void ScenarioTest::StoreToken(int secondsLeft) {
  SaveToken(platform::Utf16(std::to_string(secondsLeft)), platform::Utf16(m_service.GetToken()));
}

std::string ScenarioTest::TakeCalls() {
  // The numeric value of a request's call is the index here, so names and enumerators must keep
  // the same order.
  constexpr const char* kNames[] = {"any",       "connection", "sign-in", "signed-in", "user", "albums",
                                    "new-album", "album",      "photo",   "page",      "other"};
  std::string calls;
  for (const ServiceRequest& request : m_service.TakeRequests())
    calls += (calls.empty() ? "" : " ") + std::string(kNames[static_cast<int>(request.call)]);
  return calls;
}
