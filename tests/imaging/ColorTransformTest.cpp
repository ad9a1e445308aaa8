#include "imaging/conversion/ColorTransform.h"

#include <gtest/gtest.h>
#include <lcms2.h>

#include <cstring>
#include <filesystem>

#include "tests/TempFolder.h"

namespace {

// A profile of the usual primaries and one gamma for all channels.
void WriteProfile(const std::string& path, double gamma) {
  cmsCIExyY white = {0.3127, 0.3290, 1};
  cmsCIExyYTRIPLE primaries = {{0.64, 0.33, 1}, {0.30, 0.60, 1}, {0.15, 0.06, 1}};
  cmsToneCurve* curve = cmsBuildGamma(nullptr, gamma);
  cmsToneCurve* curves[] = {curve, curve, curve};
  cmsHPROFILE profile = cmsCreateRGBProfile(&white, &primaries, curves);
  ASSERT_TRUE(cmsSaveProfileToFile(profile, path.c_str()));
  cmsCloseProfile(profile);
  cmsFreeToneCurve(curve);
}

struct Provider : IColorSettingsProvider {
  std::u16string GetSourceProfilePath() override { return source; }
  bool UseICM() override { return icm; }
  std::u16string source;
  bool icm = false;
};

struct Transform : CColorTransform {
  explicit Transform(Provider& provider) {
    m_settings = std::make_shared<ColorSettings>();
    m_settings->provider = &provider;
  }
  bool IsEnabled(const BYTE*, int, int) override { return enabled; }
  std::u16string GetDestinationProfilePath() override { return destination; }
  std::u16string GetProofProfilePath() override { return proof; }
  DWORD GetIntent() override { return 0; }
  bool IsProofing() override { return !proof.empty(); }
  bool IsGamutCheck() override { return false; }
  void Change() { m_dirty = true; }
  void SetPixelType(DWORD type) { m_pixelType = type; }

  // What becomes of a middle grey in the second of two rows, or -1 when nothing was done.
  int Grey() {
    BYTE pixels[2][8];
    std::memset(pixels, 128, sizeof pixels);
    if (!Apply(pixels[0], 2, 2, 8)) return -1;
    EXPECT_EQ(pixels[0][7], 128) << "padding stays";
    return pixels[1][5];
  }

  bool enabled = true;
  std::u16string destination, proof;
};

struct ColorTransform : testing::TestWithParam<bool> {
  ColorTransform() {
    provider.icm = GetParam();
    WriteProfile(folder.path + "/gamma2", 2);
    WriteProfile(folder.path + "/linear", 1);
    provider.source = Path("gamma2");
    transform.destination = Path("linear");
  }
  std::u16string Path(const std::string& name) { return platform::DrivePath(folder.path + "/" + name); }

  tests::TempFolder folder;
  Provider provider;
  Transform transform{provider};
};

INSTANTIATE_TEST_SUITE_P(Engine, ColorTransform, testing::Values(false, true),
                         [](auto& info) { return info.param ? "Platform" : "LittleCMS"; });

TEST_P(ColorTransform, GoesFromSourceToDestination) {
  EXPECT_NEAR(transform.Grey(), 64, 1);  // 255 * (128 / 255)^2
  EXPECT_FALSE(transform.Prepare()) << "nothing has changed";
  transform.proof = Path("gamma2");
  transform.Change();
  EXPECT_NEAR(transform.Grey(), 64, 1) << "the proof can show it";
  transform.enabled = false;
  EXPECT_EQ(transform.Grey(), -1);
}

TEST_P(ColorTransform, IsMadeAnewOnlyForOtherSettings) {
  EXPECT_NEAR(transform.Grey(), 64, 1);
  // The same source under another name keeps the transform: the destination's new content isn't noticed.
  std::filesystem::copy_file(folder.path + "/gamma2", folder.path + "/copy");
  WriteProfile(folder.path + "/linear", 2);
  provider.source = Path("copy");
  transform.Change();
  EXPECT_NEAR(transform.Grey(), 64, 1);
  std::filesystem::copy_file(folder.path + "/linear", folder.path + "/other");
  transform.destination = Path("other");
  EXPECT_NEAR(transform.Grey(), 64, 1) << "nobody told of the change yet";
  transform.Change();
  EXPECT_NEAR(transform.Grey(), 128, 1);
}

TEST_P(ColorTransform, DoesNothingWithoutAProfile) {
  transform.destination = Path("missing");
  EXPECT_EQ(transform.Grey(), -1);
  transform.destination = Path("linear");
  provider.source = u"";
  transform.Change();
  EXPECT_EQ(transform.Grey(), -1);
  provider.source = Path("gamma2");
  transform.proof = Path("missing");
  transform.Change();
  EXPECT_EQ(transform.Grey(), -1);
  transform.proof.clear();
  transform.Change();
  EXPECT_NEAR(transform.Grey(), 64, 1) << "tried again";
}

TEST(ColorProfiles, AreComparedByTheirHeaders) {
  tests::TempFolder folder;
  auto path = [&](const char* name) { return platform::DrivePath(folder.path + "/" + name); };
  WriteProfile(folder.path + "/a", 2);
  std::filesystem::copy_file(folder.path + "/a", folder.path + "/b");
  tests::WriteText(folder.path + "/text", std::string(200, 'x'));
  EXPECT_TRUE(CColorTransform::IsSameProfile(path("a"), path("b")));
  EXPECT_FALSE(CColorTransform::IsSameProfile(path("a"), path("text")));
  EXPECT_FALSE(CColorTransform::IsSameProfile(path("text"), path("text")));
  EXPECT_FALSE(CColorTransform::IsSameProfile(path("none"), path("none")));
}

TEST(ColorTransformOfOtherPixels, IsNeverApplied) {
  tests::TempFolder folder;
  WriteProfile(folder.path + "/a", 2);
  Provider provider;
  provider.source = platform::DrivePath(folder.path + "/a");
  Transform transform(provider);
  transform.destination = provider.source;
  transform.SetPixelType(TYPE_BGRA_8);
  EXPECT_EQ(transform.Grey(), -1);
}

}  // namespace
