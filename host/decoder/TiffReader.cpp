#include "host/decoder/TiffReader.h"

#include <algorithm>

#include "metadata/MetadataItems.h"

namespace {

constexpr uint16_t kDirectoryType = 13;  // a LONG that leads to a directory

// Fractions are pairs of numbers.
size_t GetNumberSize(uint16_t type) {
  bool isFraction = type == ExifType::Rational || type == ExifType::SRational;
  return isFraction ? 4 : GetExifElementSize(type);
}

}  // namespace

CTiffReader::CTiffReader(Bytes file) : m_file(file) {
  m_bigEndian = m_file.U16(0) == 'M' * 0x101;
  if ((m_bigEndian || m_file.U16(0) == 'I' * 0x101) && U16(2) == 42) m_nFirst = U32(4);
}

uint16_t CTiffReader::U16(size_t offset) const {
  uint16_t value = m_file.U16(offset).value_or(0);
  return m_bigEndian ? __builtin_bswap16(value) : value;
}

uint32_t CTiffReader::U32(size_t offset) const {
  uint32_t value = m_file.U32(offset).value_or(0);
  return m_bigEndian ? __builtin_bswap32(value) : value;
}

uint32_t CTiffReader::GetNextDirectory(uint32_t directory) const {
  return U32(size_t{directory} + 2 + 12 * U16(directory));
}

std::vector<TiffEntry> CTiffReader::ReadDirectory(uint32_t directory) const {
  std::vector<TiffEntry> entries;
  for (size_t i = 0, count = U16(directory); i < count; ++i) {
    size_t at = size_t{directory} + 2 + 12 * i;
    TiffEntry entry{U16(at), U16(at + 2), U32(at + 4), {}};
    if (entry.type == kDirectoryType) entry.type = ExifType::Long;
    size_t size = size_t{entry.count} * GetExifElementSize(entry.type);
    auto stored = m_file.Part(size <= 4 ? at + 8 : U32(at + 8), size);
    if (!stored || !GetExifElementSize(entry.type)) continue;
    entry.stored = *stored;
    entries.push_back(entry);
  }
  return entries;
}

std::vector<BYTE> CTiffReader::ReadValues(const TiffEntry& entry) const {
  std::vector<BYTE> values(entry.stored.begin(), entry.stored.end());
  if (!m_bigEndian) return values;
  size_t size = GetNumberSize(entry.type);
  for (auto at = values.begin(); at != values.end(); at += size) std::reverse(at, at + size);
  return values;
}
