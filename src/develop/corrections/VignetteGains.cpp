#include "develop/corrections/VignetteGains.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "imaging/core/DIBFactory.h"
#include "imaging/core/ParallelRows.h"
#include "imaging/core/SaturateToInt.h"
#include "imaging/processing/RandomSequence.h"
#include "imaging/processing/ValueCurves.h"
#include "platform/Wide.h"

namespace {

constexpr int kCopies = 30, kSeed = 1;

// The gains from the corner inwards.
template <class Level>
std::vector<Level> MakeProfile(const VignetteGainsShape& shape, int length) {
  const int reach = std::clamp(SaturateToInt(shape.radius * 0.01 * 2 * length), 1, length);
  std::vector<float> curve(length);
  FillGaussianCurve(0, 0, static_cast<float>(shape.amount), static_cast<float>(reach) / 4, curve);
  std::vector<Level> profile(length);
  std::ranges::transform(curve, profile.begin(), [](float gain) { return static_cast<Level>(gain + 0.5f); });
  return profile;
}

// Mixes the pixels of each level with those of the next ones, the more the nearer they are.
void Strew(std::vector<uint8_t>& profile, const std::vector<int>& steps, RandomSequence& random) {
  auto chance = [](int distance, int length) {
    return static_cast<int>(distance * (1.0 / length) * RandomSequence::kMax);
  };
  const int count = static_cast<int>(steps.size());
  for (int k = 1; k < count; ++k) {
    const int step = steps[k], before = step - steps[k - 1];
    for (int i = step - before / 2; before > 1 && i < step; ++i)
      if (random.Next() > chance(step - i, before)) profile[i] = profile[step];
    if (k + 1 == count) break;
    const int next = steps[k + 1], after = next - step;
    for (int i = step; after > 1 && i < step + after / 2; ++i)
      if (random.Next() < chance(i - step, after)) profile[i] = profile[next];
  }
}

std::vector<std::vector<uint8_t>> MakeStrewnCopies(const std::vector<uint8_t>& profile) {
  std::vector<int> steps;
  for (int i = 1; i < std::ssize(profile); ++i)
    if (profile[i] != profile[i - 1]) steps.push_back(i);
  std::vector<std::vector<uint8_t>> copies(kCopies, profile);
  RandomSequence random(kSeed);
  for (auto& copy : copies) Strew(copy, steps, random);
  return copies;
}

// Which place of the profile each pixel takes, from the left one to the middle.
WIDE void FindPlaces(double diagonal, int rowsToMiddle, int last, int count, int* places) {
  const double up = double{1} * rowsToMiddle * rowsToMiddle;
  for (int i = 0; i < count; ++i) {
    const double across = count - i, place = diagonal - std::sqrt(up + across * across);
    places[i] = static_cast<int>(place < 0 ? 0 : place > last ? last : place);
  }
}

// `pickProfile` answers the row's.
template <class Level>
bool Fill(const CDIB& gains, SIZE size, double diagonal, const auto& pickProfile) {
  const int half = size.cx / 2 + 1;
  return ParallelRows(LoopOver(gains), [&](int y, int) {
    const std::vector<Level>& profile = pickProfile(y);
    std::vector<int> places(half);
    FindPlaces(diagonal, size.cy / 2 - y, static_cast<int>(profile.size()) - 1, half, places.data());
    auto* row = reinterpret_cast<Level*>(gains.GetRow(y));
    for (int i = 0; i < half; ++i) {
      row[i] = profile[places[i]];
      row[size.cx - 1 - i] = profile[places[i]];
    }
  });
}

}  // namespace

CDIBHandle MakeVignetteGains(const VignetteGainsShape& shape) {
  const SIZE size = shape.size;
  const double diagonal = std::hypot(size.cx / 2, size.cy / 2);
  const int length = std::max(static_cast<int>(diagonal + 0.5), 1);
  CDIBHandle gains = NewDIB({.width = size.cx,
                             .height = size.cy / 2 + 1,
                             .bits = shape.hasWords ? 16 : 8,
                             .grey16 = shape.hasWords});
  if (!gains) return gains;
  bool isFilled;
  if (shape.hasWords) {
    const auto profile = MakeProfile<uint16_t>(shape, length);
    isFilled = Fill<uint16_t>(
        *gains, size, diagonal, [&](int) -> auto& { return profile; });
  } else {
    const auto copies = MakeStrewnCopies(MakeProfile<uint8_t>(shape, length));
    isFilled = Fill<uint8_t>(
        *gains, size, diagonal, [&](int y) -> auto& {
          return copies[(RandomSequence(kSeed, y).Next() * kCopies - 1) / RandomSequence::kMax];
        });
  }
  return isFilled ? gains : CDIBHandle();
}
