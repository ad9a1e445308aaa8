/*
 * Describes the members of a struct once, in kFields, and lets XML elements and command documents
 * be written or read from that one list. XmlGetFields takes the fields in their order and stops at
 * the first that is missing, while GetFields of a command document skips what is absent and goes
 * on. Fields not reached keep the values they had.
 */
#include "foundation/Fields.h"

#include <gtest/gtest.h>

#include "foundation/Real.h"
#include "foundation/xml/CommandXml.h"
#include "foundation/xml/XmlFields.h"
#include "foundation/xml/XmlWriter.h"
#include "platform/text/Unicode.h"

namespace {

struct ToneSettings {
  int amount = 5;
  Real<float> radius = 2.5;
  std::vector<int> bands = {1, 0, 3};
  std::vector<DoublePoint> nodes = {{0, 0.5}};
  int channel = 3;
};

}  // namespace

// A specialization belongs to the namespace of its template, which is why the unnamed namespace is
// closed around it. The third argument of a Field is its name in command documents where that
// differs, as Bands does from bands.
template <>
inline constexpr auto kFields<ToneSettings> = std::tuple(Field{u"Amount", &ToneSettings::amount},
                                                         Field{u"Radius", &ToneSettings::radius},
                                                         Field{u"bands", &ToneSettings::bands, u"Bands"},
                                                         Field{u"Nodes", &ToneSettings::nodes, nullptr},
                                                         Field{u"Channel", &ToneSettings::channel});

namespace {

TEST(Fields, OneListWritesAndReadsElements) {
  CXMLNode root(u"r");
  XmlAddFields(&root, ToneSettings());
  std::u16string text;
  WriteNode(text, root);
  // Zeros in a number list are left out: index 1 has no element, and Size lets the reader put the
  // 0 back.
  EXPECT_EQ(platform::Utf8(text),
            "<r><Amount>5</Amount><Radius>2.500000000000</Radius>"
            "<bands Size=\"3\"><Value Index=\"0\">1</Value><Value Index=\"2\">3</Value></bands>"
            "<Nodes Index=\"0\"><X>0.000000000000</X><Y>0.500000000000</Y></Nodes><Channel>3</Channel></r>");

  // Starts from wrong values so that a field the reader misses is noticed.
  ToneSettings read = {.amount = 9, .radius = 9, .bands = {9, 9}, .nodes = {}, .channel = 9};
  EXPECT_TRUE(XmlGetFields(&root, read));
  EXPECT_EQ(read.amount + read.channel, 8);
  EXPECT_EQ(read.radius, 2.5f);
  EXPECT_EQ(read.bands, (std::vector{1, 0, 3}));
  EXPECT_EQ(read.nodes.at(0).y, 0.5);

  // What follows a gap stays.
  root.RemoveChildByName(u"bands");
  read = {.amount = 9, .bands = {9}, .channel = 9};
  // Amount is read before the gap at bands, so it becomes 5, while Channel stands behind the gap
  // and stays 9.
  EXPECT_FALSE(XmlGetFields(&root, read));
  EXPECT_EQ(read.amount, 5);
  EXPECT_EQ(read.bands, (std::vector{9}));
  EXPECT_EQ(read.channel, 9);
}

TEST(Fields, CommandDocumentsGiveWhatTheyHave) {
  CCommandXMLParser document;
  document.CreateCommand(u"Tone");
  document.SetFloat(u"Radius", 2.75);
  int bands[] = {7, 8, 9, 10};
  // Gives four numbers where the settings hold three; the vector keeps its size and 10 is dropped.
  document.SetIntArray(u"Bands", bands, 4);
  document.SetInt(u"Channel", 1);
  ToneSettings settings;
  document.GetFields(settings);
  // Amount is not in the document and keeps its default, yet the fields after it are read.
  EXPECT_EQ(settings.amount, 5);
  EXPECT_EQ(settings.radius, 2.75f);
  EXPECT_EQ(settings.bands, (std::vector{7, 8, 9}));
  EXPECT_EQ(settings.channel, 1);
}

}  // namespace
