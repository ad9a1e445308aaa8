#include "images/ImageSource.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include "foundation/shell/ShellLinks.h"
#include "platform/text/Unicode.h"
#include "tests/TempFolder.h"

namespace {

class ImageSources : public testing::Test {
 protected:
  std::u16string Write(const char* name, const std::string& text) {
    tests::WriteText(folder.path + "/" + name, text);
    return folder.Drive() + u'\\' + platform::Utf16(name);
  }
  tests::TempFolder folder;
};

std::string BytesOf(const ImageSource& source) {
  return {reinterpret_cast<const char*>(source.GetData()), source.GetSize()};
}

TEST_F(ImageSources, HandOutFilesAndTheirRegions) {
  const std::string large = std::string(70'000, 'x') + "MM region";
  struct {
    const char* name;
    std::string file;
    DWORD offset, size;
    const char* bytes;  // null when it can't be opened
    bool isIntel;
  } rows[] = {
      {"whole", "II*", 0, 0, "II*", true},
      {"other byte order", "MM\0", 0, 0, "MM", false},
      {"neither", "GIF", 0, 0, "GIF", true},
      {"one byte", "M", 0, 0, "M", true},
      {"empty", "", 0, 0, nullptr, true},
      {"rest", large, 70'000, 0, "MM region", false},
      {"region", large, 70'000, 4, "MM r", false},
      {"beyond the end", large, 70'000, 10, nullptr, true},
      {"behind the end", large, 70'009, 0, nullptr, true},
      {"far behind the end", large, 0x90000000, 0, nullptr, true},
  };
  for (auto& r : rows) {
    SCOPED_TRACE(r.name);
    FileImageSource source(Write("a", r.file).c_str(), r.offset, r.size);
    EXPECT_TRUE(source.EnsureAvailable(0));
    EXPECT_FALSE(source.EnsureAvailable(1));
    for (int times = 0; times < 2; ++times) {  // a region stays one when it is opened again
      ASSERT_EQ(source.Open(), r.bytes != nullptr);
      if (!r.bytes) continue;
      EXPECT_EQ(BytesOf(source), r.bytes);
      EXPECT_EQ(source.IsIntelByteOrder(), r.isIntel);
      DWORD available = 0;
      EXPECT_TRUE(ImageSourceAvailableCallback(&source, source.GetSize(), &available));
      EXPECT_EQ(available, source.GetSize());
      EXPECT_FALSE(ImageSourceAvailableCallback(&source, source.GetSize() + 1, nullptr));
      if (times) source.Close();
    }
    EXPECT_EQ(source.GetSize(), 0u);
  }
}

TEST_F(ImageSources, ShortcutsLeadToTheirFile) {
  std::u16string target = Write("a.jpg", "picture"), shortcut = folder.Drive() + u"\\A.LNK";
  ASSERT_EQ(CreateShortcutForPath(target.c_str(), shortcut.c_str(), nullptr), 0);
  FileImageSource source(shortcut.c_str(), 0, 0);
  ASSERT_TRUE(source.Open());
  EXPECT_EQ(BytesOf(source), "picture");
  bool isInMemory = true;
  EXPECT_EQ(platform::Utf8(source.GetName(&isInMemory)), platform::Utf8(target));
  EXPECT_FALSE(isInMemory);

  FileImageSource broken(Write("b.lnk", "no shortcut").c_str(), 0, 0);
  ASSERT_TRUE(broken.Open());
  EXPECT_EQ(BytesOf(broken), "no shortcut");
}

TEST_F(ImageSources, AnotherProgramSavesTheFileMeanwhile) {
  const std::string photo(100'000, 'x');
  std::u16string path = Write("a.jpg", photo);
  FileImageSource source(path.c_str(), 0, 0);
  ASSERT_TRUE(source.Open());
  Write("a.jpg", "");
  EXPECT_EQ(BytesOf(source), photo);
  EXPECT_FALSE(source.Open());
}

// A decoder must never be told of bytes that aren't there.
TEST_F(ImageSources, LargeFilesAreReadAsFarAsMemoryGoes) {
  constexpr rlim_t kMegabyte = 1 << 20;
  std::u16string path = Write("large", "");
  std::filesystem::resize_file(folder.path + "/large", 512 * kMegabyte);
  FileImageSource source(path.c_str(), 0, 0);

  std::ifstream statistics("/proc/self/statm");
  rlim_t pages = 0;
  statistics >> pages;
  rlimit before;
  getrlimit(RLIMIT_AS, &before);
  rlimit tight{pages * 4096 + 300 * kMegabyte, before.rlim_max};
  setrlimit(RLIMIT_AS, &tight);
  bool isOpen = source.Open();
  setrlimit(RLIMIT_AS, &before);

  ASSERT_TRUE(isOpen);
  // Once there are threads, the allocator sets up to 64 aside when it fails.
  EXPECT_TRUE(source.GetSize() == 256 * kMegabyte || source.GetSize() == 192 * kMegabyte);
  EXPECT_FALSE(source.EnsureAvailable(source.GetSize() + 1));
  EXPECT_EQ(source.GetData()[source.GetSize() - 1], 0);
}

TEST_F(ImageSources, MemoryAndResourcesServeAsWell) {
  bool isInMemory = false;
  MemoryImageSource memory(u"a.jpg", "MM", 2);
  EXPECT_TRUE(memory.Open());
  memory.Close();
  EXPECT_EQ(BytesOf(memory), "MM");
  EXPECT_TRUE(memory.IsIntelByteOrder());
  EXPECT_EQ(platform::Utf8(memory.GetName(&isInMemory)), "a.jpg");
  EXPECT_TRUE(isInMemory);

  ResourceImageSource resource(u"logo", nullptr, MAKEINTRESOURCEW(7)), missing(u"", nullptr, u"missing");
  ASSERT_TRUE(resource.Open());
  EXPECT_TRUE(BytesOf(resource).starts_with("// Raw data"));
  resource.Close();
  EXPECT_EQ(resource.GetSize(), 0u);
  EXPECT_FALSE(missing.Open());
}

}  // namespace
