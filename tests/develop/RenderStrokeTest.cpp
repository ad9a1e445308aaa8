// The preview while a stroke is drawn.
#include "develop/render/DevelopProcessor.h"
#include "develop/retouch/DrawingInstruction.h"
#include "imaging/core/Pixels.h"
#include "tests/imaging/ImagingTest.h"

namespace {

using RenderStroke = ImagingTest;

// Only red differs: a quarter of the channel maximum left of column 50, the maximum from there on.
// That is 255 / 4 = 63 against 255 in 8 bits, and 16383 against 65535 in 16 bits.
template <class Pixel>
CDIBHandle MakeHalves(DIBPixelFormat format) {
  CDIBHandle image = NewDIB(MakeShape(format, {100, 60}));
  constexpr int full = std::numeric_limits<typename Pixel::Channel>::max();
  for (int y = 0; y < 60; ++y)
    for (int x = 0; x < 100; ++x) {
      Pixel& pixel = PixelRow<Pixel>(*image, y)[x];
      pixel = {};
      pixel.red = static_cast<typename Pixel::Channel>(x < 50 ? full / 4 : full);
    }
  return image;
}

// From the dark half into the bright one.
TEST_F(RenderStroke, ShowsWhatItCopies) {
  for (bool isDeep : {false, true}) {
    const CDIBHandle preview = isDeep ? MakeHalves<Rgba64>(kFormat64) : MakeHalves<Bgr24>(kFormat24);
    CDevelopParams params;
    CloneHealSettings& strokes = params.CloneHeal;
    strokes.LiveStrokeImage = NewDIB({.width = 100, .height = 60, .bits = 8});
    for (int y = 0; y < 60; ++y)
      for (int x = 0; x < 100; ++x) strokes.LiveStrokeImage->GetRow(y)[x] = x >= 65 && x < 75 ? 255 : 0;
    // The result covers only this rectangle, so its column x is column 60 + x of the picture.
    strokes.LiveStrokeRect = {60, 20, 80, 40};
    // The stroke copies from A to B, so each masked pixel takes the one 50 columns to its left.
    // Column 70 takes the dark column 20, hence 63 at result column 10, while result columns 2 and
    // 18 are columns 62 and 78, outside the mask, and stay bright.
    strokes.LiveStrokeA = {20, 30}, strokes.LiveStrokeB = {70, 30};
    DevelopRenderRequest request;
    request.renderMode = 4;
    request.previewImage = request.fullImage = preview;
    CDevelopProcessor processor;
    processor.SetRenderRequest(request);
    auto levelAt = [&](const CDIBHandle& image, int x) {
      // The shift makes 16383 into 63 and 65535 into 255, so both depths share the expected
      // numbers.
      return isDeep ? PixelRow<Rgba64>(*image, 10)[x].red >> 8 : PixelRow<Bgr24>(*image, 10)[x].red;
    };
    for (int tuned = 0; tuned < 2; ++tuned) {
      const CDIBHandle stroke = processor.Run(preview, &params);
      ASSERT_TRUE(stroke);
      EXPECT_EQ(stroke->GetSize(), (SIZE{20, 20}));
      EXPECT_EQ(levelAt(stroke, 2), 255);
      EXPECT_EQ(levelAt(stroke, 10), 63);
      EXPECT_EQ(levelAt(stroke, 18), 255);
      // Strokes that are switched off count while one is drawn.
      strokes.Strokes = {u"torn"};
    }
    // The source is now 570 columns left of the target, wholly outside the picture.
    strokes.LiveStrokeA = {-500, 30};
    EXPECT_FALSE(processor.Run(preview, &params)) << "nothing to copy there";
    strokes.LiveStrokeImage.Release();
    const CDIBHandle all = processor.Run(preview, &params);
    ASSERT_TRUE(all);
    EXPECT_EQ(all->GetSize(), preview->GetSize());
  }
}

// Whoever goes on after a stop finds all strokes.
TEST_F(RenderStroke, NoneIsLostWhenOneIsStopped) {
  const CDIBHandle preview = MakeHalves<Bgr24>(kFormat24);
  CDevelopParams params;
  params.CloneHeal.Active = 1;
  for (float y : {0.2F, 0.5F, 0.8F}) {
    CRepairToolInstructions stroke;
    stroke.Tool = 1, stroke.Size = 0.06F;
    stroke.SourcePoint = {0.2F, y}, stroke.TargetPoint = {0.8F, y};
    stroke.Points = {{0.8F, y}};
    params.CloneHeal.Strokes.push_back(stroke.Serialize());
  }
  DevelopRenderRequest request;
  request.renderMode = 4;
  request.previewImage = request.fullImage = preview;
  CDevelopProcessor fresh;
  fresh.SetRenderRequest(request);
  const CDIBHandle expected = fresh.Run(preview, &params);
  // Static because the callback is a plain function pointer and can't capture locals.
  static int calls, last;
  bool wasStopped = true;
  // Each round stops a new processor one progress call later, until a run gets through. If a full
  // run makes n calls, the round with last = n is the first to finish, and last ends as n + 1.
  for (last = 0; wasStopped; ++last) {
    CDevelopProcessor processor;
    processor.SetRenderRequest(request);
    calls = 0;
    params.m_pfnProgress = [](void*, int32_t, int32_t) { return int32_t{calls++ != last}; };
    wasStopped = !processor.Run(preview, &params);
    // In the round that got through, calls has reached last, so the callback would stop this
    // second run at its first report.
    params.m_pfnProgress = nullptr;
    EXPECT_TRUE(SamePixels(processor.Run(preview, &params), expected)) << last;
  }
  EXPECT_GT(last, 3);
}

}  // namespace
