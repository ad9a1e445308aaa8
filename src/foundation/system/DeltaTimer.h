// Times an operation: reports to the debugger channel what it took when the scope ends, and steps on the way.
#pragma once

#include <cstdint>
#include <memory>

class DeltaTimer {
 public:
  // Without a label only Report writes.
  explicit DeltaTimer(const char16_t* label);
  ~DeltaTimer();

  // The time since the start and, if wanted, since the last lap; then a new lap can begin.
  void Report(const char16_t* detail, int showLap, int restartLap);

  float GetElapsedSeconds() const;
  float GetLapSeconds() const;
  void Restart();

 private:
  std::unique_ptr<char16_t[]> m_label;
  int64_t m_start, m_lap;
  float m_frequency;
};
