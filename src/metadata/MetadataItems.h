// The records in which metadata travels: Exif entries, media properties, IPTC datasets and the host's own
// fields. Decoder modules are built with them too, so they stand on the platform alone and their layout is
// fixed. Their values as text, and from it, are the module's business.
#pragma once

#include <cstring>
#include <span>
#include <string_view>

#include "platform/Types.h"

template <class T>
class Table;
class dng_string_list;

namespace ExifType {
inline constexpr uint16_t Byte = 1, Ascii = 2, Short = 3, Long = 4, Rational = 5, SByte = 6, Undefined = 7,
                          SShort = 8, SLong = 9, SRational = 10, Float = 11, Double = 12;
}  // namespace ExifType

// 0 for a number that is no type.
int GetExifElementSize(uint16_t type);

// Values of one type. Up to 4 bytes lie in the record, more in a block that it owns. A spare zero follows
// either, because texts often come without their own.
struct ExifEntry {
  uint16_t tag = 0, type = 0;
  uint32_t count = 0;  // of an ASCII text: its bytes with the zero
  union {
    uint8_t bytes[8] = {};
    uint8_t* block;
  } value;

  ExifEntry() = default;
  ExifEntry(uint16_t tag, uint16_t type) : tag(tag), type(type) {}
  // An entry of no valid type, or one that claims 4 GB, gives an empty one.
  ExifEntry(const ExifEntry& other);
  ExifEntry& operator=(const ExifEntry& other);
  ~ExifEntry() { FreeValue(); }

  uint64_t GetSize() const { return uint64_t{count} * GetExifElementSize(type); }
  bool IsInRecord() const { return GetSize() <= 4; }
  const uint8_t* GetValuePointer() const { return IsInRecord() ? value.bytes : value.block; }
  uint8_t* GetValuePointer() { return IsInRecord() ? value.bytes : value.block; }

  // One of the values, which must be there and of this type's size.
  template <class T>
  T Get(uint32_t index = 0) const {
    T result;
    std::memcpy(&result, GetValuePointer() + uint64_t{index} * sizeof(T), sizeof(T));
    return result;
  }
  // What stands before the first zero, and never beyond the value; without data for other types than ASCII.
  std::string_view GetAscii() const;

  void FreeValue();
  void ClearValue();

  // `values` holds `count` values in the machine's byte order.
  void SetValues(uint16_t type, uint32_t count, const void* values);
  void SetByte(uint8_t number) { SetValues(ExifType::Byte, 1, &number); }
  void SetText(const char16_t* text);
  void SetShort(uint16_t number) { SetValues(ExifType::Short, 1, &number); }
  void SetLong(uint32_t number) { SetValues(ExifType::Long, 1, &number); }
  void SetRational(uint32_t numerator, uint32_t denominator);
  void SetSByte(int8_t number) { SetValues(ExifType::SByte, 1, &number); }
  void SetUndefined(const void* bytes, uint32_t size) { SetValues(ExifType::Undefined, size, bytes); }
  void SetSShort(int16_t number) { SetValues(ExifType::SShort, 1, &number); }
  void SetSLong(int32_t number) { SetValues(ExifType::SLong, 1, &number); }
  void SetSRational(int32_t numerator, int32_t denominator);
  void SetFloat(float number) { SetValues(ExifType::Float, 1, &number); }
  void SetDouble(double number) { SetValues(ExifType::Double, 1, &number); }

  // Sets hold their items in this order.
  uint32_t GetKey() const { return tag; }
};

// Exif, TIFF and GPS; GPS tags are moved up by 45056.
struct ExifMetadataItem : ExifEntry {
  ExifMetadataItem* next = nullptr;

  using ExifEntry::ExifEntry;
  ExifMetadataItem() = default;
  // Of a valid type, from `size` bytes, or with a size of 0xFFFFFFFF from a terminated text. ASCII ends at
  // its first zero.
  ExifMetadataItem(uint16_t tag, uint16_t type, const void* bytes, uint32_t size);
  ExifMetadataItem(const ExifMetadataItem& other) : ExifEntry(other) {}
  ExifMetadataItem& operator=(const ExifMetadataItem& other);

  // Degrees, minutes and seconds. The letter (N, S, E, W), unless it is 0, becomes a fourth value.
  void SetRationalTriple(uint32_t degreeNumerator, uint32_t degreeDenominator, uint32_t minuteNumerator,
                         uint32_t minuteDenominator, uint32_t secondNumerator, uint32_t secondDenominator,
                         char reference);
  // At most 4 bytes; else nothing changes.
  void SetBytes(const void* bytes, int size);
};

