/*
 * Builds a new exchange list from a source list and sets of changes. The source's XMP packet is
 * parsed first, its Exif and IPTC chains are then copied or folded into that packet, the changes
 * are laid over the result, and at the end packet and chains are handed to the list. All steps
 * edit one packet, and what belongs together, such as a date and its time, is looked up in the
 * changes before the source. Exif changes have to go before IPTC changes, as the latter pick up
 * dates that the former left in the packet.
 */
#include "metadata/xmp/MetadataWriter.h"

#include <algorithm>
#include <memory>
#include <string>

#include "metadata/MetadataListItems.h"
#include "metadata/MetadataLookup.h"
#include "metadata/MetadataSets.h"
#include "metadata/exif/ExifTagNumbers.h"
#include "metadata/exif/ExifValues.h"
#include "metadata/xmp/ExifIptcPairs.h"
#include "metadata/xmp/XmpDateTime.h"
#include "metadata/xmp/XmpMapping.h"
#include "metadata/xmp/XmpReader.h"
#include "metadata/xmp/XmpWriter.h"

namespace {

constexpr uint32_t kReleaseTime = IptcKey(2, 35);
constexpr XmpProperty kSnapshots = "fennow:Snapshots";

// A binary search, so the set has to be sorted by ascending key. A null set counts as one without
// the key, and the item found still belongs to the set.
template <class Item>
Item* Lookup(const MetadataSet<Item>* set, uint32_t key) {
  if (!set) return nullptr;
  Item **first = set->m_pItems.get(), **end = first + set->m_nCount;
  Item** item =
      std::lower_bound(first, end, key, [](Item* item, uint32_t key) { return item->GetKey() < key; });
  return item != end && (*item)->GetKey() == key ? *item : nullptr;
}

// Times that reach XMP through the property of their date. The release time isn't among them, as
// it is written by itself.
bool IsTimeOfDate(uint32_t key) { return key == IptcKey(2, 60) || key == IptcKey(2, 63); }

// One list on its way into another.
class CListWriter {
 public:
  struct Target {
    bool preferXmp, writeExif, writeIptc;
  };

  // Reads the source's packet.
  CListWriter(MD_MetadataList* source, const Target& target);

  // To be called in this order. CopySource lays the ground that the changes alter, and Finish
  // gives the chains away, so nothing may follow it.
  void CopySource();
  void ApplyExifChanges(const ExifMetadata& changes);
  void ApplyIptcChanges(const IptcMetadata& changes);
  void Finish(MD_MetadataList& out);

  dng_xmp_sdk& GetXmp() { return m_xmp; }

 private:
  // WherePresent refreshes properties that the packet has and adds none; WhereMissing fills gaps
  // and overwrites none.
  enum class Where { Everywhere, WherePresent, WhereMissing };

  void WriteExifChain(const ExifMetadataItem* item, bool overwrite, bool exceptPairs);
  void WriteIptcChain(const IptcMetadataItem* item, Where where);
  void WriteExifChange(const ExifXmpMapping& row, const ExifMetadataItem& change);
  void WriteIptcChange(IptcMetadataItem& change);
  void UpdateIptcChain(ExifMetadataItem& change);
  void UpdateIptcChain(IptcMetadataItem& change);

  // What travels with an item is looked for in the changes, then in what the source reads as.
  void ReadSource();
  void ReadDatesFromPacket();
  ExifMetadataItem* FindExif(uint16_t tag);
  IptcMetadataItem* FindIptc(uint32_t key);

