/*
 * Translates settings of the oldest kind, a flat command with whole numbers and pixel positions,
 * into the present records. ReadOldestRawSettings resets the record and fills it group by group,
 * leaving curves, crop and lighting to helpers that write into the same record.
 * ReadLegacyCurveSettings parses a text itself and takes only the camera's curves from it. Both
 * get their nodes through PixelCurves, which scales pixels by the size of the control.
 */
#include "develop/settings/OldSettings.h"

#include <algorithm>

#include "develop/settings/SettingsText.h"
#include "foundation/Rational.h"
#include "foundation/files/PathHelpers.h"
#include "foundation/xml/CommandXml.h"
#include "platform/text/Unicode.h"

namespace {

// The fallback is also the variable to be filled, so it is what comes back when the document
// leaves it alone.
int GetInt(CCommandXMLParser& document, const std::u16string& id, int missing = 0) {
  document.GetInt(id.c_str(), missing);
  return missing;
}

// Four curves as nodes in the pixels of the control that edited them, whose y grows downwards.
class PixelCurves {
 public:
  // The second set has "Ex" in its ids.
  PixelCurves(CCommandXMLParser& document, const std::u16string& suffix)
      : m_document(document),
        m_suffix(suffix),
        m_width(GetInt(document, u"CurveControlWidth" + suffix)),
        m_height(GetInt(document, u"CurveControlHeight" + suffix)) {}

  // 0 without a control.
  int GetCount(int channel) const {
    // Without a size there is nothing to divide by. Reporting no nodes keeps Read from ever
    // reaching its divisions.
    if (m_width <= 0 || m_height <= 0) return 0;
    // The clamp protects the arrays, which have room for kMaxNodes.
    return std::clamp(GetInt(m_document, u"Num" + Name(channel)), 0, CurveNodes::kMaxNodes);
  }
  bool IsComplete() const {
    // A curve needs two nodes at least, and the set is good only if all four channels have them.
    return std::ranges::all_of(std::array{0, 1, 2, 3},
                               [this](int channel) { return GetCount(channel) >= 2; });
  }

  template <class Values>
  int Read(int channel, Values& x, Values& y) const {
    const int count = GetCount(channel);
    for (int i = 0; i < count; ++i) {
      // The factor 1. forces a division of fractions, and y is turned over. In a control of 256 by
      // 256, the pixel (64, 64) becomes (0.25, 0.75). Pixels outside the control give values
      // outside 0 to 1.
      x[i] = 1. * GetPixel(channel, u"X", i) / m_width;
      y[i] = 1 - 1. * GetPixel(channel, u"Y", i) / m_height;
    }
    return count;
  }

  // The node's place from 0 to 255.
  int GetLevel(int channel, int node) const {
    // The product is formed in 64 bits, as a large pixel value times 255 could overflow an int.
    // The division cuts off: pixel 128 of 256 gives 127. The width must not be 0, so call this
    // only after IsComplete has held.
    return static_cast<int>(
        std::clamp<int64_t>(int64_t{GetPixel(channel, u"X", node)} * 255 / m_width, 0, 255));
  }

 private:
  std::u16string Name(int channel) const {
    constexpr const char16_t* kChannels[] = {u"RGB", u"Red", u"Green", u"Blue"};
    // The brackets join the suffix first, which makes a string; two bare literals can't be added.
    // Red in the second set becomes RedNodesEx, its count NumRedNodesEx and its first x
    // RedNodesExX0.
    return kChannels[channel] + (u"Nodes" + m_suffix);
  }
  int GetPixel(int channel, const char16_t* axis, int node) const {
    return GetInt(m_document, Name(channel) + axis + platform::Utf16(std::to_string(node)));
  }

