/*
 * Sends photos through D2D effects with CImageFilter::ApplyD2DEffectToDIB and compares the pixels
 * with what ConvertDIBToFormat makes of the same photo. The fixture registers the effect with the
 * current factory and passes a maker that creates it and connects the photo as its input 0. An
 * exposure effect that has been given no settings serves as the one that changes nothing. The
 * other tests look at makers that give nothing, a shader file that changes between calls, several
 * threads, and memory.
 */
#include <atomic>
#include <filesystem>
#include <fstream>
#include <thread>
#include <vector>

#include "d2d/effects/Exposure.h"
#include "d2d/effects/ShaderFiles.h"
#include "filters/framework/ImageFilter.h"
#include "imaging/conversion/ConvertDIB.h"
#include "imaging/core/DIBMasks.h"
#include "imaging/processing/AlphaChannel.h"
#include "platform/files/Paths.h"
#include "tests/d2d/DrawingTest.h"

namespace {

class ApplyEffectTest : public DrawingTest {
 protected:
  template <class Effect>
  static CDIBHandle Apply(const CDIBHandle& photo) {
    CD2DFactoryHandle factory = GetD2DFactory();
    // Without a factory nothing is registered, but the call below is still made, and its empty
    // result is what the test of the missing factory checks.
    if (factory) Effect::Register(factory->factory.Get());
    return CImageFilter::ApplyD2DEffectToDIB(photo, [](auto& wrapper, auto& source) {
      ComPtr<ID2D1Effect> effect;
      // When creation fails the effect stays empty and is returned like that, which has to end in
      // no image.
      if (SUCCEEDED(wrapper->GetDeviceContext()->CreateEffect(Effect::kInfo.id, effect.Put())))
        effect->SetInput(0, source.Get());
      return effect;
    });
  }
};

TEST_F(ApplyEffectTest, PhotosOfAllFormatsComeBackAsTheyWere) {
  for (const PixelFormatInfo& info : kPixelFormats) {
    CDIBHandle photo = MakePattern(MakeShape(info.format, {37, 20}));
    // At full alpha premultiplied colours equal plain ones, so nothing is lost on the way.
    if (info.hasAlpha) SetAlphaConstant(photo, 1);
    CDIBHandle result = Apply<CD2DEffectExposure>(photo), expected = ConvertDIBToFormat(photo, kFormat32);
    ASSERT_TRUE(result) << info.format;
    // Words are rounded on this way and cut on the other.
    const int tolerance = info.depth == 16 ? 1 : 0;
    // Here i counts bytes, 148 to a row of 37 pixels: 150 is byte 2 of row 1.
    for (int i = 0; i < 20 * 37 * 4; ++i) {
      int y = i / (37 * 4), x = i % (37 * 4);
      ASSERT_NEAR(result->GetRow(y)[x], expected->GetRow(y)[x], tolerance) << info.format;
    }
  }
  RGBQUAD fallingTable[256];
  // Entry i gets the grey 255 - i, so index 200 must come back as 55. Taken for a grey level
  // itself it would stay 200.
  for (int i = 0; i < 256; ++i) std::memset(&fallingTable[i], 255 - i, 3);
  CDIBHandle falling = NewDIB({.width = 1, .height = 1, .bits = 8, .colors = 256, .palette = fallingTable});
  *falling->GetRow(0) = 200;
  EXPECT_EQ(*Apply<CD2DEffectExposure>(falling)->GetRow(0), 55) << "greys in another order";

  CDIBHandle translucent = MakePattern({.width = 37, .height = 20, .bits = 32});
  SetAlphaConstant(translucent, 0.5f);
  CDIBHandle result = Apply<CD2DEffectExposure>(translucent);
  for (int i = 0; i < 37 * 4; ++i) EXPECT_NEAR(result->GetRow(7)[i], translucent->GetRow(7)[i], 1);
}

TEST_F(ApplyEffectTest, WithoutAResultThereIsNoImage) {
  CDIBHandle photo = MakePattern({.width = 9, .height = 5});
  using Maker = CImageFilter::D2DEffectMaker;
  // The maker that throws shows that an exception ends inside ApplyD2DEffectToDIB as an empty
  // handle and doesn't reach the caller.
  struct {
    const char* name;
    CDIBHandle photo;
    Maker make;
  } rows[] = {{"no effect", photo, [](auto&, auto&) { return ComPtr<ID2D1Effect>(); }},
              {"an exception", photo, [](auto&, auto&) -> ComPtr<ID2D1Effect> { throw 1; }},
              {"no photo", {}, [](auto&, auto&) { return ComPtr<ID2D1Effect>(); }}};
  for (auto& row : rows) EXPECT_FALSE(CImageFilter::ApplyD2DEffectToDIB(row.photo, row.make)) << row.name;
  // One pixel more than the 16384 that a Direct3D 11 texture may be wide.
  EXPECT_FALSE(Apply<CD2DEffectExposure>(NewDIB({.width = 16385, .height = 1}))) << "too wide";
  // This comes last, since nothing after it could draw.
  ReleaseD2DFactory();
  EXPECT_FALSE(Apply<CD2DEffectExposure>(photo)) << "no factory";
}

// A card that can't is left for the software.
TEST_F(ApplyEffectTest, DeepPhotosAreDrawnWhereTheyKeepTheirDepth) {
  // The only card has no 16 bit buffers, so the 24 bit photo may stay on it while the 64 bit one
  // needs another device.
  platform::SetGraphics({.adapters = {{{u"Card", 0, false}}}});
  for (int format : {kFormat24, kFormat64}) {
    bool isDeep = format == kFormat64, has16Bits = false;
    // The maker only asks the context what it can do. It returns no effect, so the result is empty
    // and ignored.
    CImageFilter::ApplyD2DEffectToDIB(MakePattern(MakeShape(format, {9, 5})), [&](auto& wrapper, auto&) {
      has16Bits = wrapper->GetDeviceContext()->IsBufferPrecisionSupported(D2D1_BUFFER_PRECISION_16BPC_UNORM);
      return ComPtr<ID2D1Effect>();
    });
    EXPECT_EQ(has16Bits, isDeep);
  }
}

struct NoValues {
  float None = 0;
};
class OwnShader : public CustomEffect<OwnShader, NoValues> {
 public:
  static constexpr EffectInfo kInfo = {
      .id = {1, 2, 3, {}}, .displayName = u"Own", .shader = {u"ApplyEffectTest.cso", {4, 5, 6, {}}}};
  static constexpr std::tuple kProperties = {EffectProperty{u"None", &NoValues::None, Limit{0, 1}}};
};

TEST_F(ApplyEffectTest, AShaderThatIsPutRightWorksAtOnce) {
  CDIBHandle photo = MakePattern({.width = 9, .height = 5});
  const std::filesystem::path path = platform::LocalPath(GetShaderPath(OwnShader::kInfo.shader.file));
  // A file left by an earlier run would spoil the first check.
  std::filesystem::remove(path);
  EXPECT_FALSE(Apply<OwnShader>(photo)) << "missing";
  // The semicolon is missing, so this doesn't compile. The unnamed stream closes at the end of the
  // statement, and the text is on disk before Apply needs it.
  std::ofstream(path) << "vec4 Draw() { return Input(0) }";
  EXPECT_FALSE(Apply<OwnShader>(photo)) << "wrong";
  std::ofstream(path) << "vec4 Draw() { return Input(0); }";
  EXPECT_TRUE(SamePixels(Apply<OwnShader>(photo), ConvertDIBToFormat(photo, kFormat32)));
  // Follows a run that worked: a shader kept from then would give the opaque photo again.
  std::ofstream(path) << "vec4 Draw() { return vec4(0.0); }";
  EXPECT_TRUE(IsAlphaTransparent(Apply<OwnShader>(photo))) << "another one";
  std::filesystem::remove(path);
}

TEST_F(ApplyEffectTest, PhotosOfSeveralThreadsKeepApart) {
  std::atomic<int> wrong = 0;
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i) {
    threads.emplace_back([&wrong, i] {
      // Each thread has its own width, 40 to 43, so a picture from another thread can't pass for
      // the expected one.
      CDIBHandle photo = MakePattern({.width = 40 + i, .height = 30}),
                 expected = ConvertDIBToFormat(photo, kFormat32);
      for (int round = 0; round < 30; ++round)
        wrong += !SamePixels(Apply<CD2DEffectExposure>(photo), expected);
    });
  }
  for (auto& thread : threads) thread.join();
  // Read after all joins, when the threads can add no more.
  EXPECT_EQ(wrong, 0);
}

TEST_F(ApplyEffectTest, AThousandPhotosTakeNoMoreMemoryThanAHundred) {
  if (!kIsMemoryFreed) GTEST_SKIP();
  // The widths repeat after 40 calls, so the first hundred calls have met each size before the
  // growth is measured.
  EXPECT_LE(GrowthOver1000([](int i) {
              EXPECT_TRUE(Apply<CD2DEffectExposure>(NewDIB({.width = 100 + i % 40, .height = 300})));
            }),
            4);
}

}  // namespace
