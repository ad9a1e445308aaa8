// The settings of a development as the parameters that every filter takes.
#pragma once

#include <functional>

#include "develop/settings/DevelopSettings.h"
#include "filters/framework/FilterParams.h"
#include "imaging/core/Pixels.h"

struct DevelopRenderRequest;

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

  // Whether the settings change anything, group by group: a group that is on may still leave a picture as it
  // is.
  int IsLightingActive() const;
  int IsHighlightRecoveryActive() const;
  int IsVibranceActive() const;
  int IsClarityActive() const;
  int IsColorActive() const;
  int IsToneCurvesActive() const;
  int IsSplitToneActive() const;
  int IsPostCropVignetteActive() const;
  int IsSoftFocusActive() const;
  int IsCrossProcessActive() const;
  int IsRotate90Active() const;
  int IsStraightenActive() const;
  int IsPerspectiveActive() const;
  int IsLensDistortionActive() const;
  int IsCropActive() const;
  int IsVignetteActive() const;
  int IsChromaticAberrationActive() const;
  int IsLensProfileTCAActive() const;
  int IsChromaticAberrationGroupActive() const;
  int IsLateralColorActive() const;
  int IsDefringeActive() const;
  int IsRedEyeActive() const;
  int IsCloneHealActive() const;

  // Whether a stage has anything to do for this request.
  int IsToneColorActive(const DevelopRenderRequest& request) const;
  int IsGeometryActive(const DevelopRenderRequest& request) const;
  int IsGeometryActiveWithoutCA(
      const DevelopRenderRequest& request) const;                    // without colours beside each other
  int IsReshapingActive(const DevelopRenderRequest& request) const;  // of the picture's shape or size
  int IsReshapingActiveIgnoringRawAngle(const DevelopRenderRequest& request) const;
  int IsDetailActive(const DevelopRenderRequest& request) const;
  int IsSharpeningActive(const DevelopRenderRequest& request) const;
  int IsSharpnessChangeActive(const DevelopRenderRequest& request) const;  // blur, too
  int IsNoiseReductionActive(const DevelopRenderRequest& request) const;
};

// Takes over everything, the masks and what the filters are told included.
void CopyDevelopSettings(CDevelopParams& destination, const CDevelopParams& source);
