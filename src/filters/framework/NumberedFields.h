// Fields of parameter classes that have numbers in place of names, with their defaults.
//   class CStainedGlassParams : public TFilterParams<CStainedGlassParams, NumberedFields<35, 1>> {};
// has m_nParam1 = 35 and m_nParam2 = 1.
#pragma once

#include <utility>

template <int Number, int Default>
struct NumberedField;

#define NUMBERED_FIELD(NUMBER)                             \
  template <int Default>                                   \
  struct NumberedField<NUMBER, Default> {                  \
    int m_nParam##NUMBER = Default;                        \
    bool operator==(const NumberedField&) const = default; \
  }
NUMBERED_FIELD(1);
NUMBERED_FIELD(2);
NUMBERED_FIELD(3);
NUMBERED_FIELD(4);
NUMBERED_FIELD(5);
NUMBERED_FIELD(6);
NUMBERED_FIELD(7);
NUMBERED_FIELD(8);
NUMBERED_FIELD(9);
NUMBERED_FIELD(10);
#undef NUMBERED_FIELD

template <class Numbers, int... Defaults>
struct NumberedRecord;
template <int... Numbers, int... Defaults>
struct NumberedRecord<std::integer_sequence<int, Numbers...>, Defaults...>
    : NumberedField<Numbers + 1, Defaults>... {
  bool operator==(const NumberedRecord&) const = default;
};

template <int... Defaults>
using NumberedFields = NumberedRecord<std::make_integer_sequence<int, sizeof...(Defaults)>, Defaults...>;
