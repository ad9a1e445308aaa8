/*
 * Carries XMP properties over into Exif entries, IPTC datasets and the host's own fields.
 * ExtractMetadataFromList copies the chains of an exchange list into sets, parses the XMP packet
 * if there is one, and merges it row by row along the mapping tables, where flags decide whether
 * XMP replaces what is already there. The two Apply functions instead walk existing chains and
 * update them in place, without adding items. Both ways share the same value conversions, which
 * leave an Exif entry as it was when a value doesn't suit it.
 */
#include "metadata/XmpReader.h"

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

#include "metadata/ExifParse.h"
#include "metadata/MetadataLookup.h"
#include "metadata/MetadataSets.h"
#include "metadata/TextScan.h"
#include "metadata/XmpDateTime.h"
#include "metadata/XmpGps.h"
#include "metadata/XmpMapping.h"
#include "platform/Strings.h"

namespace {

constexpr uint16_t kArtist = 315, kFlash = 37385, kGpsLatitude = 45058, kGpsLongitude = 45060;
constexpr uint32_t kRating = 5;
// The host leaves these marks for coordinates that its user has removed or changed.
constexpr XmpProperty kLatitudeMark = "fennow:GPSLatitudeExist", kLongitudeMark = "fennow:GPSLongitudeExist";

// The count includes the terminating zero that c_str supplies. The constant answer lets callers
// put this at the end of a condition.
int SetAscii(ExifMetadataItem& item, const std::string& text) {
  item.SetValues(ExifType::Ascii, static_cast<uint32_t>(text.size() + 1), text.c_str());
  return 1;
}

int SetExifTime(ExifMetadataItem& item, std::string_view text) {
  auto date = ParseXmpGpsTime(text);
  // Each part is passed with a denominator of 1, so 14:05:09 goes in as 14/1, 5/1 and 9/1.
  if (date) item.SetRationalTriple(date->time.wHour, 1, date->time.wMinute, 1, date->time.wSecond, 1, 0);
  return date.has_value();
}

int SetArtists(ExifMetadataItem& item, const dng_string_list& names) {
  std::string all;
  for (int i = 0; i < names.Count(); ++i) {
    std::string name = names[i].Get_SystemEncoding();
    // Empty names leave no stray separator: "A", "" and "B" become "A; B". If no name remains, the
    // entry isn't set.
    if (!name.empty()) all += (all.empty() ? "" : "; ") + name;
  }
  return !all.empty() && SetAscii(item, all);
}

int SetVersion(ExifMetadataItem& item, std::string_view digits) {
  // The four digits are stored without a terminating zero. "0230" passes, "2.3" doesn't.
  if (digits.size() != 4 || CountDigits(digits) != 4) return 0;
  item.SetUndefined(digits.data(), 4);
  return 1;
}

// 0 when the value isn't one for this entry.
int ReadValue(ExifMetadataItem& item, const XmpValue& value) {
  // A value with list entries is read from its list alone; the text counts only when the list is
  // empty.
  if (value.list.Count() > 0)
    return item.tag == kArtist ? SetArtists(item, value.list) : SetFromStringList(item, &value.list);

  const std::string text = value.text.Get_SystemEncoding();
  const auto date = ParseXmpDateTime(text);
  // The date entries, the fractions and the GPS date all need a time of day. A text that parses as
  // a date without one makes them answer 0.
  const bool hasTime = date && date->hasTime;
  switch (item.tag) {
    case 306:  // dates
    case 36867:
    case 36868: return hasTime && SetAscii(item, FormatExifDateTime(date->time));
    case 37520:  // their fractions of a second
    case 37521:
    case 37522: return hasTime && SetAscii(item, date->fraction);
    case 45085: return hasTime && SetAscii(item, FormatExifDate(date->time));  // GPS date and time
    case 45063: return SetExifTime(item, text);
    case 36864:  // versions
    case 40960: return SetVersion(item, text);
    case 45056: return XmpVersionToGpsVersion(item, text);
    case 45057:  // the letters of coordinates
    case 45059:
    case 45075:
    case 45077: return XmpCoordinateToRefLetter(item, text);
    case kGpsLatitude:
    case kGpsLongitude:
    case 45076:
    case 45078: return XmpCoordinateToExif(item, text);
  }
  return SetFromNarrowText(item, text.c_str());
}

// False, with nothing changed, for a value that can't be stored.
bool SetExifValueFromXmp(ExifMetadataItem& item, const XmpValue& value) {
  // The conversion works on a scratch entry of the same tag and type, and item is overwritten only
  // after success. Writing to item directly could lose its old value when the conversion fails
  // halfway.
  ExifMetadataItem result(item.tag, item.type);
  if (!ReadValue(result, value)) return false;
  item = result;
  return true;
}

// The structure as the bits of the Exif value. Flags that say no don't count as a value.
std::optional<int> ReadFlash(const dng_xmp_sdk& xmp) {
  constexpr struct {
    XmpProperty field;
    int shift;
    bool isFlag;
  } kFields[] = {
      {"exif:Fired", 0, true},    {"exif:Return", 1, false},    {"exif:Mode", 3, false},
      {"exif:Function", 5, true}, {"exif:RedEyeMode", 6, true},
  };
  // Stays without a value until some field counts. Fired "True", Return "3" and Mode "1" give 1 |
  // 3 << 1 | 1 << 3 = 15.
  std::optional<int> flash;
  for (auto& row : kFields) {
    dng_string text;
    if (!xmp.GetStructField("exif:Flash", row.field, text)) continue;
    int value = row.isFlag ? _stricmp(text.Get(), "True") == 0 : ReadNumber(text.Get());
    // Return and Mode have two bits each, so a number above 3 would spill into the next field.
    // Unlike a flag that says no, a 0 counts here and can make the whole value 0.
    bool counts = row.isFlag ? value : StartsWithDigit(text.Get()) && value < 4;
    if (counts) flash = flash.value_or(0) | value << row.shift;
  }
  return flash;
}

// Nothing for an empty property as well.
std::optional<XmpValue> ReadExifValue(const dng_xmp_sdk& xmp, const ExifXmpMapping& row) {
  auto value = ReadExifMappingFromXmp(xmp, row);
  // The flash may be present as a structure, with no text of its own. Its fields are then packed
  // into a number and handed on as text, like that of a simple property.
  if (value && value->IsEmpty() && row.key == kFlash) {
    if (auto flash = ReadFlash(xmp)) value->text.Set(std::to_string(*flash).c_str());
  }
  if (value && value->IsEmpty()) value.reset();
  return value;
}

// Without a value, a mark tells that the coordinate was removed.
bool IsRemoved(uint16_t tag, bool latitudeMark, bool longitudeMark) {
  // The entry one below each coordinate holds its letter, 45057 for 45058 and 45059 for 45060, and
  // has to go together with it.
  return (latitudeMark && (tag == kGpsLatitude || tag == kGpsLatitude - 1)) ||
         (longitudeMark && (tag == kGpsLongitude || tag == kGpsLongitude - 1));
}

void MergeXmpIntoExif(const dng_xmp_sdk& xmp, bool preferXmp, ExifMetadata& set) {
  const bool latitudeMark = xmp.Exists(kLatitudeMark), longitudeMark = xmp.Exists(kLongitudeMark);
  for (auto& row : GetExifXmpMappings()) {
    const ExifMetadataItem key(row.key, row.type);
    const int at = set.Find(&key);
    // Without preferXmp an existing entry is left alone altogether, so a mark can't remove it
    // either.
    if (at >= 0 && !preferXmp) continue;
    auto value = ReadExifValue(xmp, row);
    if (at < 0) {
      auto item = std::make_unique<ExifMetadataItem>(row.key, row.type);
      // The set takes the entry over only if the value could be stored; otherwise the unique_ptr
      // frees it.
      if (value && SetExifValueFromXmp(*item, *value)) set.AddSorted(item.release());
    } else if (value) {
      // The result is ignored on purpose of keeping the old value: one that can't be converted
      // changes nothing, and doesn't lead to removal.
      SetExifValueFromXmp(*set.GetAt(at), *value);
    } else if (IsRemoved(row.key, latitudeMark, longitudeMark)) {
      // Later positions shift, which does no harm because each row looks up its own position
      // afresh.
      set.RemoveAt(at);
    }
  }
}

// Changes nothing when the value is empty or no date where one is needed.
void SetIptcValueFromXmp(IptcMetadataItem& item, const XmpValue& value) {
  // The views point into value, which has to stay alive and unchanged until SetValues is done.
  std::vector<std::string_view> texts;
  auto add = [&](const dng_string& text) {
    if (*text.Get()) texts.push_back(text.Get());
  };
  add(value.text);
  for (int i = 0; i < value.list.Count(); ++i) add(value.list[i]);
  if (IsIptcDateTime(item.key)) {
    if (!texts.empty()) SetIptcDateTime(item, texts[0]);
  } else if (!texts.empty() || value.list.Count() > 1) {
    // A list of two or more entries that are all empty still gets here and passes no texts,
    // whereas a single empty value leaves the item as it is.
    item.SetValues(texts, item.GetMaxLength(1));
  }
}

void MergeXmpIntoIptc(const dng_xmp_sdk& xmp, bool preferXmp, bool includeXmpOnly, IptcMetadata& set) {
  for (auto& row : GetIptcXmpMappings()) {
    auto item = std::make_unique<IptcMetadataItem>(row.key);
    // The new item serves as the search key first, and is the one to be added if the set has none
    // of its kind.
    IptcMetadataItem* existing = set.Lookup(item.get());
    if ((existing && !preferXmp) || (!row.IsInIim() && !includeXmpOnly)) continue;
    auto value = ReadXmpProperty(xmp, row.property, row.form);
    if (!value) continue;
    SetIptcValueFromXmp(existing ? *existing : *item, *value);
    // When an existing dataset was updated, the new item has no values, so it isn't added as a
    // duplicate but freed. The same happens when the value couldn't be used.
    if (item->count > 0) set.AddSorted(item.release());
  }
}

// The host counts its ratings the other way round in some places.
std::string ReadRating(const char* text, bool invert) {
  // Clamping comes first, so that inverting stays within 1 to 5: "9" becomes 5 and then 1, while 2
  // becomes 4. A 0 stays 0 either way.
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
      // The temporary string from ReadRating lives until the end of this statement, long enough
      // for SetText.
      stored = item->SetText(row.key == kRating ? ReadRating(text, invertRating).c_str() : text);
    } else if (row.property2) {
      // The second property is asked only when the first is missing or empty, and never for
      // arrays.
      value = ReadXmpProperty(xmp, row.property2, row.form);
      stored = value && !value->IsEmpty() && item->SetText(value->text.Get());
    }
    if (stored) set.AddSorted(item.release());
  }
}

}  // namespace

