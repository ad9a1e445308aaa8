/*
 * Reads a directory of 12-byte entries out of a maker note and settles the note's byte order on
 * the way. ReadMakerNoteIfd first finds an order in which the entry count is plausible, then turns
 * each entry into an item. Values of up to 4 bytes come from the entry itself through
 * MakeShortItem, longer ones from the place that the entry's offset names.
 */
#include "metadata/makernotes/NoteReader.h"

#include "metadata/MetadataSets.h"
#include "metadata/makernotes/NoteValue.h"
#include "platform/ByteReader.h"

namespace {

constexpr uint16_t kIgnoredTag = 640;
constexpr int kMaxEntries = 200;

uint16_t Ordered(uint16_t number, uint32_t littleEndian) {
  return littleEndian ? number : __builtin_bswap16(number);
}
uint32_t Ordered(uint32_t number, uint32_t littleEndian) {
  return littleEndian ? number : __builtin_bswap32(number);
}

bool IsPlausible(int count) { return count >= 1 && count <= kMaxEntries; }

// A value that stands in the entry itself.
ExifMetadataItem* MakeShortItem(uint16_t tag, uint16_t type, uint32_t size, uint32_t stored,
                                uint32_t littleEndian) {
  uint8_t bytes[4];
  std::memcpy(bytes, &stored, 4);
  if (!littleEndian) SwapNoteValues(type, bytes);
  // Raw bytes were turned round as a group of 4, which moves the first one to the end. Keeping
  // just `size` of them would lose it, so all 4 are kept.
  const bool isRaw = type == ExifType::Byte || type == ExifType::Undefined;
  return new ExifMetadataItem(tag, type, bytes, isRaw ? 4 : size);
}

}  // namespace

int ReadMakerNoteIfd(const uint8_t* note, int32_t base, uint32_t ifdOffset, uint32_t noteSize,
                     ExifMetadata& entries, uint32_t& littleEndian, int strict) {
  const platform::ByteReader reader({note, noteSize});
  const auto stored = reader.U16(ifdOffset);
  if (!stored) return 0;
  // One of the two bytes is zero, so only one order gives a possible number.
  if (!IsPlausible(Ordered(*stored, littleEndian))) littleEndian = !littleEndian;
  // A count stored as 00 0C first reads as 3072 in little-endian order, which is above
  // kMaxEntries; the other order gives 12.
  const int count = Ordered(*stored, littleEndian);
  if (!IsPlausible(count)) return 0;

  for (size_t i = 0, at = size_t{ifdOffset} + 2; i < static_cast<size_t>(count); ++i, at += 12) {
    // A directory that is cut off keeps the entries read so far, and only a strict reading reports
    // it as a failure.
    if (!reader.Part(at, 12)) return !strict;
    const uint16_t tag = Ordered(*reader.U16(at), littleEndian),
                   type = Ordered(*reader.U16(at + 2), littleEndian);
    // In 64 bits, since a damaged count times the element size can exceed 32.
    const uint64_t size = uint64_t{Ordered(*reader.U32(at + 4), littleEndian)} * GetExifElementSize(type);
    // A type without an element size is unknown. Such entries are skipped in a strict reading too.
    if (!GetExifElementSize(type) || tag == kIgnoredTag) continue;
    const uint32_t value = *reader.U32(at + 8);
    if (size <= 4) {
      entries.Add(MakeShortItem(tag, type, static_cast<uint32_t>(size), value, littleEndian));
      continue;
    }
    // An offset of 500 with a base of 300 means byte 200 of the note. Signed and wide, so that an
    // offset below the base shows as negative instead of wrapping round to a large position.
    const int64_t position = int64_t{Ordered(value, littleEndian)} - base;
    const auto bytes = position < 0 ? std::nullopt : reader.Part(position, size);
    if (bytes)
      entries.Add(new ExifMetadataItem(tag, type, bytes->data(), static_cast<uint32_t>(size)));
    else if (strict)
      return 0;
  }
  return 1;
}
