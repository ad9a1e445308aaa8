/*
 * Compares the facts that Exif and IPTC share and copies them from one side to the other.
 * SyncExifIptcText and SyncExifIptcDateTime treat one pair and create a missing item through the
 * pointer they are given. SyncPair finds the items in two whole sets, settles the direction and
 * adds what was created, while IptcItemToExif does so for one dataset and a chain, always towards
 * Exif.
 */
#include "metadata/xmp/ExifIptcPairs.h"

#include <string>
#include <vector>

#include "metadata/MetadataSets.h"
#include "metadata/TextLists.h"
#include "metadata/exif/ExifTagNumbers.h"
#include "metadata/exif/ExifValues.h"
#include "metadata/xmp/XmpDateTime.h"
#include "metadata/xmp/XmpMapping.h"

namespace {

void SetAscii(ExifMetadataItem& item, const std::string& text) {
  // The count includes the closing null, as Exif wants it: "Ann" has a count of 4.
  item.SetValues(ExifType::Ascii, static_cast<uint32_t>(text.size() + 1), text.c_str());
}

// Several by-lines are one artist.
std::string JoinTexts(const IptcMetadataItem& dataset) {
  std::vector<std::string_view> texts;
  // A null text becomes an empty one, since a string_view can't be made from null.
  for (int i = 0; i < dataset.count; ++i) texts.push_back(dataset.GetAt(i) ? dataset.GetAt(i) : "");
  return JoinNonEmptyStrings(texts, "; ");
}

SYSTEMTIME Combine(const SYSTEMTIME& date, const SYSTEMTIME& time) {
  SYSTEMTIME both = date;
  both.wHour = time.wHour;
  both.wMinute = time.wMinute;
  both.wSecond = time.wSecond;
  return both;
}

// Writes over an existing item in place, so a set that holds it keeps a valid pointer.
void Store(const IptcMetadataItem& value, IptcMetadataItem*& item) {
  if (item)
    *item = value;
  else
    item = new IptcMetadataItem(value);
}

}  // namespace

int SyncExifIptcText(int toExif, ExifMetadataItem*& text, IptcMetadataItem*& dataset,
                     const ExifIptcPair& pair) {
  // An entry that has a count but yields no text is neither read nor written over.
  if (text && text->count && !GetAsciiText(*text)) return 0;
  dng_string exifText, iptcText;
  if (text && !IsBlank(*text)) exifText.Set_SystemEncoding(std::string(text->GetAscii()).c_str());
  if (dataset) iptcText.Set(JoinTexts(*dataset).c_str());
  const std::string_view from = exifText.Get();
  // Compares after conversion, with the by-lines joined. A missing side counts as empty, so
  // nothing is created to hold an empty text.
  if (from == iptcText.Get()) return 0;

  // Without an entry the direction doesn't matter: the texts differ, so the dataset must have one
  // to copy.
  if (!text || (dataset && toExif)) {
    if (!text) text = new ExifMetadataItem(pair.exifTag, ExifType::Ascii);
    text->ClearValue();
    // An empty dataset leaves the entry cleared.
    if (*iptcText.Get()) SetAscii(*text, iptcText.Get_SystemEncoding());
    return 1;
  }
  // A caption that is there takes all of a long description.
  const bool cut = !dataset || pair.exifTag == ExifTag::Artist;
  if (!dataset) dataset = new IptcMetadataItem(pair.iptcKey);
  dataset->Clear();
  // The whole text becomes one value, so an artist "A; B" isn't split into two by-lines again.
  if (!from.empty()) dataset->SetValues({&from, 1}, cut ? dataset->GetMaxLength(1) : SIZE_MAX);
  return 1;
}

