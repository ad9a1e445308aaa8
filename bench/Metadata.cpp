// An XMP packet is read, changed and written, from memory to memory.
#include <exiv2/exiv2.hpp>
#include <string>
#include <vector>

#include "bench/Compare.h"
#include "metadata/MetadataListItems.h"
#include "metadata/MetadataSets.h"
#include "metadata/MetadataWriter.h"
#include "metadata/XmpMapping.h"

namespace {

constexpr size_t kPacketSize = 4096, kChanges = 30;

// The datasets whose properties are plain texts, and as many entries as are needed.
std::vector<XmpProperty> FindProperties() {
  std::vector<XmpProperty> properties;
  for (auto& row : GetIptcXmpMappings()) {
    const bool isPlain = row.form == XmpForm::Text && row.property.nameSpace != kHostNamespace;
    if (isPlain && row.IsInIim()) properties.push_back(row.property);
  }
  for (auto& row : GetExifXmpMappings()) {
    if (properties.size() < kChanges && row.form == XmpForm::Text && row.refreshOnly)
      properties.push_back(row.property1);
  }
  properties.resize(kChanges);
  return properties;
}

std::string MakePacket(const std::vector<XmpProperty>& properties) {
  dng_xmp_sdk xmp;
  dng_string text;
  text.Set("before");
  for (auto& property : properties) xmp.SetString(property, text);
  dng_string_list keywords;
  while (xmp.Serialize().size() < kPacketSize) {
    keywords.Append(text);
    xmp.SetStringList("dc:subject", keywords, true);
  }
  return xmp.Serialize();
}

}  // namespace

int main() {
  const dng_xmp_namespace namespaces[] = {{kHostNamespace, "fennow"}, {}};
  dng_xmp_sdk::InitializeSDK(namespaces);
  Exiv2::XmpParser::initialize();
  constexpr int kRuns = 200;

  const auto properties = FindProperties();
  const std::string packet = MakePacket(properties);
  std::vector<std::string> keys;  // "Xmp.photoshop.City"
  for (auto& property : properties) {
    std::string name = property.name;
    keys.push_back("Xmp." + name.replace(name.find(':'), 1, "."));
  }
  dng_string after;
  after.Set("after");
  bench::Work work = {.name = "XMP of 4 KB read, 30 properties changed, written",
                      .amount = kRuns,
                      .unit = "packets/s",
                      .peer = "exiv2"};
  work.ours = [&] {
    for (int i = 0; i < kRuns; ++i) {
      dng_xmp_sdk xmp;
      xmp.Parse(packet);
      for (auto& property : properties) xmp.SetString(property, after);
      xmp.Serialize();
    }
  };
  work.theirs = [&] {
    for (int i = 0; i < kRuns; ++i) {
      Exiv2::XmpData data;
      std::string written;
      Exiv2::XmpParser::decode(data, packet);
      for (auto& key : keys) data[key] = "after";
      Exiv2::XmpParser::encode(written, data, Exiv2::XmpParser::omitPacketWrapper);
    }
  };
  bench::Compare(work);

  // The same as a host does it: a list from the decoder, changed datasets, a list for the encoder.
  auto* source = new CMetadataList;
  AddNewItem(*source, new CStringMetadataItem(MetadataType::XmpPacket, packet.c_str()));
  IptcMetadata changes;
  for (auto& row : GetIptcXmpMappings()) {
    if (changes.m_nCount == kChanges || row.property.nameSpace == kHostNamespace) continue;
    auto* change = new IptcMetadataItem(row.key);
    change->SetText(u"after");
    changes.AddSorted(change);
  }
  work.name = "the same through exchange lists";
  work.ours = [&] {
    for (int i = 0; i < kRuns; ++i) {
      MD_MetadataList* written;
      WriteMetadataToList(source, 0, nullptr, &changes, nullptr, 0, 0, 1, &written, 0, 0, 0, 0);
      written->Release();
    }
  };
  bench::Compare(work);
  source->Release();
}
