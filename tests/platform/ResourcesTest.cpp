/*
 * Tests how strings and data are found in the program's own resources and in resource files given
 * as bytes. The first two tests use the ordinary calls with a null module; the last builds records
 * by hand and gives them to ResourceFile, cut or altered, to see which can still be found.
 */
#include "platform/modules/Resources.h"

#include <gtest/gtest.h>

#include <fstream>
#include <iterator>
#include <string>
#include <vector>

#include "ResourceNumbers.h"
#include "platform/modules/Modules.h"
#include "platform/modules/ResourceFile.h"
#include "platform/text/Unicode.h"

namespace {

using platform::ResourceFile;
using platform::Utf8;

TEST(Resources, StringsComeByNumberCutToTheBuffer) {
  struct {
    // size is the room with the terminator, length the UTF-16 units returned without it: with room
    // for 4, three characters of the greeting arrive.
    int number, size, length;
    const char* text;
  } rows[] = {{IDS_GREETING, 100, 12, "上载到 Facebook"},
              {IDS_GREETING, 4, 3, "上载到"},
              {40, 100, 20, "last of \"its\" block\n"},
              {65535, 100, 7, "highest"},
              {39, 100, 0, ""},     // a block without that text
              {5000, 100, 0, ""}};  // no block
  for (auto& row : rows) {
    // Filled beforehand, so that a missing string is seen to empty the buffer.
    char16_t buffer[100] = u"before";
    EXPECT_EQ(LoadStringW(nullptr, row.number, buffer, row.size), row.length) << row.number;
    EXPECT_EQ(Utf8(buffer), row.text) << row.number;
  }
}

TEST(Resources, DataIsTheFileNamedInTheScript) {
  std::ifstream in(TEST_SOURCE_FOLDER "/resources.rc", std::ios::binary);
  std::string expected(std::istreambuf_iterator<char>(in), {});
  HRSRC found = FindResourceW(nullptr, MAKEINTRESOURCEW(7), RT_RCDATA);
  auto* data = static_cast<const char*>(LockResource(LoadResource(nullptr, found)));
  EXPECT_EQ(std::string(data, SizeofResource(nullptr, found)), expected);

  // The number 7 exists under this type too; type and number together name a resource.
  EXPECT_TRUE(FindResourceW(nullptr, MAKEINTRESOURCEW(7), u"gif")) << "a type by its text";
  EXPECT_FALSE(FindResourceW(nullptr, MAKEINTRESOURCEW(8), RT_RCDATA));
  EXPECT_EQ(GetLastError(), ERROR_RESOURCE_NAME_NOT_FOUND);
}

// A file in a plug-in folder may hold anything.
TEST(Resources, DamagedRecordsEndTheList) {
  // One record of 36 bytes: a header of 32, the two bytes "ok" and two that fill up to a multiple
  // of four.
  std::vector<BYTE> good = {2, 0, 0, 0, 32, 0, 0, 0, 0xFF, 0xFF, 10, 0, 0xFF, 0xFF, 1,   0,   0, 0,
                            0, 0, 0, 0, 0,  0, 0, 0, 0,    0,    0,  0, 0,    0,    'o', 'k', 0, 0};
  std::vector<BYTE> twice = good;
  twice.insert(twice.end(), good.begin(), good.end());
  // Byte 14 holds the record's number, so the copy becomes number 2.
  twice[good.size() + 14] = 2;
  for (size_t size = 0; size <= twice.size(); ++size) {
    ResourceFile file(std::vector(twice.begin(), twice.begin() + size));
    // The filling at the end may be missing: the first record is found from 34 bytes on, the
    // second from 70.
    EXPECT_EQ(file.Find(RT_RCDATA, MAKEINTRESOURCEW(1)) != nullptr, size >= good.size() - 2) << size;
    EXPECT_EQ(file.Find(RT_RCDATA, MAKEINTRESOURCEW(2)) != nullptr, size >= twice.size() - 2) << size;
  }
  // These are the outer bytes of the first two numbers, the sizes of data and header. Either then
  // points past the end, and no record is found.
  for (size_t at : {0, 3, 4, 7}) {
    std::vector<BYTE> wrong = twice;
    wrong[at] = 0xFF;
    EXPECT_FALSE(ResourceFile(wrong).Find(RT_RCDATA, MAKEINTRESOURCEW(1))) << at;
  }
}

}  // namespace
