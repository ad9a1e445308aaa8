/*
 * Turns Exif entries, IPTC datasets and host fields into XMP properties, with one mapping row and
 * one item per call. The tag, key or form of the item picks the writer. A value that needs a
 * second item, such as a fraction of a second, the letter of a coordinate or the time of an IPTC
 * date, fetches it through the caller's finder; when such a second item comes by itself it is
 * skipped. The date writers read the old property before they replace it, so the XMP object must
 * still hold its earlier values when they run.
 */
#include "metadata/xmp/XmpWriter.h"

#include <string>

#include "foundation/text/CutText.h"
#include "metadata/TextScan.h"
#include "metadata/exif/ExifTagNumbers.h"
#include "metadata/exif/ExifText.h"
#include "metadata/exif/ExifValues.h"
#include "metadata/xmp/XmpDateTime.h"
#include "metadata/xmp/XmpFlash.h"
#include "metadata/xmp/XmpGps.h"
#include "metadata/xmp/XmpMapping.h"
#include "platform/system/Debug.h"
#include "platform/system/Time.h"
#include "platform/text/Unicode.h"

namespace {

using namespace std::string_view_literals;

// Datasets that hold a time without a day. The first is written by itself, while the other two are
// skipped, because the writer of the IPTC dates asks for the time it needs.
constexpr uint32_t kReleaseTime = IptcKey(2, 35), kTimeCreated = IptcKey(2, 60),
                   kDigitalTime = IptcKey(2, 63);

// An entry that has no property of its own, and the one that it is written with.
struct Companion {
  uint16_t tag, main;
} constexpr kCompanions[] = {
    {ExifTag::SubSecTime, ExifTag::DateTime},
    {ExifTag::SubSecTimeOriginal, ExifTag::DateTimeOriginal},
    {ExifTag::SubSecTimeDigitized, ExifTag::DateTimeDigitized},
    {ExifTag::GPSLatitudeRef, ExifTag::GPSLatitude},
    {ExifTag::GPSLongitudeRef, ExifTag::GPSLongitude},
    {ExifTag::GPSDestLatitudeRef, ExifTag::GPSDestLatitude},
    {ExifTag::GPSDestLongitudeRef, ExifTag::GPSDestLongitude},
    {ExifTag::GPSDateStamp, ExifTag::GPSTimeStamp},
};

// Reads the table in the opposite direction to GetMainExifTag: for DateTimeOriginal it looks up
// SubSecTimeOriginal. Each main tag stands in one row, so the first match is the only one. Null
// means no row or no such entry, and callers must cope with both.
const ExifMetadataItem* FindCompanion(const ExifFinder& find, uint16_t main) {
  for (auto& row : kCompanions)
    if (row.main == main) return find(row.tag);
  return nullptr;
}

// The copy supplies the terminating zero that Set needs and a string_view needn't have.
dng_string Utf8Text(std::string_view text) {
  dng_string result;
  result.Set(std::string(text).c_str());
  return result;
}

// An empty text leaves the property as it is and gives false, which WriteExifItemToXmp can hand on
// as the sign that the old value should go.
bool WriteText(const dng_string& text, const XmpProperty& property, XmpForm form, dng_xmp_sdk& xmp) {
  if (!*text.Get()) return false;
  if (form == XmpForm::LangAlt)
    xmp.SetAltLangDefault(property, text);
  else
    xmp.SetString(property, text);
  return true;
}

bool WriteList(const dng_string_list& list, const XmpProperty& property, bool isBag, dng_xmp_sdk& xmp) {
  if (list.Count() > 0) xmp.SetStringList(property, list, isBag);
  return list.Count() > 0;
}

// Takes the bytes to be in the system's code page, unlike Utf8Text; mixing the two up would spoil
// letters beyond ASCII.
dng_string AsciiText(const ExifMetadataItem& item) {
  dng_string text;
  text.Set_SystemEncoding(std::string(item.GetAscii()).c_str());
  return text;
}

// Cameras fill the fraction up with blanks.
std::string GetFraction(const ExifMetadataItem* item) {
  char16_t text[64] = {};
  if (item) Exif::FormatToText(*item, text, std::size(text), nullptr);
  std::string digits = platform::Utf8(text);
  // Without an item the buffer stays zeroed and the result is empty; "25  " becomes "25".
  digits.resize(CountDigits(digits));
  return digits;
}

// Cameras whose clock was never set write zeros.
bool IsDay(const SYSTEMTIME& date) { return date.wMonth && date.wDay; }

// The zone that XMP tells stays.
bool WriteDate(const ExifFinder& find, const ExifXmpMapping& row, const ExifMetadataItem& item,
               dng_xmp_sdk& xmp) {
  SYSTEMTIME time;
  // A text that can't be parsed gives true, so the old property stays. A parsed date with a zero
  // month or day gives false instead.
  if (!ParseExifDateTime(item, &time)) return true;
  if (!IsDay(time)) return false;
  // Has to be read before the two SetString calls below overwrite it. Only the zone is taken from
  // it; time and fraction come from Exif.
  auto current = ReadExifMappingFromXmp(xmp, row);
  auto date = current ? ParseXmpDateTime(current->text.Get()) : std::nullopt;
  std::optional<int> zone;
  // The optional keeps a stated offset of 0 apart from no zone at all, so a time marked as UTC
  // stays marked.
  if (date && date->hasZone) zone = date->utcOffset;
  const dng_string text = Utf8Text(FormatXmpDateTime(time, GetFraction(FindCompanion(find, item.tag)), zone));
  xmp.SetString(row.property1, text);
  xmp.SetString(row.property2, text);
  return true;
}

void WriteGpsTime(const ExifFinder& find, const ExifXmpMapping& row, const ExifMetadataItem& item,
                  dng_xmp_sdk& xmp) {
  // The order matters: the GPS date wins, and the day the picture was taken serves only when the
  // former is absent, can't be parsed or is zero. Without a usable day nothing is written, since
  // the property holds date and time together.
  for (uint16_t tag : {ExifTag::GPSDateStamp, ExifTag::DateTimeOriginal}) {
    const ExifMetadataItem* date = find(tag);
    SYSTEMTIME day{};
    if (!date || !ParseExifDateTime(*date, &day) || !IsDay(day)) continue;
    WriteText(Utf8Text(GpsTimeToXmp(item, day)), row.property1, row.form, xmp);
    return;
  }
}

dng_string GetVersion(const ExifMetadataItem& item) {
  // Exif keeps a version as four bytes without a terminator, such as "0230", hence the view of
  // fixed length. Any other type or count is read as ordinary text.
  if (item.type != ExifType::Undefined || item.count != 4) return AsciiText(item);
  std::string_view digits(reinterpret_cast<const char*>(item.GetValuePointer()), 4);
  return Utf8Text(digits.substr(0, CountDigits(digits)));
}

dng_string GetComment(const ExifMetadataItem& item) {
  // One unit more than the entry counts, to leave room for the terminating zero.
  std::u16string text(size_t{item.count} + 1, 0);
  Exif::FormatToText(item, text.data(), static_cast<uint32_t>(text.size()), nullptr);
  // The sv suffix keeps the zero in the set of characters; as a plain literal the set would end
  // before it, and a comment of zeros would pass as text.
  if (text.find_first_not_of(u" \0"sv) == text.npos) return {};  // as many cameras write it
  // c_str() ends the text at its first zero, so the unused rest of the buffer is dropped. The
  // limit applies to the UTF-8 form, not to the UTF-16 units.
  return Utf8Text(CutUtf8(platform::Utf8(text.c_str()), 4095));
}

dng_string GetNumber(const ExifMetadataItem& item, uint32_t index) {
  // Exif marks an infinite distance by a numerator of all ones, so the denominator is set to 0
  // here rather than taken from the entry.
  if (item.tag == ExifTag::SubjectDistance && item.type == ExifType::Rational &&
      item.Get<uint32_t>() == UINT32_MAX)
    return Utf8Text("4294967295/0");  // infinite
  char text[32] = {};
  FormatValueNarrow(item, text, sizeof(text), static_cast<int>(index));
  return Utf8Text(text);
}

// An entry whose form follows from that of its property.
bool WritePlainItem(const ExifXmpMapping& row, const ExifMetadataItem& item, dng_xmp_sdk& xmp) {
  // The type in the row decides, not the type that the entry happens to have.
  const bool isText = row.type == ExifType::Ascii;
  if (row.form != XmpForm::Array)
    return WriteText(isText ? AsciiText(item) : GetNumber(item, 0), row.property1, row.form, xmp);
  dng_string_list list;
  // A text gives one element at most, while numbers give one for each value. Empty elements are
  // left out, and a list without any isn't written.
  for (uint32_t i = 0; i < (isText ? 1 : item.count); ++i) {
    dng_string text = isText ? AsciiText(item) : GetNumber(item, i);
    if (*text.Get()) list.Append(text);
  }
  return WriteList(list, row.property1, !isText, xmp);
}

void WriteIptcDate(const IptcFinder& find, const IptcXmpMapping& row, const IptcMetadataItem& dataset,
                   dng_xmp_sdk& xmp) {
  // The pair is used without a check, so row.key must be one of the dates that the pair table
  // knows.
  const ExifIptcPair& pair = *FindExifIptcPairByIptcKey(row.key);
  const IptcMetadataItem* timeItem = find(pair.iptcTimeKey);
  if (!timeItem) {
    OutputDebugStringW(u"Missing IPTC_TIMECREATED or IPTC_DIGITALCREATIONTIME");
    return;
  }
  SYSTEMTIME date, time;
  int offset = 0;
  if (!dataset.GetDate(&date) || !IsDay(date) || !timeItem->GetTime(&time, &offset)) return;
  date.wHour = time.wHour;
  date.wMinute = time.wMinute;
  date.wSecond = time.wSecond;

  std::string fraction;
  // An offset of 0 counts as "no zone told", because the dataset's time gives no other sign of it.
  bool hasZone = offset != 0;
  dng_string text;
  auto current = xmp.GetString(row.property, text) ? ParseXmpDateTime(text.Get()) : std::nullopt;
  if (current) {
    // By now date also holds the hour, minute and second of the time dataset, so it serves for
    // both comparisons.
    const bool isSame = IsSameDate(current->time, date) && IsSameTime(current->time, date);
    // XMP can tell more than IPTC. If it holds 10:00:00.25+02:00 and IPTC says 10:00:00 without a
    // zone, writing would lose the fraction and the zone, so nothing is changed.
    if (isSame && (offset == 0 || offset == current->utcOffset)) return;
    // Reached with the same time but another zone: the fraction still fits. For a different time
    // it would be wrong and stays empty.
    if (isSame) fraction = current->fraction;
    if (offset == 0) offset = current->utcOffset;
    hasZone = offset != 0 || current->hasZone;
  }
  text = Utf8Text(FormatXmpDateTime(date, fraction, hasZone ? std::optional(offset) : std::nullopt));
  // The Exif property of the same date gets the same text, so that the two agree.
  xmp.SetString(FindExifXmpMapping(pair.exifTag)->property1, text);
  xmp.SetString(row.property, text);
}

// A time without a zone gets the one that XMP tells, else the user's.
void WriteReleaseTime(const IptcXmpMapping& row, const IptcMetadataItem& dataset, dng_xmp_sdk& xmp) {
  // The second dataset is only scratch space: it parses the XMP text so that GetTime can read the
  // zone from it.
  IptcMetadataItem result(dataset), current(row.key);
  SYSTEMTIME time, ignored;
  int offset = 0;
  if (!dataset.GetTime(&time, &offset)) return;
  if (offset == 0) {
    dng_string text;
    // The user's offset is taken only if the property is absent, can't be parsed or holds no time.
    // A zone of 0 that was read from XMP stays 0.
    if (!xmp.GetString(row.property, text) || !SetIptcDateTime(current, text.Get()) ||
        !current.GetTime(&ignored, &offset))
      offset = GetLocalOffset();
    result.SetDateTime(&time, offset);
  }
  xmp.SetString(row.property, Utf8Text(result.value.text));
}

// Null and empty texts are dropped, so the list can be shorter than the item's count.
dng_string_list GetTexts(const TextEntry& item) {
  dng_string_list list;
  for (int i = 0; i < item.count; ++i)
    if (item.GetAt(i) && *item.GetAt(i)) list.Append(Utf8Text(item.GetAt(i)));
  return list;
}

}  // namespace

