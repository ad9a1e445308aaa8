// Reads settings from a command document.
#include <algorithm>

#include "develop/settings/DevelopDocument.h"
#include "develop/settings/DevelopFields.h"
#include "develop/settings/OldSettings.h"
#include "develop/settings/SettingsText.h"
#include "foundation/xml/CommandXml.h"

namespace {

// Texts come from anywhere, and what they promise costs time and memory.
constexpr int kMaxEyes = 65536, kMaxStrokes = 65536;

// Each function answers whether the document has such a parameter; what it doesn't have stays as it was. For
// a group it tells whether any of its parameters but the version is there.
class Reader {
 public:
  // Keeps only a reference, so the document must outlive the reader.
  explicit Reader(CCommandXMLParser& document) : m_document(document) {}

  bool Read(const std::u16string& id, int& value) { return m_document.GetInt(id.c_str(), value); }
  bool Read(const std::u16string& id, double& value) { return m_document.GetFloat(id.c_str(), value); }
  bool Read(const std::u16string& id, std::u16string& text) { return m_document.GetString(id.c_str(), text); }

  // A list counts when it is as long as it says, and then its first values do.
  template <size_t Count>
  bool Read(const std::u16string& id, std::array<int, Count>& values) {
    // Reads into a copy, so that whatever a refused list has written by then is dropped. Starting
    // from the old values also keeps those that a shorter list doesn't reach.
    std::array<int, Count> read = values;
    int count;
    if (!m_document.GetIntArray(id.c_str(), read.data(), Count, count)) return false;
    values = read;
    return true;
  }
  template <size_t Count>
  bool ReadList(const std::u16string& id, std::array<double, Count>& values, int& count) {
    // The same detour through a copy as for whole numbers; the count, too, changes only on
    // success.
    std::array<double, Count> read = values;
    int found;
    if (!m_document.GetFloatArray(id.c_str(), read.data(), Count, found)) return false;
    values = read;
    count = found;
    return true;
  }
  template <size_t Count>
  bool Read(const std::u16string& id, std::array<Real<double>, Count>& values) {
    bool any = false;
    // Each element is a parameter of its own with a numbered id, and one that is missing leaves
    // its element alone while the others are still read.
    for (size_t i = 0; i < Count; ++i) any |= Read(id + Numbered(i), values[i].value);
    return any;
  }

  // What a list promises bounds nothing; its text does.
  bool ReadList(const std::u16string& id, std::vector<double>& values, int most) {
    const CXMLNode* parameter = m_document.FindParameter(id.c_str(), u"float-array", false);
    if (!parameter) return false;
    // A value takes at least one character, so the length of the text is room enough: "1 2 3" gets
    // five places for three values. The caller's limit caps this for very long texts.
    values.resize(std::min<size_t>(parameter->m_pszText.View().size(), most));
    int count;
    bool complete =
        m_document.GetFloatArray(id.c_str(), values.data(), static_cast<int>(values.size()), count);
    // Cuts the spare places off. A list that is there but refused ends up empty, whereas one that
    // is missing has left the values untouched above.
    values.resize(complete ? count : 0);
    return complete;
  }

  // Reads a group by its table of fields. Types whose kFields is a plain int are kept out. An
  // overload below for a particular type is preferred to this template, and calls it with an
  // explicit template argument where it wants the common part; without that argument it would call
  // itself.
  template <class Settings>
  requires(!std::is_same_v<decltype(kFields<Settings>), const int>) bool Read(const std::u16string& prefix,
                                                                              Settings& settings) {
    bool any = false;
    std::u16string versionId;
    AllFields(settings, [&](const auto& field, auto& value) {
      std::u16string id = prefix + field.name;
      // Only a field whose member pointer can be compared with that of Version gets here; for the
      // others the comparison wouldn't compile.
      if constexpr (requires { field.value == &Settings::Version; }) {
        if (field.value == &Settings::Version) {
          versionId = id;
          return true;
        }
      }
      any |= ReadField(id, field, value, settings);
      return true;
    });
    if constexpr (requires { settings.Version; }) {
      // The version is left for last because it alone doesn't make a group present. Without any
      // other field the old version stays.
      if (any) ReadVersion(versionId, settings.Version);
    }
    return any;
  }

