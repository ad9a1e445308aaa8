/*
 * Compares, changes and queries the local adjustments of one tool, and turns their masks. Three
 * conditions stack up: the group's Active, then an entry with a mask and Active, then that entry's
 * Enabled, and the queries differ in how many of them they ask for. Whether an entry does anything
 * is decided by its values through Changes, on which the queries and EffectChanged build.
 * RotateMasks relies on those queries to tell whether the masks are still needed.
 */
#include "develop/settings/LocalAdjustmentGroup.h"

#include <algorithm>
#include <cmath>

#include "imaging/core/DIB.h"
#include "imaging/processing/FlipRotate.h"

// The two fractional values count as equal when they are less than 0.00001 apart, so 0.5 and
// 0.500001 don't differ; the whole numbers must match exactly. Feathering and ShowMask aren't
// looked at.
int LocalAdjustment::ValuesDiffer(const LocalAdjustmentValues& a, const LocalAdjustmentValues& b) {
  auto differ = [](double x, double y) { return std::abs(x - y) >= 1e-5; };
  return differ(a.Exposure, b.Exposure) || differ(a.FillLight, b.FillLight) || a.Contrast != b.Contrast ||
         a.Saturation != b.Saturation || a.Clarity != b.Clarity || a.Sharpness != b.Sharpness ||
         a.LocalNoiseReduction != b.LocalNoiseReduction;
}

int LocalAdjustment::EffectChanged(const LocalAdjustment& a, const LocalAdjustment& b, int stateA,
                                   int stateB) {
  auto hasEffect = [](const LocalAdjustment& x) { return x.Changes(kAnyLocalChange) && !x.Strokes.empty(); };
  // Two entries without effect make the same picture however much their fields differ, for
  // instance when both have values but no strokes. As soon as one has an effect, every difference
  // below counts.
  if (!hasEffect(a) && !hasEffect(b)) return 0;
  return ValuesDiffer(a, b) || a.Strokes != b.Strokes || a.Active != b.Active || stateA != stateB;
}

// As the values stay and are compared even in entries that are off, a group that has been reset
// may still be unequal to a new one.
void LocalAdjustmentGroup::Reset() {
  for (LocalAdjustment& entry : Entries) {
    entry.Mask.Release();
    entry.Enabled = entry.Active = 0;
    entry.Strokes.clear();
  }
  Active = 0;
  Version = 9;
  MaskColor = 0xFF;
  UpdateRect = MaskRect = {};
  FastExposure = 0;
  SelectedEntry = -1;
}

// Entries are compared place by place, so the same adjustments in another order are unequal.
// Enabled, the selection and the rectangles don't count.
bool LocalAdjustmentGroup::operator==(const LocalAdjustmentGroup& other) const {
  return Active == other.Active && Version == other.Version && MaskColor == other.MaskColor &&
         std::ranges::equal(Entries, other.Entries, [](const LocalAdjustment& a, const LocalAdjustment& b) {
           return a.Active == b.Active && !LocalAdjustment::ValuesDiffer(a, b) && a.Strokes == b.Strokes;
         });
}

void LocalAdjustmentGroup::AddStroke(size_t entry, const std::u16string& text) {
  if (entry < Entries.size()) Entries[entry].Strokes.push_back(text);
}

std::u16string LocalAdjustmentGroup::GetStrokeText(size_t entry, size_t stroke) const {
  if (entry >= Entries.size() || stroke >= Entries[entry].Strokes.size()) return {};
  return Entries[entry].Strokes[stroke];
}

void LocalAdjustmentGroup::SetEntry(size_t entry, const CDIBHandle& mask, const LocalAdjustmentValues& values,
                                    int enabled, int active) {
  if (entry >= Entries.size()) return;
  LocalAdjustment& changed = Entries[entry];
  changed.Mask = mask;
  // Assigns only the part inherited from LocalAdjustmentValues. The strokes stay as they were.
  static_cast<LocalAdjustmentValues&>(changed) = values;
  changed.Enabled = enabled;
  changed.Active = active;
}

bool LocalAdjustmentValues::Changes(int property) const {
  auto changes = [](double value) { return value < 0 || value > 0; };
  switch (property) {
    case kAnyLocalChange:
      // Relies on the order of LocalProperty: a new property must stand between these two to be
      // found. kAnyLocalChange lies outside the range, so the call can't recurse for ever.
      for (int one = kLocalExposure; one <= kLocalNoiseReduction; ++one)
        if (Changes(one)) return true;
      return false;
    case kLocalExposure: return changes(Exposure);
    case kLocalFillLight: return changes(FillLight);
    case kLocalContrast: return Contrast;
    case kLocalSaturation: return Saturation;
    case kLocalClarity: return Clarity;
    case kLocalSharpness: return Sharpness;
    // Sharpening and blurring share one field and are told apart by its sign: -20 is a blur and a
    // change of sharpness, but no sharpening.
    case kLocalSharpening: return Sharpness > 0;
    case kLocalBlur: return Sharpness < 0;
    case kLocalNoiseReduction: return LocalNoiseReduction;
  }
  return false;
}

int LocalAdjustmentGroup::HasActiveAdjustment() const {
  return (HasActiveProperty(kAnyLocalChange) && std::ranges::any_of(Entries, &LocalAdjustment::IsInUse)) ||
         FindFlaggedMaskEntry() >= 0;
}

// An entry that isn't enabled counts here all the same.
int LocalAdjustmentGroup::HasActiveProperty(int property) const {
  return Active && std::ranges::any_of(Entries, [&](const LocalAdjustment& entry) {
           return entry.IsMaskedAndActive() && entry.Changes(property);
         });
}

int LocalAdjustmentGroup::FindFlaggedMaskEntry() const {
  if (!Active) return -1;
  auto found = std::ranges::find_if(
      Entries, [](const LocalAdjustment& entry) { return entry.IsInUse() && entry.ShowMask; });
  return found == Entries.end() ? -1 : static_cast<int>(found - Entries.begin());
}

int LocalAdjustmentGroup::RotateMasks(int angle) {
  // Unless the masks lie upright and there is something to render, nothing is turned and the loop
  // at the end drops every mask.
  bool areWanted = MaskState == 1 && HasActiveAdjustment();
  std::array<CDIBHandle, std::tuple_size_v<decltype(Entries)>> turned;
  for (size_t i = 0; i < turned.size() && areWanted; ++i) {
    if (!Entries[i].IsInUse()) continue;
    // The angle counts against the clock, and the minus hands it on in the other direction.
    turned[i] = RotateDIBRightAngle(Entries[i].Mask, -angle);
    if (!turned[i]) return 0;
  }
  // The turned masks are collected apart and put in place only once all have succeeded, so a
  // failure halfway leaves no mixture of old and new directions. Entries not in use get an empty
  // handle.
  for (size_t i = 0; i < turned.size(); ++i) Entries[i].Mask = turned[i];
  MaskState = 0;
  return 1;
}

// Looks at every entry with a mask, whether or not it is active or enabled.
int LocalAdjustmentGroup::GetMaskSize(SIZE& size) const {
  int found = 0;
  for (const LocalAdjustment& entry : Entries) {
    if (!entry.Mask) continue;
    size = entry.Mask->GetSize();
    found = 1;
  }
  return found;
}
