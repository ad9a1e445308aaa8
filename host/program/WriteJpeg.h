// Pictures as JPEG files.
#pragma once

#include <string>

#include "host/program/Pixels.h"

void WriteJpeg(const Pixels& pixels, const std::string& path, const PictureProgress& progress = {});
