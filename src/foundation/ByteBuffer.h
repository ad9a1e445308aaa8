// Records as bytes, written and read back field by field in the same order.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

class CByteBuffer {
 public:
  // To write into; it grows as needed.
  explicit CByteBuffer(uint32_t capacity) { m_written.reserve(capacity); }
  // To read from a block that somebody else keeps.
  explicit CByteBuffer(std::span<const uint8_t> block) : m_rest(block) {}

  std::span<const uint8_t> Written() const { return m_written; }
  std::span<const uint8_t> Rest() const { return m_rest; }  // what is still to be read

  // Without the memory to grow these write nothing and answer false. Null counts as empty. A list is a row of
  // texts that ends in an empty one.
  bool Write(const void* data, size_t count);
  bool WriteStringA(const char* text);
  bool WriteStringW(const char16_t* text);
  bool WriteMultiStringA(const char* list);
  bool WriteMultiStringW(const char16_t* list);

  // What would pass the end is refused with false or null, and leaves the place as it was.
  bool Read(void* destination, uint32_t count);
  bool Skip(uint32_t count);
  std::unique_ptr<char[]> ReadStringA();
  std::unique_ptr<char16_t[]> ReadStringW();
  std::unique_ptr<char[]> ReadMultiStringA();
  std::unique_ptr<char16_t[]> ReadMultiStringW();

 private:
  template <class Char>
  std::unique_ptr<Char[]> Take(size_t byteCount);

  std::vector<uint8_t> m_written;
  std::span<const uint8_t> m_rest;
};
