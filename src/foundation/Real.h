// Numbers of settings, with their own idea of when two are the same. They read and write as plain numbers.
#pragma once

#include <cmath>

// What is no number differs from nothing, so that a copy equals its original.
template <class T>
struct Real {
  T value = 0;

  constexpr Real(T number = 0) : value(number) {}
  constexpr operator T() const { return value; }
};

// Coordinates and shares: a difference below 0.001 can't be seen.
template <class T>
struct Near {
  T value = 0;

  constexpr Near(T number = 0) : value(number) {}
  constexpr operator T() const { return value; }
};

// Free templates: as members they would stand against the plain comparison in `radius == 30`.
template <class T>
constexpr bool operator==(const Real<T>& a, const Real<T>& b) {
  return !(a.value < b.value) && !(a.value > b.value);
}
template <class T>
constexpr bool operator==(const Near<T>& a, const Near<T>& b) {
  return !(std::abs(a.value - b.value) >= T{0.001});
}

// Whether two numbers differ by less than `direct`, or by no more than `relative` of the larger one. What is
// no number differs from nothing here, too.
inline bool IsNearlyEqual(double a, double b, double relative, double direct) {
  double difference = a - b;
  if (!(std::abs(difference) >= direct)) return true;
  return std::abs(difference / (std::abs(b) > std::abs(a) ? b : a)) <= relative;
}

// Settings that are kept as text: the sixth digit is no difference.
template <class T>
struct Close {
  T value = 0;

  constexpr Close(T number = 0) : value(number) {}
  constexpr operator T() const { return value; }
};
template <class T>
bool operator==(const Close<T>& a, const Close<T>& b) {
  return IsNearlyEqual(a.value, b.value, 1e-5, 1e-37);
}