int GetLocalOffset() {
  TIME_ZONE_INFORMATION zone;
  GetTimeZoneInformation(&zone);
  // Windows counts the minutes to add to local time to get UTC, hence the changed sign: a Bias of
  // -60 gives 60. Summer time isn't included.
  return -zone.Bias;
}

uint16_t GetMainExifTag(uint16_t tag) {
  for (auto& row : kCompanions)
    if (row.tag == tag) return row.main;
  return tag;
}

bool WriteExifItemToXmp(const ExifFinder& find, const ExifXmpMapping& row, const ExifMetadataItem& item,
                        dng_xmp_sdk& xmp) {
  // Companions and blank entries write nothing and give true, so what XMP holds stays.
  if (GetMainExifTag(item.tag) != item.tag || IsBlank(item)) return true;
  switch (item.tag) {
    case ExifTag::DateTime:
    case ExifTag::DateTimeOriginal:
    case ExifTag::DateTimeDigitized: return WriteDate(find, row, item, xmp);
    // From here on, cases that return true outright keep the old property even if no text could be
    // made; the others pass on whether they wrote one.
    case ExifTag::GPSTimeStamp: WriteGpsTime(find, row, item, xmp); return true;
    case ExifTag::GPSLatitude:
    case ExifTag::GPSLongitude:
    case ExifTag::GPSDestLatitude:
    case ExifTag::GPSDestLongitude:
      WriteText(Utf8Text(CoordinateToXmp(item, FindCompanion(find, item.tag))), row.property1, row.form, xmp);
      return true;
    case ExifTag::GPSVersionID:
      WriteText(Utf8Text(GpsVersionToXmp(item)), row.property1, row.form, xmp);
      return true;
    case ExifTag::ExifVersion:
    case ExifTag::FlashpixVersion: return WriteText(GetVersion(item), row.property1, row.form, xmp);
    case ExifTag::Flash:
      if (uint32_t flash; GetAsU32(item, &flash)) WriteFlashToXmp(flash, xmp);
      return true;
    case ExifTag::UserComment: return WriteText(GetComment(item), row.property1, row.form, xmp);
    case ExifTag::DeviceSettingDescription:  // Exif holds bytes here, which aren't the text of the property
    case ExifTag::GPSProcessingMethod:
    case ExifTag::GPSAreaInformation: WritePlainItem(row, item, xmp); return true;
  }
  return WritePlainItem(row, item, xmp);
}

