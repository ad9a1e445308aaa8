#include "host/lenses/LensProfiles.h"

#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/lsan_interface.h>
#endif

#include <cmath>

#include "filters/geometry/DistortionCorrection.h"
#include "filters/geometry/DistortionModel.h"
#include "imaging/core/Pixels.h"
#include "tests/imaging/ImagingTest.h"

namespace {

const AutoLensCorrectionParams kLens = {.strCameraMaker = u"Canon",
                                        .m_strCameraModel = u"Canon EOS 5D Mark III",
                                        .m_strLensModel = u"Canon EF 24-105mm f/4L IS USM",
                                        .m_dFocalLength = 24,
                                        .m_dAperture = 4,
                                        .m_bDoTCA = 1};
constexpr SIZE kSize = {450, 300};
constexpr int kStep = 140;  // of light, from one column to the next

class LensProfiles : public ImagingTest {
 protected:
  // The lens library loses a path when it loads what it knows.
  static void SetUpTestSuite() {
#ifdef __SANITIZE_ADDRESS__
    __lsan::ScopedDisabler leavesThatOut;
#endif
    delete CreateLensFunModWrapper(kLens);
  }
};

std::unique_ptr<CLensFunModWrapper> MakeProfile(bool forward, double focalLength = 24, double scale = 0) {
  AutoLensCorrectionParams lens = kLens;
  lens.m_bForward = forward, lens.m_dFocalLength = focalLength, lens.m_dScale = scale;
  std::unique_ptr<CLensFunModWrapper> profile(CreateLensFunModWrapper(lens));
  EXPECT_TRUE(profile && profile->Initialize(kSize.cy, kSize.cx));
  return profile;
}

// A wall that is brighter by a step for each column, as the lens shows it: each colour of a pixel is the
// wall's where the correction would put it.
CDIBHandle TakePhoto() {
  auto profile = MakeProfile(false);
  CDIBHandle photo = NewDIB({.width = kSize.cx, .height = kSize.cy, .bits = 64});
  for (int y = 0; y < kSize.cy; ++y) {
    for (int x = 0; x < kSize.cx; ++x) {
      Rgba64& pixel = PixelRow<Rgba64>(*photo, y)[x];
      for (int channel = 0; channel < 3; ++channel) {
        float atX = static_cast<float>(x), atY = static_cast<float>(y), seen[6];
        for (int i = 0; i < 6; ++i) {
          profile->MapPositions(atX, atY, 1, 1, seen);
          atX += static_cast<float>(x) - seen[2 * channel],
              atY += static_cast<float>(y) - seen[2 * channel + 1];
        }
        (&pixel.red)[channel] = static_cast<uint16_t>(std::clamp(kStep * atX, 0.0f, 65535.0f));
      }
      pixel.alpha = 65535;
    }
  }
  return photo;
}

// In columns, at most: how far apart the colours lie, and how far green lies from its place.
struct Faults {
  double fringe = 0, bend = 0;
};
Faults Measure(const CDIBHandle& wall) {
  Faults faults;
  for (int y = 30; y < kSize.cy - 30; y += 5) {
    for (int x = 30; x < kSize.cx - 30; x += 5) {
      const Rgba64& pixel = PixelRow<Rgba64>(*wall, y)[x];
      faults.fringe = std::max(faults.fringe, std::abs(pixel.red - pixel.green) / double{kStep});
      faults.bend = std::max(faults.bend, std::abs(pixel.green - kStep * x) / double{kStep});
    }
  }
  return faults;
}

TEST_F(LensProfiles, PicturesAreFreedOfWhatTheLensDidToThem) {
  const CDIBHandle photo = TakePhoto();
  // Bilinear samples of even slopes are exact.
  CDistortionCorrectionParams params(
      {.m_nInterpolation = 1, .m_bUseLensProfile = true, .m_bUseLensProfileTCA = true});
  params.m_pLensProfile = MakeProfile(false);
  const Faults before = Measure(photo), after = Measure(CDistortionCorrection().Run(photo, &params));
  EXPECT_GT(before.fringe, 0.2);
  EXPECT_LT(after.fringe, 0.07);
  EXPECT_GT(before.bend, 3);
  EXPECT_LT(after.bend, 0.1);
}

TEST_F(LensProfiles, PointsGoThereAndBack) {
  for (double focalLength : {24, 105}) {
    for (POINT start : {POINT{30, 25}, {225, 150}, {400, 275}, {50, 200}}) {
      POINT point = start;
      DistortionCorrectionMapPoints(kSize, 0, 0, 100, &point, 1, MakeProfile(true, focalLength));
      DistortionCorrectionUnmapPoints(kSize, 0, 0, 100, &point, 1, MakeProfile(false, focalLength));
      EXPECT_NEAR(point.x, start.x, 2);
      EXPECT_NEAR(point.y, start.y, 2);
    }
  }
}

// At 105 mm the lens bends inwards, and what it saw would be too small for the frame.
TEST_F(LensProfiles, PicturesFillTheirFrameAndGrowNoFurther) {
  auto beyondFrame = [](CLensFunModWrapper& profile) {
    float most = 0, row[6 * kSize.cx];
    for (int y = 0; y < kSize.cy; ++y) {
      profile.MapPositions(0, static_cast<float>(y), kSize.cx, 1, row);
      for (int i = 0; i < 6 * kSize.cx; i += 2)
        most = std::max({most, -row[i], row[i] - (kSize.cx - 1), -row[i + 1], row[i + 1] - (kSize.cy - 1)});
    }
    return most;
  };
  EXPECT_GT(beyondFrame(*MakeProfile(false, 105, 1)), 3);
  EXPECT_LT(beyondFrame(*MakeProfile(false, 105)), 0.5);
  float scaled[6], plain[6];
  MakeProfile(false, 24)->MapPositions(30, 20, 1, 1, scaled);
  MakeProfile(false, 24, 1)->MapPositions(30, 20, 1, 1, plain);
  EXPECT_EQ(scaled[2], plain[2]);
}

TEST_F(LensProfiles, UnknownCamerasAndLensesHaveNone) {
  struct {
    const char16_t *maker, *camera, *lens;
    bool isKnown;
  } rows[] = {{u"Canon", u"Canon EOS 5D Mark III", u"Canon EF 24-105mm f/4L IS USM", true},
              {u"Canon", u"Canon EOS 5D Mark III", u"", false},
              {u"Canon", u"Canon PowerShot G12", u"", true},
              {u"Canon", u"Box with a hole", u"Canon EF 24-105mm f/4L IS USM", false},
              {u"", u"", u"", false}};
  for (auto& row : rows) {
    std::unique_ptr<CLensFunModWrapper> profile(CreateLensFunModWrapper(
        {.strCameraMaker = row.maker, .m_strCameraModel = row.camera, .m_strLensModel = row.lens}));
    EXPECT_EQ(profile != nullptr, row.isKnown) << &row - rows;
  }
}

}  // namespace