  bool Read(const std::u16string& prefix, ToneCurveSettings& settings) {
    bool any = false;
    if (prefix == u"BrightnessContrastCurves.") {
      int unused;
      // The mere presence of this parameter decides, not its value. The curves then come from the
      // other prefix, both switches are set to 1, and neither the group's own parameters nor its
      // version are read.
      if (Read(kCameraCurvesActive, unused)) {
        ReadCurves(u"CameraCurves.", settings);
        settings.Active = settings.UseLegacyCameraCurve = 1;
        return true;
      }
      any = Read(prefix + u"UseLegacyCameraCurve", settings.UseLegacyCameraCurve);
    }
    any |= Read(prefix + u"Active", settings.Active);
    any |= ReadCurves(prefix, settings);
    if (any) ReadVersion(prefix + u"Version", settings.Version);
    return any;
  }

  // A profile counts only when it is known and in use; all others are taken out.
  bool Read(const std::u16string& prefix, ColorProfileSettings& settings) {
    // Filled apart and taken over whole, so a profile that counts also brings defaults for what
    // isn't read here. One that fails a test, or is missing, switches the group off even if it was
    // on before.
    ColorProfileSettings read;
    if (Read(prefix + u"ProfileName", read.ProfileName) &&
        IsKnownColorProfileName(read.ProfileName.c_str()) && Read(prefix + u"Active", read.Active) &&
        read.Active) {
      settings = read;
      return true;
    }
    settings.Active = 0;
    settings.ProfileName.clear();
    return false;
  }

  bool Read(const std::u16string& prefix, AdvancedHSLSettings& settings) {
    bool any = Read<AdvancedHSLSettings>(prefix, settings);
    // A missing version has been read as -1 and so falls under this, too. A mode that the document
    // does give is kept.
    if (any && settings.Version < 6 && settings.Mode == -1) settings.Mode = 0;
    return any;
  }

  bool Read(const std::u16string& prefix, LightingSettings& settings) {
    bool any = Read<LightingSettings>(prefix, settings);
    // Both curves must be there for StoredCurves to become 1. The second is read even when the
    // first is missing, and the flag changes only if the document has something of this group.
    bool stored = ReadResponse(prefix + u"BrighteningCurve", settings.BrighteningCurve);
    stored &= ReadResponse(prefix + u"DarkeningCurve", settings.DarkeningCurve);
    if (any || stored) settings.StoredCurves = stored;
    return any || stored;
  }

  // Points say something only together with their number.
  bool Read(const std::u16string& prefix, LightEqualizer& light) {
    bool any = Read(prefix + u"Brightening", light.Brightening);
    any |= Read(prefix + u"Darkening", light.Darkening);
    any |= Read(prefix + u"IsAutoBrightenCurve", light.IsAutoBrightenCurve);
    any |= Read(prefix + u"IsAutoDarkenCurve", light.IsAutoDarkenCurve);
    bool promised = Read(prefix + u"NumEQPoints", light.NumEQPoints);
    // Clamped even when the document has no number, so that it never exceeds the places for
    // points.
    light.NumEQPoints = std::clamp<int>(light.NumEQPoints, 0, light.BrighteningEQPoints.size());
    // A list that isn't read leaves its count at -1, which can't equal the clamped number. So a
    // number of 2 with only one list of 2 values doesn't make the group present.
    int brightening = -1, darkening = -1;
    ReadList(prefix + u"BrighteningEQPoints", light.BrighteningEQPoints, brightening);
    ReadList(prefix + u"DarkeningEQPoints", light.DarkeningEQPoints, darkening);
    return any || (promised && brightening == light.NumEQPoints && darkening == light.NumEQPoints);
  }

  // Before version 6 the amounts were for a stronger filter.
  bool Read(const std::u16string& prefix, NoiseReductionSettings& settings) {
    bool any = Read<NoiseReductionSettings>(prefix, settings);
    double unused;
    // A document that has LumaStrength keeps its amounts whatever its version. Otherwise a Luma of
    // 40 becomes 20 and a Color of 40 becomes 30.
    if (any && settings.Version < 6 && !Read(prefix + u"LumaStrength", unused)) {
      settings.LumaStrength = 0.5;
      settings.Luma = settings.Luma * 0.5;
      settings.Color = settings.Color * 0.75;
    }
    return any;
  }