  CCommandXMLParser& m_document;
  const std::u16string m_suffix;
  const int m_width, m_height;
};

void ReadCurves(CCommandXMLParser& document, GlobalSettings& settings) {
  ToneCurveSettings& camera = settings.BrightnessContrastCurves;
  PixelCurves curves(document, u""), cameraCurves(document, u"Ex");
  for (int i = 0; i < 4; ++i) {
    CurveNodes& curve = settings.ToneCurves.Curves[i];
    // The first channel is called Luminance in these ids, but RGB in those of the nodes.
    const std::u16string channel = std::array{u"Luminance", u"Red", u"Green", u"Blue"}[i];
    curve.NodeCount = curves.Read(i, curve.NodesX, curve.NodesY);
    document.GetFloat((channel + u"Gamma").c_str(), curve.Gamma.value);
    curve.BlackPoint = GetInt(document, channel + u"Black");
    curve.WhitePoint = GetInt(document, channel + u"White");
  }
  // Either all four camera curves are taken or none, so no channel is left without nodes beside
  // the others.
  if (cameraCurves.IsComplete()) {
    camera.Active = camera.UseLegacyCameraCurve = 1;
    for (int i = 0; i < 4; ++i) {
      CurveNodes& curve = camera.Curves[i];
      curve.NodeCount = cameraCurves.Read(i, curve.NodesX, curve.NodesY);
    }
  }

  // With a mode set, the curves remain tone curves and are active only if they differ from a new
  // record's. Otherwise they belong to the camera: they replace what the second set gave, and the
  // tone curves start afresh. The copy must therefore come before the clearing.
  if (GetInt(document, u"CurveMode")) {
    settings.ToneCurves.Active = settings.ToneCurves != ToneCurveSettings();
  } else {
    camera = settings.ToneCurves;
    camera.Active = camera.UseLegacyCameraCurve = 1;
    settings.ToneCurves = {};
  }
}

void ReadCrop(CCommandXMLParser& document, GlobalSettings& settings) {
  CropSettings& crop = settings.Crop;
  crop.ProportionConstrained = GetInt(document, u"ConstrainCroppingProportion");
  crop.ProportionConstrainedOriginal = GetInt(document, u"UseOriginalCroppingProportion");
  // The two flags above are taken over even without a crop area. The rest of the crop then stays
  // as it was after the reset.
  if (!GetInt(document, u"IsCropAreaDefined")) return;

  // The corners are the points with even numbers.
  CropCorners corners = {};
  document.GetFloat(u"Point0_X", corners[0].x), document.GetFloat(u"Point0_Y", corners[0].y);
  document.GetFloat(u"Point2_X", corners[1].x), document.GetFloat(u"Point2_Y", corners[1].y);
  document.GetFloat(u"Point4_X", corners[2].x), document.GetFloat(u"Point4_Y", corners[2].y);
  document.GetFloat(u"Point6_X", corners[3].x), document.GetFloat(u"Point6_Y", corners[3].y);
  DoublePoint leftTop, rightBottom;
  CropFromCorners(corners, settings.Rotation.StraightenAngle.value, leftTop, rightBottom);
  crop.Left = leftTop.x, crop.Top = leftTop.y;
  crop.Right = rightBottom.x, crop.Bottom = rightBottom.y;
  crop.Automatic = 0;
  crop.Active = 1;

  double proportion;
  // The old settings have one fraction, the record two whole numbers. Without a proportion there
  // is nothing to keep to, so the constraint is lifted as well.
  if (document.GetFloat(u"CroppingProportion", proportion))
    ApproximateRational(proportion, 200, crop.ProportionNum, crop.ProportionDen);
  else
    crop.ProportionNum = crop.ProportionDen = crop.ProportionConstrained = 0;
}

void ReadLighting(CCommandXMLParser& document, LightingSettings& lighting) {
  if (!GetInt(document, u"LCE-UseResponseCurves")) return;
  lighting.Active = lighting.ResponseCurves = 1;
  auto read = [&](const char16_t* id, LightingSettings::Response& curve, int& automatic) {
    // Starting from all ones makes a missing curve recognisable: if nothing but ones is left, the
    // function returns and the automatic curve stays on. One curve can thus be given without the
    // other.
    curve = LightingSettings::kNoResponse;
    int count;
    document.GetFloatArray(id, curve.data(), static_cast<int>(curve.size()), count);
    if (curve == LightingSettings::kNoResponse) return;
    lighting.StoredCurves = 1;
    lighting.Mode = 2;
    automatic = 0;
  };
  read(u"LCE-BrighteningResponseCurve", lighting.BrighteningCurve, lighting.Advanced.IsAutoBrightenCurve);
  read(u"LCE-DarkeningResponseCurve", lighting.DarkeningCurve, lighting.Advanced.IsAutoDarkenCurve);
}

}  // namespace

