// Metadata of camera files, beside what other programs found in them.
#include <fstream>
#include <regex>

#include "StandardDecoderTest.h"
#include "metadata/MetadataSets.h"
#include "plugins/Image.h"

namespace {

const std::filesystem::path kCorpus = CORPUS;

class CorpusMetadata : public StandardDecoderTest {
 protected:
  void SetUp() override {
    if (!exists(kCorpus)) GTEST_SKIP() << "no sample files";
  }

  static std::u16string Path(const std::filesystem::path& file) {
    return platform::DrivePath(weakly_canonical(file).native());
  }
};

TEST_F(CorpusMetadata, CaptionsOfPhotos) {
  struct {
    const char *file, *start;
  } rows[] = {
      {"makernotes/NIKON/Nikon D1X.jpg", "Workshop showing workbench"},
      {"makernotes/Canon/Issue 122.jpg", "19 Jan 2002:   Cobi"},
      {"exif-samples/long_description.jpg", "Operation Mountain Viper"},  // XMP
      {"exif-samples/tests/33-type_error.jpg", "El cielo sobre Berlin"},
  };
  for (auto& r : rows) {
    IImage image(Path(kCorpus / r.file).c_str());
    IptcMetadata* iptc = image.GetIptcMetadata(-1);
    ASSERT_TRUE(iptc) << r.file;
    IptcMetadataItem* caption = iptc->FindItem(0x780002);
    ASSERT_TRUE(caption) << r.file;
    EXPECT_TRUE(std::string_view(caption->value.text).starts_with(r.start)) << caption->value.text;
  }
}

// Each photo's dump has lines such as "[Exif IFD0 - 0x010f] Make = NIKON CORPORATION".
TEST_F(CorpusMetadata, HasTheTagsAndTextsOfTheirDumps) {
  const std::regex line(R"(\[Exif (?:IFD0|SubIFD) - 0x(\w{4})\] [^=]* = (.*))");
  int compared = 0;
  for (auto& entry : std::filesystem::recursive_directory_iterator(kCorpus / "makernotes")) {
    if (entry.path().extension() != ".txt") continue;
    SCOPED_TRACE(entry.path().stem());
    IImage image(Path(entry.path().parent_path() / entry.path().stem()).c_str());
    ExifMetadata* exif = image.GetExifMetadata(-1);
    ASSERT_TRUE(exif);
    std::ifstream dump(entry.path());
    for (std::string text; std::getline(dump, text);) {
      std::smatch parts;
      if (!std::regex_match(text, parts, line)) continue;
      ExifMetadataItem* item = exif->FindItem(std::stoi(parts[1], nullptr, 16));
      EXPECT_TRUE(item) << text;
      if (!item || item->type != ExifType::Ascii) continue;
      std::string_view ours = item->GetAscii();
      EXPECT_EQ(ours.substr(0, ours.find('\n')), parts[2].str()) << text;
      ++compared;
    }
  }
  EXPECT_GT(compared, 200);
}

}  // namespace
