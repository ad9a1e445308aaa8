// The look of a photo, one of those that the host has. Documents name it, so that hosts may sort them anew.
#pragma once

#include "layers/AdjustmentSettingsOf.h"

struct PhotoEffectInfo {
  const char16_t* name;  // null behind the last one
  uint32_t reserved;
  uint32_t colorLUTID;  // of the colour table, for CD2DEffectPhotoEffect
};
// Null until the host sets it.
extern const PhotoEffectInfo* PhotoEffectTable;
// Null for a number that is none.
const PhotoEffectInfo* FindPhotoEffect(uint32_t index);

struct PhotoEffectAdjustment {
  uint32_t photoEffectIndex = 0;
  bool operator==(const PhotoEffectAdjustment&) const = default;
  AdjustmentEffects MakeEffects(const EffectRequest& request) const;
};
template <>
inline constexpr auto kFields<PhotoEffectAdjustment> = std::tuple();  // the name is written by the class

class CAdjustmentLayerPhotoEffectSettings
    : public TAdjustmentSettings<CAdjustmentLayerPhotoEffectSettings, PhotoEffectAdjustment,
                                 LayerType::PhotoEffect, &CAdjustmentLayerNames::PhotoEffect> {
 public:
  CXMLNode* WriteXml(CXMLNode* parent) const override;
  bool ReadXml(const CXMLNode* element) override;
  void ReadParameters(CCommandXMLParser& document) override;

 private:
  void Select(std::u16string_view name);  // the first look when none is called so
};
