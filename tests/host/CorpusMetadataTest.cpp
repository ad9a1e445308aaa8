// Metadata of camera files, beside what other programs found in them.
#include <fstream>
#include <regex>

#include "StandardDecoderTest.h"
#include "images/Image.h"
#include "metadata/MetadataSets.h"
#include "metadata/makernotes/MakerNote.h"
#include "tools/metadata/NoteOffset.h"

namespace {

const std::filesystem::path kCorpus = CORPUS;

class CorpusMetadata : public StandardDecoderTest {
 protected:
  void SetUp() override {
    // A skip in SetUp keeps the test's body from running, so a machine without the samples reports
    // no failure.
    if (!exists(kCorpus)) GTEST_SKIP() << "no sample files";
  }

  static std::u16string Path(const std::filesystem::path& file) {
    return platform::DrivePath(weakly_canonical(file).native());
  }
};

// The same IPTC lookup serves each row, also the photo whose caption is in XMP. A caption only has
// to begin with the expected words.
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
  // Takes the tag's four digits and the text behind the first equals sign. The line above gives
  // 010f, which is 271 as a number, and NIKON CORPORATION. Lines of other directories don't match
  // and are passed over.
  const std::regex line(R"(\[Exif (?:IFD0|SubIFD) - 0x(\w{4})\] [^=]* = (.*))");
  int compared = 0;
  for (auto& entry : std::filesystem::recursive_directory_iterator(kCorpus / "makernotes")) {
    if (entry.path().extension() != ".txt") continue;
    SCOPED_TRACE(entry.path().stem());
    // A dump is named after its photo with .txt added and lies beside it: the stem of a.jpg.txt is
    // a.jpg.
    IImage image(Path(entry.path().parent_path() / entry.path().stem()).c_str());
    ExifMetadata* exif = image.GetExifMetadata(-1);
    ASSERT_TRUE(exif);
    std::ifstream dump(entry.path());
    for (std::string text; std::getline(dump, text);) {
      std::smatch parts;
      if (!std::regex_match(text, parts, line)) continue;
      ExifMetadataItem* item = exif->FindItem(std::stoi(parts[1], nullptr, 16));
      EXPECT_TRUE(item) << text;
      // Items of other types only have to be there; their values aren't compared.
      if (!item || item->type != ExifType::Ascii) continue;
      std::string_view ours = item->GetAscii();
      // The dump is read line by line, so a text with a line break is compared up to that break.
      // Without one, find returns npos and substr takes the whole text.
      EXPECT_EQ(ours.substr(0, ours.find('\n')), parts[2].str()) << text;
      ++compared;
    }
  }
  // Without this the test would also pass if no line had matched.
  EXPECT_GT(compared, 200);
}

// Where their dumps say the same.
TEST_F(CorpusMetadata, HasTheNotesOfTheCameras) {
  const struct {
    const char *file, *name, *value;
  } rows[] = {
      {"CASIO/Casio QV-3000EX.jpg", "被摄体距离", "179"},
      {"Canon/Canon IXUS v3.jpg", "图像编号", "100-0073"},
      {"Canon/Issue 122.jpg", "所有者", "Getty Images"},
      {"FUJIFILM/FujiFilm FinePix A303.jpg", "图像模式", "程序自动曝光"},
      {"Minolta/Minolta DiMAGE 7Hi.jpg", "相机型号", "DiMAGE 7Hi"},
      {"NIKON/Nikon D1X.jpg", "镜头", "17-35 mm f/2.8"},  // big-endian
      {"NIKON/Nikon E900 (2).jpg", "画质", "SXGA 正常"},
      {"OLYMPUS/Olympus C40Z.jpg", "特殊模式", "正常"},
      {"PENTAX/Pentax ist D.jpg", "焦距", "77.0 mm"},
      {"Panasonic/Panasonic FX7.jpg", "自动对焦区域", "1 区"},
      {"SONY/Sony DSC-H9.jpg", "色彩再现", "Standard"},
  };
  for (auto& r : rows) {
    const std::filesystem::path path = kCorpus / "makernotes" / r.file;
    std::ifstream stream(path, std::ios::binary);
    // The whole file is read as bytes because FindNoteOffset takes them along with the item; the
    // image is opened separately by its path.
    const std::string file(std::istreambuf_iterator<char>(stream), {});
    IImage image(Path(path).c_str());
    ExifMetadata* exif = image.GetExifMetadata(-1);
    ASSERT_TRUE(exif && exif->FindItem(37500)) << r.file;
    Table<char16_t> names, values;
    // The two tables are filled in step: the value at i belongs to the name at i.
    DecodeMakerNote(exif, FindNoteOffset(file, *exif->FindItem(37500)), names, values);
    // Stays empty if no name matches, and then the comparison fails. If a name occurs twice, the
    // last one counts.
    std::string found;
    for (int i = 0; i < names.m_nCount; ++i)
      if (platform::Utf8(names.GetAt(i)) == r.name) found = platform::Utf8(values.GetAt(i));
    EXPECT_EQ(found, r.value) << r.file;
  }
}

}  // namespace
