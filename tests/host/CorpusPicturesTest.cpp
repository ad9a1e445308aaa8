// Pictures of others, beside what their makers say is in them.
#include <fstream>

#include "StandardDecoderTest.h"
#include "imaging/core/ConvertDIB.h"

namespace {

const std::filesystem::path kCorpus = CORPUS;

class CorpusPictures : public StandardDecoderTest {
 protected:
  void SetUp() override {
    if (!exists(kCorpus)) GTEST_SKIP() << "no sample files";
  }

  CDIBHandle Decode(const std::filesystem::path& file, DWORD flags) {
    CPicture picture(manager, file.filename(), tests::ReadText(file));
    return picture ? picture.Decode({.flags = flags}) : CDIBHandle();
  }
};

// Red, green, blue and alpha of all pixels, from the top down.
std::vector<int> ReadJson(const std::filesystem::path& file) {
  std::string text = tests::ReadText(file);
  std::replace_if(
      text.begin(), text.end(), [](char c) { return c < '0' || c > '9'; }, ' ');
  std::istringstream numbers(text);
  return {std::istream_iterator<int>(numbers), {}};
}

TEST_F(CorpusPictures, PngFilesAgreeWithTheirLists) {
  int compared = 0;
  for (auto& entry : std::filesystem::directory_iterator(kCorpus / "pngsuite/png")) {
    std::string name = entry.path().stem();
    SCOPED_TRACE(name);
    CDIBHandle dib = Decode(entry.path(), 0x04);
    bool isBroken = name[0] == 'x';
    ASSERT_EQ(!dib, isBroken);
    if (isBroken) continue;

    std::vector<int> expected = ReadJson(kCorpus / "pngsuite/json" / (name + ".json"));
    bool isDeep = name.ends_with("16");
    if (isDeep) std::for_each(expected.begin(), expected.end(), [](int& value) { value /= 257; });
    ASSERT_EQ(expected.size(), size_t{4} * dib->GetWidth() * dib->GetHeight());
    int worst = 0;
    for (int i = 0; i < dib->GetWidth() * dib->GetHeight(); ++i) {
      BYTE pixel[4];
      dib->GetPixelBGRA(pixel, i % dib->GetWidth(), i / dib->GetWidth());
      std::swap(pixel[0], pixel[2]);
      for (int part = 0; part < 4; ++part)
        worst = std::max(worst, std::abs(pixel[part] - expected[4 * i + part]));
    }
    EXPECT_LE(worst, isDeep ? 1 : 0);
    ++compared;
  }
  EXPECT_GT(compared, 150);
}

// The samples of a portable pixmap, from the top down.
std::vector<int> ReadPixmap(const std::filesystem::path& file) {
  std::ifstream in(file, std::ios::binary);
  std::vector<int> header;
  std::string line;
  std::getline(in, line);
  while (header.size() < 3 && std::getline(in, line)) {
    std::istringstream numbers(line[0] == '#' ? "" : line);
    header.insert(header.end(), std::istream_iterator<int>(numbers), {});
  }
  std::vector<int> samples;
  for (int byte; (byte = in.get()) != EOF;) samples.push_back(header[2] > 255 ? byte << 8 | in.get() : byte);
  return samples;
}

TEST_F(CorpusPictures, TiffFilesAgreeWithTheirPixmaps) {
  struct {
    const char *name, *pixmap;
    DIBPixelFormat format;  // that holds the samples as the pixmap does, but for their order
    int order[3];
  } rows[] = {
      {"minisblack-1c-8b", "minisblack-1c-8b.pgm", kFormatGrey8, {0}},
      {"rgb-3c-8b", "rgb-3c-8b.ppm", kFormat24, {2, 1, 0}},
      {"rgb-3c-16b", "rgb-3c-16b.ppm", kFormat64, {0, 1, 2}},
  };
  for (auto& r : rows) {
    SCOPED_TRACE(r.name);
    CDIBHandle dib =
        Decode(kCorpus / "tiff" / (std::string(r.name) + ".tiff"), r.format == kFormat64 ? 0x02 : 0);
    ASSERT_TRUE(dib);
    ASSERT_EQ(dib->GetPixelFormat(), r.format);
    std::vector<int> expected = ReadPixmap(kCorpus / "tiff" / r.pixmap), delivered;
    int parts = r.format == kFormatGrey8 ? 1 : 3;
    for (int y = dib->GetHeight() - 1; y >= 0; --y) {
      for (int x = 0; x < dib->GetWidth(); ++x) {
        for (int part = 0; part < parts; ++part) {
          const BYTE* row = dib->GetRow(y);
          delivered.push_back(r.format == kFormat64
                                  ? reinterpret_cast<const uint16_t*>(row)[4 * x + r.order[part]]
                                  : row[parts * x + r.order[part]]);
        }
      }
    }
    EXPECT_TRUE(delivered == expected);
  }
}

}  // namespace
