// The directories of a TIFF structure: a whole file, or the block in which other formats keep their Exif
// data.
#pragma once

#include <span>
#include <vector>

#include "platform/ByteReader.h"

using Bytes = std::span<const BYTE>;

struct TiffEntry {
  uint16_t tag, type;
  uint32_t count;
  Bytes stored;  // in the file's byte order
};

class CTiffReader {
 public:
  explicit CTiffReader(Bytes file);

  // 0 when this is no TIFF structure, or one without directories.
  uint32_t GetFirstDirectory() const { return m_nFirst; }
  // 0 after the last one.
  uint32_t GetNextDirectory(uint32_t directory) const;

  // Without the entries whose values don't lie in the file.
  std::vector<TiffEntry> ReadDirectory(uint32_t directory) const;

  // The values in the machine's byte order.
  std::vector<BYTE> ReadValues(const TiffEntry& entry) const;

  bool IsBigEndian() const { return m_bigEndian; }

 private:
  uint16_t U16(size_t offset) const;  // 0 where the file has ended
  uint32_t U32(size_t offset) const;

  platform::ByteReader m_file;
  bool m_bigEndian = false;
  uint32_t m_nFirst = 0;
};
