// Holds an object together with everybody else who uses it.
#pragma once

#include <memory>

template <class T>
using CountedRef = std::shared_ptr<T>;
