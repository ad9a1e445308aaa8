#include "metadata/MetadataItems.h"

#include <algorithm>
#include <cstring>
#include <string>

#include "foundation/text/CutText.h"
#include "platform/system/Debug.h"
#include "platform/text/CodePages.h"

namespace {

char* Copy(std::string_view text) {
  char* copy = new char[text.size() + 1];
  copy[text.copy(copy, text.size())] = 0;
  return copy;
}

}  // namespace

int GetExifElementSize(uint16_t type) {
  static constexpr uint8_t kSizes[] = {0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8};
  return type < std::size(kSizes) ? kSizes[type] : 0;
}

ExifEntry::ExifEntry(const ExifEntry& other) {
  if (!GetExifElementSize(other.type) || other.GetSize() > UINT32_MAX) {
    OutputDebugStringW(u"Invalid meta data item typeID\n");
    return;
  }
  tag = other.tag;
  SetValues(other.type, other.count, other.GetValuePointer());
}

ExifEntry& ExifEntry::operator=(const ExifEntry& other) {
  if (this == &other) return *this;
  tag = other.tag;
  SetValues(other.type, other.count, other.GetValuePointer());
  return *this;
}

std::string_view ExifEntry::GetAscii() const {
  if (type != ExifType::Ascii) return {};
  auto text = reinterpret_cast<const char*>(GetValuePointer());
  return {text, strnlen(text, count)};
}

void ExifEntry::FreeValue() {
  if (!IsInRecord()) delete[] value.block;
}

void ExifEntry::ClearValue() {
  FreeValue();
  count = 0;
  value = {};
}

void ExifEntry::SetValues(uint16_t newType, uint32_t newCount, const void* values) {
  size_t size = size_t{newCount} * GetExifElementSize(newType);
  auto newValue = decltype(value){};
  uint8_t* bytes = newValue.bytes;
  if (size > 4) bytes = newValue.block = new uint8_t[size + 1];
  if (size) std::memcpy(bytes, values, size);
  bytes[size] = 0;

  FreeValue();
  type = newType;
  count = newCount;
  value = newValue;
}

void ExifEntry::SetText(const char16_t* text) {
  std::string ansi = platform::ToCodePage(CP_ACP, text);
  SetValues(ExifType::Ascii, static_cast<uint32_t>(ansi.size() + 1), ansi.c_str());
}

void ExifEntry::SetRational(uint32_t numerator, uint32_t denominator) {
  const uint32_t parts[] = {numerator, denominator};
  SetValues(ExifType::Rational, 1, parts);
}

void ExifEntry::SetSRational(int32_t numerator, int32_t denominator) {
  const int32_t parts[] = {numerator, denominator};
  SetValues(ExifType::SRational, 1, parts);
}

ExifMetadataItem::ExifMetadataItem(uint16_t tag, uint16_t type, const void* bytes, uint32_t size)
    : ExifEntry(tag, type) {
  auto text = static_cast<const char*>(bytes);
  bool terminated = size == 0xFFFFFFFF;
  if (type != ExifType::Ascii) {
    if (terminated) size = static_cast<uint32_t>(std::strlen(text) + 1);
    SetValues(type, size / GetExifElementSize(type), bytes);  // whole values only
    return;
  }
  std::string ascii(text, terminated ? std::strlen(text) : strnlen(text, size));
  if (ascii.empty() && !terminated && size >= 4) return;  // nothing but padding
  SetValues(type, static_cast<uint32_t>(ascii.size() + 1), ascii.c_str());
}

ExifMetadataItem& ExifMetadataItem::operator=(const ExifMetadataItem& other) {
  ExifEntry::operator=(other);
  return *this;
}

void ExifMetadataItem::SetRationalTriple(uint32_t degreeNumerator, uint32_t degreeDenominator,
                                         uint32_t minuteNumerator, uint32_t minuteDenominator,
                                         uint32_t secondNumerator, uint32_t secondDenominator,
                                         char reference) {
  const uint32_t parts[] = {
      degreeNumerator,
      degreeDenominator,
      minuteNumerator,
      minuteDenominator,
      secondNumerator,
      secondDenominator,
      static_cast<uint8_t>(reference),
      0,
  };
  SetValues(ExifType::Rational, reference ? 4 : 3, parts);
}

void ExifMetadataItem::SetBytes(const void* bytes, int size) {
  if (size >= 0 && size <= 4) SetValues(ExifType::Byte, static_cast<uint32_t>(size), bytes);
}

MediaMetadataItem::MediaMetadataItem(uint16_t tag, const char* text, int length) : ExifEntry(tag, 0) {
  SetValues(ExifType::Ascii, length == -1 ? static_cast<uint32_t>(std::strlen(text) + 1) : length, text);
}

MediaMetadataItem& MediaMetadataItem::operator=(const MediaMetadataItem& other) {
  ExifEntry::operator=(other);
  return *this;
}

// Where memory runs out between the texts, the destructor frees those that are there.
TextEntry::TextEntry(const TextEntry& other) : TextEntry(other.key) {
  if (other.count == 1)
    value.text = other.value.text ? Copy(other.value.text) : nullptr;
  else if (other.count > 1)
    value.texts = new char*[other.count]();
  count = std::max(other.count, 0);
  if (count > 1)
    std::transform(other.value.texts, other.value.texts + count, value.texts,
                   [](const char* text) { return Copy(text ? text : ""); });
}

TextEntry& TextEntry::operator=(const TextEntry& other) {
  if (this == &other) return *this;
  TextEntry copy(other);
  key = copy.key;
  std::swap(count, copy.count);
  std::swap(value, copy.value);
  return *this;
}

void TextEntry::SetValues(std::span<const std::string_view> texts, size_t limit) {
  TextEntry made(key);
  if (texts.size() == 1)
    made.value.text = Copy(CutUtf8(texts[0], limit));
  else if (texts.size() > 1)
    made.value.texts = new char*[texts.size()]();
  made.count = static_cast<int32_t>(texts.size());
  if (made.count > 1)
    std::transform(texts.begin(), texts.end(), made.value.texts,
                   [&](std::string_view text) { return Copy(CutUtf8(text, limit)); });
  std::swap(count, made.count);
  std::swap(value, made.value);
}

void TextEntry::Clear() {
  if (count == 1) {
    delete[] value.text;
  } else if (count > 1) {
    std::for_each_n(value.texts, count, [](char* text) { delete[] text; });
    delete[] value.texts;
  }
  count = 0;
  value = {};
}

IptcMetadataItem& IptcMetadataItem::operator=(const IptcMetadataItem& other) {
  TextEntry::operator=(other);
  return *this;
}

QelMetadataItem& QelMetadataItem::operator=(const QelMetadataItem& other) {
  TextEntry::operator=(other);
  return *this;
}
