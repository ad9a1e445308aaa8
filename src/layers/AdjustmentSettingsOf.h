// How a kind of adjustment is made: `Fields` is a record with defaults, a comparison and a list of its
// fields, and all else follows.
//   struct VignetteAdjustment {
//     int Strength = 0, Distance = 0, Shape = 0;
//     bool operator==(const VignetteAdjustment&) const = default;
//     AdjustmentEffects MakeEffects(const EffectRequest& request) const;  // in AdjustmentEffects.cpp
//   };
//   template <>
//   inline constexpr auto kFields<VignetteAdjustment> = std::tuple(Field{u"Strength", ...}, ...);
//   class CAdjustmentLayerVignetteSettings
//       : public TAdjustmentSettings<CAdjustmentLayerVignetteSettings, VignetteAdjustment,
//                                    LayerType::Vignette, &CAdjustmentLayerNames::Vignette> {};
// All but MakeEffects stands in AdjustmentKinds.h. Besides, a kind has its number and a row of flags
// (AdjustmentSettings.h and .cpp), a stored name (AdjustmentLayerNames.h) and one that people read
// (resources/layers.rc). tests/layers/AllKinds.h and AdjustmentCases.cpp bring it to the tests.
#pragma once

#include <algorithm>

#include "foundation/xml/CommandXml.h"
#include "foundation/xml/XmlFields.h"
#include "layers/AdjustmentEffectChain.h"
#include "layers/AdjustmentLayerNames.h"
#include "layers/AdjustmentSettings.h"

using AdjustmentEffects = std::shared_ptr<CAdjustmentLayerEffectChain>;

struct EffectRequest {
  const std::shared_ptr<CDirect2DContextWrapper>& wrapper;
  LayerEffectParams params;

  // Of the picture that is drawn.
  D2D1_VECTOR_2F GetImageSize() const {
    return {static_cast<float>(params.layerSize.cx) * params.scale,
            static_cast<float>(params.layerSize.cy) * params.scale};
  }
};

// Documents and callers may leave lists shorter or longer than effects read them. They get the length that a
// new record has, and its values where they have none.
template <class Record>
void CompleteLists(Record& record) {
  const Record fresh;
  AllFields(record, [&](auto& field, auto& value) {
    if constexpr (requires { value[0] * 1; }) {
      auto& whole = BareValue(fresh.*field.value);
      value.resize(std::min(value.size(), whole.size()));
      value.insert(value.end(), whole.begin() + static_cast<ptrdiff_t>(value.size()), whole.end());
    }
    return true;
  });
}

template <class Settings, class Fields, LayerType kType, AdjustmentLayerName CAdjustmentLayerNames::*kName>
class TAdjustmentSettings : public CAdjustmentLayerSettings, public Fields {
 public:
  using FieldsRecord = Fields;

  bool IsEqual(const CAdjustmentLayerSettings* other) const override {
    auto* same = dynamic_cast<const Settings*>(other);
    return same && static_cast<const Fields&>(*this) == static_cast<const Fields&>(*same);
  }
  std::shared_ptr<CAdjustmentLayerSettings> Clone() const override {
    return std::make_shared<Settings>(static_cast<const Settings&>(*this));
  }
  std::shared_ptr<CAdjustmentLayerEffectChain> GetAdjustmentEffect(
      const std::shared_ptr<CDirect2DContextWrapper>& wrapper,
      const LayerEffectParams* params) const override {
    Fields whole = *this;
    CompleteLists(whole);
    return whole.MakeEffects({wrapper, params ? *params : LayerEffectParams{.scale = 1}});
  }
  LayerType GetType() const override { return kType; }

  CXMLNode* WriteXml(CXMLNode* parent) const override {
    CXMLNode* element = XmlAddChildElement(parent, Name().element.c_str());
    if (!element) return nullptr;
    XmlSetVersion(element, Name().version.c_str());
    XmlAddFields<Fields>(element, *this);
    return element;
  }
  // False at the first field that is missing; those before it have their new values then.
  bool ReadXml(const CXMLNode* element) override {
    const char16_t* version = XmlGetVersion(element);
    if (!version || Name().version != version || element->m_pszName.View() != Name().element) return false;
    if (!XmlGetFields<Fields>(element, *this)) return false;
    CompleteLists<Fields>(*this);
    return true;
  }
  void ReadParameters(CCommandXMLParser& document) override {
    CompleteLists<Fields>(*this);
    document.GetFields<Fields>(*this);
  }

 private:
  static const AdjustmentLayerName& Name() { return g_AdjustmentLayerNames.*kName; }
};
