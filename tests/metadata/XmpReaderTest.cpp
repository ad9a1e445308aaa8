/*
 * Tests how an XMP packet is merged with the Exif and IPTC data of a list. The fixture collects
 * entries in chains and packets in the list. Read then moves the chains into the list and calls
 * ExtractMetadataFromList, which produces three sets: Exif, IPTC and the host's own fields. The
 * last test skips the packet and applies XMP to the chains directly. Each test looks up its
 * results by key through Text.
 */
#include "metadata/xmp/XmpReader.h"

#include <cstring>
#include <memory>

#include "metadata/MetadataListItems.h"
#include "metadata/MetadataSets.h"
#include "metadata/xmp/XmpMapping.h"
#include "tests/metadata/ExifEntryText.h"
#include "tests/metadata/XmpTest.h"

namespace {

// "a|b" for several texts, "none" without the item.
template <class Item>
std::string Text(const MetadataSet<Item>& set, uint32_t key) {
  const Item* item = set.FindItem(key);
  if (!item) return "none";
  std::string all;
  for (int i = 0; i < item->count; ++i) all += (i ? "|" : "") + std::string(item->GetAt(i));
  return all;
}

// Exif entries may hold numbers or fractions, so they need GetEntryText instead of the plain texts
// that the other sets store.
std::string Text(const ExifMetadata& set, uint16_t tag) {
  const ExifMetadataItem* item = set.FindItem(tag);
  return item ? GetEntryText(*item) : "none";
}

class XmpReader : public XmpTest {
 protected:
  ~XmpReader() override { m_pList->Release(); }

  void Add(MD_MetadataItem* item) {
    // Releasing the item after adding it leaves the list as its only holder.
    m_pList->Add(item);
    item->Release();
  }
  void AddPacket(const std::string& text) {
    Add(new CStringMetadataItem(MetadataType::XmpPacket, text.c_str()));
  }
  void AddExif(uint16_t tag, const char* text) {
    auto* item = new ExifMetadataItem(tag, ExifType::Ascii, text, 0xFFFFFFFF);
    // The new item becomes the head and points to the old one, so a chain runs in the reverse
    // order of the calls.
    item->next = std::exchange(m_pExif, item);
  }
  void AddIptc(uint32_t dataset, std::string_view text) {
    auto* item = new IptcMetadataItem(IptcKey(2, dataset));
    item->SetValues({&text, 1});
    item->next = std::exchange(m_pIptc, item);
  }

  void Read(bool preferXmp = false, bool invertRating = false) {
    // Taking the chain and leaving null hands it over just once. A later Read in the same test
    // works on the items already in the list.
    if (m_pExif) Add(new CExifMetadataItem(std::exchange(m_pExif, nullptr)));
    if (m_pIptc) Add(new CIptcMetadataItem(std::exchange(m_pIptc, nullptr)));
    ExifMetadata* exif;
    IptcMetadata* iptc;
    QelMetadata* host;
    // The call must set all three pointers, since they start without a value. The sets belong to
    // the caller, and the fixture keeps them until the next Read.
    ExtractMetadataFromList(m_pList, preferXmp, &exif, &iptc, &host, 1, invertRating);
    m_exif.reset(exif);
    m_iptc.reset(iptc);
    m_host.reset(host);
  }

