#include "metadata/xmp/XmpReader.h"

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

#include "metadata/MetadataLookup.h"
#include "metadata/MetadataSets.h"
#include "metadata/TextLists.h"
#include "metadata/exif/ExifParse.h"
#include "metadata/exif/ExifTagNumbers.h"
#include "metadata/xmp/XmpDateTime.h"
#include "metadata/xmp/XmpGps.h"
#include "metadata/xmp/XmpMapping.h"

namespace {

constexpr uint32_t kRating = 5;

int SetAscii(ExifMetadataItem& item, const std::string& text) {
  item.SetValues(ExifType::Ascii, static_cast<uint32_t>(text.size() + 1), text.c_str());
  return 1;
}

int SetExifTime(ExifMetadataItem& item, std::string_view text) {
  auto date = ParseXmpGpsTime(text);
  if (date) item.SetRationalTriple(date->time.wHour, 1, date->time.wMinute, 1, date->time.wSecond, 1, 0);
  return date.has_value();
}

int SetArtists(ExifMetadataItem& item, const dng_string_list& names) {
  std::vector<std::string_view> texts;
  for (int i = 0; i < names.Count(); ++i) texts.push_back(names[i].Get());
  dng_string all;
  all.Set(JoinNonEmptyStrings(texts, "; ").c_str());
  return *all.Get() && SetAscii(item, all.Get_SystemEncoding());
}

int SetVersion(ExifMetadataItem& item, std::string_view digits) {
  if (digits.size() != 4 || CountDigits(digits) != 4) return 0;
  item.SetUndefined(digits.data(), 4);
  return 1;
}

// 0 when the value isn't one for this entry.
int ReadValue(ExifMetadataItem& item, const XmpValue& value) {
  if (value.list.Count() > 0)
    return item.tag == ExifTag::Artist ? SetArtists(item, value.list) : SetFromStringList(item, &value.list);

  const std::string text = value.text.Get_SystemEncoding();
  const auto date = ParseXmpDateTime(text);
  const bool hasTime = date && date->hasTime;
  switch (item.tag) {
    case ExifTag::DateTime:
    case ExifTag::DateTimeOriginal:
    case ExifTag::DateTimeDigitized: return hasTime && SetAscii(item, FormatExifDateTime(date->time));
    case ExifTag::SubSecTime:  // their fractions of a second
    case ExifTag::SubSecTimeOriginal:
    case ExifTag::SubSecTimeDigitized: return hasTime && SetAscii(item, date->fraction);
    case ExifTag::GPSDateStamp: return hasTime && SetAscii(item, FormatExifDate(date->time));
    case ExifTag::GPSTimeStamp: return SetExifTime(item, text);
    case ExifTag::ExifVersion:
    case ExifTag::FlashpixVersion: return SetVersion(item, text);
    case ExifTag::GPSVersionID: return XmpVersionToGpsVersion(item, text);
    case ExifTag::GPSLatitudeRef:  // the letters of coordinates
    case ExifTag::GPSLongitudeRef:
    case ExifTag::GPSDestLatitudeRef:
    case ExifTag::GPSDestLongitudeRef: return XmpCoordinateToRefLetter(item, text);
    case ExifTag::GPSLatitude:
    case ExifTag::GPSLongitude:
    case ExifTag::GPSDestLatitude:
    case ExifTag::GPSDestLongitude: return XmpCoordinateToExif(item, text);
  }
  return SetFromNarrowText(item, text.c_str());
}

void MergeXmpIntoExif(const dng_xmp_sdk& xmp, bool preferXmp, ExifMetadata& set) {
  for (auto& row : GetExifXmpMappings()) {
    const ExifMetadataItem key(row.key, row.type);
    const int at = set.Find(&key);
    if (at >= 0 && !preferXmp) continue;
    auto value = ReadExifValue(xmp, row);
    if (at < 0) {
      auto item = std::make_unique<ExifMetadataItem>(row.key, row.type);
      if (value && SetExifValueFromXmp(*item, *value)) set.AddSorted(item.release());
    } else if (value) {
      SetExifValueFromXmp(*set.GetAt(at), *value);
    } else if (IsGpsMarked(xmp, row.key)) {
      set.RemoveAt(at);
    }
  }
}

// Changes nothing when the value is empty or no date where one is needed.
void SetIptcValueFromXmp(IptcMetadataItem& item, const XmpValue& value) {
  std::vector<std::string_view> texts;
  auto add = [&](const dng_string& text) {
    if (*text.Get()) texts.push_back(text.Get());
  };
  add(value.text);
  for (int i = 0; i < value.list.Count(); ++i) add(value.list[i]);
  if (IsIptcDateTime(item.key)) {
    if (!texts.empty()) SetIptcDateTime(item, texts[0]);
  } else if (!texts.empty() || value.list.Count() > 1) {
    item.SetValues(texts, item.GetMaxLength(1));
  }
}

void MergeXmpIntoIptc(const dng_xmp_sdk& xmp, bool preferXmp, bool includeXmpOnly, IptcMetadata& set) {
  for (auto& row : GetIptcXmpMappings()) {
    auto item = std::make_unique<IptcMetadataItem>(row.key);
    IptcMetadataItem* existing = set.Lookup(item.get());
    if ((existing && !preferXmp) || (!row.IsInIim() && !includeXmpOnly)) continue;
    auto value = ReadXmpProperty(xmp, row.property, row.form);
    if (!value) continue;
    SetIptcValueFromXmp(existing ? *existing : *item, *value);
    if (item->count > 0) set.AddSorted(item.release());
  }
}

// The host counts its ratings the other way round in some places.
std::string ReadRating(const char* text, bool invert) {
  int rating = std::clamp(ReadNumber(text), 0, 5);
  return std::to_string(invert && rating ? 6 - rating : rating);
}

void ReadQelFromXmp(const dng_xmp_sdk& xmp, bool invertRating, QelMetadata& set) {
  for (auto& row : GetHostXmpMappings()) {
    auto item = std::make_unique<QelMetadataItem>(row.key);
    auto value = ReadXmpProperty(xmp, row.property1, row.form);
    int stored = 0;
    if (row.form == XmpForm::Array) {
      stored = value && item->SetStrings(&value->list);
    } else if (value && !value->IsEmpty()) {
      const char* text = value->text.Get();
      stored = item->SetText(row.key == kRating ? ReadRating(text, invertRating).c_str() : text);
    } else if (row.property2) {
      value = ReadXmpProperty(xmp, row.property2, row.form);
      stored = value && !value->IsEmpty() && item->SetText(value->text.Get());
    }
    if (stored) set.AddSorted(item.release());
  }
}

}  // namespace

