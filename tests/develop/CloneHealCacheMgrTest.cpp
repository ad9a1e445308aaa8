/*
 * Checks when a picture with finished strokes may be used again. The cache holds an image and the
 * strokes added to it: invalidating keeps both while those strokes begin the wanted list, so that
 * new ones can be put on top, whereas the validity check wants the two lists to match in full.
 */
#include "develop/corrections/CloneHealCacheMgr.h"

#include "develop/settings/DevelopParams.h"
#include "tests/imaging/ImagingTest.h"

namespace {

using CloneHealCacheMgr = ImagingTest;

TEST_F(CloneHealCacheMgr, StaysWhileItsStrokesBeginTheList) {
  struct {
    const char* name;
    std::vector<std::u16string> cached, wanted;
    bool stays;
  } rows[] = {{"nothing cached", {}, {u"a"}, true},
              {"the same", {u"a", u"b"}, {u"a", u"b"}, true},
              {"one more", {u"a", u"b"}, {u"a", u"b", u"c"}, true},
              {"one less", {u"a", u"b"}, {u"a"}, false},
              {"another one", {u"a", u"b"}, {u"a", u"x"}, false},
              {"letter case", {u"a"}, {u"A"}, false}};
  for (auto& r : rows) {
    SCOPED_TRACE(r.name);
    CCloneHealCacheMgr cache;
    cache.SetImage(MakePattern({.width = 2, .height = 2}));
    for (auto& stroke : r.cached) cache.AddStroke(stroke);
    CDevelopParams settings;
    settings.CloneHeal.Strokes = r.wanted;
    // Without settings there is nothing to compare with, and the cache has to stay as it is.
    cache.InvalidateIfStrokesChanged(nullptr);
    cache.InvalidateIfStrokesChanged(&settings);
    EXPECT_EQ(!cache.GetImage().IsNull(), r.stays);
    const int count = static_cast<int>(r.cached.size());
    // With no strokes cached this asks for index -1, which like any index outside the list gives
    // an empty text.
    EXPECT_TRUE(cache.GetStroke(count - 1) == (r.stays && count ? r.cached.back() : u""));
    EXPECT_TRUE(cache.GetStroke(count).empty());
    EXPECT_TRUE(cache.GetStroke(-1).empty());
  }
}

TEST_F(CloneHealCacheMgr, IsValidForItsOwnStrokesAlone) {
  CDevelopParams settings;
  EXPECT_FALSE(IsCloneHealCacheValid({}, settings));
  auto cache = std::make_shared<CCloneHealCacheMgr>();
  EXPECT_TRUE(IsCloneHealCacheValid(cache, settings));
  cache->AddStroke(u"Clone 1");
  cache->AddStroke(u"Heal 2");
  // Letter case does not count here, although it does when the cache is invalidated.
  for (auto& [strokes, isValid] : std::vector<std::pair<std::vector<std::u16string>, bool>>{
           {{u"clone 1", u"HEAL 2"}, true}, {{u"Clone 1"}, false}, {{u"Clone 1", u"Heal 3"}, false}}) {
    settings.CloneHeal.Strokes = strokes;
    EXPECT_EQ(IsCloneHealCacheValid(cache, settings), isValid) << strokes.size();
  }
}

}  // namespace
