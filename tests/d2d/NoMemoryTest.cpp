/*
 * Lets memory allocations fail on purpose and checks what drawing code leaves behind. Each effect
 * is first applied with enough memory for a reference picture, then again and again with one more
 * block allowed, until a run has blocks to spare. Giving a bitmap back is tried with no blocks at
 * all.
 */
#include "d2d/effects/Clarity.h"
#include "d2d/effects/Denoise.h"
#include "d2d/effects/LCE.h"
#include "tests/MissingMemory.h"
#include "tests/d2d/EffectSettings.h"

namespace {

using DrawingWithoutMemory = DrawingTest;

// Whichever block is missing.
TEST_F(DrawingWithoutMemory, EffectsMakeTheRightPictureOrNone) {
  const CDIBHandle photo = MakePattern({.width = 40, .height = 30});
  const D2D1_VECTOR_2F size = {40, 30};
  const struct {
    const char* name;
    EffectSettings settings;
  } rows[] = {{"denoise", EffectSettings::Of<CD2DEffectDenoise>({1, 1, size})},
              {"clarity", EffectSettings::Of<CD2DEffectClarity>({1, 0, 0, 0.5, 1u, 0.01, size})},
              {"local contrast", EffectSettings::Of<CD2DEffectLCE>({1, 1, 0, 0, 0, 0, 0, size})}};
  t_isOneMissing = true;  // so that what was begun goes on
  for (auto& row : rows) {
    const CDIBHandle expected = ApplyEffect(photo, row.settings);
    ASSERT_TRUE(expected) << row.name;
    bool isEnough = false;
    for (int blocks = 0; !isEnough && blocks < 5000; ++blocks) {
      CDIBHandle result;
      t_blocksLeft = blocks;
      try {
        // A failure may show as an exception or as an empty result; in both cases the result stays
        // empty and passes.
        result = ApplyEffect(photo, row.settings);
      } catch (const std::bad_alloc&) {
      }
      // The counter is read before it is reset, and reset before the comparison, which may itself
      // need memory.
      isEnough = t_blocksLeft > 0;
      t_blocksLeft = INT32_MAX;
      EXPECT_TRUE(!result || SamePixels(result, expected)) << row.name << ", block " << blocks;
    }
    // Otherwise the limit of 5000 ended the loop and later allocations went untried.
    EXPECT_TRUE(isEnough) << row.name;
  }
  t_isOneMissing = false;
}

TEST_F(DrawingWithoutMemory, BitmapsCanBeGivenBack) {
  auto wrapper = MakeContext();
  auto bitmap =
      wrapper->GetBlankD2DBitmap({9, 5}, DXGI_FORMAT_B8G8R8A8_UNORM, D2D1_BITMAP_OPTIONS_TARGET, true);
  t_blocksLeft = 0;
  EXPECT_NO_THROW(wrapper->DeleteD2DBitmap(bitmap));
  // Memory is back before the next expectation, so that a failure can be reported.
  t_blocksLeft = INT32_MAX;
  EXPECT_FALSE(bitmap);
}

}  // namespace
