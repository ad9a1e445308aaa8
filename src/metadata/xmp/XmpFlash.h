// The flash: bits of a number in Exif, a structure in XMP.
#pragma once

#include <cstdint>
#include <optional>

class dng_xmp_sdk;

// Flags that say no don't count as a value.
std::optional<uint32_t> ReadFlashFromXmp(const dng_xmp_sdk& xmp);
void WriteFlashToXmp(uint32_t flash, dng_xmp_sdk& xmp);
