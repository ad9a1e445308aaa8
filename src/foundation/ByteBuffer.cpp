/*
 * Appends fields to a growing vector, or takes them from the front of a view of bytes. The two
 * sides don't meet in one object: to read what was written, a second buffer is made over
 * Written(), which must not grow meanwhile. Texts carry no length, so their ending zeros alone
 * tell the reader how far a field goes.
 */
#include "foundation/ByteBuffer.h"

#include <algorithm>
#include <cstring>
#include <stdexcept>
#include <string>

namespace {

// The bytes of a text with its zero.
template <class Char>
size_t TextSize(const Char* text) {
  return (std::char_traits<Char>::length(text) + 1) * sizeof(Char);
}

// Steps from text to text until one is empty, then counts that one's zero. The list "a", "bc"
// takes 2 + 3 + 1 = 6 characters.
template <class Char>
size_t ListSize(const Char* list) {
  const Char* text = list;
  while (*text) text += std::char_traits<Char>::length(text) + 1;
  return (text + 1 - list) * sizeof(Char);
}

// The same for bytes from outside: 0 when there is no end. Wide texts may stand at odd places.
template <class Char>
size_t FindTextEnd(std::span<const uint8_t> bytes) {
  for (size_t end = sizeof(Char); end <= bytes.size(); end += sizeof(Char)) {
    Char unit;
    // Copied out rather than read through a pointer, which would need an aligned address for wide
    // characters.
    std::memcpy(&unit, &bytes[end - sizeof unit], sizeof unit);
    if (!unit) return end;
  }
  return 0;
}

template <class Char>
size_t FindListEnd(std::span<const uint8_t> bytes) {
  for (size_t end = 0;;) {
    size_t text = FindTextEnd<Char>(bytes.subspan(end));
    if (!text) return 0;
    end += text;
    // A size of one character is a zero alone, the empty text that ends the list. Its bytes are
    // included, so the result matches what ListSize counted when writing.
    if (text == sizeof(Char)) return end;
  }
}

}  // namespace

bool CByteBuffer::Write(const void* data, size_t count) {
  auto bytes = static_cast<const uint8_t*>(data);
  try {
    // The data must not lie in this buffer itself, since a vector can't insert a range of its own
    // elements.
    m_written.insert(m_written.end(), bytes, bytes + count);
    return true;
  } catch (const std::bad_alloc&) {
    return false;
  } catch (const std::length_error&) {
    return false;
  }
}

bool CByteBuffer::WriteStringA(const char* text) {
  // Null is stored as a lone zero, so it reads back as an empty text and not as null.
  if (!text) text = "";
  return Write(text, TextSize(text));
}

bool CByteBuffer::WriteStringW(const char16_t* text) {
  if (!text) text = u"";
  return Write(text, TextSize(text));
}

bool CByteBuffer::WriteMultiStringA(const char* list) {
  if (!list) list = "";
  return Write(list, ListSize(list));
}

bool CByteBuffer::WriteMultiStringW(const char16_t* list) {
  if (!list) list = u"";
  return Write(list, ListSize(list));
}

bool CByteBuffer::Read(void* destination, uint32_t count) {
  if (count > m_rest.size()) return false;
  std::copy_n(m_rest.data(), count, static_cast<uint8_t*>(destination));
  // Can't fail after the check above; it comes after the copy because it moves the start of the
  // rest.
  return Skip(count);
}

bool CByteBuffer::Skip(uint32_t count) {
  if (count > m_rest.size()) return false;
  m_rest = m_rest.subspan(count);
  return true;
}

// Expects a size from FindTextEnd or FindListEnd: a multiple of the character's size that lies
// within the rest, or 0 when no end was found. The rest moves on only after the allocation, so an
// exception there loses no data.
template <class Char>
std::unique_ptr<Char[]> CByteBuffer::Take(size_t byteCount) {
  if (!byteCount) return nullptr;
  auto copy = std::make_unique<Char[]>(byteCount / sizeof(Char));
  std::memcpy(copy.get(), m_rest.data(), byteCount);
  m_rest = m_rest.subspan(byteCount);
  return copy;
}

std::unique_ptr<char[]> CByteBuffer::ReadStringA() { return Take<char>(FindTextEnd<char>(m_rest)); }

std::unique_ptr<char16_t[]> CByteBuffer::ReadStringW() {
  return Take<char16_t>(FindTextEnd<char16_t>(m_rest));
}

std::unique_ptr<char[]> CByteBuffer::ReadMultiStringA() { return Take<char>(FindListEnd<char>(m_rest)); }

std::unique_ptr<char16_t[]> CByteBuffer::ReadMultiStringW() {
  return Take<char16_t>(FindListEnd<char16_t>(m_rest));
}
