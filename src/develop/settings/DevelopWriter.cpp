// Writes settings into a command document.
#include <algorithm>
#include <span>

#include "develop/settings/DevelopDocument.h"
#include "develop/settings/DevelopFields.h"
#include "foundation/xml/CommandXml.h"

namespace {

// One overload of Write for each kind of value. Those for numbers, text and lists reach the
// document, and those for whole groups build the ids from a prefix and call the simpler ones. The
// document is held by reference and must outlive the writer.
class Writer {
 public:
  explicit Writer(CCommandXMLParser& document) : m_document(document) {}

  void Write(const std::u16string& id, int value) { m_document.SetInt(id.c_str(), value); }
  void Write(const std::u16string& id, double value) { m_document.SetFloat(id.c_str(), value); }
  void Write(const std::u16string& id, const std::u16string& text) {
    m_document.SetString(id.c_str(), text.c_str());
  }
  void WriteList(const std::u16string& id, std::span<const double> values) {
    m_document.SetFloatArray(id.c_str(), values.data(), static_cast<int>(values.size()));
  }
  template <size_t Count>
  void Write(const std::u16string& id, const std::array<int, Count>& values) {
    m_document.SetIntArray(id.c_str(), values.data(), Count);
  }
  // Terms are numbers of their own.
  template <size_t Count>
  void Write(const std::u16string& id, const std::array<Real<double>, Count>& values) {
    for (size_t i = 0; i < Count; ++i) Write(id + Numbered(i), values[i].value);
  }

  // Serves the groups that are described by a table of fields. Where kFields is a mere const int
  // the template drops out of the overloads. The plain functions below win over it for their own
  // types.
  template <class Settings>
  requires(!std::is_same_v<decltype(kFields<Settings>), const int>) void Write(const std::u16string& prefix,
                                                                               const Settings& settings) {
    AllFields(settings, [&](const auto& field, const auto& value) {
      WriteField(prefix + field.name, field, value, settings);
      return true;
    });
  }

  void Write(const std::u16string& prefix, const ToneCurveSettings& settings) {
    Write(prefix + u"Active", settings.Active);
    Write(prefix + u"Version", settings.Version);
    // One type serves two groups, and only the prefix tells them apart. The text here must match
    // that group's prefix to the letter, with its dot, or the flag is no longer written.
    if (prefix == u"BrightnessContrastCurves.")
      Write(prefix + u"UseLegacyCameraCurve", settings.UseLegacyCameraCurve);
    // The curve itself is passed on as the record that holds the count, so each channel's nodes
    // are cut to that channel's own NodeCount.
    AllCurveFields(settings.Curves, [&](const char16_t* channel, const auto& field, const CurveNodes& curve) {
      WriteField(prefix + channel + field.name, field, BareValue(curve.*field.value), curve);
    });
  }

  void Write(const std::u16string& prefix, const LightingSettings& settings) {
    // The explicit template argument picks the table-driven template. A plain call would choose
    // this very function again and never end.
    Write<LightingSettings>(prefix, settings);
    if (!settings.StoredCurves) return;
    WriteList(prefix + u"BrighteningCurve", settings.BrighteningCurve);
    WriteList(prefix + u"DarkeningCurve", settings.DarkeningCurve);
  }

  void Write(const std::u16string& prefix, const RedEyeSettings& settings) {
    Write(prefix + u"Active", settings.Active);
    Write(prefix + u"Version", settings.Version);
    size_t count = settings.EyePositions.size();
    Write(prefix + u"EyeCount", static_cast<int>(count));
    // Each eye has a value in every list.
    auto list = [&](const char16_t* name, auto value) {
      // Sized by the positions: with three eyes but one size, the sizes are written as that size,
      // 0, 0. Without eyes each list has length 0.
      std::vector<double> values(count);
      for (size_t i = 0; i < count; ++i) values[i] = value(i);
      WriteList(prefix + name, values);
    };
    list(u"EyePositionsX", [&](size_t i) { return settings.EyePositions[i].x; });
    list(u"EyePositionsY", [&](size_t i) { return settings.EyePositions[i].y; });
    auto of = [](const std::vector<Real<double>>& values) {
      return [&](size_t i) { return i < values.size() ? values[i].value : 0; };
    };
    list(u"EyeSizes", of(settings.EyeSizes));
    list(u"EyeDarkeningAmounts", of(settings.EyeDarkeningAmounts));
  }

