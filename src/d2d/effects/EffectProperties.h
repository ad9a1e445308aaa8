// How an effect describes itself and its properties when it is registered, and what becomes of values that
// are set.
#pragma once

#include <array>
#include <cmath>
#include <string>
#include <tuple>
#include <type_traits>
#include <utility>

#include "d2d/effects/ShaderTransform.h"

struct EffectTexts {
  const char16_t* description = u"";
  const char16_t* category = u"Photo";
  const char16_t* author = u"QEL Systems";
};

struct EffectInfo {
  GUID id;
  const char16_t* displayName;
  ShaderInfo shader = {};  // an effect may be drawn by others alone
  EffectTexts texts = {};
  const char16_t* inputs[2] = {u"Source"};
  const char* unit = nullptr;  // "D2DEffectClarity": reports failures under this name
};

// Rules for what is set: they may change the value, and false refuses it. This one has its lowest value for
// what is no number.
struct Limit {
  float low, high, factor = 1, offset = 0;

  constexpr bool operator()(float& value) const {
    value = value * factor + offset;
    value = !(value >= low) ? low : value > high ? high : value;
    return true;
  }
};
struct AnyValue {
  template <class Value>
  constexpr bool operator()(Value&) const {
    return true;
  }
};
struct NotZero {
  constexpr bool operator()(uint32_t& value) const { return value != 0; }
};

// How the registration describes a property. That changes no value; only the order counts.
struct PropertyTexts {
  const char16_t* displayName = nullptr;  // the property's own name
  const char16_t *min = nullptr, *max = nullptr, *initial = nullptr;
};

inline constexpr PropertyTexts kImageSizeTexts = {u"Image Size", u"(1.0, 1.0)", nullptr, u"(1000.0, 1000.0)"};

// A field of the effect's values, or one element where the field is an array.
template <class Values, class Field, class Rule>
struct EffectProperty {
  using Value = std::remove_extent_t<Field>;

  const char16_t* name;
  Field Values::*field;
  Rule rule;
  PropertyTexts texts = {};
  size_t element = 0;

  template <class Record>
  constexpr auto& In(Record& values) const {
    if constexpr (std::is_array_v<Field>)
      return (values.*field)[element];
    else
      return values.*field;
  }
};
template <class Values, class Field, class Rule>
EffectProperty(const char16_t*, Field Values::*, Rule, PropertyTexts = {}, size_t = 0)
    -> EffectProperty<Values, Field, Rule>;

// A property for each element of an array, stored as it is given.
template <class Values, class Value, size_t kCount>
constexpr auto PropertyOfEach(const char16_t* const (&names)[kCount], Value (Values::*field)[kCount]) {
  return [&]<size_t... kElement>(std::index_sequence<kElement...>) {
    return std::tuple{EffectProperty{names[kElement], field, AnyValue{}, PropertyTexts{}, kElement}...};
  }
  (std::make_index_sequence<kCount>());
}

// What a property's type is called in the registration. A std::array is set as a whole.
template <class Value>
inline constexpr const char16_t* kPropertyType = nullptr;
template <>
inline constexpr const char16_t* kPropertyType<float> = u"float";
template <>
inline constexpr const char16_t* kPropertyType<uint32_t> = u"uint32";
template <>
inline constexpr const char16_t* kPropertyType<BOOL> = u"bool";
template <>
inline constexpr const char16_t* kPropertyType<D2D1_VECTOR_2F> = u"vector2";
template <>
inline constexpr const char16_t* kPropertyType<D2D1_VECTOR_3F> = u"vector3";
template <class Value, size_t kCount>
inline constexpr const char16_t* kPropertyType<std::array<Value, kCount>> = u"blob";

std::u16string DescribeEffect(const EffectInfo& info, const std::u16string& properties);
std::u16string DescribeProperty(const char16_t* name, const char16_t* type, const PropertyTexts& texts);