  CMetadataList* m_pList = new CMetadataList;
  ExifMetadataItem* m_pExif = nullptr;
  IptcMetadataItem* m_pIptc = nullptr;
  std::unique_ptr<ExifMetadata> m_exif;
  std::unique_ptr<IptcMetadata> m_iptc;
  std::unique_ptr<QelMetadata> m_host;
};

TEST_F(XmpReader, KeepsTheListsItemsWithoutAPacket) {
  AddExif(271, "Maker");
  AddIptc(120, "caption");
  // XMP is preferred here, yet a packet that is absent or cannot be parsed must neither remove nor
  // replace anything.
  for (const char* packet : {"", "not XML", "<a><b>"}) {
    if (*packet) AddPacket(packet);
    Read(true);
    EXPECT_EQ(Text(*m_exif, 271), "Maker");
    EXPECT_EQ(m_exif->m_nCount, 1);
    EXPECT_EQ(Text(*m_iptc, IptcKey(2, 120)), "caption");
    EXPECT_EQ(m_iptc->m_nCount, 1);
    EXPECT_EQ(m_host->m_nCount, 0);
  }
  ExifMetadata* exif;
  IptcMetadata* iptc;
  QelMetadata* host;
  // Without a list there are still three sets, empty and to be deleted by the caller.
  ExtractMetadataFromList(nullptr, 0, &exif, &iptc, &host, 1, 0);
  EXPECT_EQ(exif->m_nCount + iptc->m_nCount + host->m_nCount, 0);
  delete exif;
  delete iptc;
  delete host;
}

TEST_F(XmpReader, FillsInOrReplaces) {
  AddExif(271, "A");
  AddIptc(120, "from IPTC");
  AddIptc(90, "Bonn");
  AddPacket(Packet(
      "<tiff:Make>B</tiff:Make><tiff:Model>M</tiff:Model><photoshop:City/>"
      "<dc:description><rdf:Alt><rdf:li xml:lang='x-default'>from XMP</rdf:li></rdf:Alt></dc:description>"));
  // Two choices are tested. The preference decides about Exif, where XMP otherwise only fills
  // gaps: the make stays A, but the missing model becomes M. For IPTC the precedence counts too: 0
  // and -1 let XMP win even when it is not preferred, 1 and 2 do not. The empty city never
  // replaces Bonn.
  const struct {
    int precedence;
    bool preferXmp;
    const char *make, *caption;
  } rows[] = {
      {1, false, "A", "from IPTC"}, {1, true, "B", "from XMP"},   {0, false, "A", "from XMP"},
      {-1, false, "A", "from XMP"}, {2, false, "A", "from IPTC"},
  };
  for (auto& row : rows) {
    Add(new CDWORDMetadataItem(MetadataType::IptcPrecedence, row.precedence));
    Read(row.preferXmp);
    EXPECT_EQ(Text(*m_exif, 271), row.make) << row.precedence;
    EXPECT_EQ(Text(*m_exif, 272), "M") << row.precedence;
    EXPECT_EQ(Text(*m_iptc, IptcKey(2, 120)), row.caption) << row.precedence;
    EXPECT_EQ(Text(*m_iptc, IptcKey(2, 90)), "Bonn") << row.precedence;
  }
  // With no precedence in the list, XMP wins for IPTC, as it does with 0.
  m_pList->RemoveType(MetadataType::IptcPrecedence);
  Read();
  EXPECT_EQ(Text(*m_iptc, IptcKey(2, 120)), "from XMP");
}

TEST_F(XmpReader, MakesExifEntries) {
  // One property may fill several entries: a latitude gives its letter and its fractions, a GPS
  // time gives time and date, and an original date gives its fraction of a second as well. A
  // modify date without a time gives nothing. The flash fields combine as bits: 1 for fired, 3 <<
  // 1 = 6 and 1 << 3 = 8 make 15. Empty creators are skipped, and a negative F-number is refused
  // because that entry is unsigned.
  AddPacket(Packet(R"(
      <exif:GPSLatitude>48,51.5N</exif:GPSLatitude><exif:GPSVersionID>2.2.0.0</exif:GPSVersionID>
      <exif:GPSTimeStamp>2010-05-04T10:20:30Z</exif:GPSTimeStamp>
      <exif:DateTimeOriginal>2010-05-04T10:20:30.05+02:00</exif:DateTimeOriginal>
      <xmp:ModifyDate>2010-05-04</xmp:ModifyDate>
      <dc:creator><rdf:Seq><rdf:li>Ann</rdf:li><rdf:li/><rdf:li>Zoë</rdf:li></rdf:Seq></dc:creator>
      <exif:ExposureBiasValue>-1/3</exif:ExposureBiasValue><exif:FNumber>-28/10</exif:FNumber>
      <exif:ISOSpeedRatings><rdf:Seq><rdf:li>200</rdf:li></rdf:Seq></exif:ISOSpeedRatings>
      <exif:Flash rdf:parseType="Resource"><exif:Fired>True</exif:Fired><exif:Return>3</exif:Return>
        <exif:Mode>1</exif:Mode><exif:Function>False</exif:Function></exif:Flash>
      <tiff:ImageDescription><rdf:Alt><rdf:li xml:lang="x-default">sea</rdf:li></rdf:Alt></tiff:ImageDescription>)"));
  Read();
  const struct {
    uint16_t tag;
    const char* text;
  } rows[] = {
      {45057, "N"},
      {45058, "48/1 51/1 300/10"},
      {45059, "none"},
      {45056, "2 2 0 0"},
      {45063, "10/1 20/1 30/1"},
      {45085, "2010:05:04"},
      {36867, "2010:05:04 10:20:30"},
      {37521, "05"},
      {306, "none"},
      {37520, "none"},
      {315, "Ann; Zoë"},
      {37380, "-1/3"},
      {33437, "none"},
      {34855, "200"},
      {37385, "15"},
      {270, "sea"},
  };
  for (auto& row : rows) EXPECT_EQ(Text(*m_exif, row.tag), row.text) << row.tag;
  // A strict order by tag also proves that no tag occurs twice.
  for (int i = 1; i < m_exif->m_nCount; ++i) EXPECT_LT(m_exif->GetAt(i - 1)->tag, m_exif->GetAt(i)->tag);
}

TEST_F(XmpReader, GivesEntriesTheTypesOfExif) {
  AddPacket(Packet(
      "<exif:ShutterSpeedValue>7/1</exif:ShutterSpeedValue><exif:BrightnessValue>3/2</exif:BrightnessValue>"
      "<exif:ExposureBiasValue>1/3</exif:ExposureBiasValue><exif:ExifVersion>0221</exif:ExifVersion>"
      "<exif:FlashpixVersion>0100</exif:FlashpixVersion>"));
  Read();
  // The type follows from the tag, not from the text: 7/1 is positive but still becomes a signed
  // fraction.
  const struct {
    uint16_t tag, type;
  } rows[] = {{37377, ExifType::SRational},
              {37379, ExifType::SRational},
              {37380, ExifType::SRational},
              {36864, ExifType::Undefined},
              {40960, ExifType::Undefined}};
  for (auto& row : rows) EXPECT_EQ(m_exif->FindItem(row.tag)->type, row.type) << row.tag;
  // The four characters are compared as bytes, because this type of entry has no closing zero to
  // rely on.
  EXPECT_EQ(std::memcmp(m_exif->FindItem(36864)->value.bytes, "0221", 4), 0);
}

TEST_F(XmpReader, RefusedTextsChangeNothing) {
  // The chain is linked by hand, as AddExif only makes Ascii entries. The 11 bytes are an 8-byte
  // character code followed by GPS.
  auto* method = new ExifMetadataItem(45083, ExifType::Undefined, "ASCII\0\0\0GPS", 11);
  method->next = new ExifMetadataItem(36864, ExifType::Undefined, "0221", 4);
  m_pExif = method;
  AddPacket(Packet(
      "<exif:GPSProcessingMethod>GPS</exif:GPSProcessingMethod><exif:ExifVersion>2.3</exif:ExifVersion>"));
  Read(true);
  // XMP was preferred, so the old lengths show that the refusal happens before the stored entry is
  // touched.
  EXPECT_EQ(m_exif->FindItem(45083)->count, 11u);
  EXPECT_EQ(m_exif->FindItem(36864)->count, 4u);
}

TEST_F(XmpReader, MakesDatasets) {
  // The leading x shifts the two-byte letters to odd positions. The expected 3071 bytes are the x
  // and 1535 whole letters, and one more byte would split a letter.
  std::string longCity = "x";
  while (longCity.size() < 3100) longCity += "é";
  AddPacket(Packet(R"(
      <dc:subject><rdf:Bag><rdf:li>a</rdf:li><rdf:li/><rdf:li>b</rdf:li></rdf:Bag></dc:subject>
      <photoshop:SupplementalCategories><rdf:Bag><rdf:li/><rdf:li>b</rdf:li></rdf:Bag></photoshop:SupplementalCategories>
      <photoshop:DateCreated>2010-05-04T10:20:30-05:30</photoshop:DateCreated>
      <xmp:CreateDate>2010-05-04</xmp:CreateDate>
      <fennow:ReleaseDate>20100504</fennow:ReleaseDate>
      <Iptc4xmpCore:CountryCode>Chía</Iptc4xmpCore:CountryCode>
      <Iptc4xmpCore:CreatorContactInfo rdf:parseType="Resource">
        <Iptc4xmpCore:CiAdrCity>Paris</Iptc4xmpCore:CiAdrCity></Iptc4xmpCore:CreatorContactInfo>
      <photoshop:City>)" +
                   longCity + "</photoshop:City>"));
  Read();
  // Empty list items are dropped. The creation date is split into a date for 55 and a time with
  // zone for 60, while 62 stays out because its date has no time. The contact's city goes to a key
  // with record 99.
  const struct {
    uint32_t key;
    std::string text;
  } rows[] = {
      {IptcKey(2, 25), "a|b"},      {IptcKey(2, 20), "b"},
      {IptcKey(2, 55), "20100504"}, {IptcKey(2, 60), "102030-0530"},
      {IptcKey(2, 62), "none"},     {IptcKey(2, 30), "20100504"},
      {IptcKey(2, 100), "Ch"},  // 3 bytes, and no half character
      {IptcKey(99, 4), "Paris"},    {IptcKey(2, 90), longCity.substr(0, 3071)},
  };
  for (auto& row : rows) EXPECT_EQ(Text(*m_iptc, row.key), row.text) << row.key;
}

TEST_F(XmpReader, RemovesCoordinatesThatXmpGaveUp) {
  AddExif(45057, "N");
  AddExif(45058, "latitude");
  AddExif(45059, "E");
  // The flag says that the XMP once had a latitude, and the packet has none now. Its letter and
  // value are therefore removed, but only when XMP is preferred. The longitude has no flag and
  // stays.
  AddPacket(Packet("<fennow:GPSLatitudeExist>True</fennow:GPSLatitudeExist>"));
  Read(false);
  EXPECT_EQ(m_exif->m_nCount, 3);
  Read(true);
  EXPECT_EQ(m_exif->m_nCount, 1);
  EXPECT_EQ(Text(*m_exif, 45059), "E");
}

TEST_F(XmpReader, ReadsTheHostsFields) {
  // Ratings are kept within 0 to 5. Inverting turns 2 into 6 - 2 = 4 but leaves 0, which would
  // otherwise become 6. The host's own rating is used when the XMP one is empty, and it is not
  // inverted. Packets pile up in the list from row to row, and the newest one decides.
  const struct {
    const char* properties;
    bool invert;
    uint32_t id;
    const char* text;
  } rows[] = {
      {"<xmp:Rating>7</xmp:Rating>", false, 5, "5"},
      {"<xmp:Rating>-1</xmp:Rating>", false, 5, "0"},
      {"<xmp:Rating>2</xmp:Rating>", true, 5, "4"},
      {"<xmp:Rating>0</xmp:Rating>", true, 5, "0"},
      {"<xmp:Rating/><fennow:rating>2</fennow:rating>", true, 5, "2"},
      {"<fennow:keywords><rdf:Bag><rdf:li>a</rdf:li><rdf:li>b</rdf:li></rdf:Bag></fennow:keywords>", false, 8,
       "a|b"},
      {"<fennow:rpp><rdf:Alt><rdf:li xml:lang='x-default'>r</rdf:li></rdf:Alt></fennow:rpp>", false, 1, "r"},
      {"<fennow:caption/>", false, 2, "none"},
  };
  for (auto& row : rows) {
    AddPacket(Packet(row.properties));
    Read(false, row.invert);
    EXPECT_EQ(Text(*m_host, row.id), row.text) << row.properties;
  }
}

TEST_F(XmpReader, UpdatesChains) {
  AddExif(271, "A");
  AddExif(45057, "N");
  AddExif(4711, "kept");
  AddIptc(5, "old");
  AddIptc(55, "20090101");
  dng_xmp_sdk xmp;
  xmp.Parse(
      Packet("<tiff:Make>B</tiff:Make><fennow:GPSLatitudeExist>True</fennow:GPSLatitudeExist>"
             "<dc:title>new</dc:title><photoshop:DateCreated>2010</photoshop:DateCreated>"));
  // The chains must be updated before Read, which hands them over to the list.
  ApplyXmpToExifChain(xmp, m_pExif);
  ApplyXmpToIptcChain(xmp, m_pIptc);
  // The flag has done its work once the letter of the latitude is gone, and it is removed from the
  // XMP as well.
  EXPECT_FALSE(xmp.Exists("fennow:GPSLatitudeExist"));
  m_pList->RemoveType(MetadataType::XmpPacket);
  Read();
  // Make is replaced and the latitude letter removed, while the unknown tag 4711 stays. The title
  // replaces the old text, but 2010 is no whole date, so dataset 55 keeps its value.
  EXPECT_EQ(m_exif->m_nCount, 2);
  EXPECT_EQ(Text(*m_exif, 271), "B");
  EXPECT_EQ(Text(*m_exif, 4711), "kept");
  EXPECT_EQ(Text(*m_iptc, IptcKey(2, 5)), "new");
  EXPECT_EQ(Text(*m_iptc, IptcKey(2, 55)), "20090101");
}

}  // namespace
