// What the processor can do.
#pragma once

enum CpuFeature : int {
  kCpuMMX,
  kCpuSSE,
  kCpuSSE2,
  kCpuSSE3,
  kCpuSSSE3,
  kCpuSSE41,
  kCpuSSE42,
  kCpuSSE4a,
  kCpuAVX,
  kCpuXOP,
  kCpuFMA,
  kCpuFMA4,
  kCpu64Bits,
};

// Only asks the processor: whether the system saves the wide registers is another question. False for numbers
// that name no feature.
bool IsCPUFeatureSupported(int feature);
