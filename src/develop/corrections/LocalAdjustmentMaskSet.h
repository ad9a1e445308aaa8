// What a stage needs to adjust a picture locally: masks, and how much each of them stands for.
//   auto set = GatherLocalAdjustments(params.DetailBrushes, &LocalAdjustment::Sharpness);
#pragma once

#include <vector>

#include "develop/settings/DevelopSettings.h"

// Both lists go by the order of the entries.
template <class Value>
struct LocalAdjustmentMaskSet {
  std::vector<CDIBHandle> Masks;
  std::vector<Value> Values;

  int GetCount() const { return static_cast<int>(Masks.size()); }
};

// Gathers the entries that have a mask and take effect, enabled or not. The caller asks whether their group
// takes effect.
template <class Value>
LocalAdjustmentMaskSet<Value> GatherLocalAdjustments(const LocalAdjustmentGroup& group,
                                                     Value LocalAdjustmentValues::*amount) {
  LocalAdjustmentMaskSet<Value> set;
  for (const LocalAdjustment& entry : group.Entries) {
    if (!entry.IsMaskedAndActive()) continue;
    set.Masks.push_back(entry.Mask);
    set.Values.push_back(entry.*amount);
  }
  return set;
}

// Whether a stage can read a mask by its bytes: it has pixels, and each is one grey.
bool IsMaskReadable(const CDIBHandle& mask);

// The size that counts for all masks of a kind: that of the first one in a group that has something to
// render. False, and the size unchanged, when there is none.
bool GetLocalAdjustmentMaskSize(int kind, const DevelopSettings& settings, SIZE& size);

// Whether one of the tuning groups has something to render and changes this, one of LocalProperty.
bool HasLocalTuning(const DevelopSettings& settings, int property);