  bool Read(const std::u16string& prefix, LensDistortionSettings& settings) {
    bool any = Read(prefix + u"bActive", settings.bActive);
    any |= Read(prefix + u"nCorrection", settings.nCorrection);
    any |= Read(prefix + u"bIsAutoCorrectionEnabled", settings.bIsAutoCorrectionEnabled);
    if (any) Read(prefix + u"AutoLensCorrectionParams.", settings.AutoLensCorrectionParams);
    int unused;
    // With the camera curve parameter present and the correction on, the legacy scale is forced
    // and the document's own value isn't asked for. The forced value doesn't count as a parameter
    // found.
    if (Read(kCameraCurvesActive, unused) && settings.bActive)
      settings.bLegacyScaleCalculation = 1;
    else
      any |= Read(prefix + u"bLegacyScaleCalculation", settings.bLegacyScaleCalculation);
    return any;
  }

  bool Read(const std::u16string& prefix, CropSettings& settings) {
    bool any = Read<CropSettings>(prefix, settings);
    int unused;
    // An orientation left over from earlier settings mustn't be combined with a crop that doesn't
    // name one, so it is set to -1 here instead of staying.
    if (any && !Read(prefix + u"ProportionOrientation", unused)) settings.ProportionOrientation = -1;
    return any;
  }

  // There are as many eyes as the last of the lists has values.
  bool Read(const std::u16string& prefix, RedEyeSettings& settings) {
    int unused;
    bool any = Read(prefix + u"Active", settings.Active);
    // The count only shows that the group is there; its value isn't used.
    any |= Read(prefix + u"EyeCount", unused);
    std::vector<double> x, y, sizes, amounts;
    size_t eyes = 0;
    auto list = [&](const char16_t* name, std::vector<double>& values) {
      if (!ReadList(prefix + name, values, kMaxEyes)) return;
      any = true;
      // Each list that is read overrides the number: three X positions followed by two darkening
      // amounts make two eyes.
      eyes = values.size();
    };
    list(u"EyePositionsX", x);
    list(u"EyePositionsY", y);
    list(u"EyeSizes", sizes);
    list(u"EyeDarkeningAmounts", amounts);
    // Longer lists are cut and shorter or missing ones filled up with 0, so that the loop below
    // can index all of them. Without any list the former eyes are removed.
    for (auto* values : {&x, &y, &sizes, &amounts}) values->resize(eyes);

    settings.EyePositions.clear();
    for (size_t i = 0; i < eyes; ++i) settings.EyePositions.push_back({x[i], y[i]});
    settings.EyeSizes.assign(sizes.begin(), sizes.end());
    settings.EyeDarkeningAmounts.assign(amounts.begin(), amounts.end());
    return any;
  }

  bool Read(const std::u16string& prefix, CloneHealSettings& settings) {
    // Without this parameter the strokes aren't looked for at all.
    if (!Read(prefix + u"Active", settings.Active)) return false;
    ReadStrokes(u"CloneHealBrushes.NumStrokes", u"CloneHealBrushes.", settings.Strokes);
    return true;
  }

  bool Read(const std::u16string& prefix, LocalAdjustmentGroup& group) {
    if (!Read(prefix + u"Active", group.Active)) return false;
    for (size_t i = 0; i < group.Entries.size(); ++i) {
      LocalAdjustment& entry = group.Entries[i];
      const std::u16string number = prefix + Numbered(i);
      const std::u16string id = number + u'.';
      Read(id + u"Enabled", entry.Enabled);
      // An entry that is off keeps its other values, and its strokes aren't read.
      if (!entry.Enabled) continue;
      Read(id + u"Active", entry.Active);
      AllLocalFields(group, [&](const char16_t* name, auto field) { Read(id + name, entry.*field); });
      // Stroke ids continue the entry's number directly, without the dot that its other parameters
      // have.
      ReadStrokes(id + u"NumStrokes", number, entry.Strokes);
    }
    return true;
  }