bool SetExifValueFromXmp(ExifMetadataItem& item, const XmpValue& value) {
  ExifMetadataItem result(item.tag, item.type);
  if (!ReadValue(result, value)) return false;
  item = result;
  return true;
}

bool ParseXmpPacket(MD_MetadataList* list, dng_xmp_sdk& xmp) {
  uint32_t size = 0;
  const char* packet = GetXmpPacketFromMetadataList(list, &size);
  if (!packet) return false;
  try {
    xmp.Parse({packet, size});
    return true;
  } catch (const dng_exception&) {
    return false;
  }
}

void ExtractMetadataFromList(MD_MetadataList* list, int preferXmp, ExifMetadata** exifOut,
                             IptcMetadata** iptcOut, QelMetadata** qelOut, int includeXmpOnlyIptc,
                             int invertRating) {
  *exifOut = nullptr;
  *iptcOut = nullptr;
  *qelOut = nullptr;
  auto exif = std::make_unique<ExifMetadata>(GetExifFromMetadataList(list));
  auto iptc = std::make_unique<IptcMetadata>(GetIptcFromMetadataList(list));
  auto qel = std::make_unique<QelMetadata>();

  dng_xmp_sdk xmp;
  if (ParseXmpPacket(list, xmp)) {
    const int precedence = GetDwordFromMetadataList(list);
    MergeXmpIntoExif(xmp, preferXmp, *exif);
    MergeXmpIntoIptc(xmp, preferXmp || precedence == 0 || precedence == -1, includeXmpOnlyIptc, *iptc);
    ReadQelFromXmp(xmp, invertRating, *qel);
  }
  *exifOut = exif.release();
  *iptcOut = iptc.release();
  *qelOut = qel.release();
}

void ApplyXmpToExifChain(dng_xmp_sdk& xmp, ExifMetadataItem*& head) {
  for (ExifMetadataItem** link = &head; *link;) {
    ExifMetadataItem* item = *link;
    auto* row = FindExifXmpMapping(item->tag);
    if (auto value = row ? ReadExifValue(xmp, *row) : std::nullopt) {
      SetExifValueFromXmp(*item, *value);
    } else if (IsGpsMarked(xmp, item->tag)) {
      *link = item->next;
      delete item;
      continue;
    }
    link = &item->next;
  }
  for (uint16_t tag : {ExifTag::GPSLatitude, ExifTag::GPSLongitude}) xmp.Remove(GetGpsMark(tag));
}

void ApplyXmpToIptcChain(const dng_xmp_sdk& xmp, IptcMetadataItem* head) {
  for (auto* item = head; item; item = item->next) {
    auto* row = FindIptcXmpMapping(item->key);
    if (!row || row->form == XmpForm::ContactField) continue;
    if (auto value = ReadXmpProperty(xmp, row->property, row->form)) SetIptcValueFromXmp(*item, *value);
  }
}
