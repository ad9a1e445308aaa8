// Raw photos, opened as all photos are, beside the pictures that they were made from.
#include <cmath>
#include <cstring>

#include "SmallDng.h"
#include "StandardDecoderTest.h"
#include "host/program/HostPicture.h"
#include "images/Image.h"
#include "images/PageDecode.h"
#include "platform/files/Paths.h"

namespace {

const std::filesystem::path kPhotos = std::filesystem::path(CORPUS) / "raw";

// Raw settings sharpen unless they say otherwise.
constexpr std::u16string_view kUnsharpened =
    u"<command><name>Develop</name><parameters><int id=\"Sharpening.Active\">0</int></parameters></command>";

class CorpusRawPhotos : public StandardDecoderTest {
 protected:
  CorpusRawPhotos() { manager.RegisterPlugIn(kDecoderPlugIns, u"ID_Dravik.qpx"); }
  void SetUp() override {
    if (!exists(kPhotos)) GTEST_SKIP() << "no sample files";
  }
  static std::u16string PathOf(const char* name) {
    return platform::DrivePath(canonical(kPhotos / name).native());
  }
};

// Without the border, where the first lies at that place of the second.
double ComparePhotos(const CDIB& photo, const CDIB& truth, POINT place) {
  constexpr int kBorder = 16;
  double sum = 0;
  int count = 0;
  for (int y = kBorder; y < photo.GetHeight() - kBorder; ++y) {
    const auto *ours = photo.GetRow(photo.GetHeight() - 1 - y),
               *theirs = truth.GetRow(truth.GetHeight() - 1 - y - place.y) + 3 * place.x;
    for (int i = 3 * kBorder; i < 3 * (photo.GetWidth() - kBorder); ++i, ++count)
      sum += std::pow(ours[i] - theirs[i], 2);
  }
  return 10 * std::log10(255. * 255 * count / sum);
}

TEST_F(CorpusRawPhotos, ShowWhatTheCameraSaw) {
  const struct {
    const char* name;
    SIZE page, size;
    POINT place;  // of whole patterns of 6 x 6
    double psnr, smallPsnr;
  } rows[] = {{"flower-rggb.dng", {1452, 968}, {1452, 968}, {0, 0}, 38.7, 33},
              {"flower-gbrg.dng", {1452, 967}, {1452, 967}, {0, 0}, 38.7, 31},
              {"flower-6x6.dng", {1446, 966}, {1446, 966}, {2, 1}, 36.3, 27}};
  IImage truth(PathOf("flower.png").c_str());
  ASSERT_TRUE(truth.Decode({}));
  for (auto& row : rows) {
    SCOPED_TRACE(row.name);
    IImage image(PathOf(row.name).c_str());
    image.SetDevelopSettings(kUnsharpened.data(), static_cast<int>(kUnsharpened.size()));
    EXPECT_EQ((SIZE{static_cast<LONG>(image.GetPageWidth(0)), static_cast<LONG>(image.GetPageHeight(0))}),
              row.page);
    ASSERT_TRUE(image.Decode({})) << image.GetLastResult();
    const CDIBHandle whole = image.GetPageDisplayImage(0);
    ASSERT_EQ(whole->GetSize(), row.size);
    EXPECT_GT(ComparePhotos(*whole, *truth.GetPageDisplayImage(0), row.place), row.psnr);

    // The same in steps, and from memory.
    const std::string bytes = tests::ReadText(kPhotos / row.name);
    IImage inMemory(u"a.dng", reinterpret_cast<const BYTE*>(bytes.data()), static_cast<DWORD>(bytes.size()));
    inMemory.SetDevelopSettings(kUnsharpened.data(), static_cast<int>(kUnsharpened.size()));
    ASSERT_TRUE(inMemory.DecodeStart({}));
    while (!inMemory.IsDecodeComplete()) ASSERT_TRUE(inMemory.DecodeStep(1000));
    const CDIBHandle stepped = inMemory.GetPageDisplayImage(0);
    ASSERT_EQ(stepped->GetSize(), row.size);
    EXPECT_EQ(ComparePhotos(*stepped, *whole, {0, 0}), INFINITY);

    // Small ones take a shorter way.
    ASSERT_TRUE(image.Decode({.maxWidth = 484, .maxHeight = 484}));
    const CDIBHandle small = image.GetPageDisplayImage(0);
    ASSERT_TRUE(truth.Decode({.maxWidth = 484, .maxHeight = 484}));
    EXPECT_GT(ComparePhotos(*small, *truth.GetPageDisplayImage(0), {0, 0}), row.smallPsnr);
    ASSERT_TRUE(truth.Decode({}));
  }
}

// The host's own pictures of raw photos come from the packaged library.
TEST_F(CorpusRawPhotos, LookAsTheyDoInTheHostsWindow) {
  constexpr uint16_t kByte = 1, kShort = 3, kRational = 5;
  const std::string original = tests::ReadText(kPhotos / "flower-rggb.dng"), path = folder.path + "/a.dng";
  const auto behind = static_cast<uint32_t>(original.size());
  const struct {
    const char* name;
    uint16_t tag;
    DngEntry entry;
    double psnr;
  } rows[] = {{"of an unknown camera", 50721, {65000, kByte, 4, 0}, 40},
              {"with wide pixels", 50707, {50718, kRational, 2, behind}, 37},
              {"turned 2", 274, {274, kShort, 1, 2}, 35},
              {"turned 3", 274, {274, kShort, 1, 3}, 35},
              {"turned 4", 274, {274, kShort, 1, 4}, 35},
              {"turned 5", 274, {274, kShort, 1, 5}, 35},
              {"turned 6", 274, {274, kShort, 1, 6}, 35},
              {"turned 7", 274, {274, kShort, 1, 7}, 35},
              {"turned 8", 274, {274, kShort, 1, 8}, 35}};
  for (auto& row : rows) {
    SCOPED_TRACE(row.name);
    std::string file = original + std::string("\0\0\0\3\0\0\0\2\0\0\0\1\0\0\0\1", 16);
    ReplaceEntry(file, row.tag, row.entry);
    tests::WriteText(path, file);
    const Pixels host = CHostPicture(path).Decode({10000, 10000});
    IImage image(platform::DrivePath(path).c_str());
    image.SetDevelopSettings(kUnsharpened.data(), static_cast<int>(kUnsharpened.size()));
    ASSERT_TRUE(image.Decode({}));
    const CDIBHandle photo = image.GetPageDisplayImage(0);
    ASSERT_EQ(photo->GetSize(), (SIZE{host.width, host.height}));
    const CDIBHandle shown = CDIBFactory::GetInstance()->GetDIB(host.width, host.height, 24);
    for (int y = 0; y < host.height; ++y)
      std::memcpy(shown->GetRow(host.height - 1 - y), host.At(0, y), 3 * static_cast<size_t>(host.width));
    EXPECT_GT(ComparePhotos(*photo, *shown, {0, 0}), row.psnr);
  }
}

TEST_F(CorpusRawPhotos, ComeAsTheyAreAskedFor) {
  const struct {
    const char* name;
    IImageDecodeRequest request;
    SIZE size;
    DWORD bits;
  } rows[] = {{"deep", {.deep = true}, {1452, 967}, 64},
              {"deep and small", {.maxWidth = 700, .deep = true}, {726, 483}, 64},
              {"tiny", {.maxWidth = 1, .maxHeight = 1}, {1, 1}, 24},
              {"few colours, from the top", {.maxWidth = 300, .bitCount = 8, .topDown = true}, {300, 200}, 8},
              {"with alpha and a gamma", {.maxWidth = 300, .gamma = 1.4, .keepAlpha = true}, {300, 200}, 24},
              {"whole", {.maxWidth = 900, .fullSizeRaw = true}, {1452, 967}, 24},
              {"as the sensor has it", {.deep = true, .rawInfoWanted = true}, {967, 1452}, 64}};
  IImage image(PathOf("flower-gbrg.dng").c_str());
  for (auto& row : rows) {
    SCOPED_TRACE(row.name);
    ASSERT_TRUE(image.Decode(row.request));
    EXPECT_EQ(image.GetPageBestImage(0)->GetSize(), row.size);
    EXPECT_EQ(image.GetPageDecodedBitCount(0), row.bits);
    EXPECT_EQ(image.IsPageTurnedQuarter(0), !row.request.rawInfoWanted);
  }

  // Whoever stops gets no picture, whenever that is.
  static int calls, last;
  const IImageDecodeRequest request = {
      .maxWidth = 300, .progressCallback = [](void*, int32_t, int32_t) { return int32_t{calls++ != last}; }};
  bool wasStopped = true;
  for (last = 0; wasStopped; last += 9) {
    calls = 0;
    wasStopped = !image.Decode(request);
    EXPECT_EQ(wasStopped, calls > last) << last;
    EXPECT_EQ(image.GetPageBestImage(0).IsNull(), wasStopped) << last;
  }
  EXPECT_GT(last, 20);
}

// The lowest row of the chart holds six greys.
TEST_F(CorpusRawPhotos, GreysAreGrey) {
  IImage image(PathOf("Canon_PowerShot_S40.crw").c_str());
  ASSERT_TRUE(image.Decode({}));
  const CDIBHandle photo = image.GetPageDisplayImage(0);
  ASSERT_EQ(photo->GetSize(), (SIZE{2312, 1720}));
  constexpr int kGreys[] = {200, 172, 140, 105, 74, 44};
  for (int i = 0; i < 6; ++i) {
    double sum[3] = {};
    for (int y = 0; y < 60; ++y)
      for (int x = 0; x < 180; ++x)
        sum[x % 3] += photo->GetRow(photo->GetHeight() - 1 - 1250 - y)[3 * (350 + 310 * i) + x] / 3600.;
    for (double level : sum) EXPECT_NEAR(level, kGreys[i], 10) << i;
  }
}

}  // namespace