  void Write(const std::u16string& prefix, const CloneHealSettings& settings) {
    Write(prefix + u"Version", settings.Version);
    Write(prefix + u"Active", settings.Active);
    // Strokes have ids of their own that don't start with the group's prefix.
    WriteStrokes(u"CloneHealBrushes.NumStrokes", u"CloneHealBrushes.", settings.Strokes);
  }

  void Write(const std::u16string& prefix, const LocalAdjustmentGroup& group) {
    Write(prefix + u"Version", group.Version);
    Write(prefix + u"Active", group.Active);
    for (size_t i = 0; i < group.Entries.size(); ++i) {
      const LocalAdjustment& entry = group.Entries[i];
      const std::u16string number = prefix + Numbered(i);
      const std::u16string id = number + u'.';
      Write(id + u"Enabled", entry.Enabled);
      // Of an entry that isn't enabled, nothing but the 0 in Enabled is written; its values and
      // strokes are left out.
      if (!entry.Enabled) continue;
      // A gradient that changes nothing has no use.
      bool active = group.ToolKind == kBrushTool || entry.Changes(kAnyLocalChange);
      // A gradient without a change is written as inactive, though its values and strokes still
      // follow. A brush keeps its own state even without a change.
      Write(id + u"Active", active ? entry.Active : 0);
      AllLocalFields(group, [&](const char16_t* name, auto field) { Write(id + name, entry.*field); });
      // The count's id has a dot after the entry's number, but a stroke's id joins its number
      // directly to the entry's. That is why both number and id are kept.
      WriteStrokes(id + u"NumStrokes", number, entry.Strokes);
    }
  }

 private:
  template <class Field, class Value, class Settings>
  void WriteField(const std::u16string& id, const Field& field, const Value& value,
                  const Settings& settings) {
    // A field whose description names a count is a list of which only the leading part holds. The
    // clamp keeps the span inside the array: for 256 places a count of -1 writes none and 300
    // writes 256.
    if constexpr (requires { field.count; })
      WriteList(id, std::span(value).first(std::clamp<int>(settings.*field.count, 0, value.size())));
    else
      Write(id, value);
  }

  void WriteStrokes(const std::u16string& countId, const std::u16string& prefix,
                    const std::vector<std::u16string>& strokes) {
    Write(countId, static_cast<int>(strokes.size()));
    for (size_t i = 0; i < strokes.size(); ++i) Write(prefix + Numbered(i), strokes[i]);
  }

  CCommandXMLParser& m_document;
};

}  // namespace

// Groups whose flag is off in the mask are left out of the text entirely. The platform is written
// whatever the mask says, and as an empty string when it is neither 0 nor 1. The result is 1 in
// every case.
int WriteDevelopSettings(const CDevelopParams& params, const DevelopEnableMask& mask, std::u16string& text) {
  CCommandXMLParser document;
  document.CreateCommand(u"Develop");
  constexpr const char16_t* kPlatforms[] = {u"Mac", u"Windows"};
  document.SetString(u"Platform",
                     params.Platform == 0 || params.Platform == 1 ? kPlatforms[params.Platform] : u"");

  Writer writer(document);
  // Exposure's values have a flag each, unlike the other groups, which are written whole. So what
  // they share is written here, once, ahead of them.
  if (HasExposure(mask)) {
    writer.Write(u"Exposure.Active", params.Exposure.Active);
    writer.Write(u"Exposure.Version", params.Exposure.Version);
  }
  AllExposureFields([&](const auto& field) {
    if (mask[field.flag]) writer.Write(field.id, BareValue(params.Exposure.*field.value));
  });
  AllGroups([&](const auto& group) {
    if (mask[group.flag]) writer.Write(group.prefix, params.*group.settings);
  });
  document.Serialize(text);
  return 1;
}

// Takes a newly made mask, so the flags such a mask starts with decide what is written.
void WriteDevelopSettingsDefault(const CDevelopParams& params, std::u16string& text) {
  WriteDevelopSettings(params, DevelopEnableMask(), text);
}
