/*
 * Brings the values of a maker note's entry into the machine's byte order and turns them into
 * text. A little-endian entry is used in place, while a big-endian one is copied and swapped, so
 * the caller's entry stays as it was.
 */
#include "metadata/makernotes/NoteValue.h"

#include <algorithm>

#include "metadata/exif/ExifText.h"
#include "platform/text/CodePages.h"

void SwapNoteValues(uint16_t type, std::span<uint8_t> bytes) {
  // A fraction is two numbers.
  static constexpr uint8_t kSizes[] = {1, 1, 1, 2, 4, 4, 1, 1, 2, 4, 4, 4, 8};
  // Unknown types count as single bytes, which a swap leaves alone.
  size_t size = type < std::size(kSizes) ? kSizes[type] : 1;
  if (bytes.size() == 4 && (type == ExifType::Byte || type == ExifType::Undefined)) size = 4;
  for (; bytes.size() >= size; bytes = bytes.subspan(size)) std::reverse(bytes.begin(), bytes.begin() + size);
}

// m_entry refers either to the caller's entry, which must then outlive this object, or to m_copy.
NoteValue::NoteValue(const ExifMetadataItem& entry, uint32_t littleEndian)
    : m_entry(littleEndian ? entry : m_copy), m_isSwapped(!littleEndian) {
  if (littleEndian) return;
  m_copy = entry;
  // Short values have been converted by the reader, which turns raw bytes round as well.
  if (!entry.IsInRecord() || GetExifElementSize(entry.type) == 1)
    SwapNoteValues(entry.type, {m_copy.GetValuePointer(), entry.GetSize()});
}

std::u16string NoteValue::GetText() const {
  auto bytes = reinterpret_cast<const char*>(m_entry.GetValuePointer());
  // The length is bounded by the value's size, as the text may lack a closing zero.
  return platform::FromCodePage(CP_ACP, {bytes, strnlen(bytes, m_entry.GetSize())});
}

std::u16string NoteValue::GetExifText(HMODULE module, uint32_t length) const {
  std::u16string text(length, 0);
  Exif::FormatToText(m_entry, text.data(), length, module);
  // Cuts off the unused zeros of the buffer.
  text.resize(std::char_traits<char16_t>::length(text.c_str()));
  return text;
}
