/*
 * Turns paths into shell item lists and back, and walks, checks and copies such lists. Between
 * these functions a list is a span of items without the closing zero size; ItemsOf drops it,
 * CheckedItems demands it and NewItemList puts it back. ItemsFromPath writes the computer, a
 * volume and then one item per name, and PathFromItems accepts the same order. Bytes of unknown
 * origin belong in CheckedItems first, since the walking functions rely on each item's size.
 */
#include "platform/shell/ItemIds.h"

#include <cstdlib>

#include "platform/ByteReader.h"
#include "platform/ByteWriter.h"
#include "platform/text/CodePages.h"

namespace platform {
namespace {

// An item is its size, a byte that tells its kind, and what the kind needs.
constexpr uint8_t kKindMask = 0x70, kRoot = 0x10, kVolume = 0x20, kFile = 0x30;
constexpr uint8_t kWideBit = 0x04;
// Places count from the item's start, its size included. A file's narrow name follows 2 bytes of
// size, 2 of kind, 8 left open and 2 of attributes: 14.
constexpr size_t kVolumeName = 3, kVolumeItemSize = 25, kFileName = 14;

// The computer: kind, place in the sort order, class identifier.
constexpr uint8_t kComputer[] = {20,   0,    0x1F, 0x50, 0xE0, 0x4F, 0xD0, 0x20, 0xEA, 0x3A,
                                 0x69, 0x10, 0xA2, 0xD8, 0x08, 0x00, 0x2B, 0x30, 0x30, 0x9D};

// Behind the narrow name of a file stands a block with the wide one; the item's last two bytes say where.
constexpr uint32_t kWideNameMark = 0xBEEF0004;
constexpr size_t kMarkPlace = 4, kNamePlace = 16;

void AddVolume(ByteWriter& items, std::u16string_view root) {
  size_t start = items.Size();
  items.U16(kVolumeItemSize);
  items.Text("\x2F");
  items.Text(ToCodePage(CP_ACP, root));
  items.Zeros(start + kVolumeItemSize - items.Size());
}

void AddFile(ByteWriter& items, std::u16string_view name, bool isFolder) {
  size_t start = items.Size();
  items.U16(0);
  items.U16(kFile | (isFolder ? 1 : 2));
  items.U32(0);  // size and time are left open
  items.U32(0);
  items.U16(isFolder ? 0x10 : 0x20);
  items.Text(ToCodePage(CP_ACP, name));
  // Ends the name and brings the block to an even place: "a.txt" ends at 19 and gets one zero,
  // "ab.txt" ends at 20 and gets two.
  items.Zeros((items.Size() - start) % 2 ? 1 : 2);

  size_t block = items.Size();
  items.U16(0);
  items.U16(3);
  items.U32(kWideNameMark);
  items.U32(0);
  items.U32(0);
  items.U16(20);  // where the name stands in the block
  items.U16(0);
  items.Text(name);
  items.U16(0);
  items.U16(static_cast<uint16_t>(block - start));
  // Both sizes are known only now. For "a.txt" the block starts at 20 and takes 36 bytes, so the
  // item has 56.
  items.SetU16(block, static_cast<uint16_t>(items.Size() - block));
  items.SetU16(start, static_cast<uint16_t>(items.Size() - start));
}

// Needs an item of at least 4 bytes, which PathFromItems sees to. The last two bytes may be
// something else in an item without a block, so the mark must confirm them before the wide name is
// preferred.
std::optional<std::u16string> FileName(std::span<const uint8_t> item) {
  ByteReader reader(item);
  size_t block = reader.U16(item.size() - 2).value_or(0);
  if (block && reader.U32(block + kMarkPlace) == kWideNameMark)
    if (auto place = reader.U16(block + kNamePlace)) return reader.Text<char16_t>(block + *place);
  if (item[2] & kWideBit) return reader.Text<char16_t>(kFileName);
  auto name = reader.Text<char>(kFileName);
  if (!name) return {};
  return FromCodePage(CP_ACP, *name);
}

}  // namespace

std::span<const uint8_t> ItemsOf(const ITEMIDLIST* list) {
  if (!list) return {};
  auto* first = reinterpret_cast<const uint8_t*>(list);
  size_t size = 0;
  while (WORD step = reinterpret_cast<const ITEMIDLIST*>(first + size)->mkid.cb) size += step;
  return {first, size};
}

ITEMIDLIST* NewItemList(std::span<const uint8_t> items) {
  // The two extra bytes stay zero and end the list.
  auto* bytes = static_cast<uint8_t*>(std::calloc(items.size() + 2, 1));
  if (bytes) std::copy(items.begin(), items.end(), bytes);
  return reinterpret_cast<ITEMIDLIST*>(bytes);
}

std::optional<std::span<const uint8_t>> CheckedItems(std::span<const uint8_t> bytes) {
  ByteReader reader(bytes);
  for (size_t at = 0;;) {
    auto size = reader.U16(at);
    // A size of 1 can't even cover the size field itself. An item that runs past the end, or a
    // list without its closing zero, is refused too.
    if (!size || *size == 1 || !reader.Part(at, *size)) return {};
    if (*size == 0) return bytes.first(at);
    at += *size;
  }
}

int CountItems(std::span<const uint8_t> items) {
  int count = 0;
  for (; !items.empty(); ++count) items = SkipItems(items, 1);
  return count;
}

std::span<const uint8_t> SkipItems(std::span<const uint8_t> items, int count) {
  for (; count > 0 && !items.empty(); --count) items = items.subspan(ByteReader(items).U16(0).value());
  return items;
}

std::vector<uint8_t> ItemsFromPath(std::u16string_view path, bool isFolder) {
  ByteWriter items;
  items.Add(kComputer, sizeof kComputer);
  // The root keeps its backslash: "C:\Photos\a.jpg" is split after 3 characters. Without a
  // backslash the whole path is the root.
  size_t rootEnd = std::min(path.find(u'\\'), path.size() - 1) + 1;
  AddVolume(items, path.substr(0, rootEnd));
  path.remove_prefix(rootEnd);
  while (!path.empty()) {
    size_t end = std::min(path.find(u'\\'), path.size());
    bool isLast = end >= path.size();
    // What a backslash follows is a folder, whatever isFolder says, so that argument decides only
    // for a last name without one.
    AddFile(items, path.substr(0, end), !isLast || isFolder);
    path.remove_prefix(isLast ? end : end + 1);
  }
  return items.Take();
}

std::optional<std::u16string> PathFromItems(std::span<const uint8_t> items) {
  std::u16string path;
  while (!items.empty()) {
    size_t size = ByteReader(items).U16(0).value();
    auto item = items.first(size);
    items = items.subspan(size);
    if (size < 4) return {};
    // The computer may be absent, but it is accepted only before the volume. A list with nothing
    // else gives an empty path, not a failure.
    if (size == sizeof kComputer && std::equal(item.begin(), item.end(), kComputer) && path.empty()) continue;

    std::optional<std::u16string> name;
    if ((item[2] & kKindMask) == kVolume && path.empty()) {
      auto root = ByteReader(item).Text<char>(kVolumeName);
      if (root && !root->empty()) name = FromCodePage(CP_ACP, *root);
    } else if ((item[2] & kKindMask) == kFile && !path.empty()) {
      name = FileName(item);
      // The root "C:\" brings its own backslash, later folders don't.
      if (path.back() != u'\\') path += u'\\';
    }
    if (!name || name->empty()) return {};
    path += *name;
  }
  return path;
}

}  // namespace platform
