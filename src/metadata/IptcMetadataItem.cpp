// IPTC datasets: how long their texts may be, and what they say.
#include <algorithm>
#include <cstring>
#include <string>

#include "foundation/Containers.h"
#include "metadata/MetadataItems.h"
#include "metadata/TextScan.h"
#include "platform/text/Format.h"
#include "platform/text/Unicode.h"

namespace {

struct Dataset {
  uint16_t record, dataset;
  uint32_t maxBytes;  // by the standard
  bool repeatable;
};

constexpr Dataset kDatasets[] = {
    {2, 5, 64, false},      // object name
    {2, 7, 64, false},      // edit status
    {2, 10, 1, false},      // urgency
    {2, 15, 3, false},      // category
    {2, 20, 32, true},      // supplemental category
    {2, 22, 32, false},     // fixture identifier
    {2, 25, 64, true},      // keywords
    {2, 30, 8, false},      // release date
    {2, 35, 11, false},     // release time
    {2, 40, 256, false},    // special instructions
    {2, 55, 8, false},      // date created
    {2, 60, 11, false},     // time created
    {2, 62, 8, false},      // digital creation date
    {2, 63, 11, false},     // digital creation time
    {2, 65, 32, false},     // originating program
    {2, 75, 1, false},      // object cycle
    {2, 80, 32, true},      // by-line
    {2, 85, 32, true},      // by-line title
    {2, 90, 32, false},     // city
    {2, 92, 32, false},     // sub-location
    {2, 95, 32, false},     // province or state
    {2, 100, 3, false},     // country code
    {2, 101, 64, false},    // country name
    {2, 103, 32, false},    // original transmission reference
    {2, 105, 256, false},   // headline
    {2, 110, 32, false},    // credit
    {2, 115, 32, false},    // source
    {2, 116, 128, false},   // copyright notice
    {2, 120, 2000, false},  // caption
    {2, 122, 32, true},     // writer or editor
    {2, 4, 68, false},      // object attribute reference
    {2, 12, 236, true},     // subject reference
    {99, 1, 3072, true},    // the host's own, up to the last
    {99, 2, 3072, false},  {99, 3, 3072, false}, {99, 4, 3072, false},
    {99, 5, 3072, false},  {99, 6, 3072, false}, {99, 7, 3072, false},
    {99, 8, 3072, false},  {99, 9, 3072, false}, {99, 10, 3072, false},
};

constexpr uint32_t Key(uint32_t record, uint32_t dataset) { return dataset << 16 | record; }

const Dataset* FindDataset(uint32_t key) {
  auto* found = std::find_if(std::begin(kDatasets), std::end(kDatasets),
                             [&](auto& row) { return Key(row.record, row.dataset) == key; });
  return found == std::end(kDatasets) ? nullptr : found;
}

bool IsDate(uint32_t key) { return key == Key(2, 30) || key == Key(2, 55) || key == Key(2, 62); }
bool IsTime(uint32_t key) { return key == Key(2, 35) || key == Key(2, 60) || key == Key(2, 63); }

// Values that stand for something.
struct Name {
  uint32_t key;
  char value;
  const char16_t* name;
} constexpr kNames[] = {
    {Key(2, 10), '1', u"High"},    {Key(2, 10), '5', u"Normal"}, {Key(2, 10), '8', u"Low"},
    {Key(2, 75), 'a', u"morning"}, {Key(2, 75), 'b', u"both"},   {Key(2, 75), 'p', u"evening"},
};

// Leaves `out` alone when the text doesn't fit.
void CopyWhole(std::string_view text, char16_t* out, uint32_t outLength) {
  if (text.size() >= outLength) return;
  std::u16string wide = platform::Utf16(text);
  std::copy_n(wide.c_str(), wide.size() + 1, out);
}

// Texts that fit, with commas between them. The room is counted in bytes or in characters.
template <class Text>
Text Join(const IptcMetadataItem& item, uint32_t room, Text (*convert)(std::string_view)) {
  Text joined;
  for (int i = 0; i < item.count; ++i) {
    std::string_view text = item.GetAt(i) ? item.GetAt(i) : "";
    if (text.size() + joined.size() + 2 >= room) continue;
    joined += convert(text);
    joined += ',';
  }
  if (!joined.empty()) joined.pop_back();
  return joined;
}

int ReadPart(std::string_view text, size_t at, size_t digits) { return ReadNumber(text.substr(at, digits)); }

}  // namespace

