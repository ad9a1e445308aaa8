/*
 * Checks how develop settings are written as command XML and read back. One test pins the ids,
 * types and order of what is written, another counts struct members at compile time and holds them
 * against the field lists, and a third sends distinct values through reader and writer.
 * FullSettings fills the lists so that the ids of their entries appear, while Document and
 * Parameter build small texts by hand. The rest covers conversions, counts that don't match their
 * lists, texts that aren't settings, and the mask that says which groups a text brought.
 */
#include "develop/settings/DevelopDocument.h"

#include <gtest/gtest.h>

#include <functional>
#include <sstream>

#include "develop/settings/DevelopFields.h"
#include "foundation/xml/CommandXml.h"
#include "foundation/xml/XmlValues.h"
#include "platform/text/Unicode.h"

namespace {

using platform::Utf16;
using platform::Utf8;

std::u16string Document(const std::string& parameters) {
  return Utf16("<?xml version=\"1.0\"?><command><name>Develop</name><parameters>" + parameters +
               "</parameters></command>");
}
std::string Parameter(const std::string& type, const std::string& id, const std::string& value) {
  return "<" + type + " id=\"" + id + "\">" + value + "</" + type + ">";
}

DevelopEnableMask Only(std::initializer_list<DevelopFlag> flags) {
  // The 0 starts with every flag off, whereas a mask made without an argument has flags on.
  DevelopEnableMask mask(0);
  for (DevelopFlag flag : flags) mask[flag] = 1;
  return mask;
}

// Has something in every list, so that all ids appear.
CDevelopParams FullSettings() {
  CDevelopParams params;
  // A profile name that the reader doesn't know is dropped, so this has to be a known one to come
  // back.
  params.ColorProfile = {.Active = 1, .ProfileName = u"ProPhoto.icm"};
  params.LensDistortion.AutoLensCorrectionParams = {u"a", u"b", u"c", u"d"};
  params.Lighting.LightEQ.NumEQPoints = 1;
  for (CurveNodes& curve : params.BrightnessContrastCurves.Curves) curve.NodeCount = 1;
  params.RedEye.EyePositions.push_back({1, 2});
  params.RedEye.EyeSizes = params.RedEye.EyeDarkeningAmounts = {3};
  params.CloneHeal.Strokes = {u"stroke"};
  CDevelopParams::GroupList groups;
  // The list refers to the groups inside params, so the loop below fills params itself.
  params.CollectLocalAdjustmentGroups(&groups);
  for (LocalAdjustmentGroup& group : groups) {
    // Entry 1 is the one in use, so the expected ids have its values under [1], while the other
    // entries show only their Enabled switch.
    group.SetEntry(1, {}, {.Exposure = 1, .Sharpness = 1}, 1, 1);
    group.AddStroke(1, u"stroke");
  }
  return params;
}

// Ids are what other versions go by.
TEST(DevelopDocument, IdsAndTypesStayAsTheyAre) {
  const std::string curves =
      "int RGBNodeCount RNodeCount GNodeCount BNodeCount float-array RGBNodesX RGBNodesY RNodesX RNodesY "
      "GNodesX "
      "GNodesY BNodesX BNodesY float RGBGamma RGamma GGamma BGamma int RGBBlackPoint RBlackPoint GBlackPoint "
      "BBlackPoint RGBWhitePoint RWhitePoint GWhitePoint BWhitePoint";
  // Both begin with a space because they are put behind other words. The rest needs the type int
  // in force, which is why the two texts below end in it.
  const std::string off = " [0].Enabled",
                    rest = " [2].Enabled [3].Enabled [4].Enabled [5].Enabled [6].Enabled";
  const std::string tuning =
      "float [1].Exposure int [1].Saturation [1].Contrast float [1].FillLight int [1].Clarity [1].NumStrokes "
      "string [1][0] int";
  const std::string detail = "[1].Sharpness [1].NumStrokes string [1][0] int";
  const std::string local = "int Version Active" + off + " [1].Enabled [1].Active ";
  const struct {
    // A type in ids holds for the words after it until the next type, and the prefix goes before
    // each word that isn't a type. With the prefix Rotation. the words "int Active" and "float
    // StraightenAngle" stand for int Rotation.Active and float Rotation.StraightenAngle. An empty
    // prefix serves ids that don't begin like their neighbours.
    std::string prefix, ids;
  } groups[] = {
      {"", "string Platform"},
      {"Exposure.",
       "int Active Version Treatment float Exposure HighlightRecovery FillLight int Contrast Saturation "
       "Vibrance "
       "float ClarityStrength"},
      {"WhiteBalance.", "int Active Version AsShot Temperature Tint Strength"},
      {"ToneCurves.", "int Active Version " + curves},
      {"BrightnessContrastCurves.", "int Active Version UseLegacyCameraCurve " + curves},
      {"ColorProfile.", "int Active Version string ProfileName"},
      {"AdvancedHSL.",
       "int Active Version Mode int-array SaturationCurve BrightnessCurve HueCurve SaturationSliders "
       "BrightnessSliders HueSliders int NumSaturationNodes iNumBrightnessNodes iNumHueNodes float-array "
       "SaturationNodesX SaturationNodesY BrightnessNodesX BrightnessNodesY HueNodesX HueNodesY int "
       "VerticalSaturation VerticalBrightness VerticalHue"},
      {"AdvancedBlackAndWhite.", "int Active Version int-array BrightnessBandValues int TintAmount TintHue"},
      {"Lighting.",
       "int Active Version Mode float Simple.Shadows Simple.Midtones Simple.Highlights LightEQ.Brightening "
       "LightEQ.Darkening int LightEQ.NumEQPoints float-array LightEQ.BrighteningEQPoints "
       "LightEQ.DarkeningEQPoints int LightEQ.IsAutoBrightenCurve LightEQ.IsAutoDarkenCurve "
       "Advanced.IsAutoBrightenCurve Advanced.IsAutoDarkenCurve float Advanced.BrighteningComp "
       "Advanced.DarkeningComp Advanced.BrighteningAmp Advanced.DarkeningAmp float-array BrighteningCurve "
       "DarkeningCurve"},
      {"SplitTone.",
       "int Active Version HighlightsHue HighlightsSaturation ShadowsHue ShadowsSaturation Balance"},
      {"Sharpening.", "int Active Version Amount Radius Threshold MaskAmount Detail"},
      {"NoiseReduction.", "int Active Version float Luma LumaStrength Color"},
      {"ChromaticAberration.",
       "int bActive Version nRedCyan nBlueYellow nDefringeStrength nDefringeRadius nDefringeColor"},
      {"LensDistortion.", "int bActive Version nCorrection bLegacyScaleCalculation bIsAutoCorrectionEnabled"},
      {"LensDistortion.AutoLensCorrectionParams.",
       "string strCameraMaker m_strCameraModel m_strLensMaker m_strLensModel float m_dFocalLength "
       "m_dAperture "
       "m_dFocalDistance m_dScale int m_eDistModel float m_dDistortionTerms[0] m_dDistortionTerms[1] "
       "m_dDistortionTerms[2] int m_bDoTCA m_eTCAModel float m_dTCATerms[0] m_dTCATerms[1] m_dTCATerms[2] "
       "m_dTCATerms[3] m_dTCATerms[4] m_dTCATerms[5]"},
      {"Rotation.", "int Active Version Rotate90 float StraightenAngle"},
      {"Perspective.", "int Active Version Vertical Horizontal TrapezoidH TrapezoidV"},
      {"Vignette.", "int Active Version Radius Strength"},
      {"PostCropVignette.", "int Active Version float Strength Radius Feathering Roundness"},
      {"SoftFocus.", "int Active Version float Strength Brightness Contrast TonalWidth"},
      {"", "int Style.Active CrossProcess.Version float Style.CrossProcessStrength"},
      {"Crop.",
       "int Active Version Automatic float Left Top Right Bottom int ProportionConstrained "
       "ProportionConstrainedOriginal ProportionNum ProportionDen ProportionOrientation"},
      {"RedEye.",
       "int Active Version EyeCount float-array EyePositionsX EyePositionsY EyeSizes EyeDarkeningAmounts"},
      {"TuningBrushes.", local + tuning + rest},
      {"", "int CloneHeal.Version CloneHeal.Active CloneHealBrushes.NumStrokes string CloneHealBrushes.[0]"},
      {"TuningGradients.", local + tuning + rest},
      {"TuningRadialGradients.", local + "[1].Feathering " + tuning + rest},
      {"DetailBrushes.", local + detail + rest},
      {"DetailGradients.", local + detail + rest},
      {"DetailRadialGradients.", local + "[1].Feathering " + detail + rest},
  };
  std::vector<std::string> expected, written;
  for (auto& group : groups) {
    std::istringstream words(group.ids);
    std::string type;
    for (std::string word; words >> word;)
      if (word == "int" || word == "float" || word == "string" || word.ends_with("-array"))
        type = word;
      else
        expected.push_back(type + " " + group.prefix + word);
  }

  std::u16string text;
  WriteDevelopSettingsDefault(FullSettings(), text);
  CCommandXMLParser document;
  ASSERT_TRUE(document.Parse(text));
  for (const CXMLNode* parameter : document.GetParameters()->GetChildren()) {
    written.push_back(Utf8(parameter->m_pszName.View()) + " " +
                      Utf8(XmlFindAttribute(parameter, u"id")->m_pszValue.View()));
  }
  // Stops at the first pair that differs or at the end of the shorter list, so both must have
  // reached their end. If an id is no longer written, the message names it as before and its
  // successor as now.
  const auto [asBefore, now] = std::ranges::mismatch(expected, written);
  EXPECT_TRUE(asBefore == expected.end() && now == written.end())
      << "as before: " << (asBefore == expected.end() ? "the end" : *asBefore)
      << ", now: " << (now == written.end() ? "the end" : *now);
}

// Stands for a value of any type.
struct Anything {
  template <class Value>
  operator Value() const;
};
template <class Record, class... Values>
constexpr size_t CountMembers() {
  // Tries one more value than before until the record can no longer be initialised. A struct of
  // two members accepts one and two values but not three, so the count is 2. It works for
  // aggregates only, as a constructor would decide for itself what fits.
  if constexpr (requires { Record{Values()..., Anything()}; })
    return CountMembers<Record, Values..., Anything>();
  else
    return sizeof...(Values);
}

// Members that are stored in a way of their own, or not at all.
template <class Record>
constexpr size_t kUnlisted = 0;
template <>
constexpr size_t kUnlisted<LightingSettings> = 4;  // the curves
template <>
constexpr size_t kUnlisted<NoiseReductionSettings> = 1;  // Pyramid
template <>
constexpr size_t kUnlisted<AutoLensCorrectionParams> = 2;  // m_bForward, m_bReserved

template <class Record>
void ExpectToListAll(const Record& record) {
  // A type without a field list has a plain int in kFields. Such a value is a leaf and ends the
  // recursion.
  if constexpr (!std::is_same_v<decltype(kFields<Record>), const int>) {
    constexpr size_t listed = std::tuple_size_v<std::remove_const_t<decltype(kFields<Record>)>>;
    // The sum must match exactly. A new member fails here until it's added to the field list or,
    // if it's stored otherwise, to kUnlisted.
    EXPECT_EQ(listed + kUnlisted<Record>, CountMembers<Record>())
        << "DevelopFields.h doesn't list all of " << typeid(Record).name();
    AllFields(record, [](const auto&, const auto& value) {
      ExpectToListAll(value);
      return true;
    });
  }
}

// What isn't listed changes the picture, but is gone when the settings are opened again.
TEST(DevelopDocument, EverySettingIsListed) {
  const CDevelopParams params;
  AllGroups([&](const auto& group) { ExpectToListAll(params.*group.settings); });
  // The levels of black and white aren't stored, and the switch and the version are written apart.
  EXPECT_EQ(std::tuple_size_v<decltype(kExposureFields)> + 4, CountMembers<ExposureSettings>());
  // Nor are exposure and the platform groups as the others are; six are local.
  EXPECT_EQ(std::tuple_size_v<decltype(kSettingsGroups)> - 6 + 2, CountMembers<GlobalSettings>());
}

// Each parameter gets a value of its own. What comes out must be what went in.
TEST(DevelopDocument, EveryFieldComesBack) {
  std::u16string text, again;
  WriteDevelopSettingsDefault(FullSettings(), text);
  CCommandXMLParser document;
  ASSERT_TRUE(document.Parse(text));
  // Counted up before each use, so the first value is 11, and fields that get swapped show up by
  // their different numbers.
  int number = 10;
  for (CXMLNode* parameter : document.GetParameters()->GetChildren()) {
    const std::string type = Utf8(parameter->m_pszName.View());
    const std::string id = Utf8(XmlFindAttribute(parameter, u"id")->m_pszValue.View());
    // These can't take just any number: the reader brings versions up to date and limits counts,
    // and the platform and the profile are names that it has to know.
    bool fixed = id.find("Version") != id.npos || id.find("Num") != id.npos || id.find("Count") != id.npos ||
                 id.find("Enabled") != id.npos || id == "Platform" || id == "ColorProfile.ProfileName";
    // Its id contains Enabled, but it's a plain setting and has to come back like the others.
    if (id.ends_with("AutoCorrectionEnabled")) fixed = false;
    if (fixed) continue;
    std::string value = std::to_string(++number);
    // Six decimals, as the writer prints them, since the texts are compared below. A quarter is
    // exact in binary, so it isn't rounded.
    if (type == "float") value += ".250000";
    if (type.ends_with("-array")) {
      // An array's text starts with its length. That stays as it is, so it still agrees with the
      // counts that were left alone, and only the values are replaced, each kept to five digits.
      int count = XmlReadNumber<int>(parameter->m_pszText);
      value = std::to_string(count) + " ";
      for (int i = 0; i < count; ++i) value += std::to_string(++number % 100000) + " ";
    }
    parameter->SetText(Utf16(value).c_str());
  }
  document.Serialize(text);

  CDevelopParams params;
  DevelopEnableMask mask(0);
  ASSERT_TRUE(ReadDevelopSettings(text, params, mask));
  EXPECT_EQ(mask, DevelopEnableMask(1));
  WriteDevelopSettings(params, mask, again);
  EXPECT_EQ(Utf8(again), Utf8(text));

  CDevelopParams copy;
  ReadDevelopSettingsAllGroups(again, copy);
  EXPECT_EQ(copy, params);
}

TEST(DevelopDocument, TellsWhatItHolds) {
  const std::string array12 = "12 1 1 1 1 1 1 1 1 1 1 1 1", array16 = "16 1 1 1 1 1 1 1 1 1 1 1 1 1 1 1 1";
  // Promises 20 points but brings 16 or 12 values. With 16 the count reads as 16 and the group's
  // flag is raised; with 12 the count is 16 as well, but the flag stays off.
  auto points = [](const std::string& array) {
    return Parameter("int", "Lighting.LightEQ.NumEQPoints", "20") +
           Parameter("float-array", "Lighting.LightEQ.BrighteningEQPoints", array) +
           Parameter("float-array", "Lighting.LightEQ.DarkeningEQPoints", array);
  };
  using Check = std::function<bool(const CDevelopParams&)>;
  const struct {
    const char* name;
    std::string parameters;
    // The groups that the text must be said to hold. Reading a value and raising a flag are
    // separate: Exposure.Active is taken over, yet by itself it raises no flag.
    std::initializer_list<DevelopFlag> flags;
    Check check;
  } rows[] = {
      {"exposure alone",
       Parameter("float", "Exposure.Exposure", "1.5"),
       {kExposureFlag},
       [](auto& p) { return p.Exposure.Exposure == 1.5 && p.Exposure.Version == 9; }},
      {"another type",
       Parameter("int", "Exposure.Exposure", "1"),
       {},
       [](auto& p) { return p.Exposure.Exposure == 0; }},
      {"the switch of exposure says nothing",
       Parameter("int", "Exposure.Active", "1"),
       {},
       [](auto& p) { return p.Exposure.Active == 1; }},
      {"a version alone",
       Parameter("int", "Crop.Version", "3"),
       {},
       [](auto& p) { return p.Crop.Version == 9; }},
      {"noise of old versions",
       Parameter("int", "NoiseReduction.Version", "5") + Parameter("float", "NoiseReduction.Luma", "40") +
           Parameter("float", "NoiseReduction.Color", "20"),
       {kNoiseReductionFlag},
       [](auto& p) {
         // In this text of version 5, which has no LumaStrength, a luma of 40 becomes 20 and a
         // colour of 20 becomes 15, the strength is set to 0.5 and the version to 9. The next row
         // brings a strength and no version, and there 40 stays 40.
         auto& noise = p.NoiseReduction;
         return noise.Luma == 20 && noise.Color == 15 && noise.LumaStrength == 0.5 && noise.Version == 9;
       }},
      {"noise with a strength",
       Parameter("float", "NoiseReduction.Luma", "40") +
           Parameter("float", "NoiseReduction.LumaStrength", "1"),
       {kNoiseReductionFlag},
       [](auto& p) { return p.NoiseReduction.Luma == 40; }},
      {"platform in small letters",
       Parameter("string", "Platform", "mac"),
       {},
       [](auto& p) { return p.Platform == 1; }},
      {"platform", Parameter("string", "Platform", "Mac"), {}, [](auto& p) { return p.Platform == 0; }},
      {"points of the equaliser",
       points(array16),
       {kLightingFlag},
       [](auto& p) { return p.Lighting.LightEQ.NumEQPoints == 16 && p.Lighting.StoredCurves == 0; }},
      {"too few of them", points(array12), {}, [](auto& p) { return p.Lighting.LightEQ.NumEQPoints == 16; }},
      {"unknown profile",
       Parameter("string", "ColorProfile.ProfileName", "my.icm") +
           Parameter("int", "ColorProfile.Active", "1"),
       {},
       [](auto& p) { return p.ColorProfile.ProfileName.empty() && !p.ColorProfile.Active; }},
      {"HSL without a version",
       Parameter("int", "AdvancedHSL.VerticalHue", "1"),
       {kAdvancedHSLFlag},
       [](auto& p) { return p.AdvancedHSL.Mode == 0; }},
      {"crop without orientation",
       Parameter("float", "Crop.Left", "0.5"),
       {kCropFlag},
       [](auto& p) { return p.Crop.ProportionOrientation == -1; }},
      {"curves of the camera",
       Parameter("int", "CameraCurves.Active", "0") + Parameter("int", "LensDistortion.bActive", "1") +
           Parameter("float-array", "CameraCurves.GNodesX", "3 0 0.5 1"),
       {kBrightnessContrastCurvesFlag, kLensDistortionFlag},
       [](auto& p) {
         // CameraCurves ids end up in BrightnessContrastCurves, which is active although the text
         // says 0. Curve 2 is green, after the common one and red, and gets its 3 nodes from the
         // array's own length. The lens distortion in the same text is given the legacy scale.
         auto& curves = p.BrightnessContrastCurves;
         return curves.Active && curves.UseLegacyCameraCurve && curves.Curves[2].NodeCount == 3 &&
                p.LensDistortion.bLegacyScaleCalculation;
       }},
  };
  for (auto& row : rows) {
    CDevelopParams params;
    // Starts with flags on, so the comparison also shows that they are cleared for groups that the
    // text lacks.
    DevelopEnableMask mask;
    EXPECT_TRUE(ReadDevelopSettings(Document(row.parameters), params, mask)) << row.name;
    EXPECT_EQ(mask, Only(row.flags)) << row.name;
    EXPECT_TRUE(row.check(params)) << row.name;
  }
}

TEST(DevelopDocument, AGradientWithoutEffectIsWrittenAsInactive) {
  CDevelopParams params;
  // Both get the same entry without any effect, so the difference below comes from the kind of
  // group: the brush keeps its entry active, the gradient loses it on the way through the text.
  for (LocalAdjustmentGroup* group : {&params.TuningBrushes, &params.TuningGradients})
    group->SetEntry(0, {}, {}, 1, 1);
  std::u16string text;
  WriteDevelopSettingsDefault(params, text);
  CDevelopParams read;
  ReadDevelopSettingsAllGroups(text, read);
  EXPECT_EQ(read.TuningBrushes.Entries[0].Active, 1);
  EXPECT_EQ(read.TuningGradients.Entries[0].Active, 0);
}

TEST(DevelopDocument, PromisesDontCount) {
  std::string longList = "300";
  for (int i = 0; i < 300; ++i) longList += " 1";
  // Counts that are huge, negative, one too many or contradicted by their lists. The reader has to
  // limit them or go by the values that are there: 2000000000 nodes become 256, -5 become 0 and
  // 257 become 256.
  const std::string text = Parameter("int", "ToneCurves.RNodeCount", "2000000000") +
                           Parameter("int", "ToneCurves.GNodeCount", "-5") +
                           Parameter("float-array", "ToneCurves.BNodesX", longList) +
                           Parameter("int", "AdvancedHSL.iNumHueNodes", "257") +
                           Parameter("int", "Lighting.LightEQ.NumEQPoints", "-1") +
                           Parameter("float-array", "Lighting.BrighteningCurve", longList) +
                           Parameter("float-array", "Lighting.DarkeningCurve", longList) +
                           Parameter("int", "RedEye.EyeCount", "2000000000") +
                           Parameter("float-array", "RedEye.EyePositionsX", "2000000000 1 2 3") +
                           Parameter("float-array", "RedEye.EyePositionsY", "1 5") +
                           Parameter("float-array", "RedEye.EyeSizes", "2 5 6") +
                           Parameter("int", "CloneHeal.Active", "1") +
                           Parameter("int", "CloneHealBrushes.NumStrokes", "2000000000") +
                           Parameter("string", "CloneHealBrushes.[3]", "x");
  CDevelopParams params;
  ReadDevelopSettingsAllGroups(Document(text), params);
  EXPECT_EQ(params.ToneCurves.Curves[1].NodeCount, 256);
  EXPECT_EQ(params.ToneCurves.Curves[2].NodeCount, 0);
  EXPECT_EQ(params.ToneCurves.Curves[3].NodeCount, 256);
  EXPECT_EQ(params.AdvancedHSL.NumHueNodes, 256);
  EXPECT_EQ(params.Lighting.LightEQ.NumEQPoints, 0);
  EXPECT_EQ(params.Lighting.StoredCurves, 1) << "no part of the group came";
  // The stroke count is ignored and only the text that was found counts, so number 3 becomes the
  // first and only stroke.
  EXPECT_EQ(params.CloneHeal.Strokes, std::vector<std::u16string>{u"x"});
  // The eyes are counted by the values that are there, not by EyeCount. EyeSizes brings 2 and
  // EyePositionsY only 1, so there are 2 eyes and the other lists are brought to that length.
  ASSERT_EQ(params.RedEye.EyePositions.size(), 2);
  EXPECT_EQ(params.RedEye.EyePositions[0].x, 0) << "a list that ends early";
  EXPECT_EQ(params.RedEye.EyePositions[0].y, 5);
  EXPECT_EQ(params.RedEye.EyeDarkeningAmounts.size(), 2);

  // The same params again: a count without lists leaves no eyes, and those of the first text are
  // gone too.
  ReadDevelopSettingsAllGroups(Document(Parameter("int", "RedEye.EyeCount", "5")), params);
  EXPECT_TRUE(params.RedEye.EyePositions.empty());
}

TEST(DevelopDocument, OtherTextsChangeNothing) {
  for (const char16_t* text : {u"", u"<", u"<a/>", u"<command><name>Develop</name></command>"}) {
    CDevelopParams params;
    // Differs from the defaults, as does the mask, so a reader that resets them before it gives up
    // would be noticed.
    params.RedEye.EyePositions.push_back({1, 1});
    const CDevelopParams before = params;
    DevelopEnableMask mask = Only({kCropFlag});
    EXPECT_FALSE(ReadDevelopSettings(text, params, mask)) << Utf8(text);
    EXPECT_EQ(params, before);
    EXPECT_EQ(mask, Only({kCropFlag}));
  }
}

TEST(DevelopEnableMask, PacksItsFlags) {
  DevelopEnableMask mask;
  // Bits 5, 6 and 13 are zero in a new mask. Bit 5 has no flag behind it, so FromBits with it
  // alone gives an empty mask below.
  EXPECT_EQ(mask.ToBits(), 0x3FFFFFDF9FULL);
  mask.FromBits(1 << 5);
  EXPECT_EQ(mask, DevelopEnableMask(0));
  mask = Only({kVignetteFlag});
  EXPECT_EQ(mask.ToBits(), 1 << 24);
  mask.Or(Only({kCropFlag, kRedEyeFlag}));
  mask.Xor(Only({kVignetteFlag}));
  EXPECT_EQ(mask, Only({kCropFlag, kRedEyeFlag}));
  mask.ClearRedEye();
  // Only crop is left before this. Inverting turns it off and the others on, so the And that
  // follows keeps style and not crop.
  mask.Invert();
  mask.And(Only({kCropFlag, kStyleFlag}));
  EXPECT_EQ(mask, Only({kStyleFlag}));
  // Adds its four flags and leaves the others as they are, so style stays.
  mask.SetGeometry();
  EXPECT_EQ(mask, Only({kStyleFlag, kLensDistortionFlag, kRotationFlag, kPerspectiveFlag, kCropFlag}));
}

}  // namespace
