// Small pictures of all formats, and mosaics of cameras, developed by any settings: those of a document with
// a few wild numbers, or whatever text comes. Some are stopped.
#include <cstdlib>
#include <filesystem>
#include <vector>

#include "develop/render/ApplyDevelopProcessing.h"
#include "develop/render/DevelopRenderRequest.h"
#include "develop/settings/DevelopDocument.h"
#include "foundation/xml/CommandXml.h"
#include "foundation/xml/XmlValues.h"
#include "platform/Setup.h"
#include "platform/text/Unicode.h"
#include "tests/fuzz/AnyPicture.h"

namespace {

// Turns one input into a picture, masks, raw data and a settings text, and sends them through
// ApplyDevelopProcessing. LLVMFuzzerInitialize has to run first, because it fills g_document, the
// template that ChangeSettings parses afresh whenever it is called. The helpers draw from the one
// AnyValues that LLVMFuzzerTestOneInput makes, so adding or moving a draw changes what existing
// inputs mean. The progress callback and the final check share a counter, by which they tell
// whether the job stopped when it was asked to.
std::u16string g_document;  // with all parameters that there are

// std::to_string writes a double in fixed notation with six decimals, so 1e-9 becomes 0.000000 and
// a huge value a very long row of digits.
std::string AnyNumber(AnyValues& values) {
  return values.Make<bool>() ? std::to_string(values.Make<int>()) : std::to_string(values.Make<double>());
}

// Switches groups on and off, and sets some of the other parameters.
std::u16string ChangeSettings(AnyValues& values) {
  CCommandXMLParser document;
  // The template comes from our own writer, so text that doesn't parse is a bug and not bad input.
  if (!document.Parse(g_document)) std::abort();
  std::vector<CXMLNode*> parameters;
  for (CXMLNode* parameter : document.GetParameters()->GetChildren()) parameters.push_back(parameter);
  // A bit survives only if both draws have it. With evenly spread bits a quarter of the switches
  // are on, so an input tends to combine a few groups.
  const uint64_t switches = values.Raw<uint64_t>() & values.Raw<uint64_t>();
  int bit = 0;
  for (CXMLNode* parameter : parameters) {
    const std::string id = platform::Utf8(XmlFindAttribute(parameter, u"id")->m_pszValue.View());
    // Leaving out the first letter matches "Active" and "active" alike. Ids that end in "].Active"
    // keep the template's value here, though the loop below may still hit them. The remainder
    // keeps the shift under 64, so the 65th switch uses the first bit again.
    if (id.ends_with("ctive") && !id.ends_with("].Active"))
      parameter->SetText(switches >> (bit++ % 64) & 1 ? u"1" : u"0");
    if (id == "Lighting.Mode") parameter->SetText(platform::Utf16(std::to_string(values.Below(3))).c_str());
  }
  // Up to 23 changes. One parameter may be drawn repeatedly, and then its last text counts;
  // switches set above can be overwritten too.
  for (int changes = values.Below(24); changes > 0; --changes) {
    CXMLNode* parameter = parameters[static_cast<size_t>(values.Below(static_cast<int>(parameters.size())))];
    std::string text = AnyNumber(values);
    // An array's text is its length and then that many numbers, such as "2 0.500000 7"; an empty
    // one is "0".
    if (platform::Utf8(parameter->m_pszName.View()).ends_with("-array")) {
      const int count = values.Below(20);
      text = std::to_string(count);
      for (int i = 0; i < count; ++i) text += " " + AnyNumber(values);
    }
    parameter->SetText(platform::Utf16(text).c_str());
  }
  std::u16string text;
  document.Serialize(text);
  return text;
}

// The usual value is taken when Below isn't zero, so most fields stay plausible and the job gets
// past its first checks; whiteLevel, for one, is 65535 in about seven of eight cases.
RAWImageInfo MakeAnyRawInfo(AnyValues& values) {
  constexpr uint32_t kPatterns[] = {0, 0x94949494, 0x61616161, 0x16161616, 0x49494949, 9};
  RAWImageInfo info;
  info.colorPlanes = values.Below(8) ? 3 : values.Below(5);
  info.whiteLevel = values.Below(8) ? 65535 : values.Make<int>();
  // The 6 is the length of kPatterns and must change along with it.
  info.patternCode = values.Below(16) ? kPatterns[values.Below(6)] : values.Raw<uint32_t>();
  if (!values.Below(8)) info.decimation = values.Below(4), info.columnDecimation = values.Below(4);
  info.rotation = 90 * values.Below(4), info.flip = values.Below(2);
  for (double& multiplier : info.multipliers) multiplier = values.Below(4) ? 1 : values.Make<double>();
  dng_matrix& matrix = info.renderParams.m_profile.colorMatrix1;
  matrix = {.rows = 3, .columns = 3};
  // The usual rows are 0.9 and twice 0.05, which add up to 1: close to identity, so the matrix can
  // be inverted.
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 3; ++j)
      matrix.entries[i][j] = values.Below(16) ? (i == j ? 0.9 : 0.05) : values.Make<double>();
  info.renderParams.m_profile.calibrationIlluminant1 = 21;
  info.renderParams.SetBaselineExposure(values.Below(4) ? 0 : values.Make<double>());
  return info;
}

LocalMasks MakeAnyMasks(AnyValues& values, SIZE size) {
  LocalMasks masks;
  for (int tool : {kBrushTool, kGradientTool, kRadialGradientTool}) {
    for (int kind : {kTuningMasks, kDetailMasks}) {
      if (values.Below(4)) continue;
      // One mask in eight or so gets a size of its own, which may be zero, to try masks that don't
      // fit the picture.
      const SIZE own = values.Below(8) ? size : SIZE{values.Below(40), values.Below(40)};
      masks[{tool, kind}][static_cast<size_t>(values.Below(7))] = MakeAnyPicture(values, kFormatGrey8, own);
    }
  }
  return masks;
}

}  // namespace

