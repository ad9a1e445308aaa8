/*
 * Checks how default settings for camera models are saved, merged, loaded and removed in the
 * registry. A mask says which groups an action concerns, and loading narrows it to the groups that
 * were found. Loaded settings are remembered by model name, so what was really stored is read
 * through a copy under a new name.
 */
#include "develop/settings/DefaultRawSettings.h"

#include <gtest/gtest.h>

#include <thread>

#include "develop/settings/DevelopDocument.h"
#include "foundation/registry/RegistryKey.h"
#include "platform/Setup.h"
#include "platform/text/Unicode.h"
#include "tests/TempFolder.h"
#include "tests/imaging/ImagingTest.h"

namespace {

// What is known of a model stays until the process ends, so that each test has models of its own.
class DefaultRawSettings : public ImagingTest {
 protected:
  // Each test works on a registry file in its own folder, so the settings of the user are not
  // touched.
  DefaultRawSettings() { platform::SetRegistryFile(m_folder.path + "/registry.db"); }
  ~DefaultRawSettings() override { platform::SetRegistryFile(""); }

  static CRegistryKey Key() {
    return {HKEY_CURRENT_USER, u"Software\\QEL Systems\\Develop Mode\\Default Raw Settings"};
  }
  // As another process would find them: under a name that nobody has asked for yet.
  static CDevelopParams AfterRestart(const std::u16string& model, DevelopEnableMask& mask) {
    static std::u16string fresh = u"again";
    auto text = Key().QueryStringAlloc(model.c_str());
    // The name grows by one character with each call and is static, so no two calls in this
    // process share one.
    Key().SetString((fresh += u'+').c_str(), text.get());
    CDevelopParams params;
    LoadDefaultRawSettings(fresh, mask, params);
    return params;
  }
  static DevelopEnableMask Only(std::initializer_list<DevelopFlag> flags) {
    DevelopEnableMask mask(0);
    for (DevelopFlag flag : flags) mask[flag] = 1;
    return mask;
  }

  tests::TempFolder m_folder;
};

TEST_F(DefaultRawSettings, AreMergedKeptAndRemoved) {
  CDevelopParams params;
  params.WhiteBalance.Tint = 5;
  params.WhiteBalance.AsShot = 0;
  params.Crop.Left = 0.5;
  params.Sharpening.Amount = 3;
  EXPECT_TRUE(SaveDefaultRawSettings(u"A", Only({kWhiteBalanceFlag}), params));
  // Only the group in the mask is written and the others stay as stored. The tint of 6 is
  // therefore ignored and 5 remains, and the sharpening is never kept at all.
  params.WhiteBalance.Tint = 6;
  EXPECT_TRUE(SaveDefaultRawSettings(u"A", Only({kCropFlag}), params));

  CDevelopParams expected;
  expected.WhiteBalance.Tint = 5;
  expected.WhiteBalance.AsShot = 0;
  expected.Crop.Left = 0.5;
  DevelopEnableMask mask;
  EXPECT_EQ(AfterRestart(u"A", mask), expected);
  EXPECT_EQ(mask, Only({kWhiteBalanceFlag, kCropFlag}));
  // The mask goes in as a wish and comes out as what was both wished and found. Style was never
  // saved and drops out; white balance was saved but not wished, so it keeps its initial value.
  mask = Only({kCropFlag, kStyleFlag});
  CDevelopParams loaded;
  LoadDefaultRawSettings(u"A", mask, loaded);
  EXPECT_EQ(mask, Only({kCropFlag}));
  EXPECT_EQ(loaded.WhiteBalance, WhiteBalanceSettings());
  EXPECT_EQ(loaded.Crop.Left, 0.5);

  EXPECT_TRUE(RemoveDefaultRawSettingsGroups(u"A", Only({kCropFlag})));
  // Loading has narrowed the mask, so all groups must be asked for again.
  mask.SetAll(1);
  AfterRestart(u"A", mask);
  EXPECT_EQ(mask, Only({kWhiteBalanceFlag}));
  EXPECT_TRUE(RemoveDefaultRawSettingsGroups(u"A", DevelopEnableMask()));
  // Removing the last group leaves an entry with its frame, not a missing one.
  EXPECT_EQ(platform::Utf8(Key().QueryStringAlloc(u"A").get()),
            "<?xml version=\"1.0\"?><command><name>Develop</name><parameters>"
            "<string id=\"Platform\">Windows</string></parameters></command>");
}

TEST_F(DefaultRawSettings, HoldNoPictures) {
  CDevelopParams params;
  CDIBHandle mask = CDIBFactory::GetInstance()->GetGreyDIB(1, 1);
  params.TuningBrushes.SetEntry(0, mask, {.Exposure = 1}, 1, 1);
  params.CloneHeal.LiveStrokeImage = mask;
  SaveDefaultRawSettings(u"B", DevelopEnableMask(), params);
  CDevelopParams loaded;
  DevelopEnableMask all;
  LoadDefaultRawSettings(u"B", all, loaded);
  // The numbers of a brush are kept though its mask is not.
  EXPECT_EQ(loaded.TuningBrushes.Entries[0].Exposure, 1);
  EXPECT_FALSE(loaded.TuningBrushes.Entries[0].Mask || loaded.CloneHeal.LiveStrokeImage);
}

// Settings of the oldest form begin with those of "Generic", which are being read here. Every thread must see
// all of them or wait. (Nobody may have asked for "Generic" before in this process.)
TEST_F(DefaultRawSettings, OfTheOldestFormAreReadOnceForAllThreads) {
  // The old form counts exposure in hundredths, so 150 has to arrive as 1.5.
  Key().SetString(u"Generic",
                  u"<command><name/><parameters><int id=\"ExposureCompensationAmount\">150</int>"
                  u"<int id=\"USMAmount\">90</int></parameters></command>");
  std::vector<std::thread> threads;
  std::atomic<int> complete = 0;
  for (int i = 0; i < 8; ++i) {
    threads.emplace_back([&] {
      CDevelopParams params(1);
      // Counts the threads that saw both values. One that got in during the reading and saw only
      // initial values would be missing from the sum.
      complete += params.Exposure.Exposure == 1.5 && params.Sharpening.Amount == 90;
    });
  }
  // The threads refer to locals of this test, and the sum is final only when all have ended.
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(complete, 8);

  EXPECT_TRUE(RemoveGenericDefaultRawSettingsGroups(DevelopEnableMask()));
  // Removal must also reach what the process remembers, so the sharpening is back at 75 without a
  // restart.
  EXPECT_EQ(CDevelopParams(1).Sharpening.Amount, 75);
}

}  // namespace
