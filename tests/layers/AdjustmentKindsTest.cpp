// What hosts store of adjustments, and read again.
#include <gtest/gtest.h>

#include <set>

#include "foundation/text/ResourceStrings.h"
#include "platform/modules/Modules.h"
#include "platform/text/Unicode.h"
#include "tests/layers/AllKinds.h"

using platform::Utf16;
using platform::Utf8;

namespace {

constexpr PhotoEffectInfo kLooks[] = {{u"Old", 0, 7}, {u"Faded", 0, 9}, {u"Cold", 0, 8}, {}};

struct AdjustmentKindsTest : testing::Test {
  AdjustmentKindsTest() { PhotoEffectTable = kLooks; }
  ~AdjustmentKindsTest() override { PhotoEffectTable = nullptr; }
};

// Hosts have documents with these names.
TEST_F(AdjustmentKindsTest, DocumentsKeepTheirForm) {
  const char* const forms[] = {
      "Exposure 1: Brightness Contrast",
      "Blur 2: Radius Angle blurType",
      "Saturation 3: Saturation",
      "Posterize 4: Levels",
      "Curves 5: Red Green Blue RGBNodeValues RGBNodeValues RedNodeValues RedNodeValues GreenNodeValues "
      "GreenNodeValues BlueNodeValues BlueNodeValues CurrentChannel ShowHistogram",
      "Invert 6: Levels",
      "DirectionalBlur 7: Strength Angle",
      "AddSolidColor 8: Red Green Blue Density",
      "BlackAndWhite 9: Red Green Blue Brightness",
      "Threshold 10: Threshold",
      "HSL 11: Hue Saturation Lightness",
      "RGB 12: Red Green Blue",
      "Clarity 13: Clarity Orton SoftLight TonalWidth EnhancedEdgeProcessing Radius",
      "Levels 14: BlackPointRGB WhitePointRGB GammaRGB BlackPointRed WhitePointRed GammaRed BlackPointGreen "
      "WhitePointGreen GammaGreen BlackPointBlue WhitePointBlue GammaBlue CurrentChannel",
      "Vignette 15: Strength Distance Shape",
      "Sharpen 16: Strength Radius Threshold Detail",
      "ColorBalance 17: Hue Saturation Lightness",
      "Vibrance 18: Hue Saturation Lightness Vibrance",
      "AdvancedColor 19: Hue Saturation Lightness Vibrance activeChannel",
      "LCE 20: Brightening Darkening LightEqualizerValues",
      "GradientMap 21: Red Green Blue RedEnd GreenEnd BlueEnd",
      "SkinTune 22: Smoothing Glow Radius",
      "PhotoEffect 23: PhotoEffectName",
      "WhiteBalance 24: TemperatureOffset TintOffset",
      "Dehaze 25: Amount",
      "Denoise 26: LumaAmount ColorAmount",
      "LowLight 27: ScotopicWhite Nodes Nodes Nodes Nodes Nodes Nodes Curve",
  };
  const char* const* form = forms;
  ForAllKinds([&](const auto& settings) {
    CXMLNode root(u"r");
    const CXMLNode* element = settings.WriteXml(&root);
    std::string text = Utf8(element->m_pszName.View()) + " " + std::to_string(int(settings.GetType())) + ":";
    for (const CXMLNode* child : element->GetChildren()) text += " " + Utf8(child->m_pszName.View());
    EXPECT_EQ(text, form == std::end(forms) ? "" : std::string("AdjustmentLayer") + *form++);
    EXPECT_EQ(Utf8(XmlGetVersion(element)), "1");
  });
  EXPECT_EQ(form, std::end(forms));
}

void Change(int& value, int number) { value = number; }
void Change(float& value, int number) { value = static_cast<float>(number) * 0.25f; }
void Change(DoublePoint& value, int number) { value = {number * 0.25, number * 0.5}; }
template <class Item>
void Change(std::vector<Item>& list, int number) {
  for (Item& item : list) Change(item, number++);
}

TEST_F(AdjustmentKindsTest, EachIsReadBackFromItsElement) {
  ForAllKinds([](auto changed) {
    SCOPED_TRACE(Utf8(g_AdjustmentLayerNames.Setting.element) + std::to_string(int(changed.GetType())));
    using Settings = decltype(changed);
    const Settings fresh;
    if constexpr (std::is_same_v<Settings, CAdjustmentLayerPhotoEffectSettings>) changed.photoEffectIndex = 2;
    int number = 3;
    AllFields<typename Settings::FieldsRecord>(changed, [&](auto&, auto& value) {
      Change(value, number++);
      return true;
    });
    EXPECT_FALSE(changed.IsEqual(&fresh));
    EXPECT_TRUE(changed.IsEqual(changed.Clone().get()));
    EXPECT_FALSE(changed.IsEqual(nullptr));

    CXMLNode root(u"r");
    CXMLNode* element = changed.WriteXml(&root);
    Settings read;
    EXPECT_TRUE(read.ReadXml(element));
    EXPECT_TRUE(read.IsEqual(&changed));

    // Neither another kind nor another version.
    CAdjustmentLayerSettings base;
    EXPECT_FALSE(changed.IsEqual(&base));
    element->FindAttribute(u"version")->SetValue(u"2");
    read = fresh;
    EXPECT_FALSE(read.ReadXml(element));
    element->FindAttribute(u"version")->SetValue(u"1");
    element->SetName(u"AdjustmentLayerOther");
    EXPECT_FALSE(read.ReadXml(element));
    EXPECT_TRUE(read.IsEqual(&fresh));
    EXPECT_FALSE(read.ReadXml(nullptr));
    EXPECT_EQ(changed.WriteXml(nullptr), nullptr);
  });
}

// Elements and command documents, with what they make of a new object.
template <class Settings>
Settings Read(const char* children, bool isComplete = true) {
  CXMLNode root(u"r");
  const CXMLNode* written = Settings().WriteXml(&root);
  qel::CXMLParser document;
  EXPECT_TRUE(document.Parse(u"<" + std::u16string(written->m_pszName.View()) + u" version=\"1\">" +
                             Utf16(children) + u"</x>"));
  Settings settings;
  EXPECT_EQ(settings.ReadXml(document.GetRoot()), isComplete) << children;
  return settings;
}
template <class Settings>
Settings Load(const char* parameters, Settings settings = {}) {
  EXPECT_TRUE(
      settings.LoadFromString(u"<command><parameters>" + Utf16(parameters) + u"</parameters></command>"));
  return settings;
}

TEST_F(AdjustmentKindsTest, ReadingEndsAtTheFirstGap) {
  using Exposure = CAdjustmentLayerExposureSettings;
  const struct {
    const char* children;
    bool isComplete;
    int brightness, contrast;
  } rows[] = {
      {"<Contrast>2</Contrast><Other/><Brightness> 12abc</Brightness>", true, 12, 2},
      {"<Brightness>none</Brightness><Contrast>-5</Contrast>", true, 0, -5},
      {"<Brightness>12</Brightness>", false, 12, 0},
      {"<Contrast>2</Contrast>", false, 0, 0},
      {"<Brightness/><Contrast>2</Contrast>", false, 0, 0},
  };
  for (auto& row : rows) {
    const Exposure read = Read<Exposure>(row.children, row.isComplete);
    EXPECT_EQ(read.Brightness, row.brightness) << row.children;
    EXPECT_EQ(read.Contrast, row.contrast) << row.children;
  }
}

TEST_F(AdjustmentKindsTest, NumbersBeyondAllBoundsStayThere) {
  for (const char* text : {"1e300", "-1e300"}) {
    using Dehaze = CAdjustmentLayerDehazeSettings;
    const Dehaze read = Read<Dehaze>(("<Amount>" + std::string(text) + "</Amount>").c_str());
    CXMLNode root(u"r");
    Dehaze again;
    EXPECT_TRUE(again.ReadXml(read.WriteXml(&root)));
    EXPECT_TRUE(again.IsEqual(&read)) << text << " became " << again.Amount;
  }
}

// Effects read 3, 5, 8 or 256 values, whatever a document tells.
TEST_F(AdjustmentKindsTest, ListsKeepTheirLength) {
  using LCE = CAdjustmentLayerLCESettings;
  const std::string numbers = "<Brightening>1</Brightening><Darkening>1</Darkening>";
  auto equalizer = [&](const std::string& list, bool isComplete = true) {
    return static_cast<std::vector<float>>(
        Read<LCE>((numbers + list).c_str(), isComplete).LightEqualizerValues);
  };
  using Values = std::vector<float>;
  EXPECT_EQ(
      equalizer("<LightEqualizerValues Size=\"2\"><Value Index=\"1\">0.5</Value></LightEqualizerValues>"),
      (Values{0, 0.5f, 0, 0, 0}));
  EXPECT_EQ(equalizer("<LightEqualizerValues Size=\"9\"><Value Index=\"8\">1</Value></LightEqualizerValues>"),
            Values(5));
  for (const char* size : {"-1", "2000000000"})
    EXPECT_EQ(equalizer("<LightEqualizerValues Size=\"" + std::string(size) + "\"/>", false), Values(5));
  // As it has always been. What is read next finds room again.
  LCE emptied = Read<LCE>(
      (numbers + "<LightEqualizerValues Size=\"5\"><Value>1</Value></LightEqualizerValues>").c_str(), false);
  EXPECT_TRUE(emptied.LightEqualizerValues.empty());
  emptied = Load("<floatingPoint-array id=\"LightEqualizerValues\">2 3 4 </floatingPoint-array>", emptied);
  EXPECT_EQ(static_cast<Values&>(emptied.LightEqualizerValues), (Values{3, 4, 0, 0, 0}));

  // Curves go on as the line that changes nothing.
  const auto curves = Read<CAdjustmentLayerCurvesSettings>(
      "<Red Size=\"10\"/><Green Size=\"0\"/><Blue Size=\"256\"/><CurrentChannel>1</CurrentChannel>"
      "<ShowHistogram>0</ShowHistogram>");
  const CAdjustmentLayerCurvesSettings fresh;
  ASSERT_EQ(curves.Red.size(), 256u);
  EXPECT_EQ(curves.Red[9], 0);
  EXPECT_EQ(curves.Red[10], fresh.Red[10]);
  EXPECT_EQ(curves.Green, fresh.Green);
  EXPECT_EQ(curves.Blue[255], 0);
  EXPECT_TRUE(curves.RedNodeValues.empty());
}

TEST_F(AdjustmentKindsTest, CommandDocumentsHaveNamesOfTheirOwn) {
  EXPECT_EQ(Load<CAdjustmentLayerBlurSettings>("<int id=\"BlurType\">1</int>").blurType, 1);
  EXPECT_EQ(Load<CAdjustmentLayerBlurSettings>("<int id=\"blurType\">1</int>").blurType, 0);
  EXPECT_EQ(Load<CAdjustmentLayerAdvancedColorSettings>("<int id=\"ActiveChannel\">4</int>").activeChannel,
            4);
  EXPECT_EQ(Load<CAdjustmentLayerInvertSettings>("<int id=\"Levels\">4</int>").Levels, 0);
  const auto levels = Load<CAdjustmentLayerLevelsSettings>(
      "<int id=\"CurrentChannel\">1</int><float id=\"GammaRed\">1.5</float><int "
      "id=\"BlackPointRed\">7</int>");
  EXPECT_EQ(levels.CurrentChannel, 3);
  EXPECT_EQ(levels.GammaRed, 1.5f);
  EXPECT_EQ(levels.BlackPointRed, 7);
  EXPECT_FALSE(CAdjustmentLayerBlurSettings().LoadFromString(u"no document"));
}

TEST_F(AdjustmentKindsTest, CurvesCommandsBringTheirNodes) {
  const auto curves = Load<CAdjustmentLayerCurvesSettings>(
      "<int id=\"NumRGBNodes\">3</int><float id=\"RGBNodesX0\">0.25</float><float id=\"RGBNodesX2\">1</float>"
      "<int id=\"NumRedNodes\">-1</int><int id=\"NumBlueNodes\">2000000000</int><int "
      "id=\"NumGreenNodes\">0</int>"
      "<floatingPoint-array id=\"RedCurveArray\">2 0.5 0.75 </floatingPoint-array>");
  const CAdjustmentLayerCurvesSettings fresh;
  EXPECT_EQ(curves.RGBNodeValues, (CurvesAdjustment::Nodes{{{0.25, 1}, {1, 0}, {1, 0}}}));
  EXPECT_EQ(curves.RedNodeValues, fresh.RedNodeValues);
  EXPECT_EQ(curves.BlueNodeValues, fresh.BlueNodeValues);
  EXPECT_TRUE(curves.GreenNodeValues.empty());
  EXPECT_EQ(curves.Red[1], 0.75f);
  EXPECT_EQ(curves.Red[2], fresh.Red[2]);
}

TEST_F(AdjustmentKindsTest, KindsHaveNamesAndTellWhatTheyNeed) {
  g_hResourceModule = GetModuleHandleW(nullptr);
  std::set<int> listed;
  ForAllKinds([&](const auto& settings) {
    listed.insert(int(settings.GetType()));
    EXPECT_NE(settings.GetDisplayName(), u"") << int(settings.GetType());
  });
  for (int type = 1; FindAdjustmentType(LayerType(type)); ++type)
    EXPECT_TRUE(listed.contains(type))
        << "AllKinds.h lacks " << Utf8(GetAdjustmentTypeName(LayerType(type))) << ", " << type;
  EXPECT_EQ(Utf8(GetAdjustmentTypeName(LayerType::Levels)), "色阶");
  for (int none : {-1, 0, 1000}) EXPECT_EQ(GetAdjustmentTypeName(LayerType(none)), u"") << none;
  g_hResourceModule = nullptr;

  const CAdjustmentLayerLevelsSettings levels;
  EXPECT_TRUE(levels.NeedsFullDepth() && levels.AllowsReducedDepth() && levels.HasRendererFlag());
  const CAdjustmentLayerBlurSettings blur;
  EXPECT_TRUE(!blur.NeedsFullDepth() && blur.AllowsReducedDepth() && !blur.HasRendererFlag());
}

TEST_F(AdjustmentKindsTest, SmallDifferencesOfNodesDontCount) {
  const CAdjustmentLayerCurvesSettings curves;
  CAdjustmentLayerCurvesSettings other;
  other.RedNodeValues[1].y = 0.0005;
  EXPECT_TRUE(curves.IsEqual(&other));
  other.RedNodeValues[1].y = 0.002;
  EXPECT_FALSE(curves.IsEqual(&other));
  CAdjustmentLayerDehazeSettings haze, nothing;
  nothing.Amount = NAN;
  EXPECT_TRUE(haze.IsEqual(&nothing));
}

TEST_F(AdjustmentKindsTest, LooksAreStoredByName) {
  using Look = CAdjustmentLayerPhotoEffectSettings;
  EXPECT_EQ(Read<Look>("<PhotoEffectName>Cold</PhotoEffectName>").photoEffectIndex, 2u);
  EXPECT_EQ(Read<Look>("<PhotoEffectName>cold</PhotoEffectName>").photoEffectIndex, 0u);
  Look look;
  look.photoEffectIndex = 1;
  EXPECT_EQ(Load("<string id=\"PhotoEffectName\">Cold</string>", look).photoEffectIndex, 2u);
  EXPECT_EQ(Load("<int id=\"photoEffectIndex\">2</int>", look).photoEffectIndex, 1u);

  // A number without a look is written without a name, and that changes nothing.
  for (const PhotoEffectInfo* table : {kLooks, static_cast<const PhotoEffectInfo*>(nullptr)}) {
    PhotoEffectTable = table;
    look.photoEffectIndex = 3;
    CXMLNode root(u"r");
    const CXMLNode* element = look.WriteXml(&root);
    look.photoEffectIndex = 1;
    EXPECT_TRUE(look.ReadXml(element));
    EXPECT_EQ(look.photoEffectIndex, 1u);
  }
  Read<Look>("", false);
}

}  // namespace