void WriteIptcItemToXmp(const IptcFinder& find, const IptcXmpMapping& row, const IptcMetadataItem& dataset,
                        dng_xmp_sdk& xmp) {
  if (row.key == kTimeCreated || row.key == kDigitalTime || dataset.IsEmpty()) return;
  if (row.key == kReleaseTime) return WriteReleaseTime(row, dataset, xmp);
  // The two dates, which fetch their times through the finder.
  if (row.key == IptcKey(2, 55) || row.key == IptcKey(2, 62)) return WriteIptcDate(find, row, dataset, xmp);
  const dng_string_list texts = GetTexts(dataset);
  if (row.form == XmpForm::Array)
    xmp.SetStringList(row.property, texts, true);
  else if (row.form == XmpForm::ContactField)
    xmp.SetStructField(kContactInfo, row.property, texts[0]);
  else
    WriteText(texts[0], row.property, row.form, xmp);
}

void WriteQelItemToXmp(const HostXmpMapping& row, const QelMetadataItem& item, dng_xmp_sdk& xmp,
                       int invertRating) {
  const dng_string_list texts = GetTexts(item);
  if (row.form == XmpForm::Array) return xmp.SetStringList(row.property1, texts, true);
  // The list may be empty, since GetTexts drops empty texts, so its first element needs the check.
  dng_string text = texts.Count() > 0 ? texts[0] : dng_string();
  if (row.form == XmpForm::LangAlt) {
    xmp.SetAltLangDefault(row.property1, text);
    xmp.Remove(row.property2);
    return;
  }
  if (row.property2) {  // the rating
    // This property gets the host's number unchanged, so it must be set before the number is
    // turned round for property1. With invertRating, 1 becomes 5 and 2 becomes 4, while 0 stays 0.
    xmp.SetString(row.property2, text);
    const int rating = ReadNumber(text.Get());
    if (invertRating && rating > 0) text = Utf8Text(std::to_string(6 - rating));
  }
  xmp.SetString(row.property1, text);
}
