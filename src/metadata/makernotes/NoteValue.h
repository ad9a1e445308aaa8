// Reads the values of a maker note's entry, whatever order its bytes have.
#pragma once

#include <algorithm>
#include <cstring>
#include <optional>
#include <span>
#include <string>

#include "metadata/MetadataItems.h"

// Turns the bytes of values round, from one order into the other. Up to 4 raw bytes are stored as one number.
void SwapNoteValues(uint16_t type, std::span<uint8_t> bytes);

// Nothing reaches beyond the value's end: what isn't there is an empty answer.
class NoteValue {
 public:
  // Of an entry as ReadMakerNoteIfd makes it. `littleEndian` is the order that was found there.
  NoteValue(const ExifMetadataItem& entry, uint32_t littleEndian);
  NoteValue(const NoteValue&) = delete;

  uint16_t GetTag() const { return m_entry.tag; }
  uint16_t GetType() const { return m_entry.type; }
  uint32_t GetCount() const { return m_entry.count; }

  // The bytes, taken as numbers of this size. A short value is filled up to 4 bytes with zeros.
  template <class T>
  std::optional<T> Get(size_t index = 0) const {
    const size_t size = m_entry.GetSize(), room = size && size < 4 ? 4 : size;
    if (index >= room / sizeof(T)) return {};
    uint8_t bytes[sizeof(T)];
    std::memcpy(bytes, m_entry.GetValuePointer() + index * sizeof(T), sizeof(T));
    if (m_isSwapped && GetExifElementSize(m_entry.type) == 1) std::reverse(bytes, bytes + sizeof(T));
    T number;
    std::memcpy(&number, bytes, sizeof(T));
    return number;
  }

  // All bytes up to the first zero, in the ANSI code page.
  std::u16string GetText() const;
  // As it would be shown of a photo's own entries; empty when it can't be.
  std::u16string GetExifText(HMODULE module, uint32_t length = 1024) const;

 private:
  ExifMetadataItem m_copy;  // of a big-endian note, in the machine's order
  const ExifMetadataItem& m_entry;
  const bool m_isSwapped;
};
