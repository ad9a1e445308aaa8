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
  } rows[] = {
      {"red first", {}, {48, 36}, {48, 36}, 0},
      {"green first, on its side", {.pattern = "1021", .orientation = 6}, {36, 48}, {48, 36}, 90},
      {"odd sides, upside down", {.width = 47, .height = 35, .orientation = 3}, {47, 35}, {47, 35}, 180},
      {"6 x 6",
       {.width = 50, .height = 40, .pattern = "121101010212121101101121212010101121", .patternSide = 6},
       {0, 0},
       {0, 0},
       0},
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
    const int level = (file.SampleAt(5, stored.cy - 1 - 4) - file.black) * 65535 / (file.white - file.black);
    EXPECT_EQ(WordsAt(decoded.image, 5, 4)[file.ColorAt(5, stored.cy - 1 - 4)], level);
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

TEST_F(RawDecoder, LeavesOtherPicturesToOthers) {
  for (const char* name : {"described.tif", "pages.tif", "colours.jpg", "deep.png"}) {
    CPicture picture(manager, "a.tif", ReadPicture(name));
    ASSERT_TRUE(picture) << name;
    EXPECT_NE(picture.GetInfo().formatId, FormatId("RAW ")) << name;
  }
  const std::string whole = SmallDng().Write();
  for (size_t length : {size_t{0}, size_t{9}, size_t{500}, whole.size() - 9}) {
    CPicture torn(manager, "a.dng", whole.substr(0, length));
    IDP_DecodeResultS result{};
    if (torn) torn.Decode(IDP_DecodeParamsS{}, result);
    if (result.dib) GlobalFree(result.dib);
  }
}

TEST_F(RawDecoder, StopsWhenAsked) {
  CPicture picture(manager, "a.dng", SmallDng().Write());
  IDP_DecodeResultS result{};
  EXPECT_EQ(picture.Decode({.progress = [](void*, int32_t, int32_t) { return 0; }}, result), -11);
  EXPECT_FALSE(result.dib);
}

}  // namespace