  // A group without a version counts as older than all.
  void ReadVersion(const std::u16string& id, int& version) {
    version = -1;
    Read(id, version);
  }

 private:
  static constexpr const char16_t* kCameraCurvesActive = u"CameraCurves.Active";

  template <class Field, class Value, class Settings>
  bool ReadField(const std::u16string& id, const Field& field, Value& value, Settings& settings) {
    if constexpr (requires { field.count; }) {
      int& count = settings.*field.count;
      bool found = ReadList(id, value, count);
      // The count later limits how many nodes are used, so it must fit the array: with 256 places,
      // 300 becomes 256 and -1 becomes 0.
      count = std::clamp<int>(count, 0, value.size());  // it has been read by itself, too
      return found;
    } else {
      return Read(id, value);
    }
  }

  bool ReadCurves(const std::u16string& prefix, ToneCurveSettings& settings) {
    bool any = false;
    AllCurveFields(settings.Curves, [&](const char16_t* channel, const auto& field, CurveNodes& curve) {
      // The curve is passed as the owner because the node count to be filled belongs to it and not
      // to the group.
      any |= ReadField(prefix + channel + field.name, field, BareValue(curve.*field.value), curve);
    });
    return any;
  }

  // Longer ones don't count, either.
  bool ReadResponse(const std::u16string& id, LightingSettings::Response& values) {
    // One place more than a response has, so that a list of 257 values can't pass for one of 256.
    // The target changes only for exactly 256.
    std::array<double, 257> read = {};
    int count;
    if (!ReadList(id, read, count) || count != 256) return false;
    std::copy_n(read.begin(), count, values.begin());
    return true;
  }

  void ReadStrokes(const std::u16string& countId, const std::u16string& prefix,
                   std::vector<std::u16string>& strokes) {
    int count = 0;
    Read(countId, count);
    std::u16string id = prefix, text;
    for (int i = 0; i < std::min(count, kMaxStrokes); ++i) {
      // Keeps the prefix and swaps only the number behind it, so the string is reused for all
      // strokes.
      id.replace(prefix.size(), id.npos, Numbered(i));
      // Numbers without a text are passed over and leave no empty stroke. New strokes go behind
      // those that the vector already holds.
      if (Read(id, text)) strokes.push_back(text);
    }
  }

  CCommandXMLParser& m_document;
};

}  // namespace

// Returns 0 for a text that doesn't parse or has no parameters, with settings and mask as they
// were.
int ReadDevelopSettings(const std::u16string& text, CDevelopParams& params, DevelopEnableMask& mask) {
  CCommandXMLParser document;
  if (!document.Parse(text) || !document.GetParameters()) return 0;
  int unused;
  // This parameter marks the oldest form, which has its own reader; the mask goes there as it came
  // in.
  if (document.GetInt(u"ExposureCompensationAmount", unused))
    return ReadOldestRawSettings(document, params, mask);

  // From here a flag is set only by what the document has.
  mask.SetAll(0);
  Reader reader(document);
  std::u16string platform;
  reader.Read(u"Platform", platform);
  if (platform == u"Mac") params.Platform = 0;
  if (platform == u"Windows") params.Platform = 1;

  reader.Read(u"Exposure.Active", params.Exposure.Active);
  AllExposureFields([&](const auto& field) {
    // Exposure has a flag for each field, not one for the group. Its Active is read above without
    // setting any.
    mask[field.flag] = reader.Read(field.id, BareValue(params.Exposure.*field.value));
  });
  if (HasExposure(mask)) reader.ReadVersion(u"Exposure.Version", params.Exposure.Version);
  // The type of each group picks the overload at compile time, so a new special case needs only a
  // Read for its type.
  AllGroups([&](const auto& group) { mask[group.flag] = reader.Read(group.prefix, params.*group.settings); });
  // Must stay behind the reads, whose conversions depend on the version that the document gives.
  SetDevelopGroupVersions(&params, 9, mask);
  return 1;
}

void ReadDevelopSettingsAllGroups(const std::u16string& text, CDevelopParams& params) {
  // The result is dropped along with the mask, so a caller can't tell an unreadable text from one
  // without known parameters.
  DevelopEnableMask mask;
  ReadDevelopSettings(text, params, mask);
}
