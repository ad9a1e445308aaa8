/*
 * Builds a smaller maker note from chosen entries: the old header, a count, 12 bytes for each
 * entry, then the long values one after another. BuildMakerNoteBlob sizes the block with
 * GetIfdBlockSize before it allocates, and WriteIfdEntry then fills one entry at a time and tells
 * how far the data position moves.
 */
#include "metadata/makernotes/NoteBlob.h"

#include <new>

#include "metadata/MetadataSets.h"
#include "metadata/makernotes/NoteValue.h"

namespace {

void Put(uint8_t* at, uint32_t number, uint32_t size, uint32_t littleEndian) {
  // 0x1234 in 2 bytes becomes 34 12 in little-endian order and 12 34 otherwise; higher bytes are
  // cut off.
  for (uint32_t i = 0; i < size; ++i)
    at[littleEndian ? i : size - 1 - i] = static_cast<uint8_t>(number >> 8 * i);
}

}  // namespace

uint64_t GetIfdBlockSize(const ExifMetadata& entries) {
  // 2 bytes for the count. One short entry and one with 10 bytes of data make 2 + 24 + 10 = 36.
  uint64_t size = 2;
  for (int i = 0; i < entries.m_nCount; ++i) {
    const ExifMetadataItem& entry = *entries.m_pItems[i];
    size += 12 + (entry.IsInRecord() ? 0 : entry.GetSize());
  }
  return size;
}

uint32_t WriteIfdEntry(uint8_t* blob, const ExifMetadataItem& entry, uint32_t entryPosition, int32_t base,
                       uint32_t dataPosition, uint32_t littleEndian) {
  uint8_t* at = blob + entryPosition;
  Put(at, entry.tag, 2, littleEndian);
  Put(at + 2, entry.type, 2, littleEndian);
  Put(at + 4, entry.count, 4, littleEndian);
  const auto size = static_cast<uint32_t>(entry.GetSize());
  if (size > 4) {
    // Adds the base that ReadMakerNoteIfd subtracts, so the new offset reads back to this
    // position. Long values are still in the note's order and are copied unchanged.
    Put(at + 8, base + dataPosition, 4, littleEndian);
    std::memcpy(blob + dataPosition, entry.GetValuePointer(), size);
    return size;
  }
  std::memset(at + 8, 0, 4);
  std::memcpy(at + 8, entry.GetValuePointer(), size);
  // Short values are held in little-endian order, so a big-endian note needs them turned back.
  if (!littleEndian) SwapNoteValues(entry.type, {at + 8, 4});
  return 0;
}

int BuildMakerNoteBlob(const uint8_t* note, uint32_t littleEndian, const ExifMetadata& collected,
                       int32_t base, uint32_t headerLength, uint8_t** blobOut, uint32_t* blobSizeOut) {
  *blobOut = nullptr;
  *blobSizeOut = 0;
  // Summed in 64 bits, so that a total too large for the 32-bit positions is noticed before
  // anything is allocated.
  const uint64_t size = headerLength + GetIfdBlockSize(collected);
  if (collected.m_nCount == 0 || size > UINT32_MAX) return 0;
  auto* blob = new (std::nothrow) uint8_t[size];
  if (!blob) return 0;

  std::memcpy(blob, note, headerLength);
  Put(blob + headerLength, collected.m_nCount, 2, littleEndian);
  // With a header of 10 bytes and 3 entries, the entries start at 12 and the data at 48. After the
  // loop dataAt is the length of the blob.
  uint32_t entryAt = headerLength + 2, dataAt = entryAt + 12 * collected.m_nCount;
  for (int i = 0; i < collected.m_nCount; ++i, entryAt += 12)
    dataAt += WriteIfdEntry(blob, *collected.m_pItems[i], entryAt, base, dataAt, littleEndian);
  *blobOut = blob;
  *blobSizeOut = dataAt;
  return 1;
}
