/*
 * Checks the decoding of a camera's own note, using Olympus entries built in memory. A note is a
 * header, a directory of 12-byte entries and the values too long for them; decoding yields names,
 * values and a blob that is itself a readable note. The tests vary the byte order, cut and corrupt
 * the data, try the limits of what counts as a note, and finally find one among a photo's entries.
 */
#include "metadata/makernotes/MakerNote.h"

#include <gtest/gtest.h>

#include "MakerNotes.h"

namespace {

using namespace std::string_literals;
using Lines = std::vector<std::string>;

const std::string kOlympus = "OLYMP\0\1\0"s;

DecodedNote Decode(const std::string& note) { return DecodeNote(u"OLYMPUS OPTICAL CO.,LTD", note); }

TEST(MakerNote, IsReadInBothOrders) {
  for (bool littleEndian : {true, false}) {
    const std::string note = MakeNote(
        kOlympus,
        {NoteNumbers(0x0204, ExifType::Rational, {5, 2}), NoteNumbers(0x0208, ExifType::SShort, {-2}),
         NoteShorts(0x0207, {1, 2}), NoteNumbers(0x0204, ExifType::SByte, {-3, 4}), NoteBytes(0x0204, "\1\2"),
         NoteBytes(0x0208, "SX75", ExifType::Ascii), NoteShorts(0x9999, {1})},
        littleEndian);
    DecodedNote decoded = Decode(note);
    EXPECT_EQ(decoded.result, 1);
    EXPECT_EQ(decoded.make, MakerNoteMake::Olympus);
    EXPECT_EQ(decoded.values, (Lines{"2.5", "-2", "(1,2)", "(-3,4)", "(01,02,00,00)", "SX75"}))
        << littleEndian;
    EXPECT_EQ(decoded.names.size(), decoded.values.size());
    // The blob must stand on its own, so decoding it again has to give the same values.
    EXPECT_EQ(Decode(decoded.blob).values, decoded.values);
  }
}

TEST(MakerNote, CollectsTheBytesOfWhatItShows) {
  for (bool littleEndian : {true, false}) {
    const NoteEntry shown[] = {NoteNumbers(0x0204, ExifType::Rational, {5, 2}), NoteShorts(0x0207, {1, 2}),
                               NoteNumbers(0x0204, ExifType::SShort, {-2}), NoteLongs(0x0204, {7}),
                               NoteBytes(0x0208, "\1\2\3\4")};
    const NoteEntry other = NoteLongs(1, {3, 4, 5});
    // Dropping the other entries moves everything behind them, so the blob matches only if its
    // offsets are rewritten for the new places.
    EXPECT_EQ(Decode(MakeNote(kOlympus, {other, shown[0], shown[1], other, shown[2], shown[3], shown[4]},
                              littleEndian))
                  .blob,
              MakeNote(kOlympus, {shown[0], shown[1], shown[2], shown[3], shown[4]}, littleEndian));
  }
}

TEST(MakerNote, NeverReachesBeyondItsEnd) {
  const NoteEntry number = NoteLongs(0x0204, {7}), far = NoteLongs(0x0204, {1, 2});
  const std::string note = MakeNote(kOlympus, {far, number});
  // The header takes 8 bytes, the entry count 2 and two entries 24, so the directory ends at 34.
  // From there on the inline 7 can be read, while the other entry lacks bytes of its value and is
  // skipped alone.
  for (size_t size = 0; size < note.size(); ++size) {
    const Lines values = Decode(note.substr(0, size)).values;
    EXPECT_EQ(values, size < 34 ? Lines{} : Lines{"7"}) << size;
  }
  // An offset in front of the note, and sizes that don't fit 32 bits.
  auto with = [&](size_t at, std::string bytes) {
    return std::string(note).replace(at, bytes.size(), bytes);
  };
  EXPECT_EQ(DecodeNote(u"OLYMPUS", note, u"", 1000).values, Lines{"7"});
  EXPECT_EQ(DecodeNote(u"OLYMPUS", note, u"", -1000).values, Lines{"7"});
  // Byte 14 begins the first entry's count. 0x40000000 values of 4 bytes are 2^32 bytes, which
  // would wrap to 0 in 32 bits and seem to fit.
  EXPECT_EQ(Decode(with(14, "\0\0\0\x40"s)).values, Lines{"7"});
  EXPECT_EQ(Decode(with(18, "\xFF\xFF\xFF\xFF"s)).values, Lines{"7"});
  // Types that don't exist
  EXPECT_EQ(Decode(with(12, "\0"s)).values, Lines{"7"});
  EXPECT_EQ(Decode(with(12, "\x0D"s)).values, Lines{"7"});
}

TEST(MakerNote, RefusesWhatIsNoNote) {
  // A directory may have 1 to 200 entries; this is one too many.
  const std::vector<NoteEntry> many(201, NoteLongs(0x0204, {7}));
  EXPECT_EQ(Decode(MakeNote(kOlympus, {})).result, 0);
  EXPECT_EQ(Decode(MakeNote(kOlympus, many)).result, 0);
  EXPECT_EQ(Decode(MakeNote(kOlympus, {many.begin(), many.end() - 1})).values.size(), 200u);
  EXPECT_EQ(Decode(MakeNote("OLYMPUS\0"s, {many[0]})).result, 0);
  EXPECT_EQ(DecodeNote(u"Acme", MakeNote(kOlympus, {many[0]})).result, 0);
}

TEST(MakerNote, IsFoundAmongThePhotosEntries) {
  // Two Longs don't fit into an entry, so they are found through an offset. The shift of -100 here
  // and the 100 passed to DecodeMakerNote cancel out.
  const std::string note = MakeNote(kOlympus, {NoteLongs(0x0204, {7, 8})}, true, -100);
  ExifMetadata photo;
  photo.Add(new ExifMetadataItem(271, ExifType::Ascii, "OLYMPUS", 0xFFFFFFFF));
  Table<char16_t> names, values;
  EXPECT_EQ(DecodeMakerNote(nullptr, 0, names, values), 0);
  EXPECT_EQ(DecodeMakerNote(&photo, 0, names, values), 0);
  photo.Add(
      new ExifMetadataItem(37500, ExifType::Undefined, note.data(), static_cast<uint32_t>(note.size())));
  EXPECT_EQ(DecodeMakerNote(&photo, 100, names, values), 1);
  ASSERT_EQ(values.m_nCount, 1);
  EXPECT_EQ(platform::Utf8(values.GetAt(0)), "(7,8)");
}

}  // namespace
