/*
 * Finds the table row for a feature number, which names a CPUID leaf, a result register and a bit,
 * then runs CPUID on that leaf and tests the bit.
 */
#include "imaging/processing/CpuFeatures.h"

#include <cpuid.h>

#include <iterator>

namespace {

constexpr unsigned kStandard = 1, kExtended = 0x80000001;
enum Register { kECX, kEDX };

// In the order of CpuFeature.
constexpr struct {
  unsigned leaf;
  Register in;
  int bit;
} kFeatures[] = {
    {kStandard, kEDX, 23}, {kStandard, kEDX, 25}, {kStandard, kEDX, 26}, {kStandard, kECX, 0},
    {kStandard, kECX, 9},  {kStandard, kECX, 19}, {kStandard, kECX, 20}, {kExtended, kECX, 6},
    {kStandard, kECX, 28}, {kExtended, kECX, 11}, {kStandard, kECX, 12}, {kExtended, kECX, 16},
    {kExtended, kEDX, 29},
};
// Ties the table's length to the last enumerator, so that the range check below also keeps the
// index inside the table.
static_assert(std::size(kFeatures) == kCpu64Bits + 1);

}  // namespace

bool IsCPUFeatureSupported(int feature) {
  if (feature < 0 || feature > kCpu64Bits) return false;
  auto [leaf, in, bit] = kFeatures[feature];
  unsigned eax, ebx, ecx, edx;
  // Answers 0 for leaves that the processor doesn't have.
  return __get_cpuid(leaf, &eax, &ebx, &ecx, &edx) && (in == kECX ? ecx : edx) >> bit & 1;
}
