// Exchange lists for the tests that write them: made, changed and read back.
#pragma once

#include <map>
#include <memory>
#include <string>

#include "metadata/MetadataListItems.h"
#include "metadata/MetadataSets.h"
#include "metadata/exif/ExifValues.h"
#include "metadata/xmp/MetadataWriter.h"
#include "metadata/xmp/XmpReader.h"
#include "platform/text/Format.h"
#include "tests/metadata/XmpTest.h"

struct Sets {
  ExifMetadata exif;
  IptcMetadata iptc;
  QelMetadata fields;

  Sets& Add(uint16_t tag, const char* text) {
    exif.AddSorted(new ExifMetadataItem(tag, ExifType::Ascii, text, 0xFFFFFFFF));
    return *this;
  }
  Sets& Add(const ExifMetadataItem& item) {
    exif.AddSorted(new ExifMetadataItem(item));
    return *this;
  }
  // Of record 2 unless another one is told. An empty text gives an item without value.
  Sets& AddIptc(uint32_t dataset, std::string_view text, uint32_t record = 2) {
    auto* item = new IptcMetadataItem(dataset << 16 | record);
    if (!text.empty()) item->SetValues({&text, 1});
    iptc.AddSorted(item);
    return *this;
  }
  Sets& AddField(uint32_t id, const char* text) {
    auto* item = new QelMetadataItem(id);
    item->SetText(text);
    fields.AddSorted(item);
    return *this;
  }
};

// What the target keeps itself, and which side wins.
struct Way {
  int preferXmp = 0, writeExif = 0, writeIptc = 0;

  std::string GetName() const {
    return std::string(preferXmp ? "XMP wins" : "XMP fills in") + (writeExif ? ", Exif" : "") +
           (writeIptc ? ", IPTC" : "");
  }
};

class List {
 public:
  List() : List(new CMetadataList) {}
  explicit List(MD_MetadataList* list) : m_pList(list, [](auto* list) { list->Release(); }) {}

  operator MD_MetadataList*() const { return m_pList.get(); }
  List& Add(MD_MetadataItem* item) {
    AddNewItem(*m_pList, item);
    return *this;
  }
  List& AddPacket(const std::string& text) {
    return Add(new CStringMetadataItem(MetadataType::XmpPacket, text.c_str()));
  }
  List& AddChains(const Sets& sets) {
    if (sets.exif.m_nCount) Add(new CExifMetadataItem(sets.exif));
    if (sets.iptc.m_nCount) Add(new CIptcMetadataItem(sets.iptc));
    return *this;
  }

  List Write(const Way& way, const Sets& changes = {}) const {
    return List(WriteMetadata({.source = m_pList.get(),
                               .exif = &changes.exif,
                               .iptc = &changes.iptc,
                               .fields = &changes.fields,
                               .writeExif = way.writeExif != 0,
                               .writeIptc = way.writeIptc != 0,
                               .preferXmp = way.preferXmp != 0}));
  }

  // "none" for a property that is missing.
  std::string GetProperty(const XmpProperty& property, XmpForm form = XmpForm::Text) const {
    dng_xmp_sdk xmp;
    ParseXmpPacket(m_pList.get(), xmp);
    auto value = ReadXmpProperty(xmp, property, form);
    if (!value) return "none";
    std::string all = value->text.Get();
    for (int i = 0; i < value->list.Count(); ++i) all += (i ? "|" : "") + std::string(value->list[i].Get());
    return all;
  }

 private:
  std::shared_ptr<MD_MetadataList> m_pList;
};

// "Exif 271", "2:120", "field 5".
inline std::string GetName(const ExifMetadataItem& item) { return "Exif " + std::to_string(item.tag); }
inline std::string GetName(const IptcMetadataItem& item) {
  return std::to_string(item.key & 0xFFFF) + ":" + std::to_string(item.key >> 16);
}
inline std::string GetName(const QelMetadataItem& item) { return "field " + std::to_string(item.id); }

// Texts as they are, numbers with their type: "3: 1 2". Empty without a value.
inline std::string GetValue(const ExifMetadataItem& item) {
  if (IsBlank(item)) return "";
  if (auto text = GetAsciiText(item)) return text;
  std::string all = std::to_string(item.type) + ":";
  char number[32];
  for (uint32_t i = 0; i < item.count; ++i) {
    if (!FormatValueNarrow(item, number, sizeof(number), static_cast<int>(i)))
      std::snprintf(number, sizeof(number), "%d", item.GetValuePointer()[i]);
    all += std::string(" ") + number;
  }
  return all;
}
inline std::string GetValue(const TextEntry& item) {
  std::string all;
  for (int i = 0; i < item.count; ++i) all += (i ? "|" : "") + std::string(item.GetAt(i));
  return all;
}

// By name, without items that have no value.
using Values = std::map<std::string, std::string>;

template <class Item>
void AddValues(Values& values, const MetadataSet<Item>& set) {
  for (int i = 0; i < set.m_nCount; ++i)
    if (std::string value = GetValue(*set.GetAt(i)); !value.empty()) values[GetName(*set.GetAt(i))] = value;
}

// What a list reads as.
inline Values Read(const List& list, int preferXmp) {
  ExifMetadata* exif;
  IptcMetadata* iptc;
  QelMetadata* fields;
  ExtractMetadataFromList(list, preferXmp, &exif, &iptc, &fields, 1, 0);
  Values values;
  AddValues(values, *exif);
  AddValues(values, *iptc);
  AddValues(values, *fields);
  delete exif;
  delete iptc;
  delete fields;
  return values;
}
