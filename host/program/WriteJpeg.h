// Pictures as JPEG files.
#pragma once

#include <functional>
#include <string>

#include "host/program/Pixels.h"

// Goes on while it answers true, and throws after a false.
using PictureProgress = std::function<bool(int percent)>;
void WriteJpeg(const Pixels& pixels, const std::string& path, const PictureProgress& progress = {});
