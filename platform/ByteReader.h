// Reads numbers and parts of a block of bytes that came from outside. Nothing reaches beyond its end: what
// isn't there is an empty answer.
#pragma once

#include <cstring>
#include <optional>
#include <span>
#include <string>

#include "platform/Types.h"

namespace platform {

class ByteReader {
 public:
  explicit ByteReader(std::span<const BYTE> bytes) : m_bytes(bytes) {}

  size_t Size() const { return m_bytes.size(); }

  template <class T>
  std::optional<T> Get(size_t offset) const {
    auto part = Part(offset, sizeof(T));
    if (!part) return {};
    T value;
    std::memcpy(&value, part->data(), sizeof(T));
    return value;
  }
  std::optional<uint16_t> U16(size_t offset) const { return Get<uint16_t>(offset); }
  std::optional<uint32_t> U32(size_t offset) const { return Get<uint32_t>(offset); }

  std::optional<std::span<const BYTE>> Part(size_t offset, size_t size) const {
    if (offset > m_bytes.size() || size > m_bytes.size() - offset) return {};
    return m_bytes.subspan(offset, size);
  }

  // A text and the zero that ends it; none when the zero is missing.
  template <class Char>
  std::optional<std::basic_string<Char>> Text(size_t offset) const {
    std::basic_string<Char> text;
    for (;; offset += sizeof(Char)) {
      auto c = Get<Char>(offset);
      if (!c) return {};
      if (!*c) return text;
      text += *c;
    }
  }

 private:
  std::span<const BYTE> m_bytes;
};

}  // namespace platform