  MD_MetadataList* m_source;
  Target m_target;
  // A 1 lets IPTC win over Exif and, unless XMP is preferred, over the packet. Without a source it
  // is -1, so IPTC doesn't win.
  int m_precedence;  // that of the source's IPTC datasets
  bool m_hasPacket = false;
  // Starts as the source's packet and is edited in place by each step until Finish serializes it.
  dng_xmp_sdk m_xmp;
  ItemChain<ExifMetadataItem> m_exif;
  ItemChain<IptcMetadataItem> m_iptc;
  // The changes are clones, because cleared times and added zones are written into them and the
  // caller's sets have to stay as they are. The source's sets stay null until a lookup misses in
  // the changes.
  std::unique_ptr<ExifMetadata> m_exifChanges, m_sourceExif;
  std::unique_ptr<IptcMetadata> m_iptcChanges, m_sourceIptc;
  // Both finders hold `this`: a copy of the writer would go on searching the one it was copied
  // from.
  const ExifFinder m_findExif = [this](uint16_t tag) { return FindExif(tag); };
  const IptcFinder m_findIptc = [this](uint32_t key) { return FindIptc(key); };
};

CListWriter::CListWriter(MD_MetadataList* source, const Target& target)
    : m_source(source), m_target(target), m_precedence(source ? GetDwordFromMetadataList(source) : -1) {
  m_hasPacket = ParseXmpPacket(source, m_xmp);
}

void CListWriter::ReadSource() {
  // Besides saving work, this keeps the dates that ReadDatesFromPacket has put into m_sourceIptc,
  // which a second reading would throw away.
  if (m_sourceExif) return;
  ExifMetadata* exif;
  IptcMetadata* iptc;
  QelMetadata* fields;
  ExtractMetadataFromList(m_source, m_target.preferXmp, &exif, &iptc, &fields, 0, 0);
  m_sourceExif.reset(exif);
  m_sourceIptc.reset(iptc);
  delete fields;
}

ExifMetadataItem* CListWriter::FindExif(uint16_t tag) {
  // A blank change is found as well, so a deleted item hides the value that the source still has.
  if (auto* change = Lookup(m_exifChanges.get(), tag)) return change;
  ReadSource();
  return Lookup(m_sourceExif.get(), tag);
}

IptcMetadataItem* CListWriter::FindIptc(uint32_t key) {
  if (auto* change = Lookup(m_iptcChanges.get(), key)) return change;
  ReadSource();
  return Lookup(m_sourceIptc.get(), key);
}

// A kind that the target keeps itself is copied as a chain; one that it doesn't keep goes into the
// packet, and the precedence decides who wins there. Exif is written before IPTC, so that IPTC can
// overwrite it or leave it alone.
void CListWriter::CopySource() {
  const auto all = [](auto&) { return true; };
  const bool iptcWins = m_precedence == 1;
  const auto* exif = GetExifFromMetadataList(m_source);
  const auto* iptc = GetIptcFromMetadataList(m_source);
  if (m_target.writeExif) {
    m_exif.Assign(exif, all);
    if (m_target.preferXmp && m_hasPacket) {
      // The call works on a bare head pointer, so the chain is released for it and whatever head
      // it leaves is adopted again.
      ExifMetadataItem* chain = m_exif.Release();
      ApplyXmpToExifChain(m_xmp, chain);
      m_exif.Adopt(chain);
    }
  }
  if (m_target.writeIptc) m_iptc.Assign(iptc, all);

  // When XMP is preferred, Exif only fills gaps. If a winning IPTC chain is kept too, Exif values
  // that have a counterpart in that chain stay out of the packet, which would otherwise contradict
  // it.
  if (!m_target.writeExif)
    WriteExifChain(exif, !m_target.preferXmp, m_target.preferXmp && iptcWins && m_target.writeIptc);
  if (!m_target.writeIptc) {
    // IPTC overwrites only if it wins over Exif and no preferred packet stands against it. With
    // XMP preferred but no packet in the source, the properties present by now come from Exif, and
    // a winning IPTC may replace them.
    const bool fillIn = (m_target.preferXmp && m_hasPacket) || !iptcWins;
    WriteIptcChain(iptc, fillIn ? Where::WhereMissing : Where::Everywhere);
  } else if (!m_target.preferXmp && iptcWins) {
    // The chain holds the values already. Only properties that the packet has are brought in line
    // with it, and none are added.
    WriteIptcChain(iptc, Where::WherePresent);
  }
}

// Only a change removes what XMP holds.
void CListWriter::WriteExifChain(const ExifMetadataItem* item, bool overwrite, bool exceptPairs) {
  for (; item; item = item->next) {
    auto* row = FindExifXmpMapping(item->tag);
    // A coordinate that the packet marks as removed isn't brought back from the source's chain,
    // where it may still be.
    if (!row || IsGpsMarked(m_xmp, item->tag)) continue;
    if (!overwrite) {
      // A date without a time, say, doesn't keep that of the camera away.
      ExifMetadataItem current(row->key, row->type);
      auto value = ReadExifValue(m_xmp, *row);
      // A property that can't be turned into an Exif value doesn't count as present, and the
      // chain's item replaces it.
      if (value && SetExifValueFromXmp(current, *value)) continue;
    }
    auto* pair = exceptPairs ? FindExifIptcPairByExifTag(item->tag) : nullptr;
    // Either half of an IPTC date is enough to keep the Exif date out.
    if (pair && (m_iptc.Find(pair->iptcKey) || m_iptc.Find(pair->iptcTimeKey))) continue;
    WriteExifItemToXmp(m_findExif, *row, *item, m_xmp);
  }
}

void CListWriter::WriteIptcChain(const IptcMetadataItem* item, Where where) {
  for (; item; item = item->next) {
    auto* row = FindIptcXmpMapping(item->key);
    if (!row) continue;
    const bool isPresent = where != Where::Everywhere && ReadIptcValue(m_xmp, *row);
    // WherePresent writes if isPresent is true, WhereMissing if it is false. For Everywhere the
    // packet isn't even read.
    if (where == Where::Everywhere || isPresent == (where == Where::WherePresent))
      WriteIptcItemToXmp(m_findIptc, *row, *item, m_xmp);
  }
}

// Each change goes to up to three places: the Exif chain, the packet and the matching dataset of
// the IPTC chain. The clone has to be in place before the loop, since FindExif searches it while
// single items are written.
void CListWriter::ApplyExifChanges(const ExifMetadata& changes) {
  m_exifChanges.reset(changes.Clone());
  for (int i = 0; i < changes.m_nCount; ++i) {
    ExifMetadataItem& change = *m_exifChanges->GetAt(i);
    if (m_target.writeExif) m_exif.Set(change);
    if (auto* row = FindExifXmpMapping(change.tag)) {
      // Any change to a coordinate lifts its mark, as WriteExifChain would otherwise keep passing
      // over the tag when the new list is a source itself.
      if (auto mark = GetGpsMark(change.tag)) m_xmp.Remove(mark);
      // If the target keeps Exif, a refreshOnly row is written only over a value that the packet
      // has. Without an Exif chain the packet is the one place left, so the row is written anyway.
      if (!m_target.writeExif || !row->refreshOnly || ReadExifValue(m_xmp, *row))
        WriteExifChange(*row, change);
    }
    if (m_target.writeIptc) UpdateIptcChain(change);
  }
}

// Some tags have no property of their own and are part of that of a main tag. A change to such a
// tag writes the main tag's property anew, with the parts fetched through m_findExif.
void CListWriter::WriteExifChange(const ExifXmpMapping& row, const ExifMetadataItem& change) {
  const uint16_t main = GetMainExifTag(change.tag);
  if (main != change.tag) {
    // The main tag is among the changes too, and its own turn writes the property with this part
    // in it.
    if (Lookup(m_exifChanges.get(), main)) return;
    // XMP has no time of the day without its date.
    if (change.tag == ExifTag::GPSDateStamp && IsBlank(change))
      return RemoveExifMappingProperties(m_xmp, row);
    const ExifXmpMapping& mainRow = *FindExifXmpMapping(main);
    ExifMetadataItem written(main, mainRow.type);
    const ExifMetadataItem* item = FindExif(main);
    if (!item) {
      // An IPTC date may just have come into the packet.
      auto value = ReadExifValue(m_xmp, mainRow);
      if (value && SetExifValueFromXmp(written, *value)) item = &written;
    }
    // Without a main item there is nothing to attach the part to, and the packet stays as it is.
    if (item) WriteExifItemToXmp(m_findExif, mainRow, *item, m_xmp);
  } else if (IsBlank(change) || !WriteExifItemToXmp(m_findExif, row, change, m_xmp)) {
    // A main tag that is blank, or has no form in XMP, mustn't leave the old value behind.
    RemoveExifMappingProperties(m_xmp, row);
  }
}

// A date that the chain lacks isn't made.
void CListWriter::UpdateIptcChain(ExifMetadataItem& change) {
  auto* pair = FindExifIptcPairByExifTag(change.tag);
  // Only the pair's own Exif tag carries over to IPTC; tags that merely belong to it don't.
  if (!pair || change.tag != pair->exifTag) return;
  ExifMetadataItem* entry = &change;
  // The old pointers are kept to tell afterwards whether the call made a new dataset, which no
  // chain owns yet.
  IptcMetadataItem* const oldDataset = m_iptc.Find(pair->iptcKey);
  IptcMetadataItem* dataset = oldDataset;
  if (!pair->iptcTimeKey) {
    SyncExifIptcText(0, entry, dataset, *pair);
    // A text that the chain lacks is taken in, unlike a date, and from here on the chain owns it.
    if (dataset != oldDataset) m_iptc.AddFirst(dataset);
    return;
  }
  IptcMetadataItem* const oldTime = m_iptc.Find(pair->iptcTimeKey);
  IptcMetadataItem* time = oldTime;
  if (!dataset && !time) return;
  SyncExifIptcDateTime(0, entry, nullptr, dataset, time, *pair);
  // A half that the call made anew is in no chain and has to be deleted here. One that was there
  // before has been changed in place and stays.
  if (dataset != oldDataset) delete dataset;
  if (time != oldTime) delete time;
}

// Deleted dates first take their times along, then missing halves are read from the packet, and
// only then are the changes written. ReadDatesFromPacket passes over pairs with both halves
// changed, so the times have to be cleared before it runs.
void CListWriter::ApplyIptcChanges(const IptcMetadata& changes) {
  m_iptcChanges.reset(changes.Clone());
  for (auto& pair : GetExifIptcPairs()) {
    const IptcMetadataItem* date = pair.iptcTimeKey ? Lookup(m_iptcChanges.get(), pair.iptcKey) : nullptr;
    if (!date || !date->IsEmpty()) continue;
    // Without its date a time says nothing.
    if (auto* time = Lookup(m_iptcChanges.get(), pair.iptcTimeKey))
      time->Clear();
    else
      m_iptcChanges->AddSorted(new IptcMetadataItem(pair.iptcTimeKey));
  }
  ReadDatesFromPacket();
  for (int i = 0; i < m_iptcChanges->m_nCount; ++i) {
    IptcMetadataItem& change = *m_iptcChanges->GetAt(i);
    auto* row = FindIptcXmpMapping(change.key);
    if (!row) continue;
    // The chain goes first: it may give a release time its zone, and WriteIptcChange has to write
    // that same zone to XMP.
    if (m_target.writeIptc && row->IsInIim()) UpdateIptcChain(change);
    WriteIptcChange(change);
  }
}

// An Exif date may just have come into the packet: the other half of an IPTC date is looked for there, too.
void CListWriter::ReadDatesFromPacket() {
  for (auto& pair : GetExifIptcPairs()) {
    const bool hasDate = Lookup(m_iptcChanges.get(), pair.iptcKey);
    // Only pairs with exactly one changed half need help. With both changed, or neither, nothing
    // has to be looked up.
    if (!pair.iptcTimeKey || hasDate == (Lookup(m_iptcChanges.get(), pair.iptcTimeKey) != nullptr)) continue;
    ReadSource();
    // If the Exif date has changed, the packet is newer than what the source reads as, and its
    // text replaces both halves. Otherwise the packet only supplies a half that the source lacks.
    const bool isNew = Lookup(m_exifChanges.get(), pair.exifTag);
    for (uint32_t key : {pair.iptcKey, pair.iptcTimeKey}) {
      auto* item = Lookup(m_sourceIptc.get(), key);
      dng_string text;
      if ((item && !isNew) || !m_xmp.GetString(FindIptcXmpMapping(key)->property, text)) continue;
      if (item)
        SetIptcDateTime(*item, text.Get());
      else if (auto made = std::make_unique<IptcMetadataItem>(key); SetIptcDateTime(*made, text.Get()))
        m_sourceIptc->AddSorted(made.release());
    }
  }
}

// A time without a zone takes that of the chain. Dates that the chain lacks aren't made.
void CListWriter::UpdateIptcChain(IptcMetadataItem& change) {
  IptcMetadataItem item(change);
  const IptcMetadataItem* old = m_iptc.Find(change.key);
  const bool isRelease = change.key == kReleaseTime;
  SYSTEMTIME time, oldTime;
  int offset = 0;
  // An offset of 0 is taken for a time without a zone. If the chain has 10:00+0200, a change to
  // 11:00 is stored as 11:00+0200.
  if ((isRelease || IsTimeOfDate(change.key)) && change.GetTime(&time, &offset) && offset == 0) {
    if (old)
      old->GetTime(&oldTime, &offset);
    else if (isRelease)
      offset = GetLocalOffset();
    item.SetDateTime(&time, offset);
    // Only the release time hands its zone back to the change, since XMP holds it as a text of its
    // own with the zone in it.
    if (isRelease) change = item;
  }
  auto* pair = FindExifIptcPairByIptcKey(change.key);
  // What the chain has is always replaced. A new dataset is added unless it is half of a date pair
  // or a blank release time.
  if (old || !((pair && pair->iptcTimeKey) || (isRelease && item.IsEmpty()))) m_iptc.Set(item);
}

void CListWriter::WriteIptcChange(IptcMetadataItem& change) {
  IptcMetadataItem* dataset = &change;
  auto* pair = FindExifIptcPairByIptcKey(change.key);
  if (IsTimeOfDate(change.key)) {
    // It is written with its date.
    dataset = Lookup(m_iptcChanges.get(), pair->iptcKey) ? nullptr : FindIptc(pair->iptcKey);
    // A changed date writes its time in its own turn. Without any date the time can't be written
    // to XMP.
    if (!dataset || dataset->IsEmpty()) return;
  }
  // There has to be a row here: ApplyIptcChanges skips changes without one, and a time has been
  // swapped for its date.
  const IptcXmpMapping& row = *FindIptcXmpMapping(dataset->key);
  if (!dataset->IsEmpty()) {
    WriteIptcItemToXmp(m_findIptc, row, *dataset, m_xmp);
  } else {
    RemoveIptcMappingProperty(m_xmp, row);
    // The Exif properties of the pair go as well, or the deleted value could be read back from
    // them.
    if (pair) RemoveExifMappingProperties(m_xmp, *FindExifXmpMapping(pair->exifTag));
  }
  // The Exif chain follows even when the dataset is blank. For a date, the time comes along from
  // the changes or the source.
  if (pair && m_target.writeExif) {
    IptcMetadataItem* time = pair->iptcTimeKey ? FindIptc(pair->iptcTimeKey) : nullptr;
    IptcItemToExif(*pair, dataset, time, m_exif, true);
  }
}

// Empties both chains into the list's items, which own them afterwards, so it can be called only
// once. A chain without items adds nothing to the list.
void CListWriter::Finish(MD_MetadataList& out) {
  AddXmpPacket(out, m_xmp);
  if (m_exif.GetFirst()) AddNewItem(out, new CExifMetadataItem(m_exif.Release()));
  if (m_iptc.GetFirst()) AddNewItem(out, new CIptcMetadataItem(m_iptc.Release()));
}

void FillChains(MD_MetadataList& list, bool preferXmp) {
  ExifMetadata* exif;
  IptcMetadata* iptc;
  QelMetadata* fields;
  // Reads packet and chains as one, so that values found only in XMP come back as Exif and IPTC
  // items too. The three sets belong to this function.
  ExtractMetadataFromList(&list, preferXmp, &exif, &iptc, &fields, 0, 0);
  AddNewItem(list, new CIptcMetadataItem(*iptc));
  AddNewItem(list, new CExifMetadataItem(*exif));
  delete exif;
  delete iptc;
  delete fields;
}

}  // namespace