void ExtractMetadataFromList(MD_MetadataList* list, int preferXmp, ExifMetadata** exifOut,
                             IptcMetadata** iptcOut, QelMetadata** qelOut, int includeXmpOnlyIptc,
                             int invertRating) {
  *exifOut = nullptr;
  *iptcOut = nullptr;
  *qelOut = nullptr;
  // A missing chain gives an empty set, so on a normal return the caller gets three sets to own,
  // even from a null list.
  auto exif = std::make_unique<ExifMetadata>(GetExifFromMetadataList(list));
  auto iptc = std::make_unique<IptcMetadata>(GetIptcFromMetadataList(list));
  auto qel = std::make_unique<QelMetadata>();

  uint32_t size = 0;
  if (const char* packet = GetXmpPacketFromMetadataList(list, &size)) {
    const int precedence = GetDwordFromMetadataList(list);
    try {
      dng_xmp_sdk xmp;
      xmp.Parse({packet, size});
      MergeXmpIntoExif(xmp, preferXmp, *exif);
      // XMP also wins over existing datasets when the list stores a precedence of 0 or has none,
      // which reads as -1. With other values only preferXmp lets it replace them.
      MergeXmpIntoIptc(xmp, preferXmp || precedence == 0 || precedence == -1, includeXmpOnlyIptc, *iptc);
      ReadQelFromXmp(xmp, invertRating, *qel);
    } catch (const dng_exception&) {
      // A packet that can't be read is as good as none.
    }
  }
  *exifOut = exif.release();
  *iptcOut = iptc.release();
  *qelOut = qel.release();
}

