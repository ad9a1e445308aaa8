#include "develop/settings/RandomAdjustments.h"

#include <atomic>

#include "filters/artistic/AddNoise.h"
#include "imaging/core/DIBFactory.h"
#include "imaging/processing/FillCopy.h"
#include "imaging/processing/RandomSequence.h"

namespace {

CDIBHandle MakeNoisyMask(SIZE size) {
  CDIBHandle mask = NewDIB({.width = size.cx, .height = size.cy, .bits = 8});
  if (!mask || !FillDIB(mask, 0, 0)) return {};
  CAddNoiseParams noise({.m_nDensity = 100, .m_nAmplitude = 50});
  return CAddNoise().Run(mask, &noise);
}

bool Toss(RandomSequence& random) { return random.Next() > RandomSequence::kMax / 2; }

// What is on stays on.
bool SwitchOn(int& state, RandomSequence& random) {
  if (state == 0) state = Toss(random);
  return state != 0;
}

void DrawAmounts(LocalAdjustment& entry, RandomSequence& random) {
  auto drawShare = [&] { return static_cast<float>(random.Next()) * 3.051851e-5F; };
  auto drawAmount = [&] { return -100 - static_cast<int>(drawShare() * -200.0F); };
  entry.Exposure = 2 * double{drawShare()} - 1;
  entry.FillLight = drawShare();
  entry.ShowMask = Toss(random);
  entry.Clarity = drawAmount();
  entry.Contrast = drawAmount();
  entry.Saturation = drawAmount();
  entry.Sharpness = drawAmount();
}

}  // namespace

int RandomizeLocalAdjustments(CDevelopParams* settings, SIZE maskSize) {
  static std::atomic<uint32_t> calls = 0;
  RandomSequence random(++calls);
  CDevelopParams::GroupList groups;
  settings->CollectLocalAdjustmentGroups(&groups);
  for (LocalAdjustmentGroup& group : groups) {
    if (!SwitchOn(group.Active, random)) continue;
    for (LocalAdjustment& entry : group.Entries) {
      if (!SwitchOn(entry.Enabled, random) || !SwitchOn(entry.Active, random)) continue;
      entry.Mask = MakeNoisyMask(maskSize);
      if (!entry.Mask) return 0;
      DrawAmounts(entry, random);
    }
  }
  return 1;
}
