/*
 * Resets the settings of a development and answers questions about its local adjustment groups or
 * changes them together. Two tables of member pointers hold the tuning and the detail groups, so
 * that one piece of code can walk either kind. Const queries go through a table directly, while
 * resetting, releasing masks and clearing flags go over references gathered from both. Both mask
 * getters hand their table and their three switches to one shared helper.
 */
#include "develop/settings/DevelopParams.h"

#include <algorithm>

#include "develop/settings/DefaultRawSettings.h"

namespace {

using Group = LocalAdjustmentGroup DevelopSettings::*;
constexpr Group kTuningGroups[] = {&DevelopSettings::TuningBrushes, &DevelopSettings::TuningGradients,
                                   &DevelopSettings::TuningRadialGradients};
constexpr Group kDetailGroups[] = {&DevelopSettings::DetailBrushes, &DevelopSettings::DetailGradients,
                                   &DevelopSettings::DetailRadialGradients};

}  // namespace

void CDevelopParams::Reset(int applyRawDefaults) {
  CFilterParams::Reset();
  GlobalSettings reset;
  // The whole global part is replaced below, so the live stroke image has to be carried over into
  // the fresh settings first or it would be lost.
  reset.CloneHeal.LiveStrokeImage = CloneHeal.LiveStrokeImage;
  static_cast<GlobalSettings&>(*this) = reset;
  GroupList groups;
  CollectLocalAdjustmentGroups(&groups);
  for (LocalAdjustmentGroup& group : groups) group.Reset();

  if (applyRawDefaults) {
    // Set before the stored defaults are loaded, so that whatever the load writes to sharpening
    // has the last word.
    Sharpening.Active = 1;
    Sharpening.Amount = 75;
    DevelopEnableMask all;
    LoadGenericDefaultRawSettings(all, *this);
  }
}

namespace {

CDIBHandle& GetMask(const DevelopSettings& settings, const Group (&groups)[3], CDIBHandle& mask,
                    const int (&wanted)[3], Bgr24* color8, Rgba64* color16) {
  // A handle that came in with an older mask has to leave empty when no group asked for has a
  // flagged entry.
  mask.Release();
  for (int i = 0; i < 3; ++i) {
    const LocalAdjustmentGroup& group = settings.*groups[i];
    int entry = wanted[i] ? group.FindFlaggedMaskEntry() : -1;
    if (entry >= 0) mask = group.Entries[entry].Mask;
  }
  if (mask && color8 && color16) {
    // Packed with red in bits 16 to 23, green in 8 to 15 and blue in 0 to 7: 0xFF8000 gives 255,
    // 128, 0.
    int color = settings.TuningBrushes.MaskColor;  // also for the masks of detail
    *color8 = {static_cast<uint8_t>(color >> 16), static_cast<uint8_t>(color >> 8),
               static_cast<uint8_t>(color)};
    // The level goes to the high byte and the low one stays 0, so 255 becomes 65280 and not 65535.
    auto high = [](uint8_t level) { return static_cast<WORD>(level << 8); };
    *color16 = {high(color8->red), high(color8->green), high(color8->blue), 0};
  }
  return mask;
}

}  // namespace

CDIBHandle& CDevelopParams::GetTuningMask(CDIBHandle& mask, int brushes, int gradients, int radialGradients,
                                          Bgr24* color8, Rgba64* color16) const {
  return GetMask(*this, kTuningGroups, mask, {brushes, gradients, radialGradients}, color8, color16);
}
CDIBHandle& CDevelopParams::GetDetailMask(CDIBHandle& mask, int brushes, int gradients, int radialGradients,
                                          Bgr24* color8, Rgba64* color16) const {
  return GetMask(*this, kDetailGroups, mask, {brushes, gradients, radialGradients}, color8, color16);
}

int CDevelopParams::HasTuningMask() const {
  return std::ranges::any_of(kTuningGroups,
                             [this](Group group) { return (this->*group).FindFlaggedMaskEntry() >= 0; });
}
int CDevelopParams::HasDetailMask() const {
  return std::ranges::any_of(kDetailGroups,
                             [this](Group group) { return (this->*group).FindFlaggedMaskEntry() >= 0; });
}

// The references point into this object, so the list mustn't outlive it. Groups that are already
// in the list stay there.
void CDevelopParams::CollectLocalAdjustmentGroups(GroupList* groups) {
  if (!groups) return;
  for (Group group : kTuningGroups) groups->push_back(this->*group);
  for (Group group : kDetailGroups) groups->push_back(this->*group);
}

void CDevelopParams::ReleaseLocalAdjustmentMasks() {
  GroupList groups;
  CollectLocalAdjustmentGroups(&groups);
  for (LocalAdjustmentGroup& group : groups)
    for (LocalAdjustment& entry : group.Entries) entry.Mask.Release();
}

int CDevelopParams::HasActiveTuningAdjustments() const {
  return std::ranges::any_of(kTuningGroups,
                             [this](Group group) { return (this->*group).HasActiveAdjustment() != 0; });
}

// Three switches must be on together: the group's Active, and the entry's Enabled and Active. The
// adjusted values themselves aren't looked at here.
int CDevelopParams::HasActiveDetailEntry() const {
  return std::ranges::any_of(kDetailGroups, [this](Group pointer) {
    const LocalAdjustmentGroup& group = this->*pointer;
    return group.Active && std::ranges::any_of(group.Entries, [](const LocalAdjustment& entry) {
             return entry.Enabled && entry.Active;
           });
  });
}

void CDevelopParams::ClearShowMaskFlags() {
  GroupList groups;
  CollectLocalAdjustmentGroups(&groups);
  for (LocalAdjustmentGroup& group : groups) {
    if (!group.Active) continue;
    for (LocalAdjustment& entry : group.Entries) entry.ShowMask = 0;
  }
}

void CopyDevelopSettings(CDevelopParams& destination, const CDevelopParams& source) { destination = source; }
