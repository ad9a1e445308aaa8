#include "imaging/drawing/ScaledImageCache.h"

#include "ImagingTest.h"

namespace {

using ScaledImageCache = ImagingTest;

TEST_F(ScaledImageCache, KeepsTheSizesUsedLast) {
  CCachedScaledImageFactory cache(MakePattern({.width = 60, .height = 40}), 2);
  CDIBHandle a = cache.GetScaledImage({30, 20}, false), b = cache.GetScaledImage({15, 10}, false);
  ASSERT_TRUE(a && b);
  EXPECT_EQ(a->GetWidth(), 30);
  EXPECT_TRUE(cache.GetScaledImage({30, 20}, true) == a);
  cache.GetScaledImage({6, 4}, false);  // b has to go
  EXPECT_TRUE(cache.GetScaledImage({30, 20}, false) == a);
  EXPECT_FALSE(cache.GetScaledImage({15, 10}, false) == b);
}

TEST_F(ScaledImageCache, ScalesAgainForQuality) {
  for (bool grey16 : {false, true}) {
    CDIBHandle source = MakePattern({.width = 60, .height = 40, .bits = grey16 ? 16 : 64, .grey16 = grey16});
    CCachedScaledImageFactory cache(source, 2);
    cache.highQuality = true;
    CDIBHandle fast = cache.GetScaledImage({30, 20}, true), good = cache.GetScaledImage({30, 20}, false);
    ASSERT_TRUE(fast && good);
    EXPECT_EQ(fast->GetPixelFormat(), kFormat24);
    EXPECT_EQ(good->GetPixelFormat(), source->GetPixelFormat());
    EXPECT_TRUE(cache.GetScaledImage({30, 20}, true) == good);
  }
}

TEST_F(ScaledImageCache, WorksWithoutRoom) {
  CCachedScaledImageFactory cache(MakePattern({.width = 60, .height = 40}), 0);
  EXPECT_TRUE(cache.GetScaledImage({30, 20}, false));
  EXPECT_TRUE(cache.GetScaledImage({0, 20}, false).IsNull());
}

}  // namespace
