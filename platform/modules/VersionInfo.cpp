#include "platform/modules/VersionInfo.h"

#include <cstring>
#include <string_view>

#include "platform/ByteReader.h"
#include "platform/Errors.h"
#include "platform/files/Paths.h"
#include "platform/modules/ResourceFile.h"
#include "platform/text/Strings.h"

namespace {

constexpr int kVersionType = 16;

// The block tells its own length in its first word, so that it can be read without being told.
std::span<const BYTE> BlockOf(const void* block) {
  WORD length;
  std::memcpy(&length, block, sizeof length);
  return {static_cast<const BYTE*>(block), length};
}

// A node of the block: a name, a value and the nodes below it, each part starting at 4 bytes.
struct Node {
  std::u16string name;
  size_t value = 0, children = 0, end = 0;
  WORD valueLength = 0;  // characters for a text, else bytes
};

size_t Aligned(size_t offset) { return (offset + 3) & ~size_t{3}; }

std::optional<Node> ReadNode(const platform::ByteReader& reader, size_t offset) {
  auto length = reader.U16(offset), valueLength = reader.U16(offset + 2), isText = reader.U16(offset + 4);
  auto name = reader.Text<char16_t>(offset + 6);
  if (!length || !name || *length < 6 || !reader.Part(offset, *length)) return {};
  Node node{.name = *name, .end = offset + *length, .valueLength = *valueLength};
  node.value = Aligned(offset + 6 + 2 * (name->size() + 1));
  size_t bytes = size_t{*valueLength} * (*isText ? 2 : 1);
  node.children = Aligned(node.value + bytes);
  if (bytes > 0 && node.value + bytes > node.end) return {};
  return node;
}

std::optional<Node> FindNode(const platform::ByteReader& reader, std::u16string_view path) {
  std::optional<Node> node = ReadNode(reader, 0);
  while (node && !path.empty()) {
    path.remove_prefix(path.front() == u'\\');
    std::u16string name(path.substr(0, path.find(u'\\')));
    path.remove_prefix(name.size());
    if (name.empty()) break;
    std::optional<Node> child;
    for (size_t at = node->children; at < node->end; at = Aligned(child->end)) {
      child = ReadNode(reader, at);
      if (!child || _wcsicmp(child->name.c_str(), name.c_str()) == 0) break;
    }
    if (!child || _wcsicmp(child->name.c_str(), name.c_str()) != 0) return {};
    node = child;
  }
  return node;
}

// Runs `use` with the file's version block; 0 when it has none.
template <class Use>
DWORD WithBlock(const char16_t* path, const Use& use) {
  std::string local = platform::LocalPath(path);
  if (local.empty()) return 0;
  platform::ResourceFile file = platform::ResourceFile::Read(local);
  const platform::Resource* block = file.Find(MAKEINTRESOURCEW(kVersionType), MAKEINTRESOURCEW(1));
  if (!block) return platform::Fail(ERROR_RESOURCE_TYPE_NOT_FOUND, 0);
  return use(*block);
}

}  // namespace

DWORD GetFileVersionInfoSizeW(const char16_t* path, DWORD* handle) {
  if (handle) *handle = 0;
  return WithBlock(path, [](const platform::Resource& block) { return block.size; });
}

BOOL GetFileVersionInfoW(const char16_t* path, DWORD, DWORD size, void* buffer) {
  return WithBlock(path, [&](const platform::Resource& block) -> DWORD {
    // A block that says more than it holds would be read past its end later.
    if (block.size < 6 || BlockOf(block.data).size() > block.size)
      return platform::Fail(ERROR_INVALID_PARAMETER, 0);
    if (size < block.size) return platform::Fail(ERROR_INSUFFICIENT_BUFFER, 0);
    std::memcpy(buffer, block.data, block.size);
    return TRUE;
  });
}

BOOL VerQueryValueW(const void* block, const char16_t* path, void** value, UINT* length) {
  platform::ByteReader reader(BlockOf(block));
  std::optional<Node> node = FindNode(reader, path);
  if (!node) return platform::Fail(ERROR_RESOURCE_TYPE_NOT_FOUND, FALSE);
  *value = const_cast<BYTE*>(static_cast<const BYTE*>(block)) + node->value;
  *length = node->valueLength;
  return TRUE;
}
