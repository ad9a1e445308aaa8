// Raw photos of cameras, for the host's window and the JPEG files that it makes of them.
#pragma once

#include <memory>
#include <string>

#include "host/decoder/PictureFile.h"

// Null when the file is none. The description, if wanted, is what the file says of the photo.
std::unique_ptr<CPictureFile> OpenRaw(const std::string& path, std::string* description = nullptr);
