/*
 * Makes brushes, and turns a rectangle filled with one into an image. Solid, bitmap and image
 * brushes carry the same content, a picture with its shown part and an opacity, so one path serves
 * them: Fill finds that content behind the interface, joins it with the stroke into a placement,
 * and returns the output of an effect set up with it.
 */
#include "platform/graphics/Brushes.h"

#include "platform/graphics/PlacedPicture.h"

namespace platform {
namespace {

// A base beside the interface, so that Fill needn't know the kind of brush. It is read at each
// Fill: a changed opacity or extend mode counts from the next one on.
struct BrushContent {
  ComPtr<ID2D1Image> image;
  D2D1_IMAGE_BRUSH_PROPERTIES shown;
  float opacity = 1;
};

class ImageBrush : public ComObject<ID2D1ImageBrush>, public BrushContent {
 public:
  explicit ImageBrush(BrushContent content) : BrushContent(std::move(content)) {}
  void SetOpacity(float value) override { opacity = value; }
};

class BitmapBrush : public ComObject<ID2D1BitmapBrush>, public BrushContent {
 public:
  explicit BitmapBrush(BrushContent content) : BrushContent(std::move(content)) {}
  void SetOpacity(float value) override { opacity = value; }
  void SetExtendModeX(D2D1_EXTEND_MODE mode) override { shown.extendModeX = mode; }
  void SetExtendModeY(D2D1_EXTEND_MODE mode) override { shown.extendModeY = mode; }
};

class SolidColorBrush : public ComObject<ID2D1SolidColorBrush>, public BrushContent {
 public:
  explicit SolidColorBrush(BrushContent content) : BrushContent(std::move(content)) {}
  void SetOpacity(float value) override { opacity = value; }
};

// Its last pixels go on for ever.
BrushContent WholeOf(ID2D1Bitmap* bitmap) {
  // Because the edges are clamped, a bitmap of one pixel can cover any area, which is how a solid
  // colour is painted.
  const D2D1_SIZE_F size = bitmap->GetSize();
  return {ComPtr<ID2D1Image>::Share(bitmap),
          {{0, 0, size.width, size.height}, D2D1_EXTEND_MODE_CLAMP, D2D1_EXTEND_MODE_CLAMP}};
}

}  // namespace

ComPtr<ID2D1ImageBrush> NewImageBrush(ID2D1Image* image, const D2D1_IMAGE_BRUSH_PROPERTIES& properties) {
  return ComPtr<ID2D1ImageBrush>(new ImageBrush({ComPtr<ID2D1Image>::Share(image), properties}));
}

ComPtr<ID2D1BitmapBrush> NewBitmapBrush(ID2D1Bitmap* bitmap) {
  return ComPtr<ID2D1BitmapBrush>(new BitmapBrush(WholeOf(bitmap)));
}

ComPtr<ID2D1SolidColorBrush> NewSolidColorBrush(ID2D1Bitmap* pixel) {
  return ComPtr<ID2D1SolidColorBrush>(new SolidColorBrush(WholeOf(pixel)));
}

ComPtr<ID2D1Image> Fill(const EffectHome& home, const BrushStroke& stroke) {
  // A cast across to the other base. It gives null for a null brush, and for one that wasn't made
  // here.
  auto* content = dynamic_cast<const BrushContent*>(stroke.brush);
  if (!content) throw GraphicsError{E_INVALIDARG};
  const D2D1_IMAGE_BRUSH_PROPERTIES& shown = content->shown;
  // Only WRAP repeats the picture, and each direction by itself; every other mode counts as not
  // repeated.
  const PicturePlacement placement = {.matrix = stroke.transform,
                                      .filled = stroke.filled,
                                      .picture = shown.sourceRectangle,
                                      .isRepeatedAcross = shown.extendModeX == D2D1_EXTEND_MODE_WRAP,
                                      .isRepeatedDown = shown.extendModeY == D2D1_EXTEND_MODE_WRAP,
                                      .mask = stroke.maskPart,
                                      .opacity = content->opacity};
  ComPtr<ID2D1Effect> effect(new Effect(home, kPlacedPicture));
  Check(effect->SetValue(0, placement));
  // Input 0 is the picture and input 1 the mask, which stays null for a plain rectangle.
  effect->SetInput(0, content->image.Get());
  effect->SetInput(1, stroke.mask);
  ComPtr<ID2D1Image> output;
  effect->GetOutput(output.Put());
  return output;
}

}  // namespace platform
