/*
 * Builds small trees with the functions that add values, then checks their written form or reads
 * them back. Much of it pins down what a failed read does to the caller's variable, which differs
 * by kind: a single number keeps its value, a rectangle is filled up to the gap, and arrays are
 * kept or emptied depending on what is missing.
 */
#include "foundation/xml/XmlValues.h"

#include <gtest/gtest.h>

#include "foundation/xml/XmlArrays.h"
#include "foundation/xml/XmlWriter.h"
#include "platform/text/Unicode.h"

using platform::Utf8;

namespace {

std::string Written(const CXMLNode& node) {
  std::u16string text;
  WriteNode(text, node);
  return Utf8(text);
}

// Text and index may be null, which the tests of damaged arrays need.
CXMLNode* Add(CXMLNode& parent, const char16_t* name, const char16_t* text, const char16_t* index = nullptr) {
  CXMLNode* child = XmlAddStringElement(&parent, name, text);
  if (index) XmlAddAttribute(child, u"Index", index);
  return child;
}

TEST(XmlValues, AreWrittenInTheStoredForm) {
  CXMLNode root(u"r");
  XmlSetVersion(&root, u"1");
  XmlAddDoubleAttribute(&root, u"d", -0.5);
  XmlAddIntElement(&root, u"i", -7);
  XmlAddUIntElement(&root, u"u", 4294967295);
  XmlAddDoubleElement(&root, u"d", 0.5);
  XmlAddFloatPointElement(&root, u"p", {0.25f, 2});
  XmlAddRectElement(&root, u"q", {1, 2, 3, 4});
  EXPECT_EQ(Written(root),
            "<r version=\"1\" d=\"-0.500000000000\"><i>-7</i><u>4294967295</u><d>0.500000000000</d>"
            "<p><X>0.250000000000</X><Y>2.000000000000</Y></p>"
            "<q><Left>1</Left><Top>2</Top><Right>3</Right><Bottom>4</Bottom></q></r>");
  // Without a parent nothing is made, and the answer is null.
  EXPECT_EQ(XmlAddIntPointElement(nullptr, u"p", {1, 2}), nullptr);
}

TEST(XmlValues, MissingOnesLeaveTheValue) {
  CXMLNode root(u"r");
  Add(root, u"hexadecimal", u"0x10");
  Add(root, u"letters", u"300abc");
  XmlAddChildElement(&root, u"empty");
  UINT hexadecimal = 0;
  BYTE low = 0;
  int value = 5;
  EXPECT_TRUE(XmlGetUIntElement(&root, u"hexadecimal", hexadecimal));
  EXPECT_EQ(hexadecimal, 16u);
  // Digits count up to the first letter, giving 300, and a byte keeps the low eight bits: 300 -
  // 256 = 44.
  EXPECT_TRUE(XmlGetByteElement(&root, u"letters", low));
  EXPECT_EQ(low, 300 - 256);
  EXPECT_FALSE(XmlGetIntElement(&root, u"empty", value));
  // Names are compared with their case, so this element is missing.
  EXPECT_FALSE(XmlGetIntElement(&root, u"Letters", value));
  EXPECT_FALSE(XmlGetIntElement(nullptr, u"letters", value));
  // An attribute without a value reads like a missing one.
  XmlAddAttribute(&root, u"empty", nullptr);
  EXPECT_FALSE(XmlGetIntAttribute(&root, u"empty", value));
  EXPECT_EQ(value, 5);
}

TEST(XmlValues, PartOfARectangleIsReadUpToTheGap) {
  CXMLNode root(u"r");
  CXMLNode* element = XmlAddRectElement(&root, u"q", {1, 2, 3, 4});
  RECT rect = {9, 9, 9, 9};
  EXPECT_TRUE(XmlGetRectElement(&root, u"q", rect));
  EXPECT_EQ(rect.bottom, 4);
  // Reading goes left, top, right, bottom and stops at the first gap. Bottom is therefore 0
  // although its element is still there, and neither side keeps its earlier 3 or 4.
  element->RemoveChildByName(u"Right");
  EXPECT_FALSE(XmlGetRectElement(&root, u"q", rect));
  EXPECT_EQ(rect.left, 1);
  EXPECT_EQ(rect.top, 2);
  EXPECT_EQ(rect.right, 0);
  EXPECT_EQ(rect.bottom, 0);
}

TEST(XmlArrays, SparseOnesHoldWhatIsNotZero) {
  CXMLNode root(u"r");
  ASSERT_TRUE(XmlAddSparseIntArray(&root, u"a", {0, 5, 0, 7}));
  EXPECT_EQ(Written(root),
            "<r><a Size=\"4\"><Value Index=\"1\">5</Value><Value Index=\"3\">7</Value></a></r>");
  std::vector<int> fresh, filled(6, 9);
  EXPECT_TRUE(XmlGetSparseIntArray(&root, u"a", fresh));
  EXPECT_EQ(fresh, (std::vector{0, 5, 0, 7}));
  // Zeros aren't stored, so their places keep what the vector held. It is cut from 6 entries to
  // the stored size of 4, and only the entries 1 and 3 are overwritten.
  EXPECT_TRUE(XmlGetSparseIntArray(&root, u"a", filled));
  EXPECT_EQ(filled, (std::vector{9, 5, 9, 7}));

  // Negative zero counts as zero and comes back as plain 0. The other value returns with the
  // precision of a float.
  ASSERT_TRUE(XmlAddSparseDoubleArray(&root, u"d", {0.1, -0.0}));
  std::vector<double> doubles;
  EXPECT_TRUE(XmlGetSparseDoubleArray(&root, u"d", doubles));
  EXPECT_EQ(doubles, (std::vector<double>{0.1f, 0}));
}

TEST(XmlArrays, DamagedSparseOnes) {
  // A missing or impossible size fails before the vector is touched, so the 9 stays. An index
  // outside the size is skipped without failing, but an entry with no index at all fails and
  // empties the vector. A missing text reads as 0.
  const struct {
    const char* name;
    const char16_t* size;
    const char16_t* index;
    const char16_t* text;
    bool read;
    std::vector<int> values;
  } rows[] = {
      {"whole", u"2", u"1", u"5", true, {9, 5}},
      {"no size", nullptr, u"1", u"5", false, {9}},
      {"negative size", u"-1", u"1", u"5", false, {9}},
      {"size that would take all memory", u"2147483647", u"1", u"5", false, {9}},
      {"index past the end", u"1", u"1", u"5", true, {9}},
      {"negative index", u"1", u"-1", u"5", true, {9}},
      {"no index", u"1", nullptr, u"5", false, {}},
      {"no text", u"1", u"0", nullptr, true, {0}},
  };
  for (auto& row : rows) {
    CXMLNode root(u"r");
    CXMLNode* element = XmlAddChildElement(&root, u"a");
    if (row.size) XmlAddAttribute(element, u"Size", row.size);
    Add(*element, u"Value", row.text, row.index);
    std::vector<int> values = {9};
    EXPECT_EQ(XmlGetSparseIntArray(&root, u"a", values), row.read) << row.name;
    EXPECT_EQ(values, row.values) << row.name;
  }
}

TEST(XmlArrays, PointsComeInTheOrderOfTheirIndex) {
  CXMLNode root(u"r");
  // The index gives only the order, not the place: 7, 0 and 3 make three points, not eight. X
  // repeats the index to show the sorting, and -2.9 is cut towards zero.
  for (const char16_t* index : {u"7", u"0", u"3"}) {
    CXMLNode* point = Add(root, u"p", nullptr, index);
    Add(*point, u"X", index);
    Add(*point, u"Y", u"-2.9");
  }
  std::vector<POINT> points;
  ASSERT_TRUE(XmlGetIntPointArray(&root, u"p", points));
  ASSERT_EQ(points.size(), 3u);
  EXPECT_EQ(points[0].x, 0);
  EXPECT_EQ(points[1].x, 3);
  EXPECT_EQ(points[2].x, 7);
  EXPECT_EQ(points[2].y, -2);

  std::vector<DoublePoint> doubles;
  ASSERT_TRUE(XmlAddDoublePointArray(&root, u"d", {{0.15, 1}}));
  ASSERT_TRUE(XmlGetDoublePointArray(&root, u"d", doubles));
  EXPECT_EQ(doubles.at(0).x, 0.15f);
  // No elements of that name make an empty list, not a failure, and the earlier points go.
  EXPECT_TRUE(XmlGetDoublePointArray(&root, u"none", doubles));
  EXPECT_TRUE(doubles.empty());

  // Too large for a POINT; the read must still succeed, and the resulting number isn't checked.
  root.FindChild(u"p")->FindChild(u"X")->SetText(u"1e300");
  EXPECT_TRUE(XmlGetIntPointArray(&root, u"p", points));
  // One incomplete point spoils the whole array.
  root.FindChild(u"p")->RemoveChildByName(u"Y");
  EXPECT_FALSE(XmlGetIntPointArray(&root, u"p", points));
  EXPECT_TRUE(points.empty());
}

}  // namespace