// Properties of films and sounds, from tag 61440 up, beside ordinary Exif tags.
struct MediaMetadataItem : ExifEntry {
  MediaMetadataItem* next = nullptr;

  using ExifEntry::ExifEntry;
  MediaMetadataItem() = default;
  // A length of -1 takes a terminated text with its zero.
  MediaMetadataItem(uint16_t tag, const char* text, int length = -1);
  MediaMetadataItem(const MediaMetadataItem& other) : ExifEntry(other) {}
  MediaMetadataItem& operator=(const MediaMetadataItem& other);
};

// UTF-8 texts under a number: none, one, or several.
struct TextEntry {
  union {
    uint32_t key = 0;  // of an IPTC dataset: its number << 16 | that of its record
    uint32_t id;       // of a host field
  };
  int32_t count = 0;
  union {
    char* text = nullptr;  // one; may be null
    char** texts;
  } value;

  explicit TextEntry(uint32_t key) : key(key) {}
  TextEntry(const TextEntry& other);
  TextEntry& operator=(const TextEntry& other);
  ~TextEntry() { Clear(); }

  const char* GetAt(int index) const { return count == 1 ? value.text : value.texts[index]; }
  // Each cut to as many bytes, at the end of a character.
  void SetValues(std::span<const std::string_view> texts, size_t limit = SIZE_MAX);
  void Clear();

  // Whether none of the texts has a character.
  bool IsEmpty() const;

  // 0 without a text; else `out` owns copies of all.
  int GetTexts(Table<char16_t>& out) const;

  uint32_t GetKey() const { return key; }

 protected:
  void SetTexts(const Table<char16_t>& texts, size_t limit);
};

struct IptcMetadataItem : TextEntry {
  IptcMetadataItem* next = nullptr;

  explicit IptcMetadataItem(uint32_t key) : TextEntry(key) {}
  IptcMetadataItem(const IptcMetadataItem& other) : TextEntry(other) {}
  IptcMetadataItem& operator=(const IptcMetadataItem& other);

  // The text to show: some values have names. Several texts are joined with commas, as far as they fit.
  int GetDisplayText(char16_t* out, uint32_t outLength) const;
  int GetText(char16_t* out, uint32_t outLength) const;
  int GetDate(SYSTEMTIME* out) const;
  int GetTime(SYSTEMTIME* out, int* utcOffsetMinutes) const;

  // Texts are cut to what the dataset may hold.
  int SetText(const char16_t* text);
  int SetTexts(const Table<char16_t>& texts);
  int SetDateTime(const SYSTEMTIME* value, int utcOffsetMinutes);

  int IsRepeatable() const;
  uint32_t GetMaxLength(int working) const;  // by the standard, or the larger one that is worked with
};

struct QelMetadataItem : TextEntry {
  QelMetadataItem* next = nullptr;

  explicit QelMetadataItem(uint32_t id) : TextEntry(id) {}
  QelMetadataItem(const QelMetadataItem& other) : TextEntry(other) {}
  QelMetadataItem& operator=(const QelMetadataItem& other);

  int GetText(char* out, uint32_t outLength) const;
  int GetNumber(uint32_t* out) const;  // a flag or the rating
  uint32_t GetLength() const;

  int SetText(const char16_t* text);
  int SetText(const char* text);
  int SetNonEmptyText(const char* text);
  int SetTexts(const Table<char16_t>& texts);
  int SetBool(int value);
  int SetStrings(const dng_string_list* list);

  int IsKeywordsField() const { return id == 8; }
  static uint32_t GetMaxTextLength() { return 20'480'000; }
};

// See MetadataSets.h.
template <class Item>
class MetadataSet;
using ExifMetadata = MetadataSet<ExifMetadataItem>;
using MediaMetadata = MetadataSet<MediaMetadataItem>;
using IptcMetadata = MetadataSet<IptcMetadataItem>;
using QelMetadata = MetadataSet<QelMetadataItem>;

static_assert(sizeof(ExifMetadataItem) == 24 && sizeof(MediaMetadataItem) == 24);
static_assert(sizeof(IptcMetadataItem) == 24 && sizeof(QelMetadataItem) == 24);

// Items of one key are equal to a sorted set.
template <class Item>
requires requires(const Item& item) { item.GetKey(); }
bool operator<(const Item& a, const Item& b) { return a.GetKey() < b.GetKey(); }
template <class Item>
requires requires(const Item& item) { item.GetKey(); }
bool operator==(const Item& a, const Item& b) { return a.GetKey() == b.GetKey(); }
