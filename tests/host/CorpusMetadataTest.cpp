// Metadata of camera files, beside what other programs found in them.
#include <fstream>
#include <regex>

#include "StandardDecoderTest.h"
#include "metadata/MetadataSets.h"
#include "metadata/XmpReader.h"

namespace {

const std::filesystem::path kCorpus = CORPUS;

class CorpusMetadata : public StandardDecoderTest {
 protected:
  void SetUp() override {
    if (!exists(kCorpus)) GTEST_SKIP() << "no sample files";
  }

  struct Sets {
    std::unique_ptr<ExifMetadata> exif;
    std::unique_ptr<IptcMetadata> iptc;
    std::unique_ptr<QelMetadata> fields;
  };
  Sets Read(const std::filesystem::path& file) {
    CPicture picture(manager, file.filename(), tests::ReadText(file));
    EXPECT_TRUE(picture) << file;
    if (!picture) return {};
    ExifMetadata* exif;
    IptcMetadata* iptc;
    QelMetadata* fields;
    ExtractMetadataFromList(picture.ReadMetadata().get(), 0, &exif, &iptc, &fields, 1, 0);
    return {std::unique_ptr<ExifMetadata>(exif), std::unique_ptr<IptcMetadata>(iptc),
            std::unique_ptr<QelMetadata>(fields)};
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
    Sets sets = Read(kCorpus / r.file);
    IptcMetadataItem* caption = sets.iptc->FindItem(0x780002);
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
    auto exif = Read(entry.path().parent_path() / entry.path().stem()).exif;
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
