/*
 * Feeds documents in the old parameter form to the readers of develop settings and checks what
 * arrives. Document turns a short text into the XML, Curves supplies the node parameters of four
 * channels, and the tests look at the resulting params, enable mask, curve structures or crop
 * geometry. The fixture points the registry at a file in a temporary folder for the length of a
 * test.
 */
#include "develop/settings/OldSettings.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <map>

#include "develop/settings/DevelopDocument.h"
#include "platform/Setup.h"
#include "platform/text/Unicode.h"
#include "tests/TempFolder.h"

namespace {

using platform::Utf16;

class OldSettings : public testing::Test {
 protected:
  OldSettings() { platform::SetRegistryFile(m_folder.path + "/registry.db"); }
  // Runs before m_folder is destroyed, so the registry no longer points into the folder when that
  // goes.
  ~OldSettings() override { platform::SetRegistryFile(""); }

  // "Saturation=5 ColorSpace=string:a.icm"
  static std::u16string Document(const std::string& parameters) {
    std::string text = "<command><name/><parameters>";
    size_t at = 0;
    while (at < parameters.size()) {
      size_t end = std::min(parameters.find(';', at), parameters.size());
      std::string one = parameters.substr(at, end - at), type = "int";
      size_t equals = one.find('='), colon = one.find(':');
      std::string value = one.substr(equals + 1);
      // Without a type an entry is an int. Only the first colon parts type and value, so
      // string:C:\x\mine.icm keeps the colon of its path.
      if (colon != one.npos) {
        type = one.substr(equals + 1, colon - equals - 1);
        value = one.substr(colon + 1);
      }
      // Values go in unescaped, so they must hold no markup characters. An empty entry, as the
      // leading semicolon of Curves makes when used alone, becomes an int with an empty id.
      text += "<" + type + " id=\"" + one.substr(0, equals) + "\">" + value + "</" + type + ">";
      at = end + 1;
    }
    return Utf16(text + "</parameters></command>");
  }

  static std::string Curves(const std::string& suffix, int count) {
    // On a control of 200 by 100 the nodes lie at 20 / 200 = 0.1 and 150 / 200 = 0.75; y counts
    // from the top, so 25 becomes (100 - 25) / 100 = 0.75.
    std::string text = ";CurveControlWidth" + suffix + "=200;CurveControlHeight" + suffix + "=100";
    for (std::string channel : {"RGB", "Red", "Green", "Blue"}) {
      // Just two nodes are written whatever the count says, which lets a test claim far more than
      // there are.
      text += ";Num" + channel + "Nodes" + suffix + "=" + std::to_string(count);
      text += ";" + channel + "Nodes" + suffix + "X0=20;" + channel + "Nodes" + suffix + "Y0=100";
      text += ";" + channel + "Nodes" + suffix + "X1=150;" + channel + "Nodes" + suffix + "Y1=25";
    }
    return text;
  }

