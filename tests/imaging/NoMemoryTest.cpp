/*
 * Repeats image operations with more and more memory blocks allowed, until one succeeds or doesn't
 * use them all up. `t_blocksLeft` holds how many are still allowed; it is set right before the
 * call and lifted to INT32_MAX right after it, so that the checks and their messages get their
 * memory. Where a block is refused, an operation may return an empty handle or a complete picture,
 * but nothing in between. The complete ones are compared with a result made without a limit.
 */
#include <fstream>
#include <functional>

#include "develop/render/DevelopProcessor.h"
#include "develop/retouch/DrawingInstruction.h"
#include "filters/geometry/Warps.h"
#include "filters/tone/PointFilters.h"
#include "foundation/FeatureTable.h"
#include "imaging/conversion/ConvertDIB.h"
#include "imaging/processing/FlipRotate.h"
#include "imaging/processing/RunLengthBlur.h"
#include "imaging/processing/SoftenSharpen.h"
#include "imaging/processing/SquaredTentBlur.h"
#include "imaging/processing/ToneLevels.h"
#include "imaging/scaling/ResampleDIB.h"
#include "imaging/scaling/ScaleDIB.h"
#include "platform/files/Paths.h"
#include "platform/gdi/DeviceContexts.h"
#include "tests/MissingMemory.h"
#include "tests/TempFolder.h"
#include "tests/imaging/ImagingTest.h"