MD_MetadataList* WriteMetadata(const MetadataWrite& write) {
  auto* list = new CMetadataList;
  CListWriter writer(write.source, {write.preferXmp, write.writeExif, write.writeIptc});
  dng_xmp_sdk& xmp = writer.GetXmp();
  // Before the changes, so that a marker set by one of them stays.
  if (write.clearMarkers) ClearHostEditMarkers(xmp);
  writer.CopySource();
  if (write.exif) writer.ApplyExifChanges(*write.exif);
  if (write.iptc) writer.ApplyIptcChanges(*write.iptc);
  for (int i = 0; write.fields && i < write.fields->m_nCount; ++i) {
    const QelMetadataItem& change = *write.fields->GetAt(i);
    if (auto* row = FindHostXmpMapping(change.id)) WriteQelItemToXmp(*row, change, xmp, write.invertRating);
  }
  // After the fields, so that none of them can bring the snapshots back.
  if (write.removeSnapshots) xmp.Remove(kSnapshots);
  writer.Finish(*list);
  // Only a target that keeps both kinds has its chains filled up; otherwise one of them would turn
  // up in a list that isn't meant to have it.
  if (write.reread && write.writeExif && write.writeIptc) FillChains(*list, write.preferXmp);
  return list;
}

void WriteMetadataToList(MD_MetadataList* source, int preferXmp, const ExifMetadata* exifChanges,
                         const IptcMetadata* iptcChanges, const QelMetadata* qelChanges, int writeExif,
                         int writeIptc, int enabled, MD_MetadataList** out, int clearMarkers, int reread,
                         int invertRating, int removeSnapshots) {
  *out = !enabled ? new CMetadataList
                  : WriteMetadata({.source = source,
                                   .exif = exifChanges,
                                   .iptc = iptcChanges,
                                   .fields = qelChanges,
                                   .writeExif = writeExif != 0,
                                   .writeIptc = writeIptc != 0,
                                   .preferXmp = preferXmp != 0,
                                   .clearMarkers = clearMarkers != 0,
                                   .reread = reread != 0,
                                   .invertRating = invertRating != 0,
                                   .removeSnapshots = removeSnapshots != 0});
}

