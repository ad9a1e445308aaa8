// What an adjustment layer does to the pictures below it. Hosts make the settings and hold them; a layer and
// its copies share one object. Each kind derives from the base and adds its fields.
#pragma once

#include <memory>
#include <string>

#include "platform/Types.h"

class CCommandXMLParser;
class CDirect2DContextWrapper;
class CXMLNode;
struct CAdjustmentLayerEffectChain;
struct LayerEffectParams;

enum class LayerType : int32_t {
  Pixels,  // none, and the base of all settings
  Exposure,
  Blur,
  Saturation,
  Posterize,
  Curves,
  Invert,
  DirectionalBlur,
  AddSolidColor,
  BlackAndWhite,
  Threshold,
  HSL,
  RGB,
  Clarity,
  Levels,
  Vignette,
  Sharpen,
  ColorBalance,
  Vibrance,
  AdvancedColor,
  LCE,
  GradientMap,
  SkinTune,
  PhotoEffect,
  WhiteBalance,
  Dehaze,
  Denoise,
  LowLight,
};

struct AdjustmentTypeInfo {
  LayerType type;
  int32_t nameId;              // the number of its name among the module's texts
  int32_t needsFullDepth;      // pictures of 16 bits stay so below it,
  int32_t allowsReducedDepth;  // or needn't; this one counts first
  int32_t rendererFlag;        // a part of the picture comes out as it does in the whole
};
// Null for a number that is no kind.
const AdjustmentTypeInfo* FindAdjustmentType(LayerType type);
// Empty where there is no name.
std::u16string GetAdjustmentTypeName(LayerType type);

// Hosts call these in their order.
class CAdjustmentLayerSettings {
 public:
  virtual ~CAdjustmentLayerSettings() = default;
  virtual bool IsEqual(const CAdjustmentLayerSettings* other) const { return other; }
  virtual std::shared_ptr<CAdjustmentLayerSettings> Clone() const {
    return std::make_shared<CAdjustmentLayerSettings>();
  }
  // The effects for a picture that is drawn with the context; null when there are none.
  virtual std::shared_ptr<CAdjustmentLayerEffectChain> GetAdjustmentEffect(
      const std::shared_ptr<CDirect2DContextWrapper>& /*wrapper*/,
      const LayerEffectParams* /*params*/) const {
    return {};
  }
  virtual LayerType GetType() const { return LayerType::Pixels; }
  // From a command document. False when the text is none; what it lacks stays as it was.
  virtual bool LoadFromString(std::u16string text);
  // A new child of the parent, or null.
  virtual CXMLNode* WriteXml(CXMLNode* /*parent*/) const { return nullptr; }
  virtual bool ReadXml(const CXMLNode* /*element*/) { return true; }
  virtual void ReadParameters(CCommandXMLParser& /*document*/) {}

  std::u16string GetDisplayName() const { return GetAdjustmentTypeName(GetType()); }
  bool NeedsFullDepth() const;
  bool AllowsReducedDepth() const;
  bool HasRendererFlag() const;
};
