/*
 * Checks a document of one command with typed parameters, both by its written XML and by reading
 * values back. A parameter is found by its type and id together, so one id can stand for several
 * values. Lookups must follow the tree through direct changes, new commands and new parses, and
 * arrays are read into the caller's memory up to its limit.
 */
#include "foundation/xml/CommandXml.h"

#include <gtest/gtest.h>

#include "foundation/xml/XmlValues.h"
#include "platform/text/Unicode.h"

using platform::Utf8;

namespace {

std::string Written(const CCommandXMLParser& document) {
  std::u16string text;
  document.Serialize(text);
  return Utf8(text);
}

TEST(CommandXml, HoldsTypedParameters) {
  CCommandXMLParser document;
  document.CreateCommand(u"Develop");
  EXPECT_EQ(Written(document),
            "<?xml version=\"1.0\"?><command><name>Develop</name><parameters /></command>");
  document.SetInt(u"a", 1);
  // Setting the same type and id again replaces the value in place, while the dword, float and
  // string named a get elements of their own.
  document.SetInt(u"a", 2);
  document.SetInt(u"b", 3);
  // Written as -1, the same 32 bits read as a signed number, and turned back on reading.
  document.SetDWord(u"a", 4294967295);
  document.SetFloat(u"a", 0.5);
  document.SetString(u"a", u"x<y");
  document.SetFloatArray(u"a", std::array{0.5, 1., 2.25}.data(), 3);
  EXPECT_EQ(Written(document),
            "<?xml version=\"1.0\"?><command><name>Develop</name><parameters><int id=\"a\">2</int>"
            "<int id=\"b\">3</int><dword id=\"a\">-1</dword><float id=\"a\">0.500000</float>"
            "<string id=\"a\">x&lt;y</string><float-array id=\"a\">3 0.5 1 2.25 </float-array>"
            "</parameters></command>");

  DWORD dword = 0;
  double real = 0;
  char16_t text[] = u"####";
  EXPECT_TRUE(document.GetDWord(u"a", dword));
  EXPECT_EQ(dword, 4294967295);
  EXPECT_TRUE(document.GetFloat(u"a", real));
  EXPECT_EQ(real, 0.5);
  EXPECT_FALSE(document.GetFloat(u"b", real)) << "another type is another parameter";
  // A limit of 2 copies two characters and adds no zero; the marks show that the rest of the
  // buffer is untouched.
  EXPECT_TRUE(document.GetString(u"a", text, 2));
  EXPECT_EQ(Utf8(text), "x<##");
  std::unique_ptr<char16_t[]> copy(document.GetStringDup(u"a"));
  EXPECT_EQ(Utf8(copy.get()), "x<y");
  EXPECT_EQ(document.GetStringDup(u"b"), nullptr);
}

// Parameters that were looked for once are found through an index.
TEST(CommandXml, EveryDocumentIsSearchedAnew) {
  const std::u16string text =
      u"<command><parameters><int id=\"a\">1</int><int id=\"a\">2</int></parameters></command>";
  CCommandXMLParser document;
  int value = 0;
  ASSERT_TRUE(document.Parse(text));
  EXPECT_TRUE(document.GetInt(u"a", value));
  EXPECT_EQ(value, 1) << "the first one";
  // Changes the tree directly after the first lookup, so a list of parameters remembered from then
  // would miss b.
  XmlAddAttribute(XmlAddStringElement(document.GetParameters(), u"int", u"3"), u"id", u"b");
  EXPECT_TRUE(document.GetInt(u"b", value));
  EXPECT_EQ(value, 3) << "added past the parser";

  document.CreateCommand(u"c");
  EXPECT_FALSE(document.GetInt(u"a", value));
  document.SetInt(u"b", 4);
  // A parse replaces the whole tree, so b, set a moment ago, must not be found again.
  ASSERT_TRUE(document.Parse(text));
  EXPECT_FALSE(document.GetInt(u"b", value));
  EXPECT_TRUE(document.GetInt(u"a", value));
  EXPECT_FALSE(document.Parse(u""));
  EXPECT_TRUE(document.GetInt(u"a", value)) << "the old tree stays";
}

TEST(CommandXml, ArraysStayWithinTheCallersRoom) {
  const struct {
    const char* text;
    bool read;
    int count;
    std::array<int, 3> values;
  } rows[] = {
      {"2 5 6", true, 2, {5, 6, 9}},     {"2 5 6 ", true, 2, {5, 6, 9}},
      {"4 5 6 7 8", true, 3, {5, 6, 7}}, {"2000000000 5 6 7", true, 3, {5, 6, 7}},
      {"3 5 6", false, 3, {5, 6, 9}},    {"3 5 6 ", false, 3, {5, 6, 9}},
      {"-1 5", true, 0, {9, 9, 9}},      {"", true, 0, {9, 9, 9}},
  };
  // The first number claims how many follow, and the caller's room of 3 caps it: a claim of 4
  // gives 3 values. When the values run out the call fails, yet the count stays at the claim and
  // the values read are kept. A negative claim counts as 0.
  for (auto& row : rows) {
    CCommandXMLParser document;
    ASSERT_TRUE(document.Parse(u"<command><parameters><int-array id=\"a\"/></parameters></command>"));
    document.FindParameter(u"a", u"int-array", false)->SetText(platform::Utf16(row.text).c_str());
    std::array values = {9, 9, 9};
    int count = -1;
    EXPECT_EQ(document.GetIntArray(u"a", values.data(), 3, count), row.read) << row.text;
    EXPECT_EQ(count, row.count) << row.text;
    EXPECT_EQ(values, row.values) << row.text;
  }
}

TEST(CommandXml, BytesAndRectanglesComeBack) {
  CCommandXMLParser document;
  document.CreateCommand(u"c");
  document.SetByteArray(u"a", std::array<BYTE, 3>{1, 200, 3}.data(), 3);
  BYTE bytes[3];
  int count = 2;
  // The count tells the room on the way in and the size on the way out; when the room is too small
  // it stays as it was.
  EXPECT_FALSE(document.GetByteArray(u"a", bytes, count));
  EXPECT_EQ(count, 2);
  count = 4;
  EXPECT_TRUE(document.GetByteArray(u"a", bytes, count));
  EXPECT_EQ(count, 3);
  EXPECT_EQ(bytes[1], 200);

  const std::vector<CCommandXMLParser::Rect> rects = {{1, 2, 3, 4}, {0.5, 6, 7, 8}};
  document.SetRectArray(u"a", rects);
  // The leading count is in numbers, not rectangles, and a rectangle is written as its third,
  // first, fourth and second value: 1, 2, 3, 4 becomes 3 1 4 2.
  EXPECT_EQ(Utf8(document.FindParameter(u"a", u"rect-array", false)->m_pszText.View()),
            "8 3 1 4 2 7 0.5 8 6 ");
  std::vector<CCommandXMLParser::Rect> read;
  EXPECT_TRUE(document.GetRectArray(u"a", read, count));
  EXPECT_EQ(read, rects);
  EXPECT_EQ(count, 8);
}

TEST(CommandXml, OtherDocumentsHaveNoParameters) {
  int value = 5;
  for (const char16_t* text : {u"<command><name/></command>", u"<other><parameters/></other>"}) {
    CCommandXMLParser document;
    ASSERT_TRUE(document.Parse(text));
    EXPECT_FALSE(document.SetInt(u"a", 1)) << Utf8(text);
    EXPECT_FALSE(document.GetInt(u"a", value)) << Utf8(text);
  }
  EXPECT_FALSE(CCommandXMLParser().SetInt(u"a", 1));
  EXPECT_EQ(value, 5);

  CCommandXMLParser document;
  ASSERT_TRUE(document.Parse(u"<command><parameters><int id=\"a\"/></parameters></command>"));
  // An empty element is found and read as 0, unlike a missing one, which fails and leaves the
  // caller's 5 alone.
  EXPECT_TRUE(document.GetInt(u"a", value));
  EXPECT_EQ(value, 0) << "a parameter without text";
}

}  // namespace
