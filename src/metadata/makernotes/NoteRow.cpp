/*
 * Carries out the tables that describe each make's tags. An entry's tag finds its row, the row's
 * reader takes a value out of the NoteValue, and FormatNoteNumber turns a number into a resource
 * text or a formatted one. An empty optional passes up through all these steps and means that
 * there is no line. AddNoteLine and AddNoteSetting put finished texts into the caller's two
 * tables.
 */
#include "metadata/makernotes/NoteRow.h"

#include <algorithm>

#include "foundation/text/PrintText.h"
#include "foundation/text/ResourceStrings.h"
#include "foundation/text/TextConvert.h"
#include "platform/modules/Resources.h"

namespace {

template <class T>
OptionalText FromNumber(const NoteValue& value, const NoteRow& row, HMODULE module) {
  // The type T decides about the sign before the number is widened for the comparison: the bytes
  // FF FF are -1 as int16_t but 65535 as uint16_t.
  auto number = value.Get<T>();
  return number ? FormatNoteNumber(row.texts, *number, module) : std::nullopt;
}

const NoteRow* FindRow(std::span<const NoteRow> rows, uint16_t tag) {
  auto row = std::find_if(rows.begin(), rows.end(), [&](const NoteRow& row) { return row.tag == tag; });
  return row == rows.end() ? nullptr : &*row;
}

}  // namespace

OptionalText FindNoteName(std::span<const NoteName> names, uint32_t number) {
  // The first name that lists the number wins, so where names share a number, their order matters.
  for (const NoteName& name : names)
    if (std::find(name.numbers.begin(), name.numbers.end(), number) != name.numbers.end()) return name.name;
  return {};
}

OptionalText FromU8(const NoteValue& value, const NoteRow& row, HMODULE module) {
  return FromNumber<uint8_t>(value, row, module);
}

OptionalText FromU16(const NoteValue& value, const NoteRow& row, HMODULE module) {
  return FromNumber<uint16_t>(value, row, module);
}

OptionalText FromI16(const NoteValue& value, const NoteRow& row, HMODULE module) {
  return FromNumber<int16_t>(value, row, module);
}

OptionalText FromU32(const NoteValue& value, const NoteRow& row, HMODULE module) {
  return FromNumber<uint32_t>(value, row, module);
}

OptionalText FromI32(const NoteValue& value, const NoteRow& row, HMODULE module) {
  // A short value is filled up with zeros, so two bytes read as int32_t would turn -1 into 65535.
  if (value.GetType() == ExifType::Short) return FromI16(value, row, module);
  return FromNumber<int32_t>(value, row, module);
}

OptionalText FromExif(const NoteValue& value, const NoteRow&, HMODULE module) {
  // The optional is filled even when the text is empty, unlike the answer of the number readers
  // for an unknown number.
  return value.GetExifText(module);
}

OptionalText FromText(const NoteValue& value, const NoteRow&, HMODULE) {
  return value.GetCount() ? OptionalText(value.GetText()) : std::nullopt;
}

OptionalText FromAscii(const NoteValue& value, const NoteRow& row, HMODULE module) {
  return value.GetType() == ExifType::Ascii ? FromText(value, row, module) : std::nullopt;
}

std::u16string LoadTagName(HMODULE module, int id) {
  char16_t text[1024];
  // LoadStringW answers 0 for a missing text, which gives an empty string. Longer texts are cut to
  // fit the buffer.
  const int length = LoadStringW(module ? module : g_hResourceModule, id, text, std::size(text));
  return {text, static_cast<size_t>(length)};
}

OptionalText FormatNoteNumber(NoteTexts texts, int64_t number, HMODULE module) {
  for (const NoteText& text : texts) {
    // The first match wins, so kAboveZero and kAnyOther must stand behind the exact numbers, and
    // kAboveZero before kAnyOther. With "+%d" for the one and "%d" for the other, 3 gives "+3" and
    // -2 gives "-2".
    if (text.number != number && text.number != kAnyOther && (text.number != kAboveZero || number <= 0))
      continue;
    return text.format ? Print(text.format, static_cast<int32_t>(number)) : LoadTagName(module, text.id);
  }
  return {};
}

OptionalText GetNoteName(std::span<const NoteRow> rows, uint16_t tag, HMODULE module) {
  const NoteRow* row = FindRow(rows, tag);
  return row ? OptionalText(LoadTagName(module, row->name)) : std::nullopt;
}

OptionalText FormatNoteValue(std::span<const NoteRow> rows, const NoteValue& value, HMODULE module) {
  const NoteRow* row = FindRow(rows, value.GetTag());
  // The reader gets its own row, because the texts for its numbers are there.
  return row ? row->read(value, *row, module) : std::nullopt;
}

void AddNoteLine(Table<char16_t>& names, Table<char16_t>& values, const std::u16string& name,
                 const std::u16string& value) {
  // Both tables grow together, which keeps their lines paired. Each gets a copy of its own, up to
  // the first zero character.
  names.Add(DuplicateStringW(name.c_str()));
  values.Add(DuplicateStringW(value.c_str()));
}

void AddNoteSetting(std::span<const NoteSetting> settings, uint16_t position, int64_t number,
                    Table<char16_t>& names, Table<char16_t>& values, HMODULE module) {
  for (const NoteSetting& setting : settings) {
    // The search goes on after a match, so a position with several rows can give several lines.
    if (setting.position != position) continue;
    if (auto value = FormatNoteNumber(setting.texts, number, module))
      AddNoteLine(names, values, LoadTagName(module, setting.name), *value);
  }
}
