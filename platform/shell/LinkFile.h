// The bytes of a shortcut file.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "platform/Types.h"

namespace platform {

struct LinkFile {
  std::vector<uint8_t> items;   // the target as an item list, without the closing zero
  std::u16string path;          // the target on its volume or share
  std::u16string relativePath;  // the target as seen from the shortcut's folder
  std::u16string description;
  DWORD attributes = 0;  // those of the target
};

// None for bytes that are no shortcut or end too early.
std::optional<LinkFile> ParseLink(std::span<const uint8_t> bytes);

// None when the target is too long for the form. The relative path is not written.
std::optional<std::vector<uint8_t>> LinkBytes(const LinkFile& link);

}  // namespace platform
