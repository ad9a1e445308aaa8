#include "layers/PhotoEffectSettings.h"

const PhotoEffectInfo* PhotoEffectTable = nullptr;

const PhotoEffectInfo* FindPhotoEffect(uint32_t index) {
  const PhotoEffectInfo* info = PhotoEffectTable;
  for (; info && info->name && index; --index) ++info;
  return info && info->name ? info : nullptr;
}

namespace {

constexpr const char16_t* kName = u"PhotoEffectName";

}  // namespace

CXMLNode* CAdjustmentLayerPhotoEffectSettings::WriteXml(CXMLNode* parent) const {
  CXMLNode* element = TAdjustmentSettings::WriteXml(parent);
  const PhotoEffectInfo* info = FindPhotoEffect(photoEffectIndex);
  XmlAddStringElement(element, kName, info ? info->name : nullptr);
  return element;
}

bool CAdjustmentLayerPhotoEffectSettings::ReadXml(const CXMLNode* element) {
  const char16_t* name = nullptr;
  if (!TAdjustmentSettings::ReadXml(element) || !XmlGetStringElement(element, kName, name)) return false;
  if (name) Select(name);
  return true;
}

void CAdjustmentLayerPhotoEffectSettings::ReadParameters(CCommandXMLParser& document) {
  std::u16string name;
  if (document.GetString(kName, name)) Select(name);
}

void CAdjustmentLayerPhotoEffectSettings::Select(std::u16string_view name) {
  photoEffectIndex = 0;
  for (const PhotoEffectInfo* info = PhotoEffectTable; info && info->name; ++info)
    if (name == info->name) return void(photoEffectIndex = static_cast<uint32_t>(info - PhotoEffectTable));
}
