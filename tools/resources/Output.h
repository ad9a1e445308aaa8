// The compiled resources: records in the published form, one after the other.
#pragma once

#include <cstdint>
#include <map>
#include <span>
#include <string>
#include <vector>

class ByteWriter {
 public:
  void U16(uint16_t value) { U8(value & 0xFF), U8(value >> 8); }
  void U32(uint32_t value) { U16(value & 0xFFFF), U16(value >> 16); }
  void Bytes(std::span<const uint8_t> bytes) {
    for (uint8_t byte : bytes) U8(byte);
  }
  void Characters(const std::u16string& text) {
    for (char16_t c : text) U16(c);
  }
  void Text(const std::u16string& text) { Characters(text), U16(0); }
  // A number where a text could stand.
  void Ordinal(uint16_t number) { U16(0xFFFF), U16(number); }
  void Align() { m_bytes.resize((m_bytes.size() + 3) & ~size_t{3}); }
  void SetU16(size_t at, uint16_t value) { m_bytes[at] = value & 0xFF, m_bytes[at + 1] = value >> 8; }

  size_t Size() const { return m_bytes.size(); }
  const std::vector<uint8_t>& Content() const { return m_bytes; }

 private:
  void U8(uint8_t value) { m_bytes.push_back(value); }
  std::vector<uint8_t> m_bytes;
};

// A type is one of the published numbers or a text of one's own.
struct ResourceType {
  uint16_t number = 0;
  std::u16string text;
  auto operator<=>(const ResourceType&) const = default;
};

class Output {
 public:
  // False when there is such a resource already.
  bool Add(const ResourceType& type, uint16_t name, std::vector<uint8_t> data);
  bool AddString(uint16_t number, const std::u16string& text);

  // All of it, the strings in blocks of sixteen.
  std::vector<uint8_t> Records() const;

 private:
  std::map<std::pair<ResourceType, uint16_t>, std::vector<uint8_t>> m_resources;
  std::map<uint16_t, std::u16string> m_strings;
};
