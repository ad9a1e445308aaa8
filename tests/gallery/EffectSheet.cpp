// Shows what every effect of the graphics device makes of a photo, set weakly and strongly, on one sheet.
//   effect_sheet photo.ppm sheet.png
#include "d2d/effects/AddSolidColor.h"
#include "d2d/effects/BlackAndWhite.h"
#include "d2d/effects/Exposure.h"
#include "d2d/effects/GradientMap.h"
#include "d2d/effects/HSL.h"
#include "d2d/effects/Levels.h"
#include "d2d/effects/RGB.h"
#include "d2d/effects/Threshold.h"
#include "d2d/effects/UnsharpMask.h"
#include "d2d/effects/Vignette.h"
#include "tests/d2d/EffectSettings.h"
#include "tests/gallery/Sheet.h"

int main(int argumentCount, char** arguments) {
  if (argumentCount < 3) return 1;
  CDIBFactory::Startup();
  CreateD2DFactory();
  CDIBHandle photo = ReadPhoto(arguments[1]);
  if (!photo) return 1;

  struct {
    const char* name;
    EffectSettings settings;
  } effects[] = {
      {"colour 0.1", EffectSettings::Of<CD2DEffectAddSolidColor>({1, 0.5f, 0, 0.1f})},
      {"colour 0.5", EffectSettings::Of<CD2DEffectAddSolidColor>({1, 0.5f, 0, 0.5f})},
      {"grey", EffectSettings::Of<CD2DEffectBlackAndWhite>()},
      {"grey of blue, half", EffectSettings::Of<CD2DEffectBlackAndWhite>({0, 0, 1, 0.2f, 0.5f})},
      {"exposure 0.5", EffectSettings::Of<CD2DEffectExposure>({0.5f, 0.1f})},
      {"exposure -2", EffectSettings::Of<CD2DEffectExposure>({-2, 0})},
      {"gradient, half",
       EffectSettings::Of<CD2DEffectGradientMap>({0.2f, 0, 0.4f, 0.5f, 1, 0.9f, 0.5f, 0.5f})},
      {"gradient", EffectSettings::Of<CD2DEffectGradientMap>({0.2f, 0, 0.4f, 0, 1, 0.9f, 0.5f, 0})},
      {"hue 0.05", EffectSettings::Of<CD2DEffectHSL>({0.05f, 0.1f, 0})},
      {"hue 0.5", EffectSettings::Of<CD2DEffectHSL>({0.5f, 0.5f, -0.1f})},
      {"levels", EffectSettings::Of<CD2DEffectLevels>({0.05f, 0.95f, 1.1f, 0, 1, 1, 0, 1, 1, 0, 1, 1})},
      {"levels, blue", EffectSettings::Of<CD2DEffectLevels>({0.2f, 0.8f, 1, 0, 1, 1, 0, 1, 1, 0, 1, 3})},
      {"RGB 0.1", EffectSettings::Of<CD2DEffectRGB>({0.1f, 0, -0.1f})},
      {"RGB 1", EffectSettings::Of<CD2DEffectRGB>({1, 0, -1})},
      {"threshold 0.3", EffectSettings::Of<CD2DEffectThreshold>({0.3f})},
      {"threshold 0.6", EffectSettings::Of<CD2DEffectThreshold>({0.6f})},
      {"unsharp mask 0.3", EffectSettings::Of<CD2DEffectUnsharpMask>({0.3f, 4, 0.02f, 25})},
      {"unsharp mask 1", EffectSettings::Of<CD2DEffectUnsharpMask>({1, 40, 0, 100})},
      {"vignette -0.3", EffectSettings::Of<CD2DEffectVignette>({-0.3f, 0.5f, 0.5f})},
      {"vignette 1", EffectSettings::Of<CD2DEffectVignette>({1, 0, 0})},
  };
  std::vector<SheetCell> cells = {{"photo", [&] { return photo; }}};
  for (auto& effect : effects)
    cells.push_back({effect.name, [&] { return ApplyEffect(photo, effect.settings); }});
  return SaveSheet(cells, photo, arguments[2]) ? 0 : 1;
}
