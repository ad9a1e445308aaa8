// How the entries of a maker note become lines of name and value. A make is a table with a row for each tag:
//
//   constexpr NoteRow kTags[] = {
//       {0x0201, 35415, FromI16, {{1, 35474}, {2, 35400}, {3, u"RAW"}}},
//       {0x0204, 35373, FromExif},
//       {0x0205, 35366, FromI32, {{kAboveZero, u"+%d"}, {kAnyOther, u"%d"}}},
//       {0x0207, 35458, ExposureTime},
//   };
//   OptionalText GetAcmeTagName(const ExifMetadataItem& entry, HMODULE module) {
//     return GetNoteName(kTags, entry.tag, module);
//   }
//   OptionalText FormatAcmeTagValue(const ExifMetadataItem& entry, HMODULE module, uint32_t littleEndian) {
//     return FormatNoteValue(kTags, NoteValue(entry, littleEndian), module);
//   }
//
// with a function like ExposureTime for what no other reader can do. Both functions go into a header of the
// make's own, and a line into the table in MakerNote.cpp. Texts are in resources/metadata.rc, by number.
#pragma once

#include <initializer_list>

#include "foundation/Containers.h"
#include "metadata/makernotes/NoteValue.h"

// Nothing where a tag or its value isn't shown.
using OptionalText = std::optional<std::u16string>;

// In place of a number, behind those that have a text of their own.
inline constexpr int64_t kAboveZero = INT64_MAX, kAnyOther = INT64_MIN;

// What is shown for a number: a text of the resources, or one given here, which can hold the number.
struct NoteText {
  constexpr NoteText(int64_t number, int id) : number(number), id(id) {}
  constexpr NoteText(int64_t number, const char16_t* format) : number(number), format(format) {}

  int64_t number;
  int id = 0;
  const char16_t* format = nullptr;
};
using NoteTexts = std::initializer_list<NoteText>;  // keep shared and long ones in a constexpr

struct NoteRow {
  uint16_t tag, name;
  OptionalText (*read)(const NoteValue& value, const NoteRow& row, HMODULE module);
  NoteTexts texts = {};
};

// One of the settings that an entry packs together, by its place among them.
struct NoteSetting {
  uint16_t position, name;
  NoteTexts texts;
};

// A name that several numbers can share, as those of lenses do.
struct NoteName {
  std::initializer_list<uint32_t> numbers;
  const char16_t* name;
};
OptionalText FindNoteName(std::span<const NoteName> names, uint32_t number);

// Readers for rows. The first number has a text in the row; of a larger number, the low part counts.
OptionalText FromU8(const NoteValue& value, const NoteRow& row, HMODULE module);
OptionalText FromU16(const NoteValue& value, const NoteRow& row, HMODULE module);
OptionalText FromI16(const NoteValue& value, const NoteRow& row, HMODULE module);
OptionalText FromU32(const NoteValue& value, const NoteRow& row, HMODULE module);
OptionalText FromI32(const NoteValue& value, const NoteRow& row, HMODULE module);  // SHORT has a sign here
OptionalText FromExif(const NoteValue& value, const NoteRow& row, HMODULE module);
OptionalText FromText(const NoteValue& value, const NoteRow& row, HMODULE module);   // bytes of any type
OptionalText FromAscii(const NoteValue& value, const NoteRow& row, HMODULE module);  // that type alone

// From the library's own texts when the module is null; empty when there is no such text.
std::u16string LoadTagName(HMODULE module, int id);

OptionalText FormatNoteNumber(NoteTexts texts, int64_t number, HMODULE module);

OptionalText GetNoteName(std::span<const NoteRow> rows, uint16_t tag, HMODULE module);
OptionalText FormatNoteValue(std::span<const NoteRow> rows, const NoteValue& value, HMODULE module);

// Line i of the names belongs to line i of the values.
void AddNoteLine(Table<char16_t>& names, Table<char16_t>& values, const std::u16string& name,
                 const std::u16string& value);
// The line of one packed setting, if it has one.
void AddNoteSetting(std::span<const NoteSetting> settings, uint16_t position, int64_t number,
                    Table<char16_t>& names, Table<char16_t>& values, HMODULE module);
