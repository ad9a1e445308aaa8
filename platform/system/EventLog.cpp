/*
 * Reports events to the host's sink, if one is set, and then to syslog. A registered source is a
 * handle that carries just its name, which goes in front of each report; the sink is shared by all
 * sources and guarded by one lock.
 */
#include "platform/system/EventLog.h"

#include <syslog.h>

#include <mutex>

#include "platform/Handles.h"
#include "platform/Setup.h"
#include "platform/text/Unicode.h"

namespace platform {
namespace {

struct EventSource : Object {
  explicit EventSource(std::u16string name) : name(std::move(name)) {}
  const std::u16string name;
};

using Sink = std::function<void(const std::u16string&, const std::u16string&)>;

struct SharedSink {
  std::mutex lock;
  Sink sink;
};

// Never destroyed: a thread may still report while the process ends.
SharedSink& TheSink() {
  static auto* shared = new SharedSink;
  return *shared;
}

}  // namespace

void SetEventSink(Sink sink) {
  // Waits for a report that is inside the old sink, so that one is no longer running when this
  // returns.
  std::lock_guard guard(TheSink().lock);
  TheSink().sink = std::move(sink);
}

}  // namespace platform

HANDLE RegisterEventSourceW(const char16_t* server, const char16_t* source) {
  if (server) return platform::Fail(ERROR_NOT_SUPPORTED, HANDLE{});
  if (!source) return platform::Fail(ERROR_INVALID_PARAMETER, HANDLE{});
  return platform::NewHandle(std::make_shared<platform::EventSource>(source));
}

BOOL ReportEventW(HANDLE log, WORD type, WORD, DWORD, void*, WORD stringCount, DWORD,
                  const char16_t** strings, void*) {
  auto source = platform::FromHandle<platform::EventSource>(log);
  if (!source) return FALSE;
  std::u16string text;
  for (WORD i = 0; i < stringCount; ++i) {
    if (i > 0) text += u' ';
    text += strings[i];
  }
  {
    // The sink runs under the lock, which isn't recursive: it must not report an event or set a
    // sink itself.
    std::lock_guard guard(platform::TheSink().lock);
    if (platform::TheSink().sink) platform::TheSink().sink(source->name, text);
  }
  syslog(LOG_USER | (type == EVENTLOG_ERROR_TYPE ? LOG_ERR : LOG_NOTICE), "%s: %s",
         platform::Utf8(source->name).c_str(), platform::Utf8(text).c_str());
  return TRUE;
}

BOOL DeregisterEventSource(HANDLE log) {
  // Checked first, so that a handle of another kind isn't taken away here.
  if (!platform::FromHandle<platform::EventSource>(log)) return FALSE;
  platform::TakeObject(log);
  return TRUE;
}
