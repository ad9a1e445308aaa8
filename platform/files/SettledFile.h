// Reads files that other programs may be saving in their place at the same time.
#pragma once

#include <functional>

namespace platform {

// Has `read` take in the file, and again where somebody has written into it meanwhile. Waits for whoever is
// at it, for as long as `goOn` says so, and ten seconds at most. False when `read` says so, or when the file
// can't be had in one piece.
bool ReadSettled(const char16_t* path, const std::function<bool()>& read, const std::function<bool()>& goOn);

}  // namespace platform
