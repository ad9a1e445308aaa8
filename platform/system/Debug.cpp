#include "platform/system/Debug.h"

#include <cstdio>
#include <cstdlib>
#include <mutex>
#include <utility>

#include "platform/Setup.h"
#include "platform/text/Unicode.h"

namespace platform {
namespace {

using Sink = std::function<void(const std::u16string&)>;

struct Listener {
  std::mutex lock;  // also keeps the lines of several threads apart
  Sink sink;
};

// Never destroyed: modules report until the process has ended.
Listener& TheListener() {
  static auto* listener = new Listener;
  return *listener;
}

}  // namespace

void SetDebugSink(Sink sink) {
  std::lock_guard guard(TheListener().lock);
  TheListener().sink = std::move(sink);
}

}  // namespace platform

void OutputDebugStringW(const char16_t* text) {
  static const bool toStandardError = std::getenv("PLATFORM_DEBUG") != nullptr;
  std::lock_guard guard(platform::TheListener().lock);
  if (platform::TheListener().sink)
    platform::TheListener().sink(text);
  else if (toStandardError)
    std::fputs(platform::Utf8(text).c_str(), stderr);
}
