#include "d2d/Exposure.h"
#include "filters/framework/ImageFilter.h"
#include "tests/d2d/DrawingTest.h"

namespace {

class ApplyEffectTest : public DrawingTest {
 protected:
  template <class Effect>
  static CDIBHandle Apply(const CDIBHandle& photo) {
    return CImageFilter::ApplyD2DEffectToDIB(photo, [](auto& wrapper, auto& source) {
      ComPtr<ID2D1Effect> effect;
      Effect::Register(GetD2DFactory()->factory.Get());
      EXPECT_EQ(wrapper->GetDeviceContext()->CreateEffect(Effect::kInfo.id, effect.Put()), S_OK);
      effect->SetInput(0, source.Get());
      return effect;
    });
  }
};

TEST_F(ApplyEffectTest, NeutralSettingsKeepThePhoto) {
  CDIBHandle photo = MakePattern({.width = 30, .height = 20});
  CDIBHandle result = Apply<CD2DEffectExposure>(photo);
  ASSERT_TRUE(result);
  for (int y = 0; y < 20; ++y) {
    for (int x = 0; x < 30; ++x)
      EXPECT_EQ(std::memcmp(result->GetRow(y) + 4 * x, photo->GetRow(y) + 3 * x, 3), 0);
  }
}

}  // namespace
