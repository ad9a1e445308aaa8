// The settings of a development as the parameters that every filter takes.
#pragma once

#include <functional>

#include "develop/DevelopSettings.h"
#include "filters/framework/FilterParams.h"
#include "imaging/core/Pixels.h"

class CDevelopParams : public TFilterParams<CDevelopParams, DevelopSettings> {
 public:
  CDevelopParams() = default;
  explicit CDevelopParams(int applyRawDefaults) { Reset(applyRawDefaults); }

  using CFilterParams::Reset;
  // All settings but the adjustments of local entries, which are only switched off. Raw defaults are
  // sharpening and what the user has stored for all cameras.
  void Reset(int applyRawDefaults);

  // The mask that is to be shown, of the groups that are asked for; a later group's goes before. Colours are
  // given when both are asked for and there is a mask.
  CDIBHandle& GetTuningMask(CDIBHandle& mask, int brushes, int gradients, int radialGradients, Bgr24* color8,
                            Rgba64* color16) const;
  CDIBHandle& GetDetailMask(CDIBHandle& mask, int brushes, int gradients, int radialGradients, Bgr24* color8,
                            Rgba64* color16) const;
  int HasTuningMask() const;
  int HasDetailMask() const;

  // Appends the three tuning groups, then the three for detail.
  using GroupList = std::vector<std::reference_wrapper<LocalAdjustmentGroup>>;
  void CollectLocalAdjustmentGroups(GroupList* groups);

  void ReleaseLocalAdjustmentMasks();
  int HasActiveTuningAdjustments() const;
  int HasActiveDetailEntry() const;
  void ClearShowMaskFlags();
};

// Takes over everything, the masks and what the filters are told included.
void CopyDevelopSettings(CDevelopParams& destination, const CDevelopParams& source);
