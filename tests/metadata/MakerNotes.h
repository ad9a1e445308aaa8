// Builds maker notes byte by byte, and shows what is read from them.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "metadata/MetadataSets.h"
#include "metadata/makernotes/MakerNote.h"
#include "platform/text/Unicode.h"

// Numbers of 1, 2 or 4 bytes.
struct NoteEntry {
  // `count` is what the entry claims in elements of its type, while `numbers` are the pieces of
  // `width` bytes that get written. The two differ for types of 8 bytes.
  uint16_t tag, type;
  uint32_t count;
  int width;
  std::vector<int64_t> numbers;
};

inline NoteEntry NoteNumbers(uint16_t tag, uint16_t type, std::vector<int64_t> numbers) {
  // An element of 8 bytes is given as two numbers of 4. For a rational the list {1, 2} has width 4
  // and size 8, so its count is 2 * 4 / 8 = 1. The type must have a known size, because the size
  // is a divisor here.
  const int size = GetExifElementSize(type), width = size > 4 ? 4 : size;
  return {tag, type, static_cast<uint32_t>(numbers.size() * width / size), width, numbers};
}
inline NoteEntry NoteShorts(uint16_t tag, std::vector<int64_t> numbers) {
  return NoteNumbers(tag, ExifType::Short, numbers);
}
inline NoteEntry NoteLongs(uint16_t tag, std::vector<int64_t> numbers) {
  return NoteNumbers(tag, ExifType::Long, numbers);
}
// Each byte becomes one number of the type's width, so a type of 1 byte keeps the string as it is.
// Negative chars are harmless, as only their lowest 8 bits are written.
inline NoteEntry NoteBytes(uint16_t tag, const std::string& bytes, uint16_t type = ExifType::Undefined) {
  return NoteNumbers(tag, type, std::vector<int64_t>(bytes.begin(), bytes.end()));
}

// The header, the entries and their longer values, whose offsets count from `origin` bytes within the note.
inline std::string MakeNote(const std::string& header, const std::vector<NoteEntry>& entries,
                            bool littleEndian = true, int origin = 0) {
  // Cuts a number into bytes by shifting. 0x1234 in 2 bytes gives 34 12 in little endian and 12 34
  // otherwise.
  auto put = [&](std::string& out, int64_t number, int width) {
    for (int i = 0; i < width; ++i)
      out += static_cast<char>(number >> 8 * (littleEndian ? i : width - 1 - i));
  };
  std::string note = header, data;
  // Longer values start right behind the count of 2 bytes and the 12 bytes of each entry. With a
  // header of 8 bytes and one entry that is 22 from the start of the note, or 14 if `origin` is 8.
  const size_t dataAt = header.size() + 2 + 12 * entries.size() - origin;
  put(note, static_cast<int64_t>(entries.size()), 2);
  for (const NoteEntry& entry : entries) {
    put(note, entry.tag, 2), put(note, entry.type, 2), put(note, entry.count, 4);
    std::string value;
    for (int64_t number : entry.numbers) put(value, number, entry.width);
    // Up to 4 bytes stand in the entry itself, filled up with zeros behind the value in both byte
    // orders.
    if (value.size() <= 4) {
      note += value + std::string(4 - value.size(), 0);
    } else {
      // The offset must be taken before the value is appended, while the end of `data` is still
      // where this value begins.
      put(note, static_cast<int64_t>(dataAt + data.size()), 4);
      data += value;
    }
  }
  return note + data;
}

struct DecodedNote {
  int result;
  std::vector<std::string> names, values;
  MakerNoteMake make{};
  std::string blob;
};

inline DecodedNote DecodeNote(const std::u16string& make, const std::string& note,
                              const std::u16string& model = u"", int32_t offset = 0,
                              const ExifMetadata* photoEntries = nullptr) {
  Table<char16_t> names, values;
  names.m_bOwnsItems = values.m_bOwnsItems = TRUE;
  DecodedNote decoded{};
  // Neither variable has a value yet, so the decoder has to set `blob` on every path, failures
  // included, before it is tested and deleted below.
  uint8_t* blob;
  uint32_t blobSize;
  // A copy without a byte to spare, so that the sanitizer sees who reads beyond it.
  const std::vector<uint8_t> bytes(note.begin(), note.end());
  decoded.result = DecodeMakerNoteData(photoEntries, bytes.data(), static_cast<uint32_t>(bytes.size()),
                                       make.c_str(), model.c_str(), offset, 1, nullptr, names, values,
                                       &decoded.make, 1, &blob, &blobSize);
  if (blob) decoded.blob.assign(reinterpret_cast<char*>(blob), blobSize);
  delete[] blob;
  for (int i = 0; i < names.m_nCount; ++i) decoded.names.push_back(platform::Utf8(names.GetAt(i)));
  for (int i = 0; i < values.m_nCount; ++i) decoded.values.push_back(platform::Utf8(values.GetAt(i)));
  return decoded;
}

// Shows what a camera's note with a single entry gives.
struct NoteMaker {
  std::u16string make;
  std::string header;
  std::u16string model;

  // "name: value" for each line.
  std::string Show(const NoteEntry& entry, bool littleEndian) const {
    // The origin stays 0, so this suits makes whose offsets count from the start of the note.
    const DecodedNote decoded = DecodeNote(make, MakeNote(header, {entry}, littleEndian), model);
    std::string lines;
    for (size_t i = 0; i < decoded.names.size(); ++i)
      lines += (i ? "\n" : "") + decoded.names[i] + ": " + decoded.values.at(i);
    // Using at() for the values makes a name without its value throw instead of reading past the
    // end.
    return lines;
  }
};
