/*
 * Checks the ini file functions on a real file in a temporary folder. Put and Content handle its
 * raw bytes, while Get and Set go through the functions under test, so a test can tell what was
 * changed and what was left alone. Covered are the lookup of values, numbers, changes of single
 * lines, encodings, whole sections and files that can't be read.
 */
#include "platform/registry/Profile.h"

#include <gtest/gtest.h>

#include <fstream>
#include <iterator>
#include <string>

#include "platform/Errors.h"
#include "platform/files/Paths.h"
#include "platform/text/Unicode.h"
#include "tests/TempFolder.h"

namespace {

using platform::Utf8;

class Profile : public testing::Test {
 protected:
  void Put(const std::string& content) { std::ofstream(m_local, std::ios::binary) << content; }
  std::string Content() const {
    std::ifstream file(m_local, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
  }
  std::string Get(const char16_t* section, const char16_t* key) const {
    char16_t buffer[40];
    // The default "missing" tells an absent key from one with an empty value. The size returned
    // doesn't count the null.
    DWORD size = GetPrivateProfileStringW(section, key, u"missing", buffer, 40, m_path.c_str());
    EXPECT_EQ(buffer[size], 0);
    return Utf8({buffer, size});
  }
  BOOL Set(const char16_t* section, const char16_t* key, const char16_t* value) {
    return WritePrivateProfileStringW(section, key, value, m_path.c_str());
  }

  tests::TempFolder m_folder;
  // Both paths name the same file, in local and in drive form. Each is computed from the member
  // before it, so the order of the three has to stay. The file doesn't exist until something
  // writes it.
  std::string m_local = m_folder.path + "/some.ini";
  std::u16string m_path = platform::DrivePath(m_local);
};

TEST_F(Profile, FindsValues) {
  // A value starts after the first "=", quotes protect its spaces, and a key without "=" has an
  // empty value. Section and key names match in either case. Of two sections with the same name
  // the first one counts, so a=4 isn't found.
  Put("top=no\n[One]\n; a=comment\n a = 1 = 2 \nq=\"  x \"\nb\n[ two ]\r\nÄ=é\na=3\n[one]\na=4");
  struct {
    const char16_t *section, *key;
    const char* value;
  } rows[] = {{u"one", u"A", "1 = 2"},  {u"One", u"q", "  x "}, {u"One", u"b", ""},
              {u"TWO", u"ä", "é"},      {u"two", u"a", "3"},    {u"two", u"q", "missing"},
              {u"x", u"top", "missing"}};
  for (auto& row : rows)
    EXPECT_EQ(Get(row.section, row.key), row.value) << Utf8(row.section) << Utf8(row.key);

  // Three characters and the null fit. The x at the end shows whether the null was written.
  char16_t buffer[4] = {u'x', u'x', u'x', u'x'};
  EXPECT_EQ(GetPrivateProfileStringW(u"One", u"a", u"", buffer, 4, m_path.c_str()), 3u);
  EXPECT_EQ(Utf8(buffer), "1 =");
}

TEST_F(Profile, ReadsNumbers) {
  Put("[a]\nplain=12\nbehind=7 of 9\nlarge=4000000000\nnegative=-1\nempty=\nword=x\n");
  // Digits at the start count, and -1 wraps round to 0xFFFFFFFF. The default 5 stands in for a
  // missing or empty value, but a word gives 0.
  struct {
    const char16_t* key;
    UINT value;
  } rows[] = {{u"plain", 12}, {u"behind", 7}, {u"large", 4000000000u}, {u"negative", 0xFFFFFFFF},
              {u"word", 0},   {u"empty", 5},  {u"missing", 5}};
  for (auto& row : rows)
    EXPECT_EQ(GetPrivateProfileIntW(u"a", row.key, 5, m_path.c_str()), row.value) << Utf8(row.key);
}

TEST_F(Profile, ChangesOneLineAndLeavesTheRest) {
  // The byte FF is not valid UTF-8 and has to survive. A line break inside a value becomes two
  // spaces, so it can't start a line of its own. A new key goes before the blank line that ends
  // its section, and the last line, which has no line end, gets one before y=3 follows.
  Put("; mine \xFF\n[a]\n x = 1 \n\n[b]\nx=2");
  EXPECT_TRUE(Set(u"A", u"X", u"ü"));
  EXPECT_TRUE(Set(u"a", u"new", u"two\r\nlines"));
  EXPECT_TRUE(Set(u"b", u"y", u"3"));
  EXPECT_TRUE(Set(u"c", u"z", u"4"));
  EXPECT_EQ(Content(), "; mine \xFF\n[a]\nX=ü\nnew=two  lines\n\n[b]\nx=2\ny=3\n[c]\nz=4\n");
}

TEST_F(Profile, KeepsTheEncoding) {
  struct {
    const char* name;
    // UTF-16 text contains zero bytes, so its length is given: 10 bytes before and 18 after, when
    // "k=v" and a line feed are added. New lines take the line ends the file already has, and a
    // new file gets \r\n.
    std::string before, after;
  } rows[] = {
      {"new file", "", "[é]\r\nk=v\r\n"},
      {"UTF-8", "\xEF\xBB\xBF[É]\r\n", "\xEF\xBB\xBF[É]\r\nk=v\r\n"},
      {"UTF-16", {"\xFF\xFE[\0\xC9\0]\0\n\0", 10}, {"\xFF\xFE[\0\xC9\0]\0\n\0k\0=\0v\0\n\0", 18}},
      {"UTF-16, high byte first",
       {"\xFE\xFF\0[\0\xC9\0]\0\n", 10},
       {"\xFE\xFF\0[\0\xC9\0]\0\n\0k\0=\0v\0\n", 18}},
  };
  for (auto& row : rows) {
    std::remove(m_local.c_str());
    if (!row.before.empty()) Put(row.before);
    EXPECT_TRUE(Set(u"é", u"k", u"v")) << row.name;
    EXPECT_EQ(Content(), row.after) << row.name;
    EXPECT_EQ(Get(u"É", u"k"), "v") << row.name;
  }
}

TEST_F(Profile, ReplacesAndReadsWholeSections) {
  Put("[a]\nold=1\n; kept\n[b]\nx=2\n");
  // The list is a run of null-terminated entries closed by one more null, which the literal adds
  // itself.
  EXPECT_TRUE(WritePrivateProfileSectionW(u"a", u"k=1\0l=2\0", m_path.c_str()));
  EXPECT_EQ(Content(), "[a]\nk=1\nl=2\n; kept\n[b]\nx=2\n");

  // Nine places hold both entries and the closing null, which isn't counted. With eight, the
  // second entry is cut to "l=" so that two nulls still fit, and the count is the size less 2.
  struct {
    const char16_t* section;
    DWORD size, count;
    std::u16string text;
  } rows[] = {{u"a", 20, 8, {u"k=1\0l=2\0\0", 9}},
              {u"a", 9, 8, {u"k=1\0l=2\0\0", 9}},
              {u"a", 8, 6, {u"k=1\0l=\0\0", 8}},
              {u"none", 5, 0, {u"\0\0", 2}}};
  for (auto& row : rows) {
    std::u16string buffer(row.size, u'x');
    EXPECT_EQ(GetPrivateProfileSectionW(row.section, buffer.data(), row.size, m_path.c_str()), row.count);
    EXPECT_EQ(buffer.substr(0, row.text.size()) == row.text, true) << row.size;
  }
  // An empty list removes the entries but keeps the section's header.
  EXPECT_TRUE(WritePrivateProfileSectionW(u"b", u"", m_path.c_str()));
  EXPECT_TRUE(Content().ends_with("[b]\n"));
}

TEST_F(Profile, WritesNothingWhereItCannotRead) {
  // A folder in the file's place can't be read as a file, so the write has to fail and leave the
  // folder there.
  std::filesystem::create_directory(m_local);
  EXPECT_FALSE(Set(u"a", u"k", u"v"));
  EXPECT_TRUE(std::filesystem::is_directory(m_local));
  std::u16string missingFolder = m_folder.Drive() + u"\\none\\some.ini";
  EXPECT_FALSE(WritePrivateProfileStringW(u"a", u"k", u"v", missingFolder.c_str()));
  EXPECT_EQ(GetLastError(), ERROR_PATH_NOT_FOUND);
}

}  // namespace
