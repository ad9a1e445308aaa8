// Fields that are copied or compared in a way of their own; `Real` and `Near` do the same for numbers.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstring>
#include <memory>
#include <type_traits>
#include <vector>

#include "foundation/Real.h"
#include "foundation/drawing/Points.h"

// The same bytes: 0 differs from -0, and any number from its neighbour.
template <class T>
struct SameBytes : T {
  static_assert(std::is_trivially_copyable_v<T>);
  bool operator==(const SameBytes& other) const { return std::memcmp(this, &other, sizeof(T)) == 0; }
};

// A container whose items are the same when they are as `Item`.
template <class Item, class Items>
struct ComparedAs : Items {
  bool operator==(const ComparedAs& other) const {
    return std::ranges::equal(*this, other, [](const auto& a, const auto& b) { return Item(a) == Item(b); });
  }
};

// Points that may lie a little beside each other.
struct NearPoint {
  Near<double> x, y;
  NearPoint(DoublePoint point) : x(point.x), y(point.y) {}
  bool operator==(const NearPoint&) const = default;
};
template <class Points>
using NearPoints = ComparedAs<NearPoint, Points>;

using RealList = ComparedAs<Real<float>, std::vector<float>>;

// Fields.h stores the container.
template <class Item, class Items>
Items& BareValue(ComparedAs<Item, Items>& list) {
  return list;
}
template <class Item, class Items>
const Items& BareValue(const ComparedAs<Item, Items>& list) {
  return list;
}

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