namespace {

using NoMemory = ImagingTest;

TEST_F(NoMemory, RequestsFailWhicheverBlockIsMissing) {
  tests::TempFolder folder;
  // Eight UTF-16 units make 16 bytes of head; the 16 digits written behind them are the content,
  // enough for 4 x 4 pixels of 8 bits.
  std::u16string head = u"4;4;8;4;";
  std::ofstream(folder.path + "/swap", std::ios::binary)
      .write(reinterpret_cast<const char*>(head.data()), 16)
      .write("0123456789012345", 16);
  std::u16string swap = platform::DrivePath(folder.path + "/swap");

  CDIBHandle image = MakePattern({.width = 5, .height = 4}), alpha = MakePattern({5, 4, 32});
  auto* header = reinterpret_cast<BITMAPINFOHEADER*>(new BYTE[44]());
  *header = {.biSize = 40, .biWidth = 4, .biHeight = 2, .biPlanes = 1, .biBitCount = 24};
  // What is handed in stays the caller's as long as the request fails, and is taken over by the last one.
  struct {
    const char* name;
    // Captured blocks are allocated once, while the table is built and no limit holds, so all
    // tries of a row hand in the same one. Four pixels of 24 bits take 12 bytes, which makes 48
    // for four rows and 24 for two.
    std::function<CDIBHandle()> request;
  } rows[] = {
      {"new",
       [&] {
         return NewDIB({4, 4});
       }},
      {"on memory", [&, m = new BYTE[48]()] { return factory->GetDIB(4, 4, 24, 0, nullptr, m); }},
      {"header and memory", [&, m = new BYTE[24]()] { return factory->GetDIBForMemory(header, m); }},
      {"view",
       [&] {
         return factory->GetViewDIB({4, 4}, image, 0);
       }},
      {"packed", [&, b = image->CopyToGlobal()] { return factory->CreateFromGlobal(b, false); }},
      {"packed, 32 bits", [&, b = alpha->CopyToGlobal()] { return factory->CreateFromGlobal(b, false); }},
      {"section", [&, b = image->CreateDIBSection()] { return factory->CreateFromHBITMAP(b); }},
      {"file", [&] { return factory->ReadDIBFromDisk(swap, true); }},
      {"copy", [&] { return factory->CopyDIB(image); }},
  };
  for (auto& r : rows) {
    CDIBHandle result;
    int blocks = -1;
    // Begins with no block at all and allows one more with each failure, up to 99.
    while (!result && ++blocks < 100) {
      // Cleared for each try, so that an earlier failure can't be taken for one of this call when
      // the flag is compared with the result.
      factory->ClearAllocationFailed();
      t_blocksLeft = blocks;
      result = r.request();
      t_blocksLeft = INT32_MAX;
      EXPECT_EQ(factory->HasAllocationFailed(), !result) << r.name << ", block " << blocks;
    }
    // The count must be above 0: a request that succeeds without a single block would not have
    // been tested at all.
    EXPECT_TRUE(result && blocks > 0) << r.name;
  }
}

// Whichever block is missing: there is no picture, or the right one.
TEST_F(NoMemory, NothingIsHalfDone) {
  const CDIBHandle image = MakePattern({.width = 64, .height = 64}),
                   high = MakePattern({.width = 64, .height = 64, .bits = 16});
  const CDIBHandle greys = MakePattern({.width = 9, .height = 9, .bits = 8}), wide = MakePattern({9, 9, 64});
  // These methods fill a picture made beforehand and report success, so a failure is turned into
  // an empty handle here, as the other rows give it.
  auto blur = [](auto method, const CDIBHandle& source) {
    CDIBHandle result = NewDIB(source->GetShape());
    return result && method(source, result, 3, {}) ? result : CDIBHandle();
  };
  auto levels = [](const CDIBHandle& source) { return ApplyLevelsRGBDIB(source, {}, {}, {}); };
  auto tones = [](const CDIBHandle& source) { return ApplyToneDIB(source, {}); };
  const CDIBHandle clear = MakePattern({.width = 64, .height = 64, .bits = 32});
  CSolarize filter;
  CSolarizeParams params;
  CSwirl swirl;
  CSwirlParams swirlParams({.m_nTwist = 150});
  // The setting isn't tied to the fixture, so it is put back to 0 after the last row.
  SetFeatureEnabled(kFilterAlpha, 1);
  const struct {
    const char* name;
    std::function<CDIBHandle()> make;
  } rows[] = {
      {"turned", [&] { return RotateDIBRightAngle(image, 90); }},
      {"mirrored", [&] { return FlipMirrorDIB(image, true, true); }},
      {"smoothed", [&] { return blur(IP_SquaredTentBlur8, greys); }},
      {"smoothed, 16 bits", [&] { return blur(IP_SquaredTentBlur16, wide); }},
      {"blurred", [&] { return blur(IP_GaussianBlur8, greys); }},
      {"blurred, 16 bits", [&] { return blur(IP_GaussianBlur16, wide); }},
      {"softened", [&] { return blur(IP_Soften24, image); }},
      {"sharpened, 16 bits", [&] { return blur(IP_Sharpen64, wide); }},
      {"levels", [&] { return levels(image); }},
      {"levels, 16 bits", [&] { return levels(wide); }},
      {"tones", [&] { return tones(greys); }},
      {"small",
       [&] {
         return ScaleDIBFast(image, {20, 20}, true);
       }},
      {"small greys",
       [&] {
         return ScaleDIBFast(greys, {5, 5}, false);
       }},
      {"large",
       [&] {
         return ScaleDIBFast(greys, {20, 20}, true);
       }},
      {"resampled",
       [&] {
         return ResampleDIB(wide, {5, 20}, kResizeResample);
       }},
      {"with a palette",
       [&] { return ConvertDIBToFormat(image, kFormatPalette8, nullptr, nullptr, nullptr, 16); }},
      {"as greys", [&] { return ConvertDIBToFormat(wide, kFormatGrey8); }},
      {"filtered in strips", [&] { return filter.Run(image, &params); }},
      {"filtered in another format", [&] { return filter.Run(high, &params); }},
      {"transparent", [&] { return filter.Run(clear, &params); }},
      {"transparent, and moved", [&] { return swirl.Run(clear, &swirlParams); }},
  };
  for (auto& row : rows) {
    const CDIBHandle expected = row.make();
    ASSERT_TRUE(expected) << row.name;
    for (int blocks = 0; blocks < 500; ++blocks) {
      CDIBHandle result;
      bool hasThrown = false;
      t_blocksLeft = blocks;
      // Caught here so that the limit is lifted before anything is reported. An exception still
      // fails the test, since callers are to get an empty handle.
      try {
        result = row.make();
      } catch (const std::bad_alloc&) {
        hasThrown = true;
      }
      // Has to be read before the limit is lifted. A run that uses up exactly what it was allowed
      // leaves 0 and counts as too short, which costs one more round but never ends the loop
      // early.
      const bool wasEnough = t_blocksLeft > 0;
      t_blocksLeft = INT32_MAX;
      EXPECT_FALSE(hasThrown) << row.name << ", block " << blocks;
      EXPECT_TRUE(!result || SamePixels(result, expected)) << row.name << ", block " << blocks;
      if (wasEnough) break;
      // Reached only when the blocks were used up; in the last round that means that no run had
      // enough of them.
      EXPECT_LT(blocks, 499) << row.name;
    }
  }
  SetFeatureEnabled(kFilterAlpha, 0);
}

// Masks that are turned along, strokes and edges aren't left out unseen, though there is memory behind them.
TEST_F(NoMemory, DevelopmentsAreWholeOrFail) {
  CRepairToolInstructions stroke;
  stroke.Tool = 1, stroke.Size = 0.06F, stroke.Feather = 0.2F;
  stroke.SourcePoint = {0.3F, 0.3F}, stroke.TargetPoint = {0.7F, 0.6F}, stroke.Points = {{0.7F, 0.6F}};
  CDevelopParams painted, fringed;
  painted.TuningBrushes.Active = 1;
  painted.TuningBrushes.SetEntry(0, MakePattern({.width = 9, .height = 9, .bits = 8}), {.Exposure = 1}, 1, 1);
  painted.Rotation = {.Active = 1, .Rotate90 = 1};
  painted.CloneHeal.Active = 1, painted.CloneHeal.Strokes = {stroke.Serialize()};
  painted.Sharpening = {.Active = 1, .Amount = 80, .MaskAmount = 30};
  fringed.ChromaticAberration = {.bActive = 1, .nDefringeStrength = 70, .nDefringeRadius = 3};
  // The 24-bit picture goes with the brush, the rotation, the strokes and the sharpening, the
  // 64-bit one with the raw path and the defringing.
  for (bool isRaw : {false, true}) {
    const CDIBHandle image = MakePattern({.width = 40, .height = 30, .bits = isRaw ? 64 : 24});
    DevelopRenderRequest request;
    request.rawPath = isRaw, request.rawInfo.whiteLevel = 65535;
    bool isWhole = false;
    const auto develop = [&](int blocks) {
      // Each run has a new processor, so that nothing kept from an earlier one can hide a refused
      // block. It is made before the limit holds, which leaves only Run under test.
      const auto processor = std::make_unique<CDevelopProcessor>();
      processor->SetRenderRequest(request);
      // Here a single block is refused and later ones are granted, so the processor could carry on
      // without the step that needed it.
      t_isOneMissing = true, t_blocksLeft = blocks;
      const CDIBHandle result = processor->Run(image, isRaw ? &fringed : &painted);
      isWhole = t_blocksLeft > 0;
      t_isOneMissing = false, t_blocksLeft = INT32_MAX;
      return result;
    };
    const CDIBHandle expected = develop(INT32_MAX);
    ASSERT_TRUE(expected) << isRaw;
    // The run for `expected` has set this to true, and without the reset the loop would not begin.
    isWhole = false;
    // Tries every fifth block, from 0 on, until a run ends before the counter is used up.
    for (int blocks = 0; !isWhole; blocks += 5) {
      const CDIBHandle result = develop(blocks);
      EXPECT_TRUE(!result || SamePixels(result, expected)) << isRaw << ", block " << blocks;
    }
  }
}

}  // namespace