void AddXmpPacket(MD_MetadataList& list, const dng_xmp_sdk& xmp) {
  if (std::string packet = xmp.Serialize(); !packet.empty())
    AddNewItem(list, new CStringMetadataItem(MetadataType::XmpPacket, packet.c_str()));
}

void ClearHostEditMarkers(dng_xmp_sdk& xmp) {
  for (const XmpProperty& marker :
       {XmpProperty("fennow:image_edited"), XmpProperty("fennow:rawrppused"), XmpProperty("fennow:dpp"),
        XmpProperty("fennow:GPSLatitudeExist"), XmpProperty("fennow:GPSLongitudeExist"), kSnapshots})
    xmp.Remove(marker);
}

// Existing fields of the target win under either name. What is copied is stored under the first
// name, even if the source has it only under the second.
bool CopyHostProperties(dng_xmp_sdk& target, const dng_xmp_sdk& source) {
  bool changed = false;
  for (auto& row : GetHostXmpMappings()) {
    if (target.Exists(row.property1) || (row.property2 && target.Exists(row.property2))) continue;
    auto value = ReadXmpProperty(source, row.property1, row.form);
    if (!value && row.property2) value = ReadXmpProperty(source, row.property2, row.form);
    // An empty value isn't copied and doesn't count as a change.
    if (!value || value->IsEmpty()) continue;
    if (row.form == XmpForm::Array)
      target.SetStringList(row.property1, value->list, true);
    else if (row.form == XmpForm::LangAlt)
      target.SetAltLangDefault(row.property1, value->text);
    else
      target.SetString(row.property1, value->text);
    changed = true;
  }
  return changed;
}
