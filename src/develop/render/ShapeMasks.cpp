// The masks of local adjustments go along with their picture. Those in state 1 lie upright already, as the
// raw file's turn leaves it.
#include "develop/render/RenderSteps.h"
#include "develop/render/ShapeStage.h"
#include "develop/settings/DevelopParams.h"
#include "imaging/processing/FlipRotate.h"

bool ShapeStage::ShapeMasks(CDevelopParams& params, const Progress& progress) {
  CDevelopParams::GroupList groups;
  params.CollectLocalAdjustmentGroups(&groups);
  std::vector<std::pair<CDIBHandle*, bool>> masks;  // whether each is upright
  for (LocalAdjustmentGroup& group : groups) {
    const bool isActive = group.HasActiveAdjustment(), isUpright = group.MaskState == 1;
    for (LocalAdjustment& entry : group.Entries)
      if (!isActive || !entry.IsInUse())
        entry.Mask.Release();
      else if (group.MaskState == 0 || (m_request.rawPath && isUpright))
        masks.emplace_back(&entry.Mask, isUpright);
  }
  if (masks.empty()) return true;
  CDevelopParams shape = params;
  StageProgress stages(progress, static_cast<double>(masks.size()));
  for (const auto& [mask, isUpright] : masks) {
    shape.ReportTo(stages.Next());
    *mask = Apply(*mask, shape, {.isMask = true, .isUpright = isUpright});
    if (!*mask) return false;
  }
  return true;
}

bool ShapeStage::LayMasksOnSensor(CDevelopParams& params) const {
  const RAWImageInfo& raw = m_request.rawInfo;
  if (raw.rotation % 360 == 0 && !raw.flip) return true;
  CDevelopParams::GroupList groups;
  params.CollectLocalAdjustmentGroups(&groups);
  for (LocalAdjustmentGroup& group : groups) {
    if (group.MaskState != 1) continue;
    if (!group.RotateMasks(raw.rotation)) return false;
    for (LocalAdjustment& entry : group.Entries) {
      if (!raw.flip || !entry.Mask) continue;
      entry.Mask = FlipMirrorDIB(entry.Mask, false, true);
      if (!entry.Mask) return false;
    }
  }
  return true;
}