extern "C" int LLVMFuzzerInitialize(int*, char***) {
  platform::SetRegistryFile(std::filesystem::temp_directory_path() / "fuzzers.db");
  CDIBFactory::Startup();
  // Each group does something once it is switched on.
  CDevelopParams params;
  params.Exposure = {.Exposure = 0.5, .HighlightRecovery = 0.3, .Contrast = 20, .ClarityStrength = 0.5};
  params.WhiteBalance = {.AsShot = 0, .Temperature = 4000, .Tint = 10};
  params.ToneCurves.Curves[1].Gamma = 1.5;
  params.AdvancedHSL.Mode = 1, params.AdvancedHSL.HueSliders = {10, -20, 30};
  params.Lighting.Mode = 1, params.Lighting.StoredCurves = 0;
  params.Lighting.Simple = {.Shadows = 0.3, .Midtones = 0.1, .Highlights = -0.2};
  params.Lighting.LightEQ = {.NumEQPoints = 9, .BrighteningEQPoints = {0.5, 0.2}};
  params.SplitTone.HighlightsSaturation = 30;
  params.Sharpening.Amount = 80, params.NoiseReduction.Luma = params.NoiseReduction.Color = 0.4;
  params.ChromaticAberration = {.nRedCyan = 10, .nDefringeStrength = 50, .nDefringeRadius = 3};
  params.LensDistortion.nCorrection = 30, params.Vignette.Strength = 40;
  params.Rotation = {.Rotate90 = 1, .StraightenAngle = 3}, params.Perspective.Vertical = 15;
  params.PostCropVignette.Strength = -0.5, params.SoftFocus.Strength = 0.4;
  params.Style.CrossProcessStrength = 0.5;
  params.Crop.Left = 0.1, params.Crop.Bottom = 0.8;
  params.RedEye.EyePositions.push_back({0.4, 0.5});
  // Both lists get one entry, to match the single eye position.
  params.RedEye.EyeSizes = params.RedEye.EyeDarkeningAmounts = {0.2};
  params.CloneHeal.Strokes = {u"2, 0.5,0.5, 0.9,0.4, 0.1, 0.2, 1, 0.2,0.2, 0.5,0.5, 100",
                              u"1, 0.3,0.7, 0.1, 0.2, 0, 0.2,0.2, 0.3,0.7, 100"};
  // All seven entries of the groups are set before params is written, or the template would lack
  // them.
  CDevelopParams::GroupList groups;
  params.CollectLocalAdjustmentGroups(&groups);
  for (LocalAdjustmentGroup& group : groups)
    for (size_t i = 0; i < 7; ++i) group.SetEntry(i, {}, {.Exposure = 1, .Sharpness = 20}, 1, 1);
  WriteDevelopSettingsDefault(params, g_document);
  return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  AnyValues values({bytes, size});
  int calls = values.Raw<uint8_t>();
  // From 128 on nobody listens and calls stays as it is, so the check for a negative count at the
  // end can't fire.
  const bool isHeard = calls < 128, isRaw = values.Below(2);
  const CDIBHandle picture = isRaw ? MakeAnyPicture(values, kFormat64, {values.Below(72), values.Below(72)})
                                   : MakeAnyPicture(values);
  const RAWImageInfo rawInfo = isRaw ? MakeAnyRawInfo(values) : RAWImageInfo();
  const LocalMasks masks = MakeAnyMasks(values, picture ? picture->GetSize() : SIZE{});

  // Input that ends in '>' is also read whole as the settings, though the picture and masks were
  // drawn from the same bytes.
  const std::u16string settings = bytes && size > 0 && bytes[size - 1] == '>'
                                      ? platform::Utf16({reinterpret_cast<const char*>(bytes), size})
                                      : ChangeSettings(values);
  if (picture) {
    // Whoever asks for a huge picture gets it, but slowly.
    CDevelopParams params;
    ReadDevelopSettingsAllGroups(settings, params);
    // Crop, rotation and the like decide the size, so the settings are read once just to foresee
    // it. The limit is 262144 pixels: 512 by 512 still runs, 513 by 512 doesn't.
    const SIZE developed = GetDevelopedSize(picture->GetSize(), 0, params, {});
    if (int64_t{developed.cx} * developed.cy > 1 << 18) return 0;
  }
  // The job only points to settings, masks and rawInfo, which therefore have to outlive the call.
  DevelopJob job = {.settings = settings.c_str(),
                    .renderScale = values.Below(4) ? 1 : values.Make<double>(),
                    .inPlace = values.Make<bool>(),
                    .eightBitOutput = values.Make<bool>(),
                    .localMasks = &masks,
                    .maskState = values.Below(3),
                    .isRaw = isRaw,
                    .rawInfo = &rawInfo};
  if (values.Below(2)) job.asShotMultipliers = {2, 1, values.Make<float>(), 1};
  if (isHeard) {
    // With calls at 2 the answers are 1, 1 and 0, which leaves -1; a fourth call aborts.
    job.progress = {[](void* context, int32_t, int32_t) -> int32_t {
                      int& left = *static_cast<int*>(context);
                      if (left < 0) std::abort();  // it goes on after a stop
                      return left-- > 0;
                    },
                    &calls};
  }
  const CDIBHandle result = ApplyDevelopProcessing(picture, job);
  // A negative count means that a stop was asked for, and then there must be no result.
  if (result && (calls < 0 || result->GetWidth() < 1 || result->GetHeight() < 1)) std::abort();
  return 0;
}