int ReadOldestRawSettings(CCommandXMLParser& document, CDevelopParams& params, DevelopEnableMask& mask) {
  // Comes first, since several fields below are touched only when the document has them.
  params.Reset(1);

  ExposureSettings& exposure = params.Exposure;
  // Amounts are stored in hundredths, so 150 means 1.5 EV.
  exposure.Exposure = GetInt(document, u"ExposureCompensationAmount") / 100.;
  exposure.HighlightRecovery = GetInt(document, u"HighlightRecovery") / 100.;
  exposure.FillLight = GetInt(document, u"FillLight") / 100.;
  exposure.Contrast = GetInt(document, u"ContrastCompensationAmount");
  exposure.Saturation = GetInt(document, u"Saturation");
  exposure.Vibrance = 0;
  exposure.Active = exposure.Exposure != 0 || exposure.HighlightRecovery != 0 || exposure.FillLight != 0 ||
                    exposure.Contrast || exposure.Saturation;

  WhiteBalanceSettings& balance = params.WhiteBalance;
  balance.AsShot = GetInt(document, u"UseMultipliersForAsShotWhiteBalance");
  // Without the id AsShot becomes 0, so the group is active with the document's temperature, or
  // 5000 when that is missing too.
  balance.Active = !balance.AsShot;
  if (balance.Active) {
    balance.Temperature = GetInt(document, u"WBTemperature", 5000);
    balance.Tint = GetInt(document, u"WBTint");
  }
  balance.Strength = 100;

  ReadCurves(document, params);

  SharpeningSettings& sharpening = params.Sharpening;
  // The fields themselves are handed over instead of going through GetInt, whose fallback would
  // put 0 in place of the values left by the reset.
  document.GetInt(u"USMAmount", sharpening.Amount);
  document.GetInt(u"USMRadius", sharpening.Radius);
  document.GetInt(u"USMThreshold", sharpening.Threshold);
  sharpening.MaskAmount = 0;
  sharpening.Active = sharpening.Amount != 0;

  const int noise = GetInt(document, u"NRAmount");
  // The scales differ: 100 becomes a Luma of 0.5, while Color reaches 1 at 175.
  params.NoiseReduction.Luma = noise / 200.;
  params.NoiseReduction.Color = GetInt(document, u"NRColor") / 175.;
  params.NoiseReduction.LumaStrength = 0.5;
  params.NoiseReduction.Active = noise != 0;

  ReadCrop(document, params);
  const int degrees = GetInt(document, u"Rotation");
  // Any other angle counts as no turn.
  params.Rotation.Rotate90 = degrees == 90 ? 1 : degrees == 180 ? 2 : degrees == 270 ? -1 : 0;
  // Must follow ReadCrop, which hands the straightening angle to CropFromCorners.
  params.Rotation.Active = params.Rotation.StraightenAngle != 0 || params.Rotation.Rotate90;

  ReadLighting(document, params.Lighting);

  std::u16string path;
  document.GetString(u"ColorSpace", path);
  ColorProfileSettings& profile = params.ColorProfile;
  profile.ProfileName = FileNameOf(path);
  profile.Active = GetInt(document, u"UseColorSpace");
  // An unknown profile is dropped completely: name, switch and flag in the mask, so the group
  // doesn't pass for one that the document has set.
  if (!IsKnownColorProfileName(profile.ProfileName.c_str())) {
    profile.ProfileName.clear();
    profile.Active = 0;
    mask[kColorProfileFlag] = 0;
  }
  return 1;
}

// Either target may be null. Both are cleared before the text is parsed, so a text that can't be
// read or has no complete set of curves leaves cameraCurvesPresent at 0.
void ReadLegacyCurveSettings(const std::u16string& text, CameraCurves* request, ToneCurveSettings* settings) {
  if (request) request->cameraCurvesPresent = 0;
  if (settings) settings->Active = settings->UseLegacyCameraCurve = 0, settings->Version = 9;

  CCommandXMLParser document;
  if (!document.Parse(text)) return;
  PixelCurves curves(document, u"Ex");
  if (!curves.IsComplete()) return;
  for (int i = 0; i < 4; ++i) {
    if (request) {
      CameraCurveNodes& curve = request->cameraCurves[i];
      curve.nodeCount = curves.Read(i, curve.x, curve.y);
      request->cameraCurvesPresent = 1;
    }
    if (settings) {
      CurveNodes& curve = settings->Curves[i];
      curve.NodeCount = curves.Read(i, curve.NodesX, curve.NodesY);
      // The outermost nodes give the two points: a first node at pixel 0 and a last at pixel 256
      // of 256 yield 0 and 255. IsComplete has made sure of two nodes, so the last index is valid.
      curve.BlackPoint = curves.GetLevel(i, 0);
      curve.WhitePoint = curves.GetLevel(i, curve.NodeCount - 1);
    }
  }
}
