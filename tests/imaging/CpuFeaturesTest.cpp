/*
 * Compares the feature numbers of IsCPUFeatureSupported with what the compiler's builtins report
 * for the machine that runs the test.
 */
#include "imaging/processing/CpuFeatures.h"

#include <gtest/gtest.h>

namespace {

// Number 12 goes by the pointer size of the build, not by a processor query. 13 and -1 belong to
// no feature and have to give false rather than fail in some other way.
TEST(CpuFeatures, AgreeWithTheCompilersOwnTest) {
  __builtin_cpu_init();
  struct {
    int feature;
    const char* name;
    bool supported;
  } rows[] = {
      {0, "mmx", __builtin_cpu_supports("mmx") != 0},
      {1, "sse", __builtin_cpu_supports("sse") != 0},
      {2, "sse2", __builtin_cpu_supports("sse2") != 0},
      {3, "sse3", __builtin_cpu_supports("sse3") != 0},
      {4, "ssse3", __builtin_cpu_supports("ssse3") != 0},
      {5, "sse4.1", __builtin_cpu_supports("sse4.1") != 0},
      {6, "sse4.2", __builtin_cpu_supports("sse4.2") != 0},
      {7, "sse4a", __builtin_cpu_supports("sse4a") != 0},
      {8, "avx", __builtin_cpu_supports("avx") != 0},
      {9, "xop", __builtin_cpu_supports("xop") != 0},
      {10, "fma", __builtin_cpu_supports("fma") != 0},
      {11, "fma4", __builtin_cpu_supports("fma4") != 0},
      {12, "64 bits", sizeof(void*) == 8},
      {13, "unknown", false},
      {-1, "negative", false},
  };
  for (auto& row : rows) EXPECT_EQ(IsCPUFeatureSupported(row.feature), row.supported) << row.name;
}

}  // namespace