int IptcMetadataItem::GetDisplayText(char16_t* out, uint32_t outLength) const {
  if (count <= 0 || (count == 1 && !value.text)) return 0;
  if (count > 1) {
    CopyWhole(Join<std::string>(*this, outLength, [](auto text) { return std::string(text); }), out,
              outLength);
    return 1;
  }
  for (auto& row : kNames)
    if (row.key == key && row.value == value.text[0]) {
      _snwprintf(out, outLength, row.name);
      return 1;
    }
  CopyWhole(value.text, out, outLength);
  return 1;
}

int IptcMetadataItem::GetText(char16_t* out, uint32_t outLength) const {
  if (count == 1 && value.text) {
    CopyWhole(value.text, out, outLength);
  } else {
    std::u16string joined;
    if (count > 1) joined = Join<std::u16string>(*this, outLength, platform::Utf16);
    std::copy_n(joined.c_str(), joined.size() + 1, out);
  }
  return 1;
}

int IptcMetadataItem::GetDate(SYSTEMTIME* out) const {
  *out = {};
  if (!IsDate(key) || count != 1 || !value.text || std::strlen(value.text) != 8) return 0;
  out->wYear = static_cast<WORD>(ReadPart(value.text, 0, 4));
  out->wMonth = static_cast<WORD>(ReadPart(value.text, 4, 2));
  out->wDay = static_cast<WORD>(ReadPart(value.text, 6, 2));
  return 1;
}

int IptcMetadataItem::GetTime(SYSTEMTIME* out, int* utcOffsetMinutes) const {
  *out = {};
  if (!IsTime(key) || count != 1 || !value.text || std::strlen(value.text) != 11) return 0;
  out->wHour = static_cast<WORD>(ReadPart(value.text, 0, 2));
  out->wMinute = static_cast<WORD>(ReadPart(value.text, 2, 2));
  out->wSecond = static_cast<WORD>(ReadPart(value.text, 4, 2));
  int minutes = ReadPart(value.text, 7, 2) * 60 + ReadPart(value.text, 9, 2);
  *utcOffsetMinutes = value.text[6] == '-' ? -minutes : minutes;
  return 1;
}

int IptcMetadataItem::SetText(const char16_t* text) {
  std::string utf8 = platform::Utf8(text);
  const std::string_view one = utf8;
  SetValues({&one, 1}, GetMaxLength(1));
  return 1;
}

int IptcMetadataItem::SetTexts(const Table<char16_t>& texts) {
  if (!IsRepeatable()) return 0;
  if (texts.m_nCount == 0) return SetText(u"");
  TextEntry::SetTexts(texts, GetMaxLength(1));
  return 1;
}

int IptcMetadataItem::SetDateTime(const SYSTEMTIME* time, int utcOffsetMinutes) {
  Clear();
  char16_t text[12];
  int length = 0;
  if (IsDate(key)) {
    length = _snwprintf(text, 9, u"%4.4d%2.2d%2.2d", time->wYear, time->wMonth, time->wDay);
  } else if (IsTime(key)) {
    int offset = std::abs(utcOffsetMinutes);
    length = _snwprintf(text, 12, u"%2.2d%2.2d%2.2d%c%2.2d%2.2d", time->wHour, time->wMinute, time->wSecond,
                        utcOffsetMinutes < 0 ? '-' : '+', offset / 60, offset % 60);
  }
  return length > 0 && SetText(text);
}

int IptcMetadataItem::IsRepeatable() const {
  auto* row = FindDataset(key);
  return row && row->repeatable;
}

uint32_t IptcMetadataItem::GetMaxLength(int working) const {
  auto* row = FindDataset(key);
  if (!row) return 0;
  return !working ? row->maxBytes : key == Key(2, 100) ? 3 : 3072;
}
