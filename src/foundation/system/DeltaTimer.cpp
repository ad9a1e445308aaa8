#include "foundation/system/DeltaTimer.h"

#include <iterator>
#include <string>

#include "foundation/text/TextConvert.h"
#include "platform/system/Debug.h"
#include "platform/system/Time.h"
#include "platform/text/Format.h"

namespace {

int64_t Now() {
  LARGE_INTEGER count;
  QueryPerformanceCounter(&count);
  return count.QuadPart;
}

float Frequency() {
  LARGE_INTEGER perSecond;
  QueryPerformanceFrequency(&perSecond);
  return static_cast<float>(perSecond.QuadPart);
}

int Milliseconds(float seconds) { return static_cast<int>(seconds * 1000 + 0.5f); }

}  // namespace

DeltaTimer::DeltaTimer(const char16_t* label)
    : m_label(label ? DuplicateStringW(label) : nullptr), m_frequency(Frequency()) {
  Restart();
}

DeltaTimer::~DeltaTimer() {
  try {
    if (m_label) Report(nullptr, 0, 0);
  } catch (...) {
    // Without memory the line is missing. The scope may be ending for that very reason.
  }
}

void DeltaTimer::Report(const char16_t* detail, int showLap, int restartLap) {
  std::u16string name = m_label ? m_label.get() : u"DeltaTimer";
  if (detail) name.append(u" (").append(detail).append(u")");
  int total = Milliseconds(GetElapsedSeconds()), lap = Milliseconds(GetLapSeconds());
  char16_t line[256];
  if (showLap)
    _snwprintf(line, std::size(line), u"%s: %5d ms (%5d ms)\n", name.c_str(), total, lap);
  else
    _snwprintf(line, std::size(line), u"%s: %5d ms\n", name.c_str(), total);
  OutputDebugStringW(line);
  if (restartLap) m_lap = Now();
}

float DeltaTimer::GetElapsedSeconds() const { return static_cast<float>(Now() - m_start) / m_frequency; }
float DeltaTimer::GetLapSeconds() const { return static_cast<float>(Now() - m_lap) / m_frequency; }
void DeltaTimer::Restart() { m_start = m_lap = Now(); }
