/*
 * Removes items from a metadata list by building a new list without them. FindDeletedKeys widens
 * the request to the partners in the other format, and DeleteMetadataItems leaves those keys out
 * of the XMP packet and out of copies of the Exif and IPTC chains. DeleteMetadataFromList starts
 * from that result and may have it written anew, while StripMetadata drops whole kinds by a mask.
 */
#include "metadata/xmp/MetadataDeletion.h"

#include <set>

#include "metadata/ItemChain.h"
#include "metadata/MetadataListItems.h"
#include "metadata/MetadataLookup.h"
#include "metadata/MetadataSets.h"
#include "metadata/exif/ExifTagNumbers.h"
#include "metadata/xmp/MetadataWriter.h"
#include "metadata/xmp/XmpMapping.h"
#include "metadata/xmp/XmpReader.h"

namespace {

struct DeletedKeys {
  std::set<uint32_t> exif, iptc, fields;

  // Deleting one side of a pair deletes the other, or a later sync could bring the value back.
  // These keys aren't tested for a mapping, and DeleteMetadataItems dereferences what it finds for
  // them, so each tag and key of a pair needs a row in the XMP mapping.
  void AddPair(const ExifIptcPair* pair) {
    if (!pair) return;
    exif.insert(pair->exifTag);
    iptc.insert(pair->iptcKey);
    // Only dates have a time key. For them the fraction of a second and the time go as well.
    if (!pair->iptcTimeKey) return;
    exif.insert(pair->exifSubSecTag);
    iptc.insert(pair->iptcTimeKey);
  }
};

template <class Item>
std::set<uint32_t> GetKeys(const MetadataSet<Item>* set) {
  std::set<uint32_t> keys;
  // A null set gives no keys.
  for (int i = 0; set && i < set->m_nCount; ++i) keys.insert(set->GetAt(i)->GetKey());
  return keys;
}

// What isn't kept in XMP can't be deleted.
DeletedKeys FindDeletedKeys(const ExifMetadata* exif, const IptcMetadata* iptc, const QelMetadata* fields) {
  DeletedKeys keys;
  for (uint32_t tag : GetKeys(exif)) {
    if (!FindExifXmpMapping(static_cast<uint16_t>(tag))) continue;
    keys.exif.insert(tag);
    keys.AddPair(FindExifIptcPairByExifTag(static_cast<uint16_t>(tag)));
  }
  for (uint32_t key : GetKeys(iptc)) {
    if (!FindIptcXmpMapping(key)) continue;
    keys.iptc.insert(key);
    keys.AddPair(FindExifIptcPairByIptcKey(key));
  }
  for (uint32_t id : GetKeys(fields))
    if (FindHostXmpMapping(id)) keys.fields.insert(id);
  return keys;
}

// Copies the items for which keep answers true and hands the new chain over to the caller.
template <class Item, class Keep>
Item* CopyChain(const Item* chain, const Keep& keep) {
  ItemChain<Item> copy;
  copy.Assign(chain, keep);
  return copy.Release();
}

}  // namespace

void DeleteMetadataItems(MD_MetadataList* source, const ExifMetadata* exif, const IptcMetadata* iptc,
                         const QelMetadata* fields, MD_MetadataList** out) {
  const DeletedKeys keys = FindDeletedKeys(exif, iptc, fields);
  dng_xmp_sdk xmp;
  if (ParseXmpPacket(source, xmp)) {
    for (uint32_t tag : keys.exif) RemoveExifMappingProperties(xmp, *FindExifXmpMapping(tag));
    for (uint32_t key : keys.iptc) RemoveIptcMappingProperty(xmp, *FindIptcXmpMapping(key));
    for (uint32_t id : keys.fields) RemoveHostMappingProperties(xmp, *FindHostXmpMapping(id));
  }
  *out = new CMetadataList;
  AddXmpPacket(**out, xmp);
  // A chain that loses all its items is still added as an empty one, and the test in
  // DeleteMetadataFromList relies on that. A source without a chain gets none.
  if (auto* chain = GetExifFromMetadataList(source))
    AddNewItem(**out, new CExifMetadataItem(
                          CopyChain(chain, [&](auto& item) { return !keys.exif.contains(item.tag); })));
  if (auto* chain = GetIptcFromMetadataList(source))
    AddNewItem(**out, new CIptcMetadataItem(
                          CopyChain(chain, [&](auto& item) { return !keys.iptc.contains(item.key); })));
}

void DeleteMetadataFromList(MD_MetadataList* source, int preferXmp, const ExifMetadata* exif,
                            const IptcMetadata* iptc, const QelMetadata* fields, int writeExif, int writeIptc,
                            int enabled, MD_MetadataList** out) {
  DeleteMetadataItems(source, exif, iptc, fields, out);
  // What is left may have to move into XMP. An emptied chain counts, since the file still has it.
  if ((writeExif || !ListHasType(*out, MetadataType::Exif)) &&
      (writeIptc || !ListHasType(*out, MetadataType::Iptc)))
    return;
  QelMetadata marks;
  for (uint32_t tag : GetKeys(exif)) {
    // Looks at the tags that were asked for, whether or not they have a mapping.
    if (!preferXmp || (tag != ExifTag::GPSLatitude && tag != ExifTag::GPSLongitude)) continue;
    // A deleted latitude sets field 12 to false, a deleted longitude field 13.
    auto* mark = new QelMetadataItem(tag == ExifTag::GPSLatitude ? 12 : 13);
    mark->SetBool(0);
    marks.AddSorted(mark);
  }
  // The first result is the source of the second, so it is released only after WriteMetadata is
  // done. When not enabled, the caller gets an empty list instead.
  MD_MetadataList* kept = *out;
  *out = enabled ? WriteMetadata({.source = kept,
                                  .fields = &marks,
                                  .writeExif = writeExif != 0,
                                  .writeIptc = writeIptc != 0,
                                  .preferXmp = preferXmp != 0})
                 : new CMetadataList;
  kept->Release();
}

// The bits of the mask can be combined; kStripHost concerns XMP alone, the other two also a chain.
void StripMetadata(MD_MetadataList* source, uint32_t mask, MD_MetadataList** out) {
  dng_xmp_sdk xmp;
  if (ParseXmpPacket(source, xmp)) {
    if (mask & kStripExif) RemoveAllExifProperties(xmp);
    if (mask & kStripIptc) RemoveAllIptcProperties(xmp);
    if (mask & kStripHost) RemoveAllHostProperties(xmp);
  }
  *out = new CMetadataList;
  AddXmpPacket(**out, xmp);
  // Makes a filter that gives one answer for all items, so a chain is copied whole or comes out
  // empty.
  auto keepIf = [](bool keep) { return [keep](auto&) { return keep; }; };
  // Unlike in DeleteMetadataItems, both items are added in any case, even when the source has no
  // such chain.
  AddNewItem(**out,
             new CExifMetadataItem(CopyChain(GetExifFromMetadataList(source), keepIf(!(mask & kStripExif)))));
  AddNewItem(**out,
             new CIptcMetadataItem(CopyChain(GetIptcFromMetadataList(source), keepIf(!(mask & kStripIptc)))));
}
