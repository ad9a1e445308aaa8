// A photo under a soft disc of colours, in every blend mode that layers have.
#pragma once

#include "tests/gallery/Sheet.h"

std::vector<SheetCell> MakeLayerCells(const CDIBHandle& photo);
