/*
 * Tables a function of two variables into a 3 by 2 texture through a recording context, then
 * tables another into the same reference, which must refill the texture that is there instead of
 * making a new one.
 */
#include "d2d/LookupTextures.h"

#include <gtest/gtest.h>

#include "tests/d2d/EffectRecorder.h"

namespace {

TEST(LookupTexturesTest, FunctionsAreTabledFromZeroToOneAndUpdated) {
  ComPtr<RecordedContext> context(new RecordedContext);
  ResourceTextureRef texture;
  auto first = [](float x, float y) { return x + 10 * y; };
  ASSERT_EQ(CreateResourceTextureLUT2DFromFunction(context.Get(), 3, 2, first, texture), S_OK);
  auto& table = static_cast<RecordedTexture&>(*texture.Get());
  // Three columns put x at 0, 0.5 and 1, two rows put y at 0 and 1, row after row: the fourth
  // value is 0 + 10 * 1 = 10.
  EXPECT_EQ(table.values, (std::vector<float>{0, 0.5f, 1, 10, 10.5f, 11}));

  auto second = [](float x, float) { return -x; };
  ASSERT_EQ(CreateResourceTextureLUT2DFromFunction(context.Get(), 3, 2, second, texture), S_OK);
  EXPECT_EQ(texture.Get(), &table);
  EXPECT_EQ(table.values, (std::vector<float>{0, -0.5f, -1, 0, -0.5f, -1}));
}

}  // namespace
