/*
 * Checks composited pictures against references made another way: a model that blends pixel by
 * pixel, a plain paste, or a run on one worker. For the model, CheckAllModes composites into a
 * copy of the base, then hands the untouched base pixel, the source pixel and both mask values to
 * BlendOne and expects the same result. Other tests cover clipping, refused combinations, colour
 * tables, progress reports and overlap. Rows are stored bottom up while positions count from the
 * top, so the checks convert between the two.
 */
#include "imaging/compositing/Compositor.h"

#include "imaging/core/Pixels.h"
#include "imaging/processing/FillCopy.h"
#include "platform/threads/ThreadPool.h"
#include "tests/imaging/ImagingTest.h"

namespace {

// The worker limit outlives a test, so it is noted on construction and put back in the destructor,
// which runs after a failed assertion too. Otherwise the 8 workers of the thread test would stay
// in force.
struct Compositor : ImagingTest {
  ~Compositor() override { platform::SetMaxWorkers(threads); }
  const int threads = platform::GetMaxWorkers();
};

constexpr DIBShape kGrey16 = {.width = 40, .height = 23, .bits = 16, .grey16 = true};

// Half of the alphas are full, and the levels don't repeat from row to row.
CDIBHandle MakePicture(DIBShape shape, int seed) {
  CDIBHandle picture = MakePattern(shape);
  for (int y = 0; y < shape.height; ++y) {
    const int length = (shape.width * shape.bits + 7) / 8;
    // The seed makes pictures of one shape differ. The product is cut to a byte: seed 11 at i = 6,
    // y = 5 gives 11 * 27 = 297, which becomes 41.
    for (int i = 0; i < length; ++i) picture->GetRow(y)[i] ^= static_cast<BYTE>(seed * (i / 3 + y * y));
    for (int x = y % 2; x < shape.width; x += 2) {
      if (shape.bits == 32) PixelRow<Bgra32>(*picture, y)[x].alpha = 255;
      if (shape.bits == 64) PixelRow<Rgba64>(*picture, y)[x].alpha = 65535;
    }
  }
  return picture;
}

// Full, empty and all between.
CDIBHandle MakeMask(DIBShape shape, int seed) {
  CDIBHandle mask = MakePicture(shape, seed);
  for (int y = 0; y < shape.height; ++y) {
    const int pixelBytes = shape.bits / 8;
    // Pixels 0 to 2 become empty and 20 to 28 full. The shape needs whole bytes per pixel and a
    // width of at least 29, or the second run would go past the row.
    std::memset(mask->GetRow(y), 0, 3 * pixelBytes);
    std::memset(mask->GetRow(y) + 20 * pixelBytes, 255, 9 * pixelBytes);
  }
  return mask;
}

// What a single pixel becomes, by the rules for one pixel.
template <class Pixel>
void BlendOne(Pixel& to, const Pixel& from, const CompositeParams& params, int64_t fromMask, int64_t toMask) {
  constexpr int64_t full = kFull<Pixel>;
  constexpr int channels = sizeof(Pixel) / sizeof(typename Pixel::Channel);
  constexpr bool isDeep = full > 255;
  auto* below = reinterpret_cast<typename Pixel::Channel*>(&to);
  auto* above = reinterpret_cast<const typename Pixel::Channel*>(&from);
  // Percent becomes a channel level, cut down: 61 gives 61 * 255 / 100 = 155 for 8 bits and 39976
  // for 16.
  const int64_t opacity = params.opacity * full / 100;
  // A negative value means that there is no such mask. Two masks are multiplied and shifted by the
  // channel's width, so two full 8-bit masks give 255 * 255 >> 8 = 254; 8-bit greys divide by 255
  // and round instead, which keeps 255.
  int64_t mask = fromMask < 0 ? toMask : toMask < 0 ? fromMask : fromMask * toMask >> 8 * sizeof(*below);
  if (channels == 1 && !isDeep && fromMask >= 0 && toMask >= 0)
    mask = std::lrint(fromMask * (toMask / 255.0));
  if (mask < 0) mask = full;
  const bool isMaskedCopy =
      params.opacity == 100 && params.blendMode == BlendMode::Normal && toMask < 0 && fromMask >= 0;
  if (isMaskedCopy && channels == 1) {
    // The shift divides by 65536, so a full 16-bit mask moves 0 towards 100 by 100 * 65535 >> 16 =
    // 99. 8-bit greys divide by 255 and arrive exactly.
    const int64_t change = (*above - *below) * mask;
    *below += isDeep ? change >> 16 : std::lrint(static_cast<float>(change) / 255);
    return;
  }
  // The source's alpha comes along here, even under KeepAlpha.
  if (isMaskedCopy && isDeep && mask == full && params.alphaHandling == AlphaHandling::KeepAlpha) {
    to = from;
    return;
  }
  // Single channels round while the others cut off: mask 100 at opacity 155 makes 15500 / 255 =
  // 60.78, so 61 for a grey and 60 for a colour.
  const int strength =
      channels == 1 ? std::lrint(static_cast<double>(mask * opacity) / full) : mask * opacity / full;
  if (strength == 0) return;
  if constexpr (isDeep) {
    if (params.blendMode == BlendMode::Normal)
      return BlendNormalPixel16(below, above, strength, channels, params.alphaHandling);
    BlendPixelAlpha16(below, above, strength, params.blendMode, channels, params.alphaHandling);
  } else {
    if (params.blendMode == BlendMode::Normal)
      return BlendNormalPixel8(below, above, strength, channels, params.alphaHandling);
    BlendPixelAlpha8(below, above, strength, params.blendMode, channels, params.alphaHandling,
                     channels == 3 ? params.modeWeight : nullptr);
  }
}

// Returns void because ASSERT_TRUE needs that: a failure ends the check of this pixel type, and
// the caller goes on to the next. Target pixels beside the source are checked too and have to stay
// as they were.
template <class Pixel>
void CheckAllModes(DIBShape shape, DIBShape maskShape) {
  SCOPED_TRACE(shape.bits);
  // The source is 1047 by 6 on a base of 1050 by 4. Laid at x = 5 it loses its last 2 columns, and
  // it sticks out by one row above and below, so cropping is tested along with blending.
  shape.width = maskShape.width = 1050, shape.height = maskShape.height = 4;
  const CDIBHandle base = MakePicture(shape, 5), toMask = MakeMask(maskShape, 3);
  shape.width = maskShape.width = 1047, shape.height = maskShape.height = 6;
  const CDIBHandle top = MakePicture(shape, 11), fromMask = MakeMask(maskShape, 7);
  const int32_t weight = 90;
  auto valueAt = [](const CDIBHandle& mask, int x, int y) -> int64_t {
    if (!mask) return -1;
    return kFull<Pixel> > 255 ? PixelRow<Grey16>(*mask, y)[x].grey : mask->GetRow(y)[x];
  };
  for (uint32_t mode = 0; mode <= 17; ++mode) {
    if (BlendMode{mode} == BlendMode::Dissolve || (kFull < Pixel >> 255 && mode > 15)) continue;
    // The case number is read in parts: alpha handling, source mask, target mask, opacity. So 21 =
    // 16 + 4 + 1 means handling 1, a source mask, no target mask and 100 percent.
    for (int i = 0; i < 4 * 4 * 2; ++i) {
      const CompositeParams params = {.alphaHandling = AlphaHandling{i % 4u},
                                      .x = 5,
                                      .y = -1,
                                      .blendMode = mode == 17 ? BlendMode::Normal : BlendMode{mode},
                                      .opacity = i / 16 ? 100u : 61u,
                                      .modeWeight = &weight};
      const CDIBHandle none, &showing = i / 4 % 2 ? fromMask : none, &taking = i / 8 % 2 ? toMask : none;
      CDIBHandle result = CDIBFactory::GetInstance()->CopyDIB(base);
      ASSERT_TRUE(CompositeImages(result, taking, top, showing, params));
      if (params.opacity == 100 && !showing && !taking && params.blendMode == BlendMode::Normal)
        continue;  // whole pixels
      for (int y = 0; y < 4; ++y) {
        for (int x = 0; x < 1050; ++x) {
          Pixel expected = PixelRow<Pixel>(*base, y)[x];
          // y = -1 counts from the top, so the source's lowest row lies at 4 - (-1) - 6 = -1 and
          // row 0 of the target meets source row 1.
          const int sourceX = x - 5, sourceY = y - (4 + 1 - 6);
          if (sourceX >= 0 && sourceX < 1047 && sourceY >= 0) {
            BlendOne(expected, PixelRow<Pixel>(*top, sourceY)[sourceX], params,
                     valueAt(showing, sourceX, sourceY), valueAt(taking, x, y));
          }
          ASSERT_TRUE(expected == PixelRow<Pixel>(*result, y)[x])
              << "mode " << mode << ", case " << i << " at " << x << ", " << y;
        }
      }
    }
  }
}

TEST_F(Compositor, RowsAreBlendedLikeSinglePixels) {
  CheckAllModes<Grey8>({.bits = 8}, {.bits = 8});
  CheckAllModes<Bgr24>({.bits = 24}, {.bits = 8});
  CheckAllModes<Bgra32>({.bits = 32}, {.bits = 8});
  CheckAllModes<Grey16>(kGrey16, kGrey16);
  CheckAllModes<Rgba64>({.bits = 64}, kGrey16);
}

// PasteImageAt gives the reference. The places run from the corner to the ends of the integer
// range, where adding a width would overflow. The third clip ends before it begins and must let
// nothing through.
TEST_F(Compositor, AnOpaquePictureIsCopiedWhereItLies) {
  const RECT clips[] = {
      {0, 0, 10, 10}, {-5, -5, 100, 7}, {30, 20, 5, 5}, {INT32_MIN, INT32_MIN, INT32_MAX, INT32_MAX}};
  const POINT places[] = {
      {0, 0}, {7, -1}, {-30, 20}, {40, 0}, {INT32_MAX, INT32_MIN}, {INT32_MIN, INT32_MAX}};
  for (int bits : {1, 4, 8, 16, 24, 32, 64}) {
    const CDIBHandle base = MakePicture({.width = 40, .height = 23, .bits = bits}, 3),
                     top = MakePicture({.width = 35, .height = 30, .bits = bits}, 7);
    for (POINT place : places) {
      SCOPED_TRACE(testing::Message() << bits << " bits at " << place.x << ", " << place.y);
      // Any opacity above 100 has to count as 100. This one would be negative as a signed 32-bit
      // number.
      CompositeParams params = {.x = place.x, .y = place.y, .opacity = 4000000000u};
      CDIBHandle result = CompositeToNewImage(base, {}, top, {}, params), pasted = factory->CopyDIB(base);
      PasteImageAt(pasted, top, place);
      ASSERT_TRUE(result);
      EXPECT_TRUE(SamePixels(result, pasted));
      // Pixels of 1 and 4 bits share bytes, which the bytewise comparison below can't tell apart.
      if (bits < 8) continue;
      for (const RECT& clip : clips) {
        params.clip = &clip;
        result = CompositeToNewImage(base, {}, top, {}, params);
        for (int y = 0; y < 23; ++y) {
          for (int x = 0; x < 40; ++x) {
            const bool isInside = x >= clip.left && x < clip.right && y >= clip.top && y < clip.bottom;
            ASSERT_EQ(std::memcmp(result->GetRow(22 - y) + x * bits / 8,
                                  (isInside ? pasted : base)->GetRow(22 - y) + x * bits / 8, bits / 8),
                      0);
          }
        }
      }
    }
  }
}

// The picture has to be the same however the work is shared out, so the pixels that Dissolve picks
// can't hang on which worker comes first. The last check makes sure that something was laid at
// all.
TEST_F(Compositor, ThreadsDontShowInThePicture) {
  const CDIBHandle base = MakePicture({.width = 600, .height = 500, .bits = 32}, 3),
                   top = MakePicture({.width = 600, .height = 500, .bits = 32}, 7);
  for (BlendMode mode : {BlendMode::Dissolve, BlendMode::Screen}) {
    const CompositeParams params = {.blendMode = mode, .opacity = 50};
    platform::SetMaxWorkers(1);
    CDIBHandle alone = CompositeToNewImage(base, {}, top, {}, params);
    platform::SetMaxWorkers(8);
    EXPECT_TRUE(SamePixels(alone, CompositeToNewImage(base, {}, top, {}, params)));
    EXPECT_FALSE(SamePixels(alone, base));
  }
}

// A refusal must leave the target as it was, which is checked against a copy taken just before the
// call. Some rows share a picture, so a change made by one would carry over to the next.
TEST_F(Compositor, RefusesWhatDoesntSuit) {
  auto make = [](int bits, int width = 9, bool grey16 = false) {
    return MakePattern({.width = width, .height = 9, .bits = bits, .grey16 = grey16});
  };
  const RGBQUAD colors[] = {{0, 0, 255, 0}, {0, 255, 0, 0}};
  CDIBHandle table = NewDIB({.width = 9, .height = 9, .bits = 8, .colors = 2, .palette = colors});
  FillDIB(table, 0, 0);
  const CDIBHandle grey16 = make(16, 9, true), soft = make(8);
  CDIBHandle hard = make(8);
  // With just 0 and 255 a pixel is either taken or left, so no mixed colour arises that the table
  // might lack.
  for (int y = 0; y < 9; ++y)
    for (int x = 0; x < 9; ++x) hard->GetRow(y)[x] = x % 2 ? 255 : 0;
  struct {
    const char* name;
    CDIBHandle to, toMask, from, fromMask;
    bool works;
    uint32_t opacity = 100;
  } rows[] = {{"nothing to lay", make(24), {}, {}, {}, false},
              {"nothing below", {}, {}, make(24), {}, false},
              {"24 on 32 bits", make(32), {}, make(24), {}, false},
              {"narrow mask", make(24), {}, make(24), make(8, 8), false},
              {"8-bit mask of 64 bits", make(64), {}, make(64), soft, false},
              {"16-bit mask of 24 bits", make(24), grey16, make(24), {}, false},
              {"masks of two depths", make(64), grey16, make(64), soft, false},
              {"masks that suit", make(64), grey16, make(64), grey16, true},
              {"greys on 5-5-5", make(16), {}, grey16, {}, false},
              {"5-5-5", make(16), {}, make(16), {}, true},
              {"half of 5-5-5", make(16), {}, make(16), {}, false, 50},
              {"masked 5-5-5", make(16), {}, make(16), soft, false},
              {"half of a colour table", table, {}, table, {}, false, 50},
              {"colour table through a soft mask", table, {}, table, soft, false},
              {"colour table through a hard mask", table, {}, table, hard, true}};
  for (auto& r : rows) {
    SCOPED_TRACE(r.name);
    CDIBHandle before = r.to ? factory->CopyDIB(r.to) : CDIBHandle();
    EXPECT_EQ(CompositeImages(r.to, r.toMask, r.from, r.fromMask, {.opacity = r.opacity}), r.works);
    EXPECT_TRUE(r.works || !r.to || SamePixels(r.to, before));
  }
}

// Tables in all orders: short ones, white first as in scans, and colours.
TEST_F(Compositor, ASourceGetsTheColoursOfTheTable) {
  const RGBQUAD black = {0, 0, 0, 0}, white = {255, 255, 255, 0}, red = {0, 0, 255, 0}, blue = {255, 0, 0, 0},
                grey = {128, 128, 128, 0};
  struct {
    const char* name;
    int bits;
    std::vector<RGBQUAD> colors;
  } rows[] = {{"white first", 1, {white, black}},       {"colours", 1, {blue, red}},
              {"short greys", 4, {white, grey, black}}, {"colours", 4, {black, red, white}},
              {"short greys", 8, {white, black}},       {"colours", 8, {black, white, blue, red}}};
  for (auto& r : rows) {
    SCOPED_TRACE(testing::Message() << r.name << ", " << r.bits << " bits");
    CDIBHandle to = NewDIB({.width = 9,
                            .height = 2,
                            .bits = r.bits,
                            .colors = static_cast<int>(r.colors.size()),
                            .palette = r.colors.data()});
    for (int y = 0; y < 2; ++y) std::memset(to->GetRow(y), 0, to->GetStride());
    // The result must show the colour itself, so its index has to be found in this very table:
    // with white first, black is stored as 1, not 0.
    for (const RGBQUAD& color : r.colors) {
      CDIBHandle from = NewDIB({.width = 9, .height = 2});
      FillDIB(from, RGB(color.rgbRed, color.rgbGreen, color.rgbBlue), 0);
      for (const CDIBHandle& result :
           {CompositeToNewImage(to, {}, from, {}, {}), PasteToNewImage(to, from, {})}) {
        ASSERT_TRUE(result);
        BYTE shown[3] = {};
        result->GetPixelColor(shown, 7, 1);
        EXPECT_EQ(RGB(shown[2], shown[1], shown[0]), RGB(color.rgbRed, color.rgbGreen, color.rgbBlue));
      }
      // Another table of the same format.
      CDIBHandle other = NewDIB({.width = 9, .height = 2, .bits = r.bits, .colors = 1, .palette = &color});
      // The colour has index 0 here but may stand elsewhere in the target's table. Copying the
      // index of black into a table with white first would show white.
      for (int y = 0; y < 2; ++y) std::memset(other->GetRow(y), 0, other->GetStride());
      CDIBHandle result = CompositeToNewImage(to, {}, other, {}, {});
      ASSERT_TRUE(result);
      BYTE shown[3] = {};
      result->GetPixelColor(shown, 7, 1);
      EXPECT_EQ(RGB(shown[2], shown[1], shown[0]), RGB(color.rgbRed, color.rgbGreen, color.rgbBlue));
    }
  }
}

// The scan's table runs backwards, so mixing has to go by colour: 200 * 100 >> 8 = 78 is stored as
// 177, while multiplying the raw 55 would give 21. The source is 3 wide, so the fourth pixel stays
// 55.
TEST_F(Compositor, GreysMixByTheirBrightness) {
  CDIBHandle scan = NewDIB({.width = 4, .height = 1, .bits = 8});
  std::memset(scan->GetRow(0), 55, 4);
  for (int i = 0; i < 256; ++i) std::memset(&scan->GetPalette()[i], 255 - i, 3);  // 55 is a grey of 200
  CDIBHandle top = NewDIB({.width = 3, .height = 1, .bits = 8});
  std::memset(top->GetRow(0), 100, 3);
  ASSERT_TRUE(CompositeImages(scan, {}, top, {}, {.blendMode = BlendMode::Multiply}));
  EXPECT_EQ(scan->GetRow(0)[0], 255 - (200 * 100 >> 8));
  EXPECT_EQ(scan->GetRow(0)[3], 55);
}

// CompositeImages refuses an 8-bit mask on 64-bit pictures, but CompositeToNewImage has to take
// one. Its 255 must count as the full 65535 for the result to equal the source; 255 << 8 falls
// short at 65280.
TEST_F(Compositor, MasksOf8BitsServeFor16) {
  const CDIBHandle base = MakePicture({.width = 9, .height = 9, .bits = 64}, 3),
                   top = MakePicture({.width = 9, .height = 9, .bits = 64}, 7);
  CDIBHandle mask = NewDIB({.width = 9, .height = 9, .bits = 8});
  FillDIB(mask, RGB(255, 255, 255), 0);
  EXPECT_TRUE(SamePixels(CompositeToNewImage(base, {}, top, mask, {}), top));
  EXPECT_TRUE(CompositeToNewImage(base, {}, top, {}, {.opacity = 50}));
  // And a source of another depth is no hindrance.
  EXPECT_TRUE(CompositeWithMask(base, {}, MakePicture({.width = 3, .height = 3, .bits = 24}, 1), {}, {}));
}

// Progress counts the 100 rows of the source, not the 200 of the base, with a report after the
// first row and after every tenth from there. Returning 1 goes on; 0 makes the one call return
// false and the other an empty handle.
TEST_F(Compositor, TellsOfFinishedRowsAndStops) {
  const CDIBHandle base = MakePicture({.width = 9, .height = 200, .bits = 32}, 3),
                   top = MakePicture({.width = 9, .height = 100, .bits = 32}, 7);
  std::vector<int> reports;
  auto listen = [](void* context, int32_t done, int32_t total) {
    EXPECT_EQ(total, 100);
    static_cast<std::vector<int>*>(context)->push_back(done);
    return int32_t{1};
  };
  EXPECT_TRUE(CompositeImages(base, {}, top, {}, {.opacity = 50}, {listen, &reports}));
  EXPECT_EQ(reports, (std::vector<int>{1, 11, 21, 31, 41, 51, 61, 71, 81, 91}));
  auto stop = [](void*, int32_t, int32_t) { return int32_t{0}; };
  EXPECT_FALSE(CompositeImages(base, {}, top, {}, {.opacity = 50}, {stop, &reports}));
  EXPECT_TRUE(CompositeToNewImage(base, {}, top, {}, {.opacity = 50}, {stop, &reports}).IsNull());
}

// Source and target share memory: with an offset of 1, a pixel written early could be read later
// as source and smear across the picture. The reference avoids this by pasting from a separate
// copy.
TEST_F(Compositor, APictureCanBeLaidOntoItself) {
  const CDIBHandle picture = MakePicture({.width = 300, .height = 300, .bits = 24}, 3),
                   before = factory->CopyDIB(picture);
  ASSERT_TRUE(CompositeImages(picture, {}, picture, {}, {.x = 1, .y = 1}));
  PasteImageAt(before, factory->CopyDIB(before), {1, 1});
  EXPECT_TRUE(SamePixels(picture, before));
}

}  // namespace
