// Builds little-endian records.
#pragma once

#include <cassert>
#include <cstdint>
#include <string_view>
#include <vector>

namespace platform {

// Records grow at the end. A field whose value isn't known yet is first added as a placeholder,
// with Size() before it as its offset, and filled in later.
class ByteWriter {
 public:
  size_t Size() const { return m_bytes.size(); }
  void U16(uint16_t value) { Add(&value, sizeof value); }
  void U32(uint32_t value) { Add(&value, sizeof value); }
  void Zeros(size_t count) { m_bytes.resize(m_bytes.size() + count); }
  // Copies the bytes as they lie in memory, so U16 and U32 rely on a little-endian machine.
  void Add(const void* data, size_t size) {
    auto* first = static_cast<const uint8_t*>(data);
    m_bytes.insert(m_bytes.end(), first, first + size);
  }
  void Text(std::string_view text) { Add(text.data(), text.size()); }
  void Text(std::u16string_view text) { Add(text.data(), text.size() * sizeof(char16_t)); }
  // Fill in a size or an offset that is known only now.
  void SetU16(size_t offset, uint16_t value) { Set(offset, value, 2); }
  void SetU32(size_t offset, uint32_t value) { Set(offset, value, 4); }

  std::vector<uint8_t> Take() { return std::move(m_bytes); }

 private:
  // Puts the lowest byte first: SetU16(4, 0x1234) stores 0x34 at 4 and 0x12 at 5. The bytes must
  // exist already.
  void Set(size_t offset, uint32_t value, size_t size) {
    assert(offset + size <= m_bytes.size());
    for (size_t i = 0; i < size; ++i) m_bytes[offset + i] = static_cast<uint8_t>(value >> 8 * i);
  }

  std::vector<uint8_t> m_bytes;
};

}  // namespace platform
