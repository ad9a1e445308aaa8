// Values and whole records of them from a fuzzer's bytes: often those at the ends of their type.
#pragma once

#include <cstring>
#include <limits>
#include <span>
#include <type_traits>
#include <utility>

#include "platform/Types.h"

// Takes bytes from the front of a span that it doesn't own, so the bytes must outlive it. Equal
// bytes give equal values as long as the calls come in the same order.
class AnyValues {
 public:
  explicit AnyValues(std::span<const uint8_t> bytes) : m_bytes(bytes) {}

  // Zeros once the bytes are used up.
  template <class T>
  T Raw() {
    T value = {};
    const size_t size = std::min(sizeof(T), m_bytes.size());
    std::memcpy(&value, m_bytes.data(), size);
    m_bytes = m_bytes.subspan(size);
    return value;
  }
  // The count must be above zero. Two bytes are drawn, so the result never passes 65535.
  int Below(int count) { return Raw<uint16_t>() % count; }

  template <class T>
  T Make() {
    if constexpr (std::is_same_v<T, bool>) {
      return Raw<uint8_t>() & 1;
    } else if constexpr (std::is_integral_v<T>) {
      constexpr T kEnds[] = {0, 1, std::numeric_limits<T>::min(), std::numeric_limits<T>::max()};
      // Of 256 kinds, 32 give an end of the type, 128 a signed byte, 64 a 16-bit number and 32 raw
      // bytes, so small values are frequent.
      const uint8_t kind = Raw<uint8_t>();
      return kind < 32    ? kEnds[kind % 4]
             : kind < 160 ? static_cast<T>(Raw<int8_t>())
             : kind < 224 ? static_cast<T>(Raw<int16_t>())
                          : Raw<T>();
    } else if constexpr (std::is_floating_point_v<T>) {
      using Limits = std::numeric_limits<T>;
      constexpr T kEnds[] = {
          0, Limits::quiet_NaN(), Limits::infinity(), -Limits::infinity(), Limits::max(), Limits::min()};
      const uint8_t kind = Raw<uint8_t>();
      // Kinds from 32 to 127 give hundredths between -327.68 and 327.67, those up to 223 whole
      // numbers.
      return kind < 32    ? kEnds[kind % 6]
             : kind < 224 ? static_cast<T>(Raw<int16_t>()) / (kind < 128 ? 100 : 1)
                          : Raw<T>();
    } else if constexpr (requires(T list) { list.resize(1); }) {
      T list;
      // Nine entries for an odd byte, otherwise 0 to 299.
      list.resize(Raw<uint8_t>() & 1 ? 9 : Below(300));
      for (auto& item : list) item = Make<typename T::value_type>();
      return list;
    } else if constexpr (std::is_aggregate_v<T>) {
      return MakeRecord<T>(std::make_index_sequence<24>());
    } else if constexpr (std::is_constructible_v<T, double>) {
      return T(Make<double>());
    } else {
      return T();  // images and pointers
    }
  }

 private:
  // Converts to whatever type the field it initialises has, which calls Make again and so fills
  // nested records too.
  struct Field {
    AnyValues* values;
    template <class T>
    operator T() const {
      return values->Make<T>();
    }
  };
  template <size_t>
  using FieldAt = Field;

  // With as many fields as the record takes.
  template <class T, size_t... I>
  T MakeRecord(std::index_sequence<I...>) {
    // Tries 24 fields and drops one until the braces compile. Counting down matters, since a
    // record also accepts fewer values than it has fields. Braces evaluate from left to right, so
    // the fields take their bytes in order.
    if constexpr (requires { T{FieldAt<I>{}...}; })
      return T{FieldAt<I>{this}...};
    else
      return MakeRecord<T>(std::make_index_sequence<sizeof...(I) - 1>());
  }

  std::span<const uint8_t> m_bytes;
};
