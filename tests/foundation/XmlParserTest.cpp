/*
 * Parses texts and judges the trees by what Serialize writes from them. The tables hold texts that
 * are accepted, with their normalised form, and texts that are refused without touching the
 * earlier tree. The other tests change nodes, hook into the parsing, write into a bounded buffer
 * and store text as base64.
 */
#include "foundation/xml/XmlParser.h"

#include <gtest/gtest.h>

#include "platform/text/Unicode.h"

using platform::Utf8;

namespace {

std::string Written(const qel::CXMLParser& document) {
  std::u16string text;
  document.Serialize(text);
  return Utf8(text);
}

TEST(XmlParser, WritesWhatItRead) {
  // Entities are decoded once: &amp;lt; is read as &lt; and written as &amp;lt; again. &quot; is
  // not decoded, so its ampersand gets escaped. A name runs up to the bracket, blank included,
  // which is why "a " is written with two blanks before the slash.
  const struct {
    const char* name;
    const char16_t* text;
    const char* written;
  } rows[] = {
      {"declaration, attribute, empty element", u"<?xml version=\"1.0\"?>\r\n<a b=\"1\"> <c/> </a>",
       "<?xml version=\"1.0\"?><a b=\"1\"><c /></a>"},
      {"declaration alone", u"<?xml version=\"1.0\" ?>", "<?xml version=\"1.0\"?>"},
      {"entities", u"<a>x &amp; y &lt;&gt; &quot; &amp;lt;</a>",
       "<a>x &amp; y &lt;&gt; &amp;quot; &amp;lt;</a>"},
      {"blanks go, a tab stays", u"<a>  \tx y\r\n</a>", "<a>\tx y</a>"},
      {"only the last text survives", u"<a>1<b/>2</a>", "<a>2<b /></a>"},
      {"values are taken verbatim", u"<a b = \"x=y &amp; 'z'\"\nc=\" \"/>",
       "<a b=\"x=y &amp; 'z'\" c=\" \" />"},
      {"any closing tag closes", u"<a><b>1</x><c/></a>", "<a><b>1</b><c /></a>"},
      {"elements still open", u"<a><b>", "<a><b /></a>"},
      {"text after the end", u"<a>1</a>rest", "<a>1</a>"},
      {"a second top-level element", u"<a/><b><c/></b>", "<a />"},
      {"a name with a blank", u"<a ></a>", "<a  />"},
  };
  for (auto& row : rows) {
    qel::CXMLParser document;
    EXPECT_TRUE(document.Parse(row.text)) << row.name;
    EXPECT_EQ(Written(document), row.written) << row.name;
  }
}

TEST(XmlParser, TextThatIsNoDocumentLeavesTheOldTree) {
  std::u16string deep;
  // A million open elements must be refused like the other rows, not use up the stack.
  for (int i = 0; i < 1000000; ++i) deep += u"<a>";
  const struct {
    const char* name;
    std::u16string text;
  } rows[] = {
      {"empty", u""},
      {"no tag", u"text"},
      {"text before the first tag", u"text<a/>"},
      {"text between top-level elements", u"<a/>text<b/>"},
      {"tag without an end", u"<a><b"},
      {"empty tag", u"<a><></a>"},
      {"nothing to close", u"<a></a></a>"},
      {"single quotes", u"<a b='1'/>"},
      {"value without an end", u"<a b=\"1/>"},
      {"attribute without a name of the element", u"<a=\"1\">"},
      {"nested too deep", deep},
  };
  qel::CXMLParser document;
  // One parser takes all the rows, so each failure has to leave this tree in place for the next
  // row too.
  ASSERT_TRUE(document.Parse(u"<kept>1</kept>"));
  for (auto& row : rows) {
    EXPECT_FALSE(document.Parse(row.text)) << row.name;
    EXPECT_EQ(Written(document), "<kept>1</kept>") << row.name;
  }
}

TEST(XmlParser, ParsedTreesCanBeChanged) {
  qel::CXMLParser document;
  ASSERT_TRUE(document.Parse(u"<a><b x=\"1\">1</b><c/><b>2</b><d/></a>"));
  CXMLNode* root = document.GetRoot();
  // The caller owns a clone until a document or a parent takes it over.
  std::unique_ptr<CXMLNode> copy(root->Clone());

  CXMLNode* first = root->FindChild(u"b");
  // The new text is the node's own old one, so setting it must not destroy the source before it is
  // copied.
  first->SetText(first->m_pszText);
  first->SetName(u"first");
  first->FindAttribute(u"x")->SetValue(u"2");
  first->AddChild(new CXMLNode(u"new"));
  // The first b is called "first" by now, so this removes the one with the text 2.
  root->RemoveChildByName(u"b");
  root->RemoveChildByName(u"missing");
  CXMLNode *last = root->FindChild(u"d"), *stranger = copy.get();
  // RemoveChild takes the pointer by reference and sets it to null if the node was a child; a
  // stranger's pointer stays as it was.
  root->RemoveChild(last);
  root->RemoveChild(stranger);
  EXPECT_EQ(last, nullptr);
  EXPECT_EQ(stranger, copy.get());
  root->AddChild(new CXMLNode(u"e"));
  EXPECT_EQ(Written(document), "<a><first x=\"2\">1<new /></first><c /><e /></a>");

  // The copy doesn't need the document that it comes from.
  ASSERT_TRUE(document.Parse(u"<z/>"));
  // The document becomes the owner, hence the release.
  document.SetRoot(copy.release());
  EXPECT_EQ(Written(document), "<a><b x=\"1\">1</b><c /><b>2</b><d /></a>");
}

TEST(XmlParser, TranslatesTextsWhileParsing) {
  struct Translator : qel::CXMLParser {
    // Gets the decoded text, so &amp; arrives as a single character. The answer decides whether
    // translated is used: it is filled for 1 as well, but that text stays.
    bool TranslateText(const char16_t* text, std::u16string& translated) override {
      translated = u"<&>";
      return text == std::u16string_view(u"&");
    }
  } document;
  ASSERT_TRUE(document.Parse(u"<a>&amp;<b>1</b></a>"));
  EXPECT_EQ(Written(document), "<a>&lt;&amp;&gt;<b>1</b></a>");
}

TEST(XmlParser, FillsABufferWithoutPassingItsEnd) {
  qel::CXMLParser document;
  document.CreateDocument(true);
  EXPECT_EQ(Written(document), "<?xml version=\"1.0\" encoding=\"utf-8\"?>");
  ASSERT_TRUE(document.Parse(u"<a>1</a>"));
  // Twelve characters and the end mark. A limit of 3 leaves no room for an end mark, so the rest
  // of the old characters follow; with 12, the 8 characters of the document get one.
  char16_t buffer[] = u"############";
  document.SerializeToBuffer(buffer, 3);
  EXPECT_EQ(Utf8(buffer), "<a>#########");
  document.SerializeToBuffer(buffer, 12);
  EXPECT_EQ(Utf8(buffer), "<a>1</a>");
}

TEST(XmlNode, BinaryTextKeepsEveryCharacter) {
  CXMLNode node(u"a");
  ASSERT_TRUE(node.SetBinary(u"a\n上\"<"));
  // Base64 of the UTF-16 bytes, low byte first: a and the line feed are 61 00 0A 00, which begin
  // as YQAKA.
  EXPECT_EQ(Utf8(node.m_pszText.View()), "YQAKAApOIgA8AA==");
  EXPECT_EQ(Utf8(node.GetBinary()), "a\n上\"<");
  node.SetText(u"no base64");
  // Setting a text that isn't base64 leaves the earlier binary value readable.
  EXPECT_EQ(Utf8(node.GetBinary()), "a\n上\"<");
}

}  // namespace
