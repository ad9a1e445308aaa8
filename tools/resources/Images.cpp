/*
 * Turns bitmap, icon and cursor files into the bytes that resources hold. Icons and cursors are
 * split: their pictures go out through `add` one by one, and the numbers it answers are written
 * into the list that is returned. Anything but a header of 40 bytes in a picture gives an empty
 * result.
 */
#include "Images.h"

#include "Output.h"
#include "platform/ByteReader.h"

using platform::ByteReader;

Bytes ReadBitmapFile(const Bytes& file) {
  constexpr size_t kFileHeader = 14;
  ByteReader reader(file);
  bool isBitmap = reader.U16(0) == uint16_t{'B' | 'M' << 8} && reader.U32(kFileHeader) == 40u;
  return isBitmap ? Bytes(file.begin() + kFileHeader, file.end()) : Bytes();
}

Bytes ReadIconFile(const Bytes& file, bool isCursor, const std::function<uint16_t(Bytes)>& add) {
  constexpr size_t kHeader = 6, kEntry = 16;
  uint16_t kind = isCursor ? 2 : 1;
  ByteReader reader(file);
  uint16_t count = reader.U16(4).value_or(0);
  if (reader.U16(0) != uint16_t{0} || reader.U16(2) != kind || count == 0) return {};

  ByteWriter group;
  for (uint16_t value : {uint16_t{0}, kind, count}) group.U16(value);
  for (size_t at = kHeader; at < kHeader + count * kEntry; at += kEntry) {
    // The offset lies behind the size, so when the offset could be read, the size could be, too.
    auto size = reader.U32(at + 8), offset = reader.U32(at + 12);
    auto picture = offset ? reader.Part(*offset, *size) : std::nullopt;
    // Compressed pictures have no such header.
    if (!picture || ByteReader(*picture).U32(0) != 40u || picture->size() < 40) return {};
    ByteReader header(*picture);
    uint16_t planes = 1, bits = *header.U16(14);

    ByteWriter stored;
    if (isCursor) {
      // The place that icons have for planes and bits tells a cursor's hot spot, which moves to the picture.
      stored.U16(*reader.U16(at + 4)), stored.U16(*reader.U16(at + 6));
      // A cursor of 32 by 32 is listed as 32 and 64, because its picture holds the mask as a
      // second half.
      group.U16(file[at]), group.U16(static_cast<uint16_t>(file[at + 1] * 2));
    } else {
      group.U16(*reader.U16(at)), group.U16(*reader.U16(at + 2));
    }
    stored.Bytes(*picture);
    group.U16(planes), group.U16(bits);
    // For a cursor this includes the four bytes of the hot spot.
    group.U32(static_cast<uint32_t>(stored.Size()));
    group.U16(add(stored.Content()));
  }
  return group.Content();
}
