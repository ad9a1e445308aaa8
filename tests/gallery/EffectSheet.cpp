// Shows what every effect of the graphics device makes of a photo, set weakly and strongly, and how a layer
// lies on it, on one sheet. With names, only what begins with one.
//   effect_sheet photo.ppm sheet.png [clarity …]
#include "d2d/effects/AddSolidColor.h"
#include "d2d/effects/AdvancedColor.h"
#include "d2d/effects/BlackAndWhite.h"
#include "d2d/effects/Clarity.h"
#include "d2d/effects/ColorBalance.h"
#include "d2d/effects/Dehaze.h"
#include "d2d/effects/Denoise.h"
#include "d2d/effects/Exposure.h"
#include "d2d/effects/GradientMap.h"
#include "d2d/effects/HSL.h"
#include "d2d/effects/LCE.h"
#include "d2d/effects/Levels.h"
#include "d2d/effects/LocalToneMap.h"
#include "d2d/effects/LowLight.h"
#include "d2d/effects/RGB.h"
#include "d2d/effects/SkinTune.h"
#include "d2d/effects/Threshold.h"
#include "d2d/effects/UnsharpMask.h"
#include "d2d/effects/Vibrance.h"
#include "d2d/effects/Vignette.h"
#include "d2d/effects/WhiteBalance.h"
#include "tests/d2d/ColorCube.h"
#include "tests/d2d/EffectSettings.h"
#include "tests/gallery/LayerCells.h"
#include "tests/gallery/Sheet.h"
#include "tests/layers/AdjustmentCases.h"

