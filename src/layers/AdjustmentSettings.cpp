/*
 * Answers what a kind of adjustment is called and how it may be rendered, from one constant table
 * with a row for each LayerType. A settings object supplies only its type, through the virtual
 * GetType, and the lookup does the rest. A number without a row gives null there, which becomes
 * false or an empty name further up. LoadFromString is separate from the table: it parses a
 * command document and leaves the fields to the ReadParameters of the derived kind.
 */
#include "layers/AdjustmentSettings.h"

#include <algorithm>
#include <iterator>

#include "foundation/text/ResourceStrings.h"
#include "foundation/xml/CommandXml.h"

namespace {

// Rows are found by type, so their order is free. The columns follow AdjustmentTypeInfo: Blur with
// 8224, 0, 1, 0 doesn't need full depth, allows reduced depth and lacks the renderer flag.
constexpr AdjustmentTypeInfo AdjustmentTypeTable[] = {
    {LayerType::Pixels, 0, 0, 0, 1},           {LayerType::Exposure, 8234, 0, 0, 1},
    {LayerType::Blur, 8224, 0, 1, 0},          {LayerType::Saturation, 8165, 0, 0, 1},
    {LayerType::Posterize, 8158, 0, 1, 1},     {LayerType::Curves, 8145, 1, 0, 1},
    {LayerType::Invert, 8179, 1, 0, 1},        {LayerType::DirectionalBlur, 8225, 0, 1, 0},
    {LayerType::AddSolidColor, 8226, 0, 1, 1}, {LayerType::BlackAndWhite, 8227, 0, 0, 1},
    {LayerType::Threshold, 8170, 0, 1, 1},     {LayerType::HSL, 8153, 0, 0, 1},
    {LayerType::RGB, 8163, 0, 0, 1},           {LayerType::Clarity, 8237, 0, 0, 0},
    {LayerType::Levels, 8229, 1, 1, 1},        {LayerType::Vignette, 8230, 0, 0, 0},
    {LayerType::Sharpen, 8231, 0, 0, 1},       {LayerType::ColorBalance, 8232, 0, 0, 1},
    {LayerType::Vibrance, 8233, 0, 0, 1},      {LayerType::AdvancedColor, 8239, 0, 0, 1},
    {LayerType::LCE, 8235, 0, 0, 0},           {LayerType::GradientMap, 8236, 0, 0, 0},
    {LayerType::SkinTune, 8238, 0, 0, 0},      {LayerType::PhotoEffect, 8240, 0, 0, 0},
    {LayerType::WhiteBalance, 8243, 0, 0, 0},  {LayerType::Dehaze, 8244, 0, 0, 0},
    {LayerType::Denoise, 8245, 0, 0, 0},       {LayerType::LowLight, 8246, 1, 0, 1},
};

bool HasFlag(LayerType type, int32_t AdjustmentTypeInfo::*flag) {
  const AdjustmentTypeInfo* info = FindAdjustmentType(type);
  return info && info->*flag;
}

}  // namespace

const AdjustmentTypeInfo* FindAdjustmentType(LayerType type) {
  auto found = std::ranges::find(AdjustmentTypeTable, type, &AdjustmentTypeInfo::type);
  return found == std::end(AdjustmentTypeTable) ? nullptr : found;
}

std::u16string GetAdjustmentTypeName(LayerType type) {
  std::u16string name;
  if (const AdjustmentTypeInfo* info = FindAdjustmentType(type))
    LoadResourceString(name, info->nameId, g_hResourceModule);
  return name;
}

bool CAdjustmentLayerSettings::LoadFromString(std::u16string text) {
  CCommandXMLParser document;
  // Leaves before ReadParameters, so a text that doesn't parse changes no field.
  if (!document.Parse(text)) return false;
  ReadParameters(document);
  return true;
}

bool CAdjustmentLayerSettings::NeedsFullDepth() const {
  return HasFlag(GetType(), &AdjustmentTypeInfo::needsFullDepth);
}
bool CAdjustmentLayerSettings::AllowsReducedDepth() const {
  return HasFlag(GetType(), &AdjustmentTypeInfo::allowsReducedDepth);
}
bool CAdjustmentLayerSettings::HasRendererFlag() const {
  return HasFlag(GetType(), &AdjustmentTypeInfo::rendererFlag);
}
