// The library calls its entries as we do, so the two are kept apart.
#pragma once

#include <string_view>

// How many lines it makes of the camera's note in an Exif block with its mark.
int CountLibExifLines(std::string_view block);
