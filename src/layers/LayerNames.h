// Names that no other layer of a stack has: a word and the next free number.
#pragma once

#include <span>
#include <string>

// For a layer that is made anew, when the base is empty; otherwise for a copy of the layer with that name or,
// without `isCopy`, for one of its kind.
std::u16string MakeUniqueLayerName(const std::u16string& base, bool isCopy,
                                   std::span<const std::u16string> taken);
