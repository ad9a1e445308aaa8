/*
 * Hands each request for a sound to a callback that the host installs and plays nothing itself;
 * while no callback is set, PlaySoundW answers FALSE.
 */
#include "platform/system/Sound.h"

#include <utility>

#include "platform/Setup.h"

namespace {

// On the windows' thread, as those who play sounds.
std::function<void(const char16_t* sound, DWORD flags)>& Sink() {
  static auto* sink = new std::function<void(const char16_t*, DWORD)>;
  return *sink;
}

}  // namespace

void platform::SetSoundSink(std::function<void(const char16_t* sound, DWORD flags)> sink) {
  Sink() = std::move(sink);
}

BOOL PlaySoundW(const char16_t* sound, HMODULE, DWORD flags) {
  if (!Sink()) return FALSE;
  Sink()(sound, flags);
  return TRUE;
}
