// Picture files as resources hold them. A damaged file gives nothing.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

using Bytes = std::vector<uint8_t>;

// A bitmap without the header that only files have.
Bytes ReadBitmapFile(const Bytes& file);

// The list of an icon's or a cursor's pictures. `add` stores one of them and answers its number.
Bytes ReadIconFile(const Bytes& file, bool isCursor, const std::function<uint16_t(Bytes)>& add);
