#include "develop/settings/LocalAdjustmentGroup.h"

#include <functional>

#include "develop/corrections/LocalAdjustmentMaskSet.h"
#include "develop/corrections/RegionRects.h"
#include "develop/settings/DevelopParams.h"
#include "tests/imaging/ImagingTest.h"

namespace {

// One entry of a group that has all it takes.
class LocalAdjustments : public ImagingTest {
 protected:
  LocalAdjustments() {
    m_group.Active = 1;
    m_group.SetEntry(2, NewMask(4, 3), {}, 1, 1);
  }
  static CDIBHandle NewMask(int width, int height) {
    return CDIBFactory::GetInstance()->GetGreyDIB(width, height);
  }

  LocalAdjustmentGroup m_group;
  LocalAdjustment& m_entry = m_group.Entries[2];
};

TEST_F(LocalAdjustments, ChangesAreFoundOneByOne) {
  const struct {
    const char* name;
    LocalAdjustmentValues values;
    std::vector<int> properties;
  } rows[] = {
      {"nothing", {}, {}},
      {"feathering alone", {.Feathering = 30}, {}},
      {"exposure", {.Exposure = -0.1}, {0, 1}},
      {"fill light", {.FillLight = 1}, {0, 2}},
      {"contrast", {.Contrast = -1}, {0, 3}},
      {"saturation", {.Saturation = 1}, {0, 4}},
      {"clarity", {.Clarity = 1}, {0, 5}},
      {"sharpness", {.Sharpness = 20}, {0, 6, 7}},
      {"blur", {.Sharpness = -20}, {0, 6, 8}},
      {"noise", {.LocalNoiseReduction = 1}, {0, 9}},
  };
  for (auto& row : rows) {
    static_cast<LocalAdjustmentValues&>(m_entry) = row.values;
    std::vector<int> found;
    for (int property = -1; property < 12; ++property)
      if (m_group.HasActiveProperty(property)) found.push_back(property);
    EXPECT_EQ(found, row.properties) << row.name;
    EXPECT_EQ(m_group.HasActiveAdjustment(), !row.properties.empty()) << row.name;
  }
}

TEST_F(LocalAdjustments, CountOnlyWithMaskAndSwitches) {
  m_entry.Exposure = 1;
  m_entry.ShowMask = 1;
  const struct {
    const char* name;
    std::function<void()> change;
    int property, adjustment, shown;
  } rows[] = {
      {"all there", [] {}, 1, 1, 2},
      {"not enabled", [&] { m_entry.Enabled = 0; }, 1, 0, -1},
      {"another one is enabled", [&] { m_group.SetEntry(5, m_entry.Mask, {}, 1, 1); }, 1, 1, -1},
      {"nothing changed, but shown", [&] { m_entry.Enabled = 1, m_entry.Exposure = 0; }, 0, 1, 2},
      {"not shown", [&] { m_entry.ShowMask = 0; }, 0, 0, -1},
      {"no mask", [&] { m_entry.ShowMask = 1, m_entry.Mask.Release(); }, 0, 0, -1},
      {"group off", [&] { m_entry.Mask = NewMask(1, 1), m_entry.Exposure = 1, m_group.Active = 0; }, 0, 0,
       -1},
  };
  for (auto& row : rows) {
    row.change();
    EXPECT_EQ(m_group.HasActiveProperty(kLocalExposure), row.property) << row.name;
    EXPECT_EQ(m_group.HasActiveAdjustment(), row.adjustment) << row.name;
    EXPECT_EQ(m_group.FindFlaggedMaskEntry(), row.shown) << row.name;
  }
}

TEST_F(LocalAdjustments, TheLastMaskGivesTheSize) {
  SIZE size = {7, 7};
  m_group.Entries[6].Mask = NewMask(5, 6);
  EXPECT_EQ(m_group.GetMaskSize(size), 1);
  EXPECT_EQ(size, (SIZE{5, 6}));
  m_group.Reset();
  size = {7, 7};
  EXPECT_EQ(m_group.GetMaskSize(size), 0);
  EXPECT_EQ(size, (SIZE{7, 7}));
}

TEST_F(LocalAdjustments, MissingEntriesAndStrokesArePassedOver) {
  m_group.AddStroke(6, u"last");
  m_group.AddStroke(7, u"nowhere");
  m_group.SetEntry(7, {}, {.Contrast = 1}, 1, 1);
  EXPECT_EQ(m_group.GetStrokeText(6, 0), u"last");
  EXPECT_EQ(m_group.GetStrokeText(6, 1), u"");
  EXPECT_EQ(m_group.GetStrokeText(7, 0), u"");
}

TEST_F(LocalAdjustments, EqualityGoesByWhatIsRendered) {
  const struct {
    const char* name;
    std::function<void(LocalAdjustmentGroup&)> change;
    bool equal;
  } rows[] = {
      {"copy", [](auto&) {}, true},
      {"exposure, a trace", [](auto& group) { group.Entries[0].Exposure = 0.000009; }, true},
      {"exposure", [](auto& group) { group.Entries[0].Exposure = 0.00002; }, false},
      {"mask", [](auto& group) { group.Entries[2].Mask.Release(); }, true},
      {"enabled", [](auto& group) { group.Entries[2].Enabled = 0; }, true},
      {"active", [](auto& group) { group.Entries[2].Active = 0; }, false},
      {"noise", [](auto& group) { group.Entries[2].LocalNoiseReduction = 1; }, false},
      {"stroke", [](auto& group) { group.AddStroke(3, u"x"); }, false},
      {"mask's colour", [](auto& group) { group.MaskColor = 1; }, false},
      {"part",
       [](auto& group) {
         group.UpdateRect = {1, 1, 2, 2};
       },
       true},
  };
  for (auto& row : rows) {
    LocalAdjustmentGroup other = m_group;
    row.change(other);
    EXPECT_EQ(m_group == other, row.equal) << row.name;
  }
}

TEST_F(LocalAdjustments, ARecordShowsTheMaskOfItsLastGroup) {
  CDevelopParams params;
  EXPECT_FALSE(params.HasTuningMask());
  m_entry.ShowMask = 1;
  params.TuningBrushes.Entries = params.TuningGradients.Entries = m_group.Entries;
  params.TuningGradients.Entries[2].Mask = NewMask(9, 9);
  params.TuningBrushes.Active = params.TuningGradients.Active = 1;
  params.TuningBrushes.MaskColor = 0x010203;
  EXPECT_TRUE(params.HasTuningMask());
  EXPECT_FALSE(params.HasDetailMask());

  CDIBHandle mask;
  Bgr24 color8;
  Rgba64 color16;
  EXPECT_EQ(params.GetTuningMask(mask, 1, 1, 1, nullptr, nullptr), params.TuningGradients.Entries[2].Mask);
  EXPECT_EQ(params.GetTuningMask(mask, 1, 0, 1, &color8, &color16), m_entry.Mask);
  EXPECT_EQ(color8, (Bgr24{1, 2, 3}));
  EXPECT_EQ(color16, (Rgba64{0x300, 0x200, 0x100, 0}));
  EXPECT_FALSE(params.GetDetailMask(mask, 1, 1, 1, nullptr, nullptr));

  params.ClearShowMaskFlags();
  EXPECT_FALSE(params.HasTuningMask());
}

TEST_F(LocalAdjustments, MasksAreTurnedAllOrNone) {
  m_entry.Exposure = 1;
  m_group.MaskState = 1;
  m_group.SetEntry(4, NewMask(4, 3), {}, 0, 1);  // not enabled
  m_entry.Mask->GetRow(0)[0] = 200;
  // An angle that can't be, after one mask that could be turned by it.
  EXPECT_EQ(m_group.RotateMasks(45), 0);
  EXPECT_EQ(m_group.MaskState, 1);
  EXPECT_TRUE(m_group.Entries[4].Mask);
  EXPECT_EQ(m_group.RotateMasks(90), 1);
  EXPECT_EQ(m_group.MaskState, 0);
  EXPECT_FALSE(m_group.Entries[4].Mask);
  ASSERT_EQ(m_entry.Mask->GetSize(), (SIZE{3, 4}));
  EXPECT_EQ(m_entry.Mask->GetRow(0)[2], 200) << "the lower left corner goes to the right";
  EXPECT_EQ(m_group.RotateMasks(90), 1);
  EXPECT_FALSE(m_entry.Mask) << "they lie right already, and the next render brings its own";
}

TEST_F(LocalAdjustments, AnEffectNeedsAStroke) {
  LocalAdjustment a = m_entry, b = m_entry;
  a.Exposure = 1;
  EXPECT_FALSE(LocalAdjustment::EffectChanged(a, b, 0, 1));
  a.Strokes = {u"x"};
  EXPECT_TRUE(LocalAdjustment::EffectChanged(a, b, 0, 0));
  b = a;
  EXPECT_FALSE(LocalAdjustment::EffectChanged(a, b, 1, 1));
  EXPECT_TRUE(LocalAdjustment::EffectChanged(a, b, 0, 1));
  b.Active = 0;
  EXPECT_TRUE(LocalAdjustment::EffectChanged(a, b, 0, 0));
}

TEST_F(LocalAdjustments, StagesGetTheMasksThatTakePart) {
  CDevelopParams params;
  SIZE size = {7, 7};
  EXPECT_FALSE(GetLocalAdjustmentMaskSize(kTuningMasks, params, size));
  LocalAdjustmentGroup& group = params.TuningRadialGradients;
  group.Active = 1;
  group.SetEntry(0, NewMask(2, 2), {.Exposure = 0.5, .Clarity = 10}, 1, 0);  // takes no effect
  group.SetEntry(1, NewMask(3, 2), {.Exposure = 1.5, .Clarity = 20}, 0, 1);  // not enabled, but gathered
  group.SetEntry(4, {}, {.Exposure = 2.5, .Clarity = 30}, 1, 1);
  group.SetEntry(6, NewMask(5, 2), {.Exposure = 3.5, .Clarity = 40}, 1, 1);
  auto exposures = GatherLocalAdjustments(group, &LocalAdjustment::Exposure);
  EXPECT_EQ(exposures.Masks, (std::vector{group.Entries[1].Mask, group.Entries[6].Mask}));
  EXPECT_EQ(exposures.Values, (std::vector{1.5, 3.5}));
  EXPECT_EQ(GatherLocalAdjustments(group, &LocalAdjustment::Clarity).Values, (std::vector{20, 40}));
  EXPECT_EQ(GatherLocalAdjustments(params.TuningBrushes, &LocalAdjustment::Clarity).GetCount(), 0);

  EXPECT_TRUE(params.HasActiveTuningAdjustments());
  EXPECT_FALSE(GetLocalAdjustmentMaskSize(1, params, size));
  EXPECT_FALSE(GetLocalAdjustmentMaskSize(kDetailMasks, params, size));
  EXPECT_EQ(size, (SIZE{7, 7}));
  EXPECT_TRUE(GetLocalAdjustmentMaskSize(kTuningMasks, params, size));
  EXPECT_EQ(size, (SIZE{3, 2}));
}

TEST(RegionRects, MoveAndStayInThePicture) {
  EXPECT_EQ(MakeRectRelative({10, 20, 100, 200}, {15, 25, 50, 60}), (RECT{5, 5, 40, 40}));
  const struct {
    const char* name;
    RECT source;
    POINT to;
    bool stays;
    POINT cut;
    RECT result;
  } rows[] = {
      {"inside", {5, 5, 20, 20}, {3, 4}, true, {-1, -1}, {8, 9, 23, 24}},
      {"over the corner", {5, 5, 20, 20}, {-10, -12}, true, {5, 7}, {0, 0, 10, 8}},
      {"over the other corner", {5, 5, 20, 20}, {85, 40}, true, {-1, -1}, {90, 45, 99, 49}},
      {"beside it", {5, 5, 20, 20}, {94, 0}, false, {-1, -1}, {}},
      {"far off", {5, 5, 20, 20}, {INT32_MAX, 0}, false, {-1, -1}, {}},
  };
  for (auto& row : rows) {
    POINT cut = {-1, -1};
    RECT result;
    EXPECT_EQ(ClipOffsetRectToImage(row.source, row.to, {}, {100, 50}, cut, result), row.stays) << row.name;
    EXPECT_TRUE(cut.x == row.cut.x && cut.y == row.cut.y) << row.name;
    EXPECT_TRUE(!row.stays || result == row.result) << row.name;
  }
}

}  // namespace
