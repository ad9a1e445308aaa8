// Fields that are copied or compared in a way of their own; `Real` and `Near` do the same for numbers.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstring>
#include <memory>
#include <span>
#include <type_traits>

#include "foundation/Real.h"
#include "foundation/drawing/Points.h"

// The same bytes: 0 differs from -0, and any number from its neighbour.
template <class T>
struct SameBytes : T {
  static_assert(std::is_trivially_copyable_v<T>);
  bool operator==(const SameBytes& other) const { return std::memcmp(this, &other, sizeof(T)) == 0; }
};

inline bool IsPointListEqual(std::span<const DoublePoint> a, std::span<const DoublePoint> b) {
  return std::ranges::equal(a, b, [](DoublePoint p, DoublePoint q) {
    return Near<double>(p.x) == Near<double>(q.x) && Near<double>(p.y) == Near<double>(q.y);
  });
}

// A container of points that may lie a little beside each other.
template <class Points>
struct NearPoints : Points {
  bool operator==(const NearPoints& other) const { return IsPointListEqual(*this, other); }
};

// An object that belongs to one holder: copies start without it, and it makes no difference.
template <class T>
class NotCopied : public std::unique_ptr<T> {
 public:
  using std::unique_ptr<T>::unique_ptr;
  using std::unique_ptr<T>::operator=;

  NotCopied() = default;
  NotCopied(const NotCopied&) : std::unique_ptr<T>() {}
  NotCopied& operator=(const NotCopied& other) {
    if (this != &other) this->reset();
    return *this;
  }
  bool operator==(const NotCopied&) const { return true; }
};
