#include <dlfcn.h>

#include "develop/detail/CFAPattern.h"
#include "develop/render/RAWRenderParams.h"
#include "imaging/core/DIB.h"
#include "platform/GlobalMemory.h"
#include "tests/host/SmallDng.h"
#include "tests/host/StandardDecoderTest.h"

namespace {

class RawDecoder : public StandardDecoderTest {
 protected:
  RawDecoder() { EXPECT_TRUE(manager.RegisterPlugIn(kDecoderPlugIns, u"ID_Dravik.qpx")); }
};

struct Decoded {
  CDIBHandle image;
  IDP_RawDecodeInfoS info;  // its pointers last as long as the picture is open
};

Decoded Decode(CPicture& picture, const IDP_DecodeParamsS& params = {}) {
  IDP_DecodeResultS result{};
  EXPECT_EQ(picture.Decode(params, result), 0);
  if (!result.raw) return {};
  return {CDIBFactory::GetInstance()->CreateFromGlobal(result.dib, false), *result.raw};
}

const uint16_t* WordsAt(const CDIBHandle& image, int x, int y) {
  return reinterpret_cast<const uint16_t*>(image->GetRow(y)) + 4 * x;
}

TEST_F(RawDecoder, SamplesLieInTheWordsOfTheirColours) {
  const struct {
    const char* name;
    SmallDng file;
    SIZE page, stored;
    int rotation;
    bool isMirrored = false;
  } rows[] = {
      {"red first", {}, {48, 36}, {48, 36}, 0},
      {"mirrored", {.height = 35, .orientation = 2}, {48, 35}, {48, 35}, 180, true},
      {"mirrored on its side", {.pattern = "1021", .orientation = 7}, {36, 48}, {48, 36}, 270, true},
      {"green first, on its side", {.pattern = "1021", .orientation = 6}, {36, 48}, {48, 36}, 90},
      {"odd sides, upside down", {.width = 47, .height = 35, .orientation = 3}, {47, 35}, {47, 35}, 180},
      {"6 x 6",
       {.width = 50, .height = 40, .pattern = "121101010212121101101121212010101121", .patternSide = 6},
       {0, 0},
       {0, 0},
       0},
      {"6 x 6, mirrored",
       {.width = 50,
        .height = 40,
        .pattern = "121101010212121101101121212010101121",
        .patternSide = 6,
        .orientation = 4},
       {0, 0},
       {0, 0},
       0,
       true},
  };
  for (auto& row : rows) {
    SCOPED_TRACE(row.name);
    CPicture picture(manager, "a.dng", row.file.Write());
    ASSERT_TRUE(picture);
    const IDP_ImageInfoS page = picture.GetInfo();
    const Decoded decoded = Decode(picture);
    ASSERT_TRUE(decoded.image);
    const SIZE stored = decoded.image->GetSize();
    if (row.page.cx) {
      EXPECT_EQ((SIZE{static_cast<LONG>(page.width), static_cast<LONG>(page.height)}), row.page);
      EXPECT_EQ(stored, row.stored);
    } else {
      EXPECT_TRUE(stored.cx % 6 == 0 && stored.cy % 6 == 0 && stored.cx >= 42 && stored.cy >= 30);
    }
    EXPECT_EQ(decoded.info.rotation, row.rotation);
    EXPECT_NEAR(decoded.info.factors[0], 2, 1e-3);
    EXPECT_NEAR(decoded.info.factors[2], 1.25, 1e-3);
    EXPECT_EQ(decoded.info.factors[3], decoded.info.factors[1]);

    // The pattern tells the colour of each stored cell, and no other word holds anything.
    int wrong = 0;
    for (int y = 0; y < stored.cy; ++y) {
      for (int x = 0; x < stored.cx; ++x) {
        const uint16_t* words = WordsAt(decoded.image, x, y);
        for (int i = 0; i < 4; ++i)
          wrong += words[i] != 0 && i != cfa_colour_at(decoded.info.sensor.patternCode, y, x);
      }
    }
    EXPECT_EQ(wrong, 0);
    if (!row.page.cx) continue;
    const SmallDng& file = row.file;
    const int y = row.isMirrored ? 4 : stored.cy - 1 - 4;
    const int level = (file.SampleAt(5, y) - file.black) * 65535 / (file.white - file.black);
    EXPECT_EQ(WordsAt(decoded.image, 5, 4)[file.ColorAt(5, y)], level);
  }
}

TEST_F(RawDecoder, SmallPicturesTakeWholeCells) {
  const SmallDng file;
  CPicture picture(manager, "a.dng", file.Write());
  const Decoded half = Decode(picture, {.width = 24, .height = 18});
  ASSERT_TRUE(half.image);
  EXPECT_EQ(half.image->GetSize(), (SIZE{24, 18}));
  EXPECT_EQ(half.info.sensor.patternCode, 0u);
  EXPECT_EQ(half.info.sensor.halfSizeLevel, 1);
  EXPECT_EQ(Decode(picture, {.width = 25, .height = 18}).info.sensor.halfSizeLevel, 0);
}

TEST_F(RawDecoder, OblongPixelsGiveThePictureItsShape) {
  const struct {
    SmallDng file;
    SIZE page, small;
  } rows[] = {{{.pixelWidth = 3}, {72, 36}, {36, 18}},
              {{.orientation = 6, .pixelWidth = 1}, {72, 48}, {24, 36}},
              {{.orientation = 5, .pixelWidth = 1, .pixelHeight = 3}, {108, 48}, {24, 54}}};
  for (auto& row : rows) {
    SCOPED_TRACE(row.file.pixelWidth);
    CPicture picture(manager, "a.dng", row.file.Write());
    const IDP_ImageInfoS page = picture.GetInfo();
    EXPECT_EQ((SIZE{static_cast<LONG>(page.width), static_cast<LONG>(page.height)}), row.page);
    for (bool isSmall : {true, false, true}) {
      const Decoded decoded = Decode(picture, {.width = isSmall ? 20u : 0, .height = 10});
      ASSERT_TRUE(decoded.image);
      const SIZE size = decoded.image->GetSize(), whole = {row.page.cx, row.page.cy};
      if (isSmall)
        EXPECT_EQ(size, row.small);
      else
        EXPECT_EQ(size, decoded.info.rotation % 180 ? (SIZE{whole.cy, whole.cx}) : whole);
      EXPECT_EQ(decoded.info.sensor.halfSizeLevel, isSmall);
    }
  }
}

TEST_F(RawDecoder, OblongPixelsKeepTheirLevels) {
  const SmallDng file{.full = 200, .pixelWidth = 3};  // which most samples have
  CPicture picture(manager, "a.dng", file.Write());
  const Decoded decoded = Decode(picture);
  ASSERT_TRUE(decoded.image);
  for (int color = 0; color < 3; ++color) {
    std::vector<int> levels;
    for (int y = 0; y < decoded.image->GetHeight(); ++y)
      for (int x = 0; x < decoded.image->GetWidth(); ++x)
        levels.push_back(WordsAt(decoded.image, x, y)[color]);
    std::nth_element(levels.begin(), levels.begin() + levels.size() / 2, levels.end());
    EXPECT_NEAR(levels[levels.size() / 2], (file.full - file.black) * 65535 / (file.white - file.black), 2);
  }
}

TEST_F(RawDecoder, WhiteIsWhereTheSensorIsFull) {
  const struct {
    uint16_t full;
    int white;
  } rows[] = {{1012, 1012}, {1095, 1100}, {820, 1100}};  // the others: too few samples, and too dark
  for (auto& row : rows) {
    const SmallDng file{.full = row.full};
    CPicture picture(manager, "a.dng", file.Write());
    const Decoded decoded = Decode(picture);
    ASSERT_TRUE(decoded.image);
    int most = 0;
    for (int y = 0; y < file.height; ++y)
      most = std::max<int>(
          most, *std::max_element(WordsAt(decoded.image, 0, y), WordsAt(decoded.image, file.width, y)));
    EXPECT_EQ(most, (row.full - file.black) * 65535 / (row.white - file.black)) << row.full;
  }
}

TEST_F(RawDecoder, LeavesOtherPicturesToOthers) {
  for (const char* name : {"described.tif", "pages.tif", "colours.jpg", "deep.png"}) {
    CPicture picture(manager, "a.tif", ReadPicture(name));
    ASSERT_TRUE(picture) << name;
    EXPECT_NE(picture.GetInfo().formatId, FormatId("RAW ")) << name;
  }
  // Its pixels are few enough until they are made square.
  std::string stretched = SmallDng{.pixelWidth = 19}.Write();
  for (uint16_t side : {256, 257}) ReplaceEntry(stretched, side, {side, 4, 1, 8000});
  for (auto& damaged : {MakeGiantDng(), MakeCircle(), stretched}) {
    CPicture picture(manager, "a.dng", damaged);
    EXPECT_FALSE(picture && picture.GetInfo().formatId == FormatId("RAW "));
  }
  const std::string whole = SmallDng().Write();
  for (size_t length : {size_t{0}, size_t{9}, size_t{500}, whole.size() - 9}) {
    CPicture torn(manager, "a.dng", whole.substr(0, length));
    IDP_DecodeResultS result{};
    if (torn) torn.Decode(IDP_DecodeParamsS{}, result);
    if (result.dib) GlobalFree(result.dib);
  }
}

// Those that the raw library would start end the process where they can't.
TEST_F(RawDecoder, StartsNoThreadsAndLeavesTheHostItsOwn) {
  void* library = dlopen("libgomp.so.1", RTLD_NOW);
  ASSERT_TRUE(library);
  static const auto getCount = reinterpret_cast<int (*)()>(dlsym(library, "omp_get_max_threads"));
  reinterpret_cast<void (*)(int)>(dlsym(library, "omp_set_num_threads"))(3);
  for (const SmallDng& file : {SmallDng(), SmallDng{.pixelWidth = 3}}) {
    CPicture picture(manager, "a.dng", file.Write());
    int most = 0;
    const auto hear = [](void* context, int32_t, int32_t) {
      int& most = *static_cast<int*>(context);
      most = std::max(most, getCount());
      return 1;
    };
    EXPECT_TRUE(Decode(picture, {.progress = hear, .progressContext = &most}).image);
    EXPECT_EQ(most, 1);
    EXPECT_EQ(getCount(), 3);
  }
}

TEST_F(RawDecoder, StopsWhenAsked) {
  CPicture picture(manager, "a.dng", SmallDng().Write());
  IDP_DecodeResultS result{};
  EXPECT_EQ(picture.Decode({.progress = [](void*, int32_t, int32_t) { return 0; }}, result), -11);
  EXPECT_FALSE(result.dib);
  EXPECT_TRUE(Decode(picture).image) << "for whoever asks again";
}

}  // namespace