void ApplyXmpToExifChain(dng_xmp_sdk& xmp, ExifMetadataItem*& head) {
  // The marks must be read before they are removed from the XMP, as the loop below still needs
  // them.
  const bool latitudeMark = xmp.Exists(kLatitudeMark), longitudeMark = xmp.Exists(kLongitudeMark);
  xmp.Remove(kLatitudeMark);
  xmp.Remove(kLongitudeMark);
  // link is the address of the pointer that leads to the current item, so taking out the head
  // works like taking out an item further on.
  for (ExifMetadataItem** link = &head; *link;) {
    ExifMetadataItem* item = *link;
    auto* row = FindExifXmpMapping(item->tag);
    if (auto value = row ? ReadExifValue(xmp, *row) : std::nullopt) {
      SetExifValueFromXmp(*item, *value);
    } else if (IsRemoved(item->tag, latitudeMark, longitudeMark)) {
      *link = item->next;
      delete item;
      // link stays where it is, because it already leads to the item behind the deleted one.
      continue;
    }
    link = &item->next;
  }
}

void ApplyXmpToIptcChain(const dng_xmp_sdk& xmp, IptcMetadataItem* head) {
  for (auto* item = head; item; item = item->next) {
    auto* row = FindIptcXmpMapping(item->key);
    // Datasets without a mapping, and those of the ContactField form, keep what they hold.
    if (!row || row->form == XmpForm::ContactField) continue;
    if (auto value = ReadXmpProperty(xmp, row->property, row->form)) SetIptcValueFromXmp(*item, *value);
  }
}
