#include "layers/EMMultiLayerManager.h"

#include <algorithm>
#include <atomic>
#include <random>
#include <thread>

#include "foundation/text/ResourceStrings.h"
#include "layers/LayerNames.h"
#include "platform/modules/Modules.h"
#include "platform/text/Unicode.h"
#include "tests/imaging/ImagingTest.h"

namespace {

class CurvesLike : public CAdjustmentLayerSettings {
 public:
  LayerType GetType() const override { return type; }
  LayerType type = LayerType::Curves;
};

CDIBHandle Picture(int width, int height, int bits = 24) {
  return MakePattern({.width = width, .height = height, .bits = bits});
}

class EMMultiLayerManagerTest : public ImagingTest {
 protected:
  EMMultiLayerManagerTest() { g_hResourceModule = GetModuleHandleW(nullptr); }
  ~EMMultiLayerManagerTest() override { g_hResourceModule = nullptr; }

  // Layers of 8 x 6 with names from "a" on, the given one selected.
  void Fill(int count, int current = -1) {
    stack.Reset();
    for (int i = 0; i < count; ++i) {
      stack.InsertLayer(Picture(8, 6), i);
      stack.SetLayerName({static_cast<char16_t>(u'a' + i)}, i);
    }
    stack.SelectLayerAt(current, kEditImage);
  }
  std::string Names() const {
    std::string names;
    for (int i = 0; i < stack.GetLayerCount(); ++i) names += platform::Utf8(stack.GetLayerName(i));
    return names;
  }