// Collects named cells, each with a function that makes its picture, and leaves it to SaveSheet to
// lay them out and write the file. The cells come from the photo itself, a table of effect
// settings, the adjustment cases and the layer cells, in that order. Names given on the command
// line thin out the finished list. The functions refer to locals of main, so these have to live
// until the sheet is saved. The exit code is 1 if an argument or the photo is missing, or if
// saving fails.
int main(int argumentCount, char** arguments) {
  if (argumentCount < 3) return 1;
  CDIBFactory::Startup();
  CreateD2DFactory();
  CDIBHandle photo = ReadPhoto(arguments[1]);
  if (!photo) return 1;

  // Effects such as clarity, dehaze and denoise take the photo's size among their settings, so
  // their entries in the table depend on the photo that was read.
  const D2D1_VECTOR_2F size = {static_cast<float>(photo->GetWidth()), static_cast<float>(photo->GetHeight())};
  std::array<float, 256> dusk, night;
  // Dusk falls evenly from 0.5 at the first entry to about 0.002 at the last (0.5 - 255 / 512),
  // while night is 1 throughout. The two low light cells differ in nothing else.
  for (size_t i = 0; i < night.size(); ++i) dusk[i] = 0.5f - static_cast<float>(i) / 512;
  night.fill(1);
  const D2D1_VECTOR_3F moon = {0.96422f, 1, 1.61174f};
  // Blue is squeezed into 40 to 167, green stays, and red is lifted along a curve: 0 stays 0, 128
  // becomes 255 - 127 * 127 / 255 = 192, and 255 stays 255. The sums are done in int and fit a
  // byte again before the casts.
  const ColorCube oldFilm([](Bgr24 color) {
    return Bgr24{static_cast<uint8_t>(40 + color.blue / 2), color.green,
                 static_cast<uint8_t>(255 - (255 - color.red) * (255 - color.red) / 255)};
  });

  // The name is the cell's title and also what the command line is matched against, so renaming an
  // entry changes which arguments find it.
  struct {
    const char* name;
    EffectSettings settings;
  } effects[] = {
      {"advanced colour, greens turned", EffectSettings::Of<CD2DEffectAdvancedColor>({0, 0, 0, 0, 60, 60})},
      {"advanced colour, strong", EffectSettings::Of<CD2DEffectAdvancedColor>(
                                      {0.3, 100, 100, 100, 0, 0, 0, 0, 0, -100, 0, 0, 100, 100, 100})},
      {"clarity -1", EffectSettings::Of<CD2DEffectClarity>({-1, 0, 0, 0.5, 1u, 0.01, size})},
      {"clarity 0.5", EffectSettings::Of<CD2DEffectClarity>({0.5, 0, 0, 0.5, 1u, 0.01, size})},
      {"clarity 1", EffectSettings::Of<CD2DEffectClarity>({1, 0, 0, 1, 1u, 0.05, size})},
      {"clarity 1, blurred", EffectSettings::Of<CD2DEffectClarity>({1, 0, 0, 1, 0u, 0.05, size})},
      {"colour 0.1", EffectSettings::Of<CD2DEffectAddSolidColor>({1, 0.5f, 0, 0.1f})},
      {"colour 0.5", EffectSettings::Of<CD2DEffectAddSolidColor>({1, 0.5f, 0, 0.5f})},
      {"colour balance 0.05", EffectSettings::Of<CD2DEffectColorBalance>({0.05, 0.1, 0})},
      {"colour balance 0.5", EffectSettings::Of<CD2DEffectColorBalance>({0.5, 0.2, 0})},
      {"dehaze 0.3", EffectSettings::Of<CD2DEffectDehaze>({0.3, size})},
      {"dehaze 1", EffectSettings::Of<CD2DEffectDehaze>({1, size})},
      {"denoise 0.3", EffectSettings::Of<CD2DEffectDenoise>({0.3, 0.3, size})},
      {"denoise 1", EffectSettings::Of<CD2DEffectDenoise>({1, 1, size})},
      {"dusk", EffectSettings::Of<CD2DEffectLowLight>({moon, dusk})},
      {"exposure -2", EffectSettings::Of<CD2DEffectExposure>({-2, 0})},
      {"exposure 0.5", EffectSettings::Of<CD2DEffectExposure>({0.5f, 0.1f})},
      {"gradient", EffectSettings::Of<CD2DEffectGradientMap>({0.2f, 0, 0.4f, 0, 1, 0.9f, 0.5f, 0})},
      {"gradient, half",
       EffectSettings::Of<CD2DEffectGradientMap>({0.2f, 0, 0.4f, 0.5f, 1, 0.9f, 0.5f, 0.5f})},
      {"grey", EffectSettings::Of<CD2DEffectBlackAndWhite>()},
      {"grey of blue, half", EffectSettings::Of<CD2DEffectBlackAndWhite>({0, 0, 1, 0.2f, 0.5f})},
      {"hue 0.05", EffectSettings::Of<CD2DEffectHSL>({0.05f, 0.1f, 0})},
      {"hue 0.5", EffectSettings::Of<CD2DEffectHSL>({0.5f, 0.5f, -0.1f})},
      {"levels", EffectSettings::Of<CD2DEffectLevels>({0.05f, 0.95f, 1.1f, 0, 1, 1, 0, 1, 1, 0, 1, 1})},
      {"levels, blue", EffectSettings::Of<CD2DEffectLevels>({0.2f, 0.8f, 1, 0, 1, 1, 0, 1, 1, 0, 1, 3})},
      {"local contrast 0.3", EffectSettings::Of<CD2DEffectLCE>({0.3, 0.3, 0, 0, 0, 0, 0, size})},
      {"local contrast, brighter", EffectSettings::Of<CD2DEffectLCE>({1, 0, 0, 0, 0, 0, 0, size})},
      {"local contrast, darker", EffectSettings::Of<CD2DEffectLCE>({0, 1, 0, 0, 0, 0, 0, size})},
      {"look", EffectSettings::Of<CD2DEffectPhotoEffect>({1u})},
      {"night", EffectSettings::Of<CD2DEffectLowLight>({moon, night})},
      {"orton, soft light", EffectSettings::Of<CD2DEffectClarity>({0, 1, 0.5, 0.5, 1u, 0.05, size})},
      {"RGB 0.1", EffectSettings::Of<CD2DEffectRGB>({0.1f, 0, -0.1f})},
      {"RGB 1", EffectSettings::Of<CD2DEffectRGB>({1, 0, -1})},
      {"skin 0.4", EffectSettings::Of<CD2DEffectSkinTune>({0.4, 0.4, 0.003, size})},
      {"skin 1", EffectSettings::Of<CD2DEffectSkinTune>({1, 1, 0.02, size})},
      {"threshold 0.3", EffectSettings::Of<CD2DEffectThreshold>({0.3f})},
      {"threshold 0.6", EffectSettings::Of<CD2DEffectThreshold>({0.6f})},
      {"tone map", EffectSettings::Of<CD2DEffectLocalToneMap>({64})},
      {"tone map, colours, 250", EffectSettings::Of<CD2DEffectLocalToneMap>({250, 0u})},
      {"unsharp mask 0.3", EffectSettings::Of<CD2DEffectUnsharpMask>({0.3f, 4, 0.02f, 25})},
      {"unsharp mask 1", EffectSettings::Of<CD2DEffectUnsharpMask>({1, 40, 0, 100})},
      {"vibrance -1", EffectSettings::Of<CD2DEffectVibrance>({0, 0, 0, -1})},
      {"vibrance 0.4", EffectSettings::Of<CD2DEffectVibrance>({0, 0, 0, 0.4})},
      {"vignette -0.3", EffectSettings::Of<CD2DEffectVignette>({-0.3f, 0.5f, 0.5f})},
      {"vignette 1", EffectSettings::Of<CD2DEffectVignette>({1, 0, 0})},
      {"white balance -1, 0.5", EffectSettings::Of<CD2DEffectWhiteBalance>({-1, 0.5})},
      {"white balance 0.2, 0.1", EffectSettings::Of<CD2DEffectWhiteBalance>({0.2, 0.1})},
  };
  std::vector<SheetCell> cells = {{"photo", [&] { return photo; }}};
  // Capturing by reference is fine here: effect refers to an element of the array, which outlives
  // the loop, and not to a variable of the loop.
  for (auto& effect : effects)
    cells.push_back({effect.name, [&] { return ApplyEffect(photo, effect.settings); }});
  constexpr PhotoEffectInfo kLooks[] = {{u"old film", 0, 1}, {}};
  // The table is an array on main's stack, so the pointer is good only until main returns. It has
  // to be set before the cell "look" is made.
  PhotoEffectTable = kLooks;
  // The list of cases is a temporary that is gone after the loop. The functions therefore capture
  // by value, and their copy of row keeps the settings alive.
  for (auto& row : MakeAdjustmentCases()) {
    const std::string name = std::string("adjustment, ") + row.name;
    cells.push_back({name, [=] { return Adjust(photo, *row.weak); }});
    // Where weak and strong settings are equal, a second cell would show the same picture again.
    if (!row.weak->IsEqual(row.strong.get()))
      cells.push_back({name + ", strong", [=] { return Adjust(photo, *row.strong); }});
  }
  for (auto& cell : MakeLayerCells(photo)) cells.push_back(cell);
  // Without names all cells stay. Otherwise a cell needs to begin with one of them, in the same
  // case: "clarity" keeps "clarity -1" and "clarity 1, blurred", but "rgb" finds nothing of "RGB
  // 1". The plain photo goes as well unless it is named. A name with spaces has to be quoted in
  // the shell to arrive as one argument.
  std::erase_if(cells, [&](const SheetCell& cell) {
    return argumentCount > 3 && std::none_of(arguments + 3, arguments + argumentCount,
                                             [&](const char* name) { return cell.name.starts_with(name); });
  });
  return SaveSheet(cells, photo, arguments[2]) ? 0 : 1;
}
