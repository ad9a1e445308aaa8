// A record lists its fields once, with the names under which they are stored. XML elements and command
// documents go by that list.
//   template <>
//   inline constexpr auto kFields<SharpenSettings> = std::tuple(
//       Field{u"Strength", &SharpenSettings::Strength}, Field{u"Radius", &SharpenSettings::Radius});
#pragma once

#include <tuple>
#include <type_traits>

template <class Record, class Value>
struct Field {
  const char16_t* name;
  Value Record::*value;
  const char16_t* command = name;  // its id in command documents; null when it isn't read from them
};
template <class Record, class Value>
Field(const char16_t*, Value Record::*, const char16_t* = nullptr) -> Field<Record, Value>;

// Only a record with a list of its own can be stored.
template <class Record>
inline constexpr int kFields = 0;

// The number within a Real or Near, which is stored like any other.
template <class T>
auto& BareValue(T& value) {
  if constexpr (requires { value.value; })
    return value.value;
  else
    return value;
}

// Calls use(field, value) for one field after the other, until it answers false.
template <class Record, class Use>
bool AllFields(Record& record, const Use& use) {
  auto each = [&](const auto&... field) { return (use(field, BareValue(record.*field.value)) && ...); };
  return std::apply(each, kFields<std::remove_const_t<Record>>);
}
