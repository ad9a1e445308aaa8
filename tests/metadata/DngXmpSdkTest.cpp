#include <thread>
#include <vector>

#include "metadata/XmpMapping.h"
#include "tests/metadata/XmpTest.h"

namespace {

class DngXmpSdk : public XmpTest {
 protected:
  static std::string Text(const dng_xmp_sdk& xmp, const XmpProperty& property, XmpForm form = XmpForm::Text) {
    auto value = ReadXmpProperty(xmp, property, form);
    if (!value) return "missing";
    std::string all = value->text.Get();
    for (int i = 0; i < value->list.Count(); ++i) all += std::string("[") + value->list[i].Get() + "]";
    return all;
  }
};

TEST_F(DngXmpSdk, ReadsEveryForm) {
  dng_xmp_sdk xmp;
  EXPECT_FALSE(xmp.Exists("dc:subject"));
  xmp.Parse(Packet(R"(
      <tiff:Make>A &amp; B</tiff:Make><photoshop:City/>
      <dc:subject><rdf:Bag><rdf:li>a</rdf:li><rdf:li/><rdf:li>b</rdf:li></rdf:Bag></dc:subject>
      <dc:creator><rdf:Seq/></dc:creator>
      <dc:title><rdf:Alt><rdf:li xml:lang="x-default">照片</rdf:li><rdf:li xml:lang="en">photo</rdf:li></rdf:Alt></dc:title>
      <Iptc4xmpCore:CreatorContactInfo rdf:parseType="Resource">
        <Iptc4xmpCore:CiAdrCity>Paris</Iptc4xmpCore:CiAdrCity></Iptc4xmpCore:CreatorContactInfo>)"));
  EXPECT_EQ(Text(xmp, "tiff:Make"), "A & B");
  EXPECT_EQ(Text(xmp, "photoshop:City"), "");
  EXPECT_EQ(Text(xmp, "tiff:Model"), "missing");
  EXPECT_EQ(Text(xmp, "dc:subject", XmpForm::Array), "[a][][b]");
  EXPECT_EQ(Text(xmp, "dc:creator", XmpForm::Array), "");
  EXPECT_EQ(Text(xmp, "tiff:Make", XmpForm::Array), "missing");
  EXPECT_EQ(Text(xmp, "dc:title", XmpForm::LangAlt), "照片");
  EXPECT_EQ(Text(xmp, "dc:title"), "");
  EXPECT_EQ(Text(xmp, "dc:subject", XmpForm::LangAlt), "missing");
  EXPECT_EQ(Text(xmp, "Iptc4xmpCore:CiAdrCity", XmpForm::ContactField), "Paris");
  EXPECT_EQ(Text(xmp, "Iptc4xmpCore:CiAdrCtry", XmpForm::ContactField), "missing");

  RemoveAllIptcProperties(xmp);
  for (auto& row : GetIptcXmpMappings()) EXPECT_EQ(Text(xmp, row.property, row.form), "missing");
  EXPECT_EQ(Text(xmp, "tiff:Make"), "A & B");
}

TEST_F(DngXmpSdk, ReadsSloppyPackets) {
  const std::string good = Packet("<tiff:Make>M</tiff:Make><photoshop:City>caf\xE9</photoshop:City>");
  const std::string rdf = good.substr(good.find("<rdf:RDF"), good.find("</x:") - good.find("<rdf:RDF"));
  const struct {
    const char* name;
    std::string packet;
  } rows[] = {
      {"not UTF-8", good},
      {"without x:xmpmeta", rdf},
      {"zeros behind it", good + std::string(100, '\0')},
      {"in its wrapper",
       "<?xpacket begin='\xEF\xBB\xBF' id='W5M0MpCehiHzreSzNTczkc9d'?>" + good + "  \n<?xpacket end='w'?>"},
  };
  for (auto& row : rows) {
    dng_xmp_sdk xmp;
    xmp.Parse(row.packet);
    EXPECT_EQ(Text(xmp, "tiff:Make"), "M") << row.name;
    EXPECT_EQ(Text(xmp, "photoshop:City"), "café") << row.name;
  }
}

std::string Repeat(const std::string& text, int count) {
  std::string all;
  while (count--) all += text;
  return all;
}

TEST_F(DngXmpSdk, RefusesWhatWouldStopTheProgram) {
  const std::string open = "<dc:x rdf:parseType='Resource'>";
  std::string names, attributes;
  for (int i = 0; i < 30'000; ++i) {
    names += "<dc:a" + std::to_string(i) + "/>";
    attributes += " dc:a" + std::to_string(i) + "='>'";
  }
  const struct {
    const char* name;
    std::string packet;
  } rows[] = {
      {"not XML", "A caption"},
      {"entities", "<!DOCTYPE x [<!ENTITY a 'b'>]>" + Packet("<dc:source>&a;</dc:source>")},
      {"deep", Packet(Repeat(open, 100'000) + Repeat("</dc:x>", 100'000))},
      {"deep and cut off", Packet(Repeat(open, 100'000))},
      {"deep behind false ends",
       Packet(Repeat(open + "<!--</dc:x>--><![CDATA[</dc:x>]]><?a </dc:x>?>", 50'000))},
      {"deep behind a false empty tag", Packet(Repeat("<dc:x rdf:parseType='Resource' dc:y='/>'>", 50'000))},
      {"many names", Packet(names)},
      {"many attributes", Packet("<dc:x" + attributes + "/>")},
  };
  for (auto& row : rows) {
    dng_xmp_sdk xmp;
    EXPECT_THROW(xmp.Parse(row.packet), dng_exception) << row.name;
    EXPECT_FALSE(xmp.Exists("dc:x")) << row.name;
  }
  dng_xmp_sdk xmp;
  xmp.Parse(
      Packet("<dc:subject><rdf:Bag>" + Repeat("<rdf:li>a</rdf:li>", 50'000) + "</rdf:Bag></dc:subject>"));
  EXPECT_EQ(Text(xmp, "dc:subject", XmpForm::Array).size(), 150'000u);
}

TEST_F(DngXmpSdk, KeepsTheHostsPrefix) {
  dng_xmp_sdk other, own;
  other.Parse(R"(<rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">)"
              R"(<rdf:Description xmlns:fennow="http://other/" fennow:caption="other"/></rdf:RDF>)");
  own.Parse(Packet("<fennow:caption>own</fennow:caption>"));
  EXPECT_EQ(Text(other, "fennow:caption"), "missing");
  EXPECT_EQ(Text(own, "fennow:caption"), "own");
}

TEST_F(DngXmpSdk, StopsWhenTheLastPacketIsGone) {
  std::vector<std::jthread> readers;
  for (int i = 0; i < 8; ++i) {
    readers.emplace_back([] {
      for (int run = 0; run < 200; ++run) {
        dng_xmp_sdk xmp;
        try {
          xmp.Parse(Packet("<tiff:Make>M</tiff:Make>"));
        } catch (const dng_exception&) {
          continue;  // stopped before it began
        }
        EXPECT_EQ(Text(xmp, "tiff:Make"), "M");
      }
    });
  }
  dng_xmp_sdk::TerminateSDK();
  readers.clear();
  dng_xmp_sdk xmp;
  EXPECT_THROW(xmp.Parse(Packet("")), dng_exception);
}

}  // namespace
