// One picture with many results side by side, each under its name.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "tests/imaging/ReadPhoto.h"

struct SheetCell {
  std::string name;
  std::function<CDIBHandle()> make;
};
// All of them have the photo's size, or nearly.
bool SaveSheet(const std::vector<SheetCell>& cells, const CDIBHandle& photo, const char* pngFile);