int SyncExifIptcDateTime(int toExif, ExifMetadataItem*& date, ExifMetadataItem* subSec,
                         IptcMetadataItem*& iptcDate, IptcMetadataItem*& iptcTime, const ExifIptcPair& pair) {
  // Looks at the side that is copied from. If it is there but empty, the other side is cleared,
  // and the time with it in both directions.
  if (toExif ? iptcDate && iptcDate->IsEmpty() : date && IsBlank(*date)) {
    if (toExif && date) date->ClearValue();
    if (!toExif && iptcDate) iptcDate->Clear();
    if (iptcTime) iptcTime->Clear();
    return 1;
  }
  SYSTEMTIME exif{}, day{}, time{};
  int offset = 0;
  const bool hasExif = date && ParseExifDateTime(*date, &exif);
  // The date alone isn't enough; without a readable time nothing goes to Exif. The offset found
  // here is used again below, so an existing time keeps its zone when the Exif date is copied.
  const bool hasIptc = iptcDate && iptcDate->GetDate(&day) && iptcTime && iptcTime->GetTime(&time, &offset);
  if (hasExif && hasIptc && IsSameDate(exif, day) && IsSameTime(exif, time)) return 0;

  if (!date || (iptcDate && toExif)) {
    if (!hasIptc) return 0;
    if (!date) date = new ExifMetadataItem(pair.exifTag, ExifType::Ascii);
    SetAscii(*date, FormatExifDateTime(Combine(day, time)));
    // IPTC times end at whole seconds, so an old fraction would belong to another moment.
    if (subSec) SetAscii(*subSec, "0");
    return 1;
  }
  // Both are made before either is stored, so a failure can't leave a new date beside an old time.
  IptcMetadataItem newDate(pair.iptcKey), newTime(pair.iptcTimeKey);
  if (!hasExif || !newDate.SetDateTime(&exif, offset) || !newTime.SetDateTime(&exif, offset)) return 0;
  Store(newDate, iptcDate);
  Store(newTime, iptcTime);
  return 1;
}

namespace {

void SyncPair(ExifMetadata& exif, IptcMetadata& iptc, bool toExif, const ExifIptcPair& pair) {
  ExifMetadataItem* entry = exif.FindItem(pair.exifTag);
  IptcMetadataItem* dataset = iptc.FindItem(pair.iptcKey);
  IptcMetadataItem* time = pair.iptcTimeKey ? iptc.FindItem(pair.iptcTimeKey) : nullptr;
  // Noted before the calls below, which may fill the pointers. Only what was created there may be
  // added to the sets.
  const bool hadEntry = entry, hadDataset = dataset, hadTime = time;
  // A date without its time can't fill an Exif date, so Exif is the source here.
  if (pair.iptcTimeKey && !time) toExif = false;
  // These two lines turn the copy towards the blank side, which keeps it from emptying the other.
  // If both are blank, the second decides.
  if (entry && IsBlank(*entry)) toExif = true;
  if (dataset && dataset->IsEmpty()) toExif = false;

  if (pair.iptcTimeKey)
    SyncExifIptcDateTime(toExif, entry, exif.FindItem(pair.exifSubSecTag), dataset, time, pair);
  else
    SyncExifIptcText(toExif, entry, dataset, pair);
  if (!hadEntry && entry) exif.AddSorted(entry);
  if (!hadDataset && dataset) iptc.AddSorted(dataset);
  if (!hadTime && time) iptc.AddSorted(time);
}

}  // namespace

void SyncExifIptcPairs(ExifMetadata& exif, IptcMetadata& iptc, int precedence) {
  const bool iptcWins = precedence != 0 && precedence != -1;
  for (auto& pair : GetExifIptcPairs()) SyncPair(exif, iptc, iptcWins, pair);
}

void IptcItemToExif(const ExifIptcPair& pair, IptcMetadataItem* dataset, IptcMetadataItem* time,
                    ItemChain<ExifMetadataItem>& exif, bool createMissing) {
  ExifMetadataItem* entry = exif.Find(pair.exifTag);
  const bool isNew = !entry;
  if (isNew && !createMissing) return;
  if (pair.iptcTimeKey)
    SyncExifIptcDateTime(1, entry, exif.Find(pair.exifSubSecTag), dataset, time, pair);
  else
    SyncExifIptcText(1, entry, dataset, pair);
  // The entry is still null when the dataset had nothing usable.
  if (isNew && entry) exif.AddFirst(entry);
}

void IptcChainToExifWhereXmpLacks(const ItemChain<IptcMetadataItem>& iptc, const dng_xmp_sdk& xmp,
                                  ItemChain<ExifMetadataItem>& exif) {
  for (auto* item = iptc.GetFirst(); item; item = item->next) {
    auto* pair = FindExifIptcPairByIptcKey(item->key);
    auto* row = FindIptcXmpMapping(item->key);
    // A time is passed over by itself, because it goes along with its date.
    if (!pair || !row || item->key == pair->iptcTimeKey || ReadIptcValue(xmp, *row)) continue;
    IptcItemToExif(*pair, item, iptc.Find(pair->iptcTimeKey), exif, false);
  }
}
