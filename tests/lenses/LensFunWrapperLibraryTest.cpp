#include "develop/corrections/LensFunWrapperLibrary.h"

#include "develop/corrections/DevelopGeometryMapper.h"
#include "filters/geometry/DistortionCorrection.h"
#include "imaging/core/Pixels.h"
#include "tests/imaging/ImagingTest.h"

namespace {

using LensFunWrapperLibrary = ImagingTest;

TEST_F(LensFunWrapperLibrary, PicturesAreCorrected) {
  CDIBHandle source = MakePattern({.width = 80, .height = 20});
  for (int i = 0; i < 2; ++i) {
    {
      CDistortionCorrectionParams params({.m_bUseLensProfile = true});
      params.m_pLensProfile = GetLensFunWrapperLibrary().CreateModWrapper({.m_strCameraModel = u"any"});
      ASSERT_TRUE(params.m_pLensProfile);
      CDIBHandle result = CDistortionCorrection().Run(source, &params);
      EXPECT_EQ(PixelRow<Bgr24>(*result, 7)[40], PixelRow<Bgr24>(*source, 7)[50]);
    }
    FreeLensFunWrapperLibrary();  // and it is found again
  }
}

TEST_F(LensFunWrapperLibrary, PointsGoWithThePictureWhereALensIsKnownAndReady) {
  struct {
    const char16_t* camera;
    int isOn, x;
  } rows[] = {{u"any", 1, 30}, {u"any", 0, 40}, {u"broken", 1, 40}, {u"", 1, 40}};
  for (auto& row : rows) {
    SCOPED_TRACE(testing::Message() << (&row - rows));
    CDevelopParams settings;
    settings.LensDistortion.bActive = 1;
    settings.LensDistortion.bIsAutoCorrectionEnabled = row.isOn;
    settings.LensDistortion.AutoLensCorrectionParams.m_strCameraModel = row.camera;
    CDevelopGeometryMapper mapper(&settings, {80, 60});
    for (int i = 0; i < 2; ++i) {
      EXPECT_EQ(mapper.MapPointsToOutput({40, 20}), (POINT{row.x, 20}));
      EXPECT_EQ(mapper.MapPointsToSource({row.x, 20}), (POINT{40, 20}));
    }
  }
}

}  // namespace