  tests::TempFolder m_folder;
};

// The rows give an exposure amount, in hundredths, and add the parameters they are about; fresh
// params and a fresh mask for each keep them independent.
TEST_F(OldSettings, OldestFormIsUnderstood) {
  using Check = std::function<bool(const CDevelopParams&)>;
  const struct {
    const char* name;
    std::string parameters;
    Check check;
  } rows[] = {
      {"exposure", "ExposureCompensationAmount=150",
       [](auto& p) { return p.Exposure.Exposure == 1.5 && p.Exposure.Active; }},
      {"nothing", "ExposureCompensationAmount=0",
       [](auto& p) {
         // The document names neither white balance nor sharpening; both must still come out
         // active, with 5000 and 75.
         return !p.Exposure.Active && p.WhiteBalance.Active && !p.WhiteBalance.AsShot &&
                p.WhiteBalance.Temperature == 5000 && p.Sharpening.Amount == 75 && p.Sharpening.Active;
       }},
      {"white balance as shot", "ExposureCompensationAmount=0;UseMultipliersForAsShotWhiteBalance=1;WBTint=5",
       [](auto& p) { return !p.WhiteBalance.Active && p.WhiteBalance.AsShot && !p.WhiteBalance.Tint; }},
      {"crooked turn", "ExposureCompensationAmount=0;Rotation=45",
       [](auto& p) { return !p.Rotation.Rotate90 && !p.Rotation.Active; }},
      {"turn to the left", "ExposureCompensationAmount=0;Rotation=270",
       [](auto& p) { return p.Rotation.Rotate90 == -1 && p.Rotation.Active; }},
      {"noise", "ExposureCompensationAmount=0;NRAmount=100;NRColor=35",
       [](auto& p) {
         auto& noise = p.NoiseReduction;
         return noise.Active && noise.Luma == 0.5 && noise.Color == 0.2 && noise.LumaStrength == 0.5;
       }},
      {"profile", "ExposureCompensationAmount=0;UseColorSpace=1;ColorSpace=string:C:\\x\\ProPhoto.icm",
       [](auto& p) { return p.ColorProfile.Active && p.ColorProfile.ProfileName == u"ProPhoto.icm"; }},
      {"unknown profile", "ExposureCompensationAmount=0;UseColorSpace=1;ColorSpace=string:C:\\x\\mine.icm",
       [](auto& p) { return !p.ColorProfile.Active && p.ColorProfile.ProfileName.empty(); }},
      {"curves of the camera", "ExposureCompensationAmount=0" + Curves("", 2),
       [](auto& p) {
         const CurveNodes& curve = p.BrightnessContrastCurves.Curves[2];
         return p.BrightnessContrastCurves.Active && p.BrightnessContrastCurves.UseLegacyCameraCurve &&
                curve.NodeCount == 2 && curve.NodesX[0] == 0.1 && curve.NodesY[1] == 0.75 &&
                p.ToneCurves == ToneCurveSettings();
       }},
      {"both kinds of curves", "ExposureCompensationAmount=0;CurveMode=1" + Curves("", 2) + Curves("Ex", 2),
       [](auto& p) { return p.ToneCurves.Active && p.BrightnessContrastCurves.Curves[3].NodesX[1] == 0.75; }},
      {"curves without a control", "ExposureCompensationAmount=0;NumRGBNodes=3;NumRedNodes=2000000000",
       [](auto& p) { return p.BrightnessContrastCurves.Curves[0].NodeCount == 0; }},
      {"more nodes than there is room", "ExposureCompensationAmount=0" + Curves("", 2000000000),
       [](auto& p) { return p.BrightnessContrastCurves.Curves[0].NodeCount == 256; }},
      {"response to light",
       "ExposureCompensationAmount=0;LCE-UseResponseCurves=1;LCE-DarkeningResponseCurve=float-array:256 2",
       [](auto& p) {
         // The array announces 256 numbers but holds one: entry 0 becomes 2 and the next is 1. The
         // darkening curve was given, so only the brightening one stays automatic.
         auto& light = p.Lighting;
         return light.Active && light.Mode == 2 && light.DarkeningCurve[0] == 2 &&
                light.DarkeningCurve[1] == 1 && light.Advanced.IsAutoBrightenCurve &&
                !light.Advanced.IsAutoDarkenCurve;
       }},
      {"proportion",
       "ExposureCompensationAmount=0;IsCropAreaDefined=1;Point2_X=float:1;Point2_Y=float:1;"
       "CroppingProportion=float:1.5;ConstrainCroppingProportion=1",
       [](auto& p) {
         return p.Crop.Active && !p.Crop.Automatic && p.Crop.ProportionNum == 3 &&
                p.Crop.ProportionDen == 2 && p.Crop.ProportionConstrained;
       }},
  };
  for (auto& row : rows) {
    CDevelopParams params;
    DevelopEnableMask mask;
    EXPECT_TRUE(ReadDevelopSettings(Document(row.parameters), params, mask)) << row.name;
    EXPECT_TRUE(row.check(params)) << row.name;
    // The mask has to agree with the params about the profile, while the crop flag is set even in
    // rows without a crop.
    EXPECT_EQ(mask[kColorProfileFlag], params.ColorProfile.Active) << row.name;
    EXPECT_EQ(mask[kCropFlag], 1) << row.name;
  }
}

TEST_F(OldSettings, CurvesOfACameraGoWhereTheyAreWanted) {
  CameraCurves request;
  ToneCurveSettings settings;
  ReadLegacyCurveSettings(Document(Curves("Ex", 2)), &request, &settings);
  EXPECT_TRUE(request.cameraCurvesPresent);
  EXPECT_EQ(request.cameraCurves[3].x[1], 0.75);
  EXPECT_FALSE(settings.Active);
  EXPECT_EQ(settings.Curves[1].NodesY[1], 0.75);
  // The x of a node as a level, cut and not rounded: 0.1 * 255 = 25.5 gives 25, and 0.75 * 255 =
  // 191.25 gives 191.
  EXPECT_EQ(settings.Curves[1].BlackPoint, 25);
  EXPECT_EQ(settings.Curves[1].WhitePoint, 191);

  std::u16string far = Document(Curves("Ex", 2) + ";RedNodesExX1=2000000000");
  size_t first = far.find(u"150");  // the same parameter earlier in the text would win
  // The new number holds no 150, so searching again from the same place moves on and the loop
  // ends.
  for (; first != far.npos; first = far.find(u"150", first)) far.replace(first, 3, u"2000000000");
  ReadLegacyCurveSettings(far, nullptr, &settings);
  EXPECT_EQ(settings.Curves[1].WhitePoint, 255);

  for (const std::string& text : {Curves("Ex", 1), Curves("", 2), std::string()}) {
    // Set beforehand, so that the check shows the call clearing it: for one node, for names
    // without Ex and for no parameters.
    request.cameraCurvesPresent = 1;
    ReadLegacyCurveSettings(Document(text), &request, nullptr);
    EXPECT_FALSE(request.cameraCurvesPresent) << text;
  }
}

// A crop of the turned picture has four corners in the picture; back from them come the angle and the crop.
TEST_F(OldSettings, CornersTellAngleAndCrop) {
  const double width = 1.5;
  for (double degrees : {-40., -5., -0.1, 0.1, 5., 40.}) {
    const double angle = degrees * std::acos(-1) / 180;
    double boxWidth = width, boxHeight = 1;
    // Changes both sizes in place to those of the box around the turned picture; the crop is given
    // in fractions of that box.
    GetRotatedBoundingSize(boxWidth, boxHeight, degrees);
    const DoublePoint crop[] = {{0.4, 0.45}, {0.6, 0.45}, {0.6, 0.6}, {0.4, 0.6}};
    CropCorners corners;
    for (int i = 0; i < 4; ++i) {
      // From the centre, with y turned upwards and in units of the picture's height. Without a
      // turn the corner 0.4, 0.45 would give x = -0.15, y = 0.05 and end at 0.4, 0.55.
      double x = (crop[i].x - 0.5) * boxWidth, y = (0.5 - crop[i].y) * boxHeight;
      corners[i] = {(x * std::cos(angle) - y * std::sin(angle)) / width + 0.5,
                    x * std::sin(angle) + y * std::cos(angle) + 0.5};
    }
    double found;
    DoublePoint leftTop, rightBottom;
    CropFromCorners(corners, found, leftTop, rightBottom);
    EXPECT_NEAR(found, degrees, 1e-9);
    EXPECT_NEAR(leftTop.x, 0.4, 1e-9) << degrees;
    EXPECT_NEAR(leftTop.y, 0.45, 1e-9) << degrees;
    EXPECT_NEAR(rightBottom.x, 0.6, 1e-9) << degrees;
    EXPECT_NEAR(rightBottom.y, 0.6, 1e-9) << degrees;
  }
}

TEST_F(OldSettings, CornersThatAreNoRectangleGiveTheirBounds) {
  // Corner y runs upwards and that of the result downwards: the skewed corners reach from 0.25 to
  // 0.8, so top is 1 - 0.8 = 0.2 and bottom 1 - 0.25 = 0.75.
  const struct {
    const char* name;
    CropCorners corners;
    double left, top, right, bottom;
  } rows[] = {
      {"upright", {{{0.1, 0.9}, {0.9, 0.9}, {0.9, 0.1}, {0.1, 0.1}}}, 0.1, 0.1, 0.9, 0.9},
      {"skewed", {{{0.3, 0.3}, {0.2, 0.8}, {0.8, 0.75}, {0.75, 0.25}}}, 0.2, 0.2, 0.8, 0.75},
      {"two in one place", {{{0.1, 0.5}, {0.5, 0.1}, {0.5, 0.1}, {0.9, 0.9}}}, 0.1, 0.1, 0.9, 0.9},
      {"all in one place", {}, 0, 1, 0, 1},
  };
  for (auto& row : rows) {
    // Not 0, so that the check below proves it was written.
    double angle = 5;
    DoublePoint leftTop, rightBottom;
    EXPECT_EQ(CropFromCorners(row.corners, angle, leftTop, rightBottom), 1);
    EXPECT_EQ(angle, 0) << row.name;
    EXPECT_DOUBLE_EQ(leftTop.x, row.left) << row.name;
    EXPECT_DOUBLE_EQ(leftTop.y, row.top) << row.name;
    EXPECT_DOUBLE_EQ(rightBottom.x, row.right) << row.name;
    EXPECT_DOUBLE_EQ(rightBottom.y, row.bottom) << row.name;
  }
}

}  // namespace