  CEMMultiLayerManager stack;
};

TEST_F(EMMultiLayerManagerTest, NewNamesAreFree) {
  const struct {
    const char16_t* base;
    bool isCopy;
    std::vector<std::u16string> taken;
    const char16_t* expected;
  } rows[] = {
      {u"", true, {}, u"图层 1"},
      {u"", true, {u"图层", u"图层 1", u"图层 3"}, u"图层 4"},
      {u"", true, {u"图层 2", u"图层 02", u"图层 +7", u"图层 8 b"}, u"图层 3"},
      {u"", true, {u"图层  5 ", u"图层7"}, u"图层 8"},
      {u"", true, {u"图层 2147483647", u"图层 99999999999999999999"}, u"图层 1"},
      {u"Sky", true, {u"Sky"}, u"Sky 副本 1"},
      {u"Sky", true, {u"Sky 副本 1"}, u"Sky 副本 2"},
      {u"Sky 副本 1", true, {u"Sky 副本 1"}, u"Sky 副本 2"},
      {u"Curves", false, {}, u"Curves  1"},
      {u"Curves", false, {u"Curves  1"}, u"Curves  2"},
  };
  for (auto& row : rows)
    EXPECT_EQ(platform::Utf8(MakeUniqueLayerName(row.base, row.isCopy, row.taken)),
              platform::Utf8(row.expected));

  Fill(1);
  stack.SetLayerAdjustmentSettings(0, std::make_shared<CurvesLike>());
  for (int i = 0; i < 2; ++i) stack.RenameAdjustmentLayer(0);
  EXPECT_EQ(platform::Utf8(stack.GetLayerName(0)), "曲线  1");
}

TEST_F(EMMultiLayerManagerTest, AFreshStackAndWrongIndices) {
  EXPECT_EQ(stack.GetCurrentLayerIndex(), -1);
  EXPECT_EQ(stack.GetStackSize(), (SIZE{INT32_MAX, INT32_MAX}));
  EXPECT_FALSE(stack.GetLayerTypes());
  EXPECT_FALSE(stack.IsSingleUntransformedLayer());
  EXPECT_EQ(stack.InsertLayer({}), -1);
  stack.BeginTemporaryLayer({});
  stack.EndTemporaryLayer();
  EXPECT_EQ(stack.CreateScaledCopy({10, 10})->GetLayerCount(), 0);
  for (int index : {-1, 0, 7, INT32_MAX, INT32_MIN}) {
    stack.SetLayerOpacity(index, 5);
    stack.MoveLayer(index, 0);
    stack.SetLayerDIB(Picture(1, 1), index, kEditImage);
    EXPECT_EQ(stack.GetLayerOpacity(index), 100u);
    EXPECT_FALSE(stack.IsLayerVisible(index));
    EXPECT_EQ(stack.GetLayerTransform(index), kIdentityMatrix);
    EXPECT_EQ(stack.RemoveLayer(index), -1);
    EXPECT_EQ(stack.DuplicateLayer(index), -1);
    EXPECT_EQ(stack.MergeLayerDown(index, Picture(1, 1), {}), index);
    EXPECT_EQ(stack.ExchangeLayerWithAbove(index), index);
    EXPECT_EQ(stack.ExchangeLayerWithBelow(index), index);
    EXPECT_EQ(stack.CheckAdjustmentsAbove(index), 0);
    EXPECT_TRUE(stack.AllAdjustmentsAboveHaveFlag(index));
  }
  EXPECT_EQ(stack.InsertLayer(Picture(1, 1), 3), -1);
  for (int index : {INT32_MAX, INT32_MIN}) EXPECT_EQ(stack.AddBlankLayer(index), -1);
  EXPECT_EQ(stack.GetLayerCount(), 0);

  stack.SetCurrentLayerDIB(Picture(8, 6));
  stack.SetCurrentLayerDIB(Picture(4, 3));
  EXPECT_EQ(stack.GetLayerCount(), 1);
  EXPECT_EQ(stack.GetCurrentLayerSize(), (SIZE{4, 3}));
  EXPECT_TRUE(stack.IsSingleUntransformedLayer());
  stack.SetLayerAdjustmentSettings(0, std::make_shared<CurvesLike>());
  EXPECT_FALSE(stack.IsSingleUntransformedLayer()) << "an adjustment is no picture";
}

TEST_F(EMMultiLayerManagerTest, LayersChangeTheirPlaces) {
  const struct {
    const char* name;
    std::function<int(CEMMultiLayerManager&)> work;
    int count, current, result, currentThen;
    const char* names;
  } rows[] = {
      {"remove the lowest of three", [](auto& s) { return s.RemoveLayer(0); }, 3, 0, 1, 1, "bc"},
      {"of two", [](auto& s) { return s.RemoveLayer(0); }, 2, 0, 0, 0, "b"},
      {"the only one", [](auto& s) { return s.RemoveLayer(0); }, 1, 0, -1, -1, ""},
      {"the current one", [](auto& s) { return s.RemoveCurrentLayer(); }, 3, 2, 1, 1, "ab"},
      {"one below", [](auto& s) { return s.RemoveLayer(0); }, 3, 2, 1, 1, "bc"},
      {"one above", [](auto& s) { return s.RemoveLayer(2); }, 3, 1, 1, 1, "ab"},
      {"with none selected", [](auto& s) { return s.RemoveLayer(1); }, 3, -1, -1, -1, "ac"},
      {"up", [](auto& s) { return s.MoveCurrentLayerUp(); }, 3, 0, 1, 1, "bac"},
      {"up from the top", [](auto& s) { return s.MoveCurrentLayerUp(); }, 3, 2, 2, 2, "abc"},
      {"down", [](auto& s) { return s.MoveCurrentLayerDown(); }, 3, 2, 1, 1, "acb"},
      {"to the top", [](auto& s) { return s.MoveLayer(0, 3), 0; }, 4, 1, 0, 0, "bcda"},
      {"to the bottom", [](auto& s) { return s.MoveLayer(3, 0), 0; }, 4, 1, 0, 2, "dabc"},
      {"merge", [](auto& s) { return s.MergeCurrentLayerDown(Picture(8, 6)); }, 3, 1, 0, 0, "ac"},
      {"merge the lowest", [](auto& s) { return s.MergeCurrentLayerDown(Picture(8, 6)); }, 2, 0, 0, 0, "ab"},
      {"merge nothing", [](auto& s) { return s.MergeCurrentLayerDown({}); }, 2, 1, 1, 1, "ab"},
  };
  for (auto& row : rows) {
    Fill(row.count, row.current);
    EXPECT_EQ(row.work(stack), row.result) << row.name;
    EXPECT_EQ(Names(), row.names) << row.name;
    EXPECT_EQ(stack.GetCurrentLayerIndex(), row.currentThen) << row.name;
  }
}

TEST_F(EMMultiLayerManagerTest, WhatIsInsertedSuitsTheStack) {
  auto insert = [&](const CDIBHandle& image, int at = -1) {
    return stack.GetLayer(stack.InsertLayer(image, at));
  };
  Fill(1, 0);
  auto large = insert(Picture(12, 5));
  EXPECT_EQ(large->GetImage(false)->GetSize(), (SIZE{12, 6}));
  EXPECT_TRUE(large->sizeDiffers);

  Fill(1, 0);
  const CDIBHandle small = Picture(5, 4);
  auto padded = insert(small);
  EXPECT_FALSE(padded->sizeDiffers);
  const CDIBHandle image = padded->GetImage(false);
  for (int y = 0; y < 6; ++y)
    for (int x = 0; x < 24; ++x)
      ASSERT_EQ(image->GetRow(y)[x], x < 15 && y < 4 ? small->GetRow(y)[x] : 0)
          << "row " << y << " byte " << x;

  stack.Reset();
  stack.InsertLayer(Picture(8, 6, 32));
  EXPECT_EQ(insert(Picture(8, 6))->GetImage(false)->GetPixelFormat(), kFormat32);
  EXPECT_EQ(insert(Picture(8, 6, 1))->GetImage(false)->GetBitCount(), 1);
  EXPECT_EQ(stack.GetLayerTransform(stack.InsertLayer(Picture(8, 6), 0, {0.5f, 0.5f})),
            (D2D1_MATRIX_3X2_F{0.5f, 0, 0, 0.5f, 0, 0}));

  // The blank image of an adjustment is no model.
  Fill(1, 0);
  stack.SetLayerAdjustmentSettings(0, std::make_shared<CurvesLike>());
  EXPECT_EQ(stack.GetLayerDIB(0, kEditImage, false)->GetRow(5)[0], 0);
  EXPECT_EQ(insert(Picture(8, 6))->GetImage(false)->GetPixelFormat(), kFormat32);

  // Nor is a palette.
  const RGBQUAD colors[] = {{0, 0, 255}, {255, 0, 0}};
  stack.Reset();
  stack.InsertLayer(NewDIB({.width = 8, .height = 6, .bits = 8, .colors = 2, .palette = colors}));
  EXPECT_EQ(insert(Picture(8, 6))->GetImage(false)->GetPixelFormat(), kFormat32);

  stack.Reset();
  EXPECT_EQ(stack.AddBlankLayer(-1), 0);
  EXPECT_EQ(stack.GetLayerSize(0), (SIZE{100, 100}));
}

TEST_F(EMMultiLayerManagerTest, GreyDocumentsTakeNoColours) {
  stack.SetDocumentPixelFormat(kFormatGrey16);
  const CDIBHandle colored = Picture(3, 2, 32);
  const CDIBHandle before = factory->CopyDIB(colored);
  stack.SetCurrentLayerDIB(colored);
  stack.SetCurrentLayerDIB(colored);
  EXPECT_TRUE(SamePixels(colored, before)) << "the caller's own image stays";
  const BYTE* pixel = stack.GetCurrentLayerDIB(false)->GetRow(1) + 4;
  EXPECT_EQ(pixel[0], pixel[1]);
  EXPECT_EQ(pixel[1], pixel[2]);
  EXPECT_EQ(pixel[3], colored->GetRow(1)[7]);
  stack.SetLayerProcessedVersion(colored, 0, kEditImage);
  EXPECT_TRUE(stack.HasProcessedVersions());
  stack.CommitProcessedVersions();
  EXPECT_FALSE(stack.HasProcessedVersions());
  EXPECT_TRUE(SamePixels(colored, before));
}

// They are shown stretched over their layer, and so they are taken over.
TEST_F(EMMultiLayerManagerTest, SmallProcessedVersionsFillTheirLayers) {
  Fill(2);
  stack.CreateLayerMask(1, true, false);
  stack.SetLayerProcessedVersion(Picture(4, 3), 1, kEditImage);
  stack.SetLayerProcessedVersion(Picture(4, 3, 8), 1, kEditMask);
  stack.CommitProcessedVersions();
  EXPECT_FALSE(stack.HasProcessedVersions());
  for (EditTarget target : {kEditImage, kEditMask})
    EXPECT_EQ(stack.GetLayerDIB(1, target, false)->GetSize(), (SIZE{8, 6})) << target;
}

TEST_F(EMMultiLayerManagerTest, ASmallerImageMakesTheStackSmaller) {
  Fill(2);
  stack.SetLayerDIB(Picture(4, 6), 1, kEditImage);
  EXPECT_EQ(stack.GetStackSize(), (SIZE{4, 6}));
  EXPECT_TRUE(stack.GetLayerSizeDiffers(0));
  EXPECT_FALSE(stack.GetLayerSizeDiffers(1));
  stack.CropOversizedLayers();
  EXPECT_EQ(stack.GetLayerSize(0), (SIZE{4, 6}));

  // Without the smaller one it is large again, and what comes into an empty stack has its own size.
  Fill(2);
  stack.SetLayerDIB(Picture(4, 6), 1, kEditImage);
  stack.RemoveLayer(1);
  EXPECT_EQ(stack.GetStackSize(), (SIZE{8, 6}));
  EXPECT_FALSE(stack.GetLayerSizeDiffers(0));
  stack.SetLayerDIB({}, 0, kEditImage);
  stack.InsertLayer(Picture(3, 2));
  EXPECT_EQ(stack.GetStackSize(), (SIZE{3, 2}));
  stack.SetLayerDIB(Picture(2, 2), 0, kEditImage);
  stack.RemoveAllLayers();
  stack.SetCurrentLayerDIB(Picture(5, 5));
  EXPECT_EQ(stack.GetStackSize(), (SIZE{5, 5}));

  // Wider, but lower than the stack.
  Fill(1);
  stack.GetLayer(0)->sizeDiffers = true;
  stack.SetStoredStackSize({4, 9});
  stack.CropOversizedLayers();
  EXPECT_EQ(stack.GetLayerSize(0), (SIZE{4, 6}));
}

TEST_F(EMMultiLayerManagerTest, MergingIntoALargerLayerKeepsTheSize) {
  Fill(1);
  const CDIBHandle large = Picture(12, 9);
  stack.InsertLayer(large, 0);
  const struct {
    const char* name;
    std::function<void()> work;
  } rows[] = {{"merged", [&] { stack.MergeLayerDown(1, large, {}); }},
              {"painted on", [&] { stack.SetLayerDIB(Picture(12, 9), 0, kEditImage); }},
              {"copied", [&] {
                 stack.CreateScaledCopy({4, 4});
               }}};
  for (auto& row : rows) {
    row.work();
    EXPECT_EQ(stack.GetStackSize(), (SIZE{8, 6})) << row.name;
    EXPECT_TRUE(stack.GetLayerSizeDiffers(0)) << row.name;
  }
}

TEST_F(EMMultiLayerManagerTest, TemporaryLayersLeaveNothingBehind) {
  Fill(2, 0);
  stack.CreateLayerMask(0, true, true);
  stack.BeginTemporaryLayer();
  EXPECT_EQ(stack.GetCurrentLayerIndex(), 2);
  stack.BeginTemporaryLayer(Picture(8, 6));
  EXPECT_EQ(stack.GetCurrentLayerIndex(), 1);
  EXPECT_EQ(stack.GetLayerCount(), 3);
  stack.MoveLayer(1, 0);
  stack.EndTemporaryLayer();
  EXPECT_EQ(Names(), "ab");
  EXPECT_EQ(stack.GetCurrentLayerIndex(), 0);
  EXPECT_EQ(stack.GetEditTarget(), kEditMask);

  stack.BeginTemporaryLayer();
  stack.RemoveLayer(0);
  auto copy = stack.CreateScaledCopy({4, 4});
  for (auto* each : {&stack, copy.get()}) {
    each->EndTemporaryLayer();
    EXPECT_EQ(each->GetLayerCount(), 1);
    EXPECT_EQ(each->GetCurrentLayerIndex(), 0) << "the remembered one has gone";
  }
  stack.BeginTemporaryLayer();
  stack.RemoveLayer(1);
  stack.EndTemporaryLayer();
  EXPECT_EQ(Names(), "b");

  Fill(2, 1);
  const auto gone = stack.GetLayer(0);
  stack.RemoveLayer(0);
  stack.SelectLayer(gone, kEditMask);
  EXPECT_EQ(stack.GetCurrentLayerIndex(), 0);
  EXPECT_EQ(stack.GetEditTarget(), kEditImage);
}

TEST_F(EMMultiLayerManagerTest, AScaledCopyIsTheSameStack) {
  stack.InsertLayer(Picture(400, 200), 0);
  stack.InsertLayer(Picture(400, 200), 1);
  stack.SetLayerOpacity(1, 40);
  stack.SetLayerClipToBelow(1, 1);
  stack.CreateLayerMask(1, true, false);
  for (SIZE stored : {SIZE{0, 0}, SIZE{400, 200}}) {
    stack.SetStoredStackSize(stored);
    auto copy = stack.CreateScaledCopy({100, 100});
    EXPECT_EQ(copy->GetStackSize(), (SIZE{100, 50}));
    EXPECT_EQ(copy->GetLayerSize(1), (SIZE{100, 50}));
    EXPECT_EQ(copy->GetLayerDIB(1, kEditMask, false)->GetSize(), (SIZE{100, 50}));
    EXPECT_EQ(copy->GetLayerOpacity(1), 40u);
    EXPECT_EQ(copy->GetLayerClipToBelow(1), 0u);
  }
  EXPECT_EQ(stack.CreateScaledCopy({1, 1})->GetLayerSize(0), (SIZE{1, 1}));
}

TEST_F(EMMultiLayerManagerTest, LinkedLayersFollowTheOpacityOfTheirs) {
  Fill(2, 1);
  stack.AttachLinkedLayer(Picture(8, 6), {}, 70, 4);
  EXPECT_EQ(stack.GetLinkedLayerOpacity(1), 70u);
  stack.SetLayerOpacity(0, 20);
  EXPECT_EQ(stack.GetLinkedLayerOpacity(1), 70u);
  stack.SetLayerOpacity(1, 30);
  EXPECT_EQ(stack.GetLinkedLayerOpacity(1), 30u);
}

TEST_F(EMMultiLayerManagerTest, MasksSuitTheirLayers) {
  for (int bits : {24, 64, 16}) {
    stack.Reset();
    stack.InsertLayer(Picture(3, 2, bits), 0);
    const int format = bits == 64 ? kFormatGrey16 : kFormatGrey8;
    stack.CreateLayerMask(0, true, true);
    EXPECT_EQ(stack.GetLayerDIB(0, kEditMask, false)->GetPixelFormat(), format) << bits;
    EXPECT_EQ(stack.GetLayerDIB(0, kEditMask, false)->GetRow(1)[2], 255);
    EXPECT_EQ(stack.GetEditTarget(), kEditMask);
    stack.CreateLayerMask(0, false, false);
    EXPECT_EQ(stack.GetLayerDIB(0, kEditMask, false)->GetRow(1)[2], 255) << "it has one";
    stack.RemoveCurrentLayerMask();
    EXPECT_EQ(stack.GetEditTarget(), kEditImage);
    stack.SetLayerMask(0, Picture(3, 2), false);
    EXPECT_EQ(stack.GetLayerDIB(0, kEditMask, false)->GetPixelFormat(), format) << bits;
  }
}

TEST_F(EMMultiLayerManagerTest, ImagesComeInOtherVersions) {
  Fill(1);
  const auto layer = stack.GetLayer(0);
  layer->SetImage(Picture(3000, 1));
  EXPECT_EQ(layer->GetImageThumbnail(128)->GetSize(), (SIZE{128, 1}));
  EXPECT_EQ(layer->GetImageThumbnail(64)->GetSize(), (SIZE{128, 1}));
  EXPECT_EQ(layer->GetScaledImage({300, 0}, true)->GetSize(), (SIZE{300, 1}));

  const CDIBHandle deep = Picture(8, 6, 64);
  layer->SetImage(deep);
  EXPECT_TRUE(layer->IsTranslucent());
  EXPECT_EQ(layer->GetImage(true)->GetPixelFormat(), kFormat24);
  EXPECT_EQ(layer->GetImage(true), layer->GetImage(true));
  EXPECT_EQ(layer->GetScaledImage({4, 3}, true)->GetPixelFormat(), kFormat24);
  EXPECT_EQ(layer->GetScaledImage({4, 3}, false)->GetPixelFormat(), kFormat64) << "kept apart";
  EXPECT_EQ(layer->GetScaledCroppedImage({8, 6}, {0, 0, 8, 6}, false), deep);
}

TEST_F(EMMultiLayerManagerTest, AdjustmentsAboveDecideTheDepth) {
  const struct {
    LayerType above;
    int needsDepth;
    bool hasFlag;
  } rows[] = {{LayerType::Levels, 0, true},
              {LayerType::Curves, 1, true},
              {LayerType::Exposure, 0, true},
              {LayerType::Blur, 0, false}};
  for (auto& row : rows) {
    Fill(2);
    auto settings = std::make_shared<CurvesLike>();
    settings->type = row.above;
    stack.SetLayerAdjustmentSettings(1, settings);
    EXPECT_EQ(stack.CheckAdjustmentsAbove(0), row.needsDepth) << static_cast<int>(row.above);
    EXPECT_EQ(stack.AllAdjustmentsAboveHaveFlag(0), row.hasFlag) << static_cast<int>(row.above);
    EXPECT_EQ((*stack.GetLayerTypes())[1], row.above);
  }
}

// A composite that ends at a layer holds all below it and those that are clipped to it. Whatever happens to
// the stack, it goes when one of them isn't what it was.
TEST_F(EMMultiLayerManagerTest, CompositesAreNeverOutOfDate) {
  auto held = [&](int index) {
    std::vector<std::tuple<const CEMLayer*, uint32_t, bool, bool>> layers;
    for (int i = 0; i <= index + stack.CountClippedLayersAbove(index); ++i) {
      const auto layer = stack.GetLayer(i);
      layers.emplace_back(layer.get(), layer->opacity, layer->visible, layer->clipToBelow);
    }
    return layers;
  };
  std::mt19937 random(7);
  auto upTo = [&](int end) { return static_cast<int>(random() % static_cast<unsigned>(end)); };
  const CDIBHandle picture = Picture(2, 1);
  int kept = 0;
  for (int round = 0; round < 20'000; ++round) {
    while (stack.GetLayerCount() < 3) stack.InsertLayer(picture, stack.GetLayerCount());
    const int count = stack.GetLayerCount(), index = upTo(count), other = upTo(count);
    auto& cache = stack.GetPartialCompositeCache();
    if (cache.GetLayerIndex() < 0) cache.Store({}, {{}, upTo(count)}, {}, false);
    const int composed = cache.GetLayerIndex();
    const auto before = held(composed);
    const int kind = upTo(8);
    switch (kind) {
      case 0: stack.SetLayerOpacity(index, random() % 100); break;
      case 1: stack.SetLayerClipToBelow(index, random() % 2); break;
      case 2: stack.SetLayerVisible(index, random() % 2); break;
      case 3: stack.MoveLayer(index, other); break;
      case 4: stack.ExchangeLayerWithBelow(index); break;
      case 5: stack.RemoveLayer(index); break;
      case 6:
        if (count < 8) stack.InsertLayer(picture, upTo(count + 1));
        break;
      case 7:
        if (count < 8) stack.DuplicateLayer(index);
        break;
    }
    if (cache.GetLayerIndex() < 0) continue;
    ++kept;
    ASSERT_EQ(held(composed), before) << "round " << round << ", change " << kind << " of " << index;
  }
  EXPECT_GT(kept, 1000);
}

// A stroke leaves what lies below its layer, unless the stack gets another size.
TEST_F(EMMultiLayerManagerTest, CompositesLastAsLongAsTheyAreTrue) {
  const struct {
    const char* name;
    std::function<void()> work;
    int partial, full;
  } rows[] = {{"a stroke", [&] { stack.SetLayerDIB(Picture(8, 6), 2, kEditImage); }, 1, -1},
              {"a copy",
               [&] {
                 stack.CreateScaledCopy({4, 4});
               },
               1, 2},
              {"the size as it is", [&] { stack.RefreshStoredStackSize(); }, 1, 2},
              {"a smaller image", [&] { stack.SetLayerDIB(Picture(4, 6), 2, kEditImage); }, -1, -1},
              {"another size",
               [&] {
                 stack.SetStoredStackSize({4, 4});
               },
               -1, -1}};
  for (SIZE stored : {SIZE{0, 0}, SIZE{8, 6}})
    for (auto& row : rows) {
      Fill(3, 2);
      stack.SetStoredStackSize(stored);
      stack.GetPartialCompositeCache().Store({}, {{}, 1}, {}, false);
      stack.GetFullCompositeCache().Store({}, {{}, 2}, {}, false);
      row.work();
      EXPECT_EQ(stack.GetPartialCompositeCache().GetLayerIndex(), row.partial) << row.name << stored.cx;
      EXPECT_EQ(stack.GetFullCompositeCache().GetLayerIndex(), row.full) << row.name << stored.cx;
    }
  Fill(3);
  stack.GetLayer(2)->SetImage(Picture(4, 6));
  stack.GetPartialCompositeCache().Store({}, {{}, 1}, {}, false);
  stack.RemoveLayer(2);
  EXPECT_EQ(stack.GetPartialCompositeCache().GetLayerIndex(), -1) << "the smallest has gone";
}

TEST_F(EMMultiLayerManagerTest, OneThreadReadsWhileAnotherChanges) {
  Fill(4, 1);
  std::atomic<bool> isDone = false;
  std::thread reader([&] {
    while (!isDone) {
      for (const StackedLayer& layer : stack.GetStack().layers) {
        layer.layer->GetShownPart(kEditImage, {4, 3}, {0, 0, 4, 3}, true);
        layer.layer->GetShownPart(kEditMask, {4, 3}, {0, 0, 2, 2}, false);
      }
      stack.IsSingleUntransformedLayer();
      stack.GetCurrentLayerDIB(true);
    }
  });
  for (int round = 0; round < 300; ++round) {
    const int index = round % 4;
    stack.SetLayerOpacity(index, round % 100);
    stack.SetLayerTransform(index, {1, 0, 0, 1, 2, 3});
    stack.CreateLayerMask(index, true, true);
    stack.SetLayerDIB(Picture(8, 6), index, kEditImage);
    stack.SetLayerAdjustmentSettings(index, round % 2 ? std::make_shared<CurvesLike>() : nullptr);
    stack.AttachLinkedLayer(Picture(8, 6), {}, 100, 0);
    stack.RemoveLayer(index);
    stack.InsertLayer(Picture(8, 6), index);
  }
  isDone = true;
  reader.join();
  EXPECT_EQ(stack.GetLayerCount(), 4);
}

}  // namespace
