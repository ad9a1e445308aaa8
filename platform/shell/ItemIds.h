// Item lists of files, in the layout that shortcut files written elsewhere hold as well.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/shell/ShellFolder.h"

namespace platform {

// The items without the zero that closes the list.
std::span<const uint8_t> ItemsOf(const ITEMIDLIST* list);

// A list in shell memory, or null.
ITEMIDLIST* NewItemList(std::span<const uint8_t> items);

// Cuts off what follows the closing zero; none when an item passes the end.
std::optional<std::span<const uint8_t>> CheckedItems(std::span<const uint8_t> bytes);

int CountItems(std::span<const uint8_t> items);
// The items from the one at the index on.
std::span<const uint8_t> SkipItems(std::span<const uint8_t> items, int count);

// The computer, the drive, and one item for each name of a full path such as "C:\a\b".
std::vector<uint8_t> ItemsFromPath(std::u16string_view path, bool isFolder);

// Empty for the desktop and the computer; none when an item is something other than a drive, a folder or a
// file.
std::optional<std::u16string> PathFromItems(std::span<const uint8_t> items);

}  // namespace platform
