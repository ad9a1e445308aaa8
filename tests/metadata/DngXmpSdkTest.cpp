#include <thread>
#include <vector>

#include "metadata/xmp/XmpMapping.h"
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
      {"the rest of a longer one behind it", good + "\n<?xpacket end='w'?>/rdf:li></rdf:RDF></x:xmpmeta>"},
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

dng_string Utf8Text(const char* text) {
  dng_string result;
  result.Set(text);
  return result;
}

TEST_F(DngXmpSdk, WritesOverEveryForm) {
  const struct {
    XmpProperty property;
    XmpForm form;
    const char* text;
  } rows[] = {
      {"dc:a", XmpForm::Text, "t"},
      {"dc:a", XmpForm::Array, "[t][u]"},
      {"dc:a", XmpForm::LangAlt, "t"},
      {"Iptc4xmpCore:CiAdrCity", XmpForm::ContactField, "t"},
  };
  for (auto* before :
       {"", "<dc:a>x</dc:a><Iptc4xmpCore:CreatorContactInfo>x</Iptc4xmpCore:CreatorContactInfo>",
        "<dc:a><rdf:Bag><rdf:li>x</rdf:li></rdf:Bag></dc:a>",
        "<dc:a><rdf:Alt><rdf:li xml:lang='x-default'>x</rdf:li></rdf:Alt></dc:a>",
        "<dc:a rdf:parseType='Resource'><dc:b>x</dc:b></dc:a>"}) {
    for (auto& row : rows) {
      dng_xmp_sdk xmp, again;
      if (*before) xmp.Parse(Packet(before));
      dng_string_list list;
      for (auto* item : {"t", "u"}) list.Append(Utf8Text(item));
      if (row.form == XmpForm::Text) xmp.SetString(row.property, list[0]);
      if (row.form == XmpForm::Array) xmp.SetStringList(row.property, list, true);
      if (row.form == XmpForm::LangAlt) xmp.SetAltLangDefault(row.property, list[0]);
      if (row.form == XmpForm::ContactField) xmp.SetStructField(kContactInfo, row.property, list[0]);
      again.Parse(xmp.Serialize());
      EXPECT_EQ(Text(again, row.property, row.form), row.text) << before;
    }
  }
}

TEST_F(DngXmpSdk, KeepsWhatStandsBesideTheNewValue) {
  dng_xmp_sdk xmp;
  xmp.Parse(Packet(R"(
      <dc:title><rdf:Alt><rdf:li xml:lang="x-default">a</rdf:li><rdf:li xml:lang="de">b</rdf:li>
        <rdf:li xml:lang="fr">c</rdf:li></rdf:Alt></dc:title>
      <Iptc4xmpCore:CreatorContactInfo rdf:parseType="Resource">
        <Iptc4xmpCore:CiAdrCity>Paris</Iptc4xmpCore:CiAdrCity><Iptc4xmpCore:CiAdrPcode>1</Iptc4xmpCore:CiAdrPcode>
      </Iptc4xmpCore:CreatorContactInfo>)"));
  // Neither XML nor the toolkit knows these two characters.
  xmp.SetAltLangDefault("dc:title", Utf8Text("<n\xEF\xBF\xBE\xEF\xBF\xBF\x01&\n>"));
  xmp.SetStructField(kContactInfo, "Iptc4xmpCore:CiAdrCity", Utf8Text("Bonn"));
  xmp.DeleteStructField(kContactInfo, "Iptc4xmpCore:CiAdrPcode");
  const std::string packet = xmp.Serialize();
  dng_xmp_sdk again;
  again.Parse(packet);
  EXPECT_EQ(Text(again, "dc:title", XmpForm::LangAlt), "<n\uFFFD\uFFFD &\n>");
  EXPECT_EQ(Text(again, "dc:title", XmpForm::Array), "[<n\uFFFD\uFFFD &\n>][b][c]");
  EXPECT_EQ(Text(again, "Iptc4xmpCore:CiAdrCity", XmpForm::ContactField), "Bonn");
  EXPECT_EQ(Text(again, "Iptc4xmpCore:CiAdrPcode", XmpForm::ContactField), "missing");
  EXPECT_EQ(packet.find("<?xpacket"), packet.npos);
}

TEST_F(DngXmpSdk, HasMetaOnceSomethingWasThere) {
  dng_xmp_sdk xmp;
  xmp.Remove("dc:source");
  EXPECT_FALSE(xmp.HasMeta());
  EXPECT_EQ(xmp.Serialize(), "");
  xmp.SetString("dc:source", Utf8Text("a"));
  xmp.Remove("dc:source");
  EXPECT_TRUE(xmp.HasMeta());
  EXPECT_NE(xmp.Serialize(), "");
  EXPECT_THROW(xmp.Parse("nothing"), dng_exception);
  EXPECT_FALSE(xmp.HasMeta());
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
  // What is merely large may be of use to others: it stays until something is set.
  dng_xmp_sdk large;
  const std::string packet = Packet(names);
  EXPECT_THROW(large.Parse(packet), dng_exception);
  large.Remove("dc:source");
  EXPECT_EQ(large.Serialize(), packet);
  large.SetString("dc:source", dng_string());
  EXPECT_LT(large.Serialize().size(), packet.size());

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
