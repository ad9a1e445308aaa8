/*
 * Converts the flags to and from their stored bits through the table kBits, which the set
 * operations in the header rely on.
 */
#include "develop/settings/DevelopEnableMask.h"

namespace {

// Indexed by DevelopFlag: kVignetteFlag, the 18th, maps to bit 24. Bits 5, 6 and 13 carry no flag.
constexpr int kBits[] = {0,  1,  2,  3,  4,  7,  8,  9,  10, 11, 12, 14, 15, 16, 17, 18, 19, 20,
                         24, 21, 22, 23, 25, 26, 27, 28, 29, 30, 31, 32, 33, 34, 35, 36, 37};

}  // namespace
static_assert(std::size(kBits) == kDevelopFlagCount);

uint64_t DevelopEnableMask::ToBits() const {
  uint64_t bits = 0;
  for (int i = 0; i < kDevelopFlagCount; ++i) bits |= uint64_t{m_flags[i] != 0} << kBits[i];
  return bits;
}

void DevelopEnableMask::FromBits(uint64_t bits) {
  for (int i = 0; i < kDevelopFlagCount; ++i) m_flags[i] = bits >> kBits[i] & 1;
}

void DevelopEnableMask::SetGeometry() {
  for (DevelopFlag flag : {kLensDistortionFlag, kRotationFlag, kPerspectiveFlag, kCropFlag})
    m_flags[flag] = 1;
}
